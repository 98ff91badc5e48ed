#include "creature/motor_faculty.h"

#include <algorithm>

#include "agents/agent.h"
#include "creature/life_faculty.h"
#include "foundation/random.h"

namespace {

// The events of involuntary actions are counted from this number on.
constexpr std::int32_t firstInvoluntaryAction = 64;

}  // namespace

float* MotorFaculty::GetLocusAddress(const LocusName& name) {
    if (name.organ != LocusName::creature || name.tissue != LocusName::sensorimotor) return nullptr;
    constexpr std::int32_t firstEmitter = 14;
    const std::int32_t action =
        name.kind == LocusName::emitter ? name.locus - firstEmitter : name.locus;
    const auto place = static_cast<std::size_t>(action);
    const bool exists = action >= 0 && place < involuntaryActions.size();
    return exists ? involuntaryActions[place].chance.GetAddress() : nullptr;
}

// Every script that starts here may end the creature.
void MotorFaculty::Update() {
    const LifeFaculty& life = creature->GetLifeFaculty();
    if (life.GetState() == LifeFaculty::unconscious || life.GetState() == LifeFaculty::zombie) {
        return;
    }
    IsBusyWithInvoluntaryAction();
}

// ---- Involuntary actions ------------------------------------------------------------------------

bool MotorFaculty::IsBusyWithInvoluntaryAction() {
    if (agent->IsRunningScript()) {
        if (involuntary >= 0) return true;
    } else {
        involuntary = none;
    }
    const std::int32_t chosen = ChooseInvoluntaryAction();
    if (chosen == none || chosen == involuntary ||
        creature->GetLifeFaculty().GetState() != LifeFaculty::alert) {
        return false;
    }
    involuntary = chosen;
    const bool started = StartScript(agent->GetClassifier(), firstInvoluntaryAction + chosen);
    if (started) {
        decision = none;
        creature->SetActionWithoutIt(true);
    } else {
        involuntary = none;
    }
    return started;
}

std::int32_t MotorFaculty::ChooseInvoluntaryAction() {
    std::int32_t chosen = none;
    float best = 0;
    for (std::size_t i = 0; i < involuntaryActions.size(); ++i) {
        InvoluntaryAction& action = involuntaryActions[i];
        if (action.latency > 0) {
            --action.latency;
        } else if (action.chance > std::max(RandomGenerator::FloatInRange(0, 1), best)) {
            best = action.chance;
            chosen = static_cast<std::int32_t>(i);
        }
    }
    return chosen;
}

bool MotorFaculty::StartScript(const Classifier& type, std::int32_t event) {
    const Classifier script(type.family, type.genus, type.species,
                            static_cast<std::uint32_t>(event));
    return agent->ExecuteScriptForClassifierFromAgent(
               script, agent->GetSelfHandle(), VEXOVar::NoParameter, VEXOVar::NoParameter) == 0;
}

// ---- Saving -------------------------------------------------------------------------------------

template <class Record>
void MotorFaculty::Describe(Record& r) {
    DescribeFaculty(r);
    r.Int(attention);
    r.Int(decision);
    r.Int(involuntary);
    r.Int(forcedAttention);
    r.Int(forcedDecision);
    for (InvoluntaryAction& action : involuntaryActions) {
        r.Byte(action.latency);
        r.Value(action.chance);
    }
    r.Since(37).Int(enabled);
}
PERSISTENT_RECORD(MotorFaculty)
