// What creatures know and say.

#include "creature/linguistic_faculty.h"
#include "creature/sensory_faculty.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"

HELP(CreatureHandlers, Command_VOCB) =
    "Makes the creature @#TARG@ know all words at once, as the catalogue has them.  A name that it "
    "has already begun to learn stays.";
void CreatureHandlers::Command_VOCB(VEXOMachine& machine) {
    RequireCreatureTarg(machine).GetLinguisticFaculty().LearnAllWords();
}

HELP(CreatureHandlers,
     Command_SAYN) = "Lets the creature @#TARG@ say what it needs most, in a little while.";
void CreatureHandlers::Command_SAYN(VEXOMachine& machine) {
    RequireCreatureTarg(machine).GetLinguisticFaculty().ExpressNeed(
        LinguisticFaculty::anyDrive, LinguisticFaculty::usualDelay, false);
}

namespace {

// A creature or the hand that a command is about, or null.
AgentHandle FetchIndividual(VEXOMachine& machine) {
    AgentHandle agent = machine.FetchAgent();
    return agent.IsCreatureAgent() || agent.IsPointerAgent() ? agent : AgentHandle();
}

}  // namespace

HELP(CreatureHandlers, Command_LIKE) =
    "Lets the creature @#TARG@ say what it thinks of another one, or of the hand.  It says nothing "
    "about strangers, or what it needs if it isn't sure.";
void CreatureHandlers::Command_LIKE(VEXOMachine& machine) {
    RequireCreatureTarg(machine);
    const AgentHandle other = FetchIndividual(machine);
    RequireCreatureTarg(machine).GetLinguisticFaculty().StateOpinionAbout(
        other, LinguisticFaculty::usualDelay, false);
}

HELP(CreatureHandlers, Command_FORF) =
    "Lets the creature @#TARG@ learn from what just happened whether another one, or the hand, is "
    "a friend or a foe.  It has to know that one already.";
void CreatureHandlers::Command_FORF(VEXOMachine& machine) {
    RequireCreatureTarg(machine);
    const AgentHandle other = FetchIndividual(machine);
    RequireCreatureTarg(machine).GetSensoryFaculty().LearnAbout(other);
}
