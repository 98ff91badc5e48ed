#include "creature/life_faculty.h"

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain.h"
#include "creature/monitor.h"
#include "creature/motor_faculty.h"
#include "creature/sensory_faculty.h"
#include "heredity/history.h"
#include "world/world.h"

float* LifeFaculty::GetLocusAddress(const LocusName& name) {
    if (name.organ != LocusName::creature || name.locus < 0) return nullptr;
    const auto place = static_cast<std::size_t>(name.locus);
    if (name.tissue == LocusName::immune && place == 0) return deathLocus.GetAddress();
    if (name.kind == LocusName::receptor) {
        const bool ages = name.tissue == LocusName::somatic && place < ageLoci.size();
        return ages ? ageLoci[place].GetAddress() : nullptr;
    }
    return name.tissue == LocusName::sensorimotor && place == 1 ? asleepLocus.GetAddress()
                                                                : nullptr;
}

void LifeFaculty::AddLifeEvent(std::int32_t type) {
    World::Current()
        ->GetHistories()
        .GetCreatureHistory(creature->GetMoniker())
        .AddEvent(type, {}, {});
}

// ---- Ageing -------------------------------------------------------------------------------------

void LifeFaculty::Update() {
    constexpr std::int32_t ticksOfAnUpdate = 4;
    if (born && state != dead) ageInTicks += ticksOfAnUpdate;
    asleepLocus = state == asleep ? 1.0f : 0.0f;
    if (pendingAgeings > 0) {
        if (!creature->PrepareGalleryForStage(stage + 1)) return;
        --pendingAgeings;
        EnterNextStage();
    }
    if (stage > senile) {
        Die(age);
    } else if (ageLoci[static_cast<std::size_t>(stage)] != 0 || IsStarvedOfLife()) {
        AgeOnce();
    }
    if (deathLocus > 0) Die(deathLocusRose);
}

// A rule that worlds may have: who runs out of the chemical of life ages.
bool LifeFaculty::IsStarvedOfLife() {
    constexpr std::int32_t lifeIsNeeded = 2;
    return born && state != dead && (World::Current()->GetMetabolicFairness() & lifeIsNeeded) &&
           creature->GetBiochemistry().levels[Chemicals::life] < 1.0f / 255.0f;
}

void LifeFaculty::AgeOnce() {
    if (stage > senile) {
        Die(age);
    } else if (creature->PrepareGalleryForStage(stage + 1)) {
        EnterNextStage();
    } else if (stage + pendingAgeings <= senile) {
        ++pendingAgeings;
    }
}

void LifeFaculty::EnterNextStage() {
    ++stage;
    creature->ReadFromGenome();
    if (monitor) monitor->Record(AgeingEvent{stage - 1, stage});
    AddLifeEvent(LifeEvent::aged);
    if (stage > senile) Die(age);
}

// ---- States -------------------------------------------------------------------------------------

void LifeFaculty::SetState(State newState) {
    constexpr std::int32_t unconsciousPose = 58;
    if (newState == state) return;
    if (state == alert) LeaveAlertness();
    if (newState == unconscious) {
        agent->StopAllScripts();
        agent->SetPose(unconsciousPose, 0);
    }
    if (newState == dreaming) creature->GetBrain().SetDreaming(true);
    if (newState == alert && (state == asleep || state == dreaming)) {
        creature->GetMotorFaculty().involuntary = MotorFaculty::none;
        agent->StopAllScripts();
    }
    if (state == dreaming) creature->GetBrain().SetDreaming(false);
    RecordState(newState);
}

void LifeFaculty::SetAsleep(bool sleeps) {
    if (state == zombie || state == dead) return;
    if (sleeps) {
        SetState(asleep);
    } else if (state == asleep || state == dreaming) {
        SetState(alert);
    }
}

void LifeFaculty::LeaveAlertness() {
    creature->GetMotorFaculty().decision = MotorFaculty::none;
    creature->SetActionWithoutIt(true);
    creature->StopAnimation();
}

void LifeFaculty::RecordState(State newState) {
    if (monitor) monitor->RecordLifeState(state, newState);
    state = newState;
}

void LifeFaculty::Die(Cause cause) {
    if (state == dead) return;
    const AgentHandle self = agent->GetSelfHandle();
    if (const AgentHandle carried = agent->GetCarried(); carried.IsLive()) {
        carried.GetAgentReference().DropFromCarrier(self, VEXOVar::NoParameter,
                                                    VEXOVar::NoParameter, false);
    }
    if (self.IsLive()) {
        self.GetAgentReference().StopHoldingHands(self, VEXOVar::NoParameter, VEXOVar::NoParameter);
    }
    // The scripts that this ran may have done the rest.
    if (state == dead || !self.IsLive()) return;

    for (const AgentHandle& other : AgentManager::Instance().GetCreatures()) {
        if (other.IsLive()) other.GetCreatureReference().GetSensoryFaculty().ForgetDead(self);
    }
    if (state == alert) LeaveAlertness();
    if (state == dreaming) creature->GetBrain().SetDreaming(false);
    if (monitor) monitor->lifeChangeCause = cause;
    RecordState(dead);
    if (monitor) monitor->lifeChangeCause = unknown;
    // While there is somebody who can have died: the script may end the creature.
    AddLifeEvent(LifeEvent::died);
    agent->StopAllScripts();
    agent->ExecuteScriptForEventFromAgent(ScriptEvent::death, self, VEXOVar::NoParameter,
                                          VEXOVar::NoParameter);
    if (self.IsLive()) creature->SetEyesOpen(false);
}

// ---- Saving -------------------------------------------------------------------------------------

template <class Record>
void LifeFaculty::Describe(Record& r) {
    DescribeFaculty(r);
    r.Value(asleepLocus);
    r.Value(deathLocus);
    for (Locus& locus : ageLoci)
        r.Value(locus);
    r.Int(sex);
    r.Int(stage);
    r.Int(variant);
    r.Int(ageInTicks);
    r.Short(state);
    r.Int(born);
    if (stage < 0 || stage > senile + 1 || state < zombie || state > dead) {
        throw VivarionsArchive::Exception("A creature in the archive is damaged");
    }
}
PERSISTENT_RECORD(LifeFaculty)
