#include "creature/motor_faculty.h"

#include <algorithm>

#include "agents/agent.h"
#include "agents/script_event.h"
#include "creature/brain/brain.h"
#include "creature/creature_tables.h"
#include "creature/life_faculty.h"
#include "creature/monitor.h"
#include "creature/sensory_faculty.h"
#include "foundation/debug_aids.h"
#include "foundation/numbers.h"
#include "foundation/player_choices.h"
#include "foundation/random.h"
#include "foundation/this_game.h"
#include "script/scriptorium.h"

namespace {

// Stimuli may force any number as a decision.
std::int32_t ScriptOf(std::int64_t first, std::int32_t decision) {
    return ToInt32(first + decision);
}

}  // namespace

bool MotorFaculty::NeedsIt(std::int32_t decision) {
    return (decision >= 1 && decision <= 6) || decision == 12 || decision == 13;
}

std::int32_t MotorFaculty::DecisionOfNeuron(std::int32_t neuron) {
    const auto place = static_cast<std::size_t>(neuron);
    return place < CreatureTables::decisions ? CreatureTables::Instance().actionScripts[place]
                                             : none;
}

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
    const AgentHandle self = agent->GetSelfHandle();
    const LifeFaculty& life = creature->GetLifeFaculty();
    if (life.GetState() == LifeFaculty::unconscious || life.GetState() == LifeFaculty::zombie) {
        return;
    }
    const bool itChanged = UpdateAttention();
    if (IsBusyWithInvoluntaryAction() || !self.IsLive()) return;
    if (life.GetState() == LifeFaculty::alert) UpdateDecision(itChanged);
}

// ---- Attention ----------------------------------------------------------------------------------

bool MotorFaculty::UpdateAttention() {
    const AgentHandle oldIt = creature->GetItAgent();
    const bool forced = forcedAttention >= 0;
    const std::int32_t chosen =
        forced ? forcedAttention : creature->GetBrain().GetLobeFromToken("attn").GetWinner();
    AgentHandle it = creature->GetSensoryFaculty().GetAgentInMind(chosen);
    if (!(it == oldIt) || chosen != attention) {
        if (chosen != attention && !creature->IsActionWithoutIt()) agent->StopAllScripts();
        const bool hidden = it.IsLive() && !agent->CanSee(it);
        if (hidden) it = nullptr;
        creature->SetItAgent(it);
        if (!it.IsLive()) creature->SetActionWithoutIt(true);
        if (monitor && (!(it == oldIt) || chosen != attention)) {
            const auto idOf = [](const AgentHandle& agent) {
                return agent.IsLive()
                           ? static_cast<std::uint32_t>(agent.GetIdentity()->GetUniqueId())
                           : 0;
            };
            monitor->Record(
                AttentionEvent{attention, chosen, idOf(oldIt), idOf(it),
                               it.IsLive() ? it.GetAgentReference().GetClassifier() : Classifier(),
                               forced, hidden});
        }
        attention = chosen;
    }
    if (debugAids.attentionHighlight && it.IsLive()) {
        it.GetAgentReference().SetHighlight(true, 255, 40, 40);
    }
    return !(it == oldIt);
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
    const float chance = involuntaryActions[static_cast<std::size_t>(chosen)].chance;
    const bool started =
        StartScript(agent->GetClassifier(), ScriptEvent::firstInvoluntaryAction + chosen);
    if (monitor) monitor->Record(InvoluntaryActionEvent{chosen, chance, started});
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

// ---- Decisions ----------------------------------------------------------------------------------

void MotorFaculty::UpdateDecision(bool itChanged) {
    const Lobe& lobe = creature->GetBrain().GetLobeFromToken("decn");
    const bool forced = forcedDecision >= 0;
    const std::int32_t chosen = forced ? forcedDecision : DecisionOfNeuron(lobe.GetWinner());
    const bool startsAgain = itChanged && !creature->IsActionWithoutIt();
    if (chosen == decision && !startsAgain && agent->IsRunningScript()) return;

    const AgentHandle it = creature->GetItAgent();
    DecisionEvent report{.oldDecision = decision,
                         .newDecision = chosen,
                         .winner = lobe.GetWinner(),
                         .forced = forced,
                         .attention = attention};
    if (it.IsLive()) report.itId = static_cast<std::uint32_t>(it.GetIdentity()->GetUniqueId());
    decision = chosen;
    involuntary = none;
    creature->SetActionWithoutIt(!NeedsIt(chosen));
    StartAction(it, report);

    if (!monitor || report.oldDecision == chosen) return;
    report.neuronCount = std::min<std::int32_t>(lobe.GetNeuronCount(), report.neurons.size());
    for (std::int32_t i = 0; i < report.neuronCount; ++i)
        report.neurons[static_cast<std::size_t>(i)] = lobe.State(i, 0);
    monitor->Record(report);
}

void MotorFaculty::StartAction(const AgentHandle& it, DecisionEvent& report) {
    const bool needsIt = NeedsIt(decision);
    const bool onCreature = it.IsLive() && it.GetIdentity()->HasType(creatureAgentBit);
    const std::int32_t plain = ScriptOf(ScriptEvent::firstAction, decision);
    const auto giveUp = [&](DecisionEvent::Outcome outcome) {
        report.outcome = outcome;
        creature->StopAnimation();
        agent->StopAllScripts();
    };
    // Without _IT_, its smell may still lead there.
    if (needsIt && !it.IsLive() && SensoryFaculty::FindSmellOfCategory(attention) < 0) {
        return giveUp(DecisionEvent::lacksIt);
    }
    if (needsIt && it.IsLive() && !onCreature && StartScriptOfIt(it, plain)) {
        report.outcome = DecisionEvent::scriptOfIt;
        report.script = plain;
        return;
    }
    for (const std::int32_t event :
         {onCreature ? ScriptOf(ScriptEvent::firstActionOnCreature, decision) : plain, plain}) {
        if (!StartScript(agent->GetClassifier(), event)) continue;
        report.script = event;
        return;
    }
    giveUp(DecisionEvent::noScript);
}

// Things may bring their own way of being used.
bool MotorFaculty::StartScriptOfIt(const AgentHandle& it, std::int32_t event) {
    if (!playerChoices.itOverrideScripts || thisGame.dialect == Dialect::Village) return false;
    const Classifier& type = it.GetAgentReference().GetClassifier();
    const auto number = static_cast<std::uint32_t>(event);
    for (const Classifier& key :
         {Classifier(type.family, type.genus, type.species, number),
          Classifier(type.family, type.genus, 0, number), Classifier(type.family, 0, 0, number)}) {
        if (Scriptorium::Current()->Lookup(key)) return StartScript(key, event);
    }
    return false;
}

bool MotorFaculty::StartScript(const Classifier& type, std::int32_t event) {
    const Classifier script(type.family, type.genus, type.species,
                            static_cast<std::uint32_t>(event));
    return agent->ExecuteScriptForClassifierFromAgent(script, agent->GetSelfHandle(),
                                                      VEXOVar::NoParameter,
                                                      VEXOVar::NoParameter) == ScriptStart::Started;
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
    r.Since(ArchiveVersion::MotorSwitch).Int(enabled);
}
PERSISTENT_RECORD(MotorFaculty)
