// Birth, sleep, age and death.

#include <algorithm>

#include "creature/life_faculty.h"
#include "creature/monitor.h"
#include "heredity/history.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"
#include "world/world.h"

namespace {

LifeFaculty& RequireLife(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetLifeFaculty();
}

// Nothing wakes the dead, and zombies stay as they are.
bool CanChange(const LifeFaculty& life) {
    return life.GetState() != LifeFaculty::zombie && life.GetState() != LifeFaculty::dead;
}

}  // namespace

// ---- Birth and age ------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_BORN) =
    "Marks the creature @#TARG@ as born: its age counts from now on (see @#TAGE@), and its life "
    "history and those of its parents tell of the birth.  Call this once, when the creature comes "
    "out of its egg.";
void CreatureHandlers::Command_BORN(VEXOMachine& machine) {
    Creature& creature = RequireCreatureTarg(machine);
    LifeFaculty& life = creature.GetLifeFaculty();
    if (life.born) VEXOMachine::ThrowRunError(RunError::AlreadyBorn);
    life.born = true;

    HistoryStore& histories = World::Current()->GetHistories();
    const std::string child = creature.GetMoniker();
    std::string mother = creature.GetMotherMoniker();
    std::string father = creature.GetFatherMoniker();
    CreatureHistory& history = histories.GetCreatureHistory(child);
    if (!history.events.empty()) {
        const LifeEvent& origin = history.events.front();
        if (origin.type == LifeEvent::conceived || origin.type == LifeEvent::spliced) {
            mother = origin.moniker1;
            father = origin.moniker2;
        }
    }
    history.AddEvent(LifeEvent::born, mother, father);
    histories.GetCreatureHistory(mother).AddEvent(LifeEvent::childBorn, child, father);
    histories.GetCreatureHistory(father).AddEvent(LifeEvent::childBorn, child, mother);
}

HELP(CreatureHandlers, IntegerRV_TAGE) =
    "Returns the age of the creature @#TARG@ in ticks since it was @#BORN@.  It stops with its "
    "death.";
std::int32_t CreatureHandlers::IntegerRV_TAGE(VEXOMachine& machine) {
    return RequireLife(machine).ageInTicks;
}

HELP(CreatureHandlers, Command_AGES) =
    "Lets the creature @#TARG@ grow older by so many stages of life.  A creature that is past the "
    "last one dies.  See also @#CAGE@.";
void CreatureHandlers::Command_AGES(VEXOMachine& machine) {
    const CreatureMonitor::ScriptScope scope(machine);
    constexpr std::int32_t wholeLife = LifeFaculty::senile + 1;
    for (std::int32_t left = std::min(machine.FetchInteger(), wholeLife); left > 0; --left)
        RequireLife(machine).AgeOnce();
}

HELP(CreatureHandlers, IntegerRV_CAGE) =
    "Returns the stage of life of the creature @#TARG@:<br>0 - baby<br>1 - child<br>2 - "
    "adolescent<br>3 - youth<br>4 - adult<br>5 - old<br>6 - senile";
std::int32_t CreatureHandlers::IntegerRV_CAGE(VEXOMachine& machine) {
    return RequireLife(machine).GetStage();
}

HELP(CreatureHandlers, IntegerRV_BVAR) =
    "Returns the variant of the creature @#TARG@, 1 to 8.  Creatures of the same genome but of "
    "different variants can differ, as their genes are made for some variants only.";
std::int32_t CreatureHandlers::IntegerRV_BVAR(VEXOMachine& machine) {
    return RequireLife(machine).variant;
}

// ---- States -------------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_DEAD) =
    "Lets the creature @#TARG@ die.  It runs its script @#Die@, and its body stays until a script "
    "removes it with @#KILL@.";
void CreatureHandlers::Command_DEAD(VEXOMachine& machine) {
    const CreatureMonitor::ScriptScope scope(machine);
    RequireLife(machine).Die();
}

HELP(CreatureHandlers, IntegerRV_DEAD) = "Returns 1 if the creature @#TARG@ is dead, otherwise 0.";
std::int32_t CreatureHandlers::IntegerRV_DEAD(VEXOMachine& machine) {
    return RequireLife(machine).GetState() == LifeFaculty::dead;
}

HELP(CreatureHandlers, Command_ZOMB) =
    "Makes the creature @#TARG@ a zombie (1), which does nothing of its own accord, or alert again "
    "(0).  Scripts can then move it like a puppet.";
void CreatureHandlers::Command_ZOMB(VEXOMachine& machine) {
    const CreatureMonitor::ScriptScope scope(machine);
    constexpr std::int32_t limpPose = 58;
    const bool on = machine.FetchInteger() > 0;
    Creature& creature = RequireCreatureTarg(machine);
    LifeFaculty& life = creature.GetLifeFaculty();
    if (life.GetState() == LifeFaculty::dead) return;
    if (on) {
        life.SetState(LifeFaculty::zombie);
        if (machine.GetOwner() == machine.GetTarg()) return;
        creature.StopAllScripts();
        creature.SetPose(limpPose, 0);
    } else if (life.GetState() == LifeFaculty::zombie) {
        life.SetState(LifeFaculty::alert);
    }
}

HELP(CreatureHandlers, IntegerRV_ZOMB) =
    "Returns 1 if the creature @#TARG@ is a zombie, otherwise 0.  The @#ZOMB@ command makes it "
    "one.";
std::int32_t CreatureHandlers::IntegerRV_ZOMB(VEXOMachine& machine) {
    return RequireLife(machine).GetState() == LifeFaculty::zombie;
}

HELP(CreatureHandlers, Command_ASLP) =
    "Sends the creature @#TARG@ to sleep (1) or wakes it (0).  Zombies and the dead stay as they "
    "are.  Asleep it dreams only when told to: see @#DREA@.";
void CreatureHandlers::Command_ASLP(VEXOMachine& machine) {
    const CreatureMonitor::ScriptScope scope(machine);
    const bool on = machine.FetchInteger() > 0;
    RequireLife(machine).SetAsleep(on);
}

HELP(CreatureHandlers,
     IntegerRV_ASLP) = "Returns 1 if the creature @#TARG@ is asleep, dreaming or not, otherwise 0.";
std::int32_t CreatureHandlers::IntegerRV_ASLP(VEXOMachine& machine) {
    const LifeFaculty::State state = RequireLife(machine).GetState();
    return state == LifeFaculty::asleep || state == LifeFaculty::dreaming;
}

HELP(CreatureHandlers, Command_DREA) =
    "Lets the creature @#TARG@ sleep and dream (1), or sleep without dreams (0).  In dreams "
    "creatures learn their instincts.  Zombies and the dead stay as they are.";
void CreatureHandlers::Command_DREA(VEXOMachine& machine) {
    const CreatureMonitor::ScriptScope scope(machine);
    const bool on = machine.FetchInteger() != 0;
    LifeFaculty& life = RequireLife(machine);
    if (!CanChange(life)) return;
    if (on) {
        life.SetState(LifeFaculty::dreaming);
    } else if (life.GetState() == LifeFaculty::dreaming) {
        life.SetState(LifeFaculty::asleep);
    }
}

HELP(CreatureHandlers,
     IntegerRV_DREA) = "Returns 1 if the creature @#TARG@ is dreaming, otherwise 0.";
std::int32_t CreatureHandlers::IntegerRV_DREA(VEXOMachine& machine) {
    return RequireLife(machine).GetState() == LifeFaculty::dreaming;
}

HELP(CreatureHandlers, Command_UNCS) =
    "Lets the creature @#TARG@ faint (1), or come round (0).  Zombies and the dead stay as they "
    "are.";
void CreatureHandlers::Command_UNCS(VEXOMachine& machine) {
    const CreatureMonitor::ScriptScope scope(machine);
    const bool on = machine.FetchInteger() > 0;
    LifeFaculty& life = RequireLife(machine);
    if (!CanChange(life)) return;
    if (on) {
        life.SetState(LifeFaculty::unconscious);
    } else if (life.GetState() == LifeFaculty::unconscious) {
        life.SetState(LifeFaculty::alert);
    }
}

HELP(CreatureHandlers,
     IntegerRV_UNCS) = "Returns 1 if the creature @#TARG@ is unconscious, otherwise 0.";
std::int32_t CreatureHandlers::IntegerRV_UNCS(VEXOMachine& machine) {
    return RequireLife(machine).GetState() == LifeFaculty::unconscious;
}
