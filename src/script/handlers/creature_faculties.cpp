// Switching a creature's faculties, and teaching its brain.

#include <algorithm>

#include "creature/brain/brain.h"
#include "creature/motor_faculty.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"

namespace {

// TARG's faculty; null when there is none of that number.
Faculty* FindFaculty(VEXOMachine& machine, std::int32_t number) {
    // Comes before the test of the number, so the need for a creature as TARG holds even for a
    // number that no faculty has.
    Creature& creature = RequireCreatureTarg(machine);
    // The negative test has to come first, since the cast would turn -1 into a huge number. The
    // number facultyCount itself is already out of range.
    if (number < 0 || static_cast<std::size_t>(number) >= facultyCount) return nullptr;
    return &creature.GetFaculty(static_cast<FacultyNumber>(number));
}

// Shared by MIND and MOTR. Any number but 0 switches on, so 2 and -1 count as 1.
void Switch(VEXOMachine& machine, FacultyNumber faculty) {
    const bool on = machine.FetchInteger() != 0;
    RequireCreatureTarg(machine).GetFaculty(faculty).enabled = on;
}

// Only reads the winner that the lobe holds at present; the brain isn't updated for it.
std::int32_t GetWinner(VEXOMachine& machine, std::string_view lobe) {
    return RequireCreatureTarg(machine).GetBrain().GetLobeFromToken(lobe).GetWinner();
}

}  // namespace

HELP(CreatureHandlers, Command_SOUL) =
    "Enable (1) or disable (0) the update on the creature's faculty as given by type id as "
    "follows: Sensory Faculty (0), Brain (1), Motor Faculty (2), Linguistic Faculty (3), "
    "Biochemistry (4), Reproductive Faculty (5), Expressive Faculty (6), Music Faculty (7), Life "
    "Faculty (8)";
// Both operands are read before the lookup, so a number without a faculty skips the change but not
// the rest of the script's operands.
void CreatureHandlers::Command_SOUL(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const bool on = machine.FetchInteger() != 0;
    if (Faculty* faculty = FindFaculty(machine, number)) faculty->enabled = on;
}

HELP(CreatureHandlers, IntegerRV_SOUL) =
    "Returns 1 when a faculty of the creature @#TARG@ is enabled, 0 when it is disabled, and -1 "
    "when there is no such faculty.  The @#SOUL@ command lists them.";
// The flag turns into 1 or 0 beside the -1, which leaves three distinct answers.
std::int32_t CreatureHandlers::IntegerRV_SOUL(VEXOMachine& machine) {
    const Faculty* faculty = FindFaculty(machine, machine.FetchInteger());
    return faculty ? faculty->enabled : -1;
}

HELP(CreatureHandlers, Command_STEP) =
    "Updates a faculty of the creature @#TARG@ once, also one that is disabled.  The @#SOUL@ "
    "command lists them; other numbers do nothing.";
// Calls Update directly and never looks at the enabled flag, which also stays as it is.
void CreatureHandlers::Command_STEP(VEXOMachine& machine) {
    if (Faculty* faculty = FindFaculty(machine, machine.FetchInteger())) faculty->Update();
}

HELP(CreatureHandlers, Command_MIND) =
    "Enables (1) or disables (0) the brain of the creature @#TARG@, as @#SOUL@ 1 does.  Without "
    "it, the creature goes on with what it was doing.";
void CreatureHandlers::Command_MIND(VEXOMachine& machine) {
    Switch(machine, FacultyNumber::brain);
}

HELP(CreatureHandlers,
     IntegerRV_MIND) = "Returns 1 when the brain of the creature @#TARG@ is enabled, otherwise 0.";
std::int32_t CreatureHandlers::IntegerRV_MIND(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetBrain().enabled;
}

HELP(CreatureHandlers, Command_MOTR) =
    "Enables (1) or disables (0) the motor faculty of the creature @#TARG@, as @#SOUL@ 2 does.  "
    "Without it, the creature doesn't act on what its brain decides.";
void CreatureHandlers::Command_MOTR(VEXOMachine& machine) {
    Switch(machine, FacultyNumber::motor);
}

HELP(CreatureHandlers, IntegerRV_MOTR) =
    "Returns 1 when the motor faculty of the creature @#TARG@ is enabled, otherwise 0.";
std::int32_t CreatureHandlers::IntegerRV_MOTR(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetMotorFaculty().enabled;
}

// ---- The brain ----------------------------------------------------------------------------------

HELP(CreatureHandlers, IntegerRV_BRAT) =
    "Returns the number of the neuron that won in the lobe \"attn\" of the creature @#TARG@: the "
    "category of agents that its brain attends to.  @#ATTN@ is what the creature makes of it.";
std::int32_t CreatureHandlers::IntegerRV_BRAT(VEXOMachine& machine) {
    return GetWinner(machine, "attn");
}

HELP(CreatureHandlers, IntegerRV_BRDC) =
    "Returns the number of the neuron that won in the lobe \"decn\" of the creature @#TARG@: what "
    "its brain has decided to do.  @#DECN@ is what the creature makes of it.";
std::int32_t CreatureHandlers::IntegerRV_BRDC(VEXOMachine& machine) {
    return GetWinner(machine, "decn");
}

HELP(CreatureHandlers, Command_DOIN) =
    "Lets the creature @#TARG@ dream at once, for as many updates of its brain: each teaches it "
    "one of its instincts.  When none is left, it tries out one of its drives each time, and after "
    "the last it thinks as if it were awake.";
// TARG is required twice: first before the operand is read, then again for the brain, so that the
// reference is taken from the creature that is TARG once the operand has been fetched.
void CreatureHandlers::Command_DOIN(VEXOMachine& machine) {
    RequireCreatureTarg(machine);
    const std::int32_t count = machine.FetchInteger();
    Brain& brain = RequireCreatureTarg(machine).GetBrain();
    // Lives until the end of the command and so spans all the brain updates below.
    const CreatureMonitor::ScriptScope script(machine);
    constexpr std::int32_t most = 10'000;  // the game waits for it
    brain.SetDreaming(true);
    // A count of 25000 is cut to 10000 updates, while 0 or a negative count runs none. The loop
    // has to lie between the two SetDreaming calls, as the updates count as dreams only while that
    // state is on.
    for (std::int32_t left = std::min(count, most); left > 0; --left)
        brain.Update();
    brain.SetDreaming(false);
}

HELP(CreatureHandlers, Command_ADIN) =
    "Gives the creature @#TARG@ a new instinct, to be learnt in its next dream: that doing verb to "
    "an agent of the category noun lowers the drive by the qualifier, from -1.0 to 1.0.  The verb "
    "is the number of a neuron in the lobe \"decn\".  More than 255 instincts can't wait.";
// The operands come as verb, noun, qualifier and drive. Each is fetched in a statement of its own,
// which fixes that order; fetches joined as arguments of one call could run in another. If one of
// them throws, the unique_ptr frees the unfinished instinct.
void CreatureHandlers::Command_ADIN(VEXOMachine& machine) {
    RequireCreatureTarg(machine);
    auto instinct = std::make_unique<Instinct>();
    instinct->decision = machine.FetchInteger();
    // The first input pairs the category with the lobe it belongs to. The other inputs keep what a
    // new Instinct starts with.
    instinct->inputs[0] = {machine.FetchInteger(), "noun"};
    // The sign is turned round because scripts state how far the drive falls, while the instinct
    // stores the change: a qualifier of 0.5 becomes -0.5, and -0.5, which raises the drive,
    // becomes 0.5.
    instinct->amount = -machine.FetchFloat();
    instinct->drive = machine.FetchInteger();
    // Looked up only after the last operand, so the instinct goes to the creature that is TARG by
    // then.
    Brain& brain = RequireCreatureTarg(machine).GetBrain();
    // A plain pointer that owns nothing. It has to be set before the next line, which gives the
    // instinct away and leaves the local pointer null.
    instinct->brain = &brain;
    brain.AddInstinct(std::move(instinct));
}
