// What a creature feels, attends to and does.

#include "creature/biochemistry/biochemistry.h"
#include "creature/monitor.h"
#include "creature/motor_faculty.h"
#include "creature/sensory_faculty.h"
#include "foundation/debug_aids.h"
#include "foundation/random.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"
#include "world/world.h"

// ---- Attention and actions ----------------------------------------------------------------------

HELP(CreatureHandlers, IntegerRV_ATTN) =
    "Returns the category of agents that the creature @#TARG@ pays attention to; -1 for none.  "
    "@#CATX@ names it, and @#IITT@ returns the agent itself.";
std::int32_t CreatureHandlers::IntegerRV_ATTN(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetMotorFaculty().attention;
}

HELP(CreatureHandlers, IntegerRV_DECN) =
    "Returns what the creature @#TARG@ has decided to do: the number of its script less 16 (see "
    "@#Script Numbers@), or -1.";
std::int32_t CreatureHandlers::IntegerRV_DECN(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetMotorFaculty().decision;
}

HELP(CreatureHandlers, IntegerRV_INVO) =
    "Returns the involuntary action that the creature @#TARG@ is at: the number of its script less "
    "64 (see @#Script Numbers@), or -1 for none.";
std::int32_t CreatureHandlers::IntegerRV_INVO(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetMotorFaculty().involuntary;
}

HELP(CreatureHandlers, Command_LTCY) =
    "Keeps the creature @#TARG@ from an involuntary action, 0 to 7, for a while: a random number "
    "between min and max, 0 to 255, of its updates, of which there is one in four ticks.";
void CreatureHandlers::Command_LTCY(VEXOMachine& machine) {
    const auto action = static_cast<std::size_t>(machine.FetchInteger());
    const std::int32_t minimum = machine.FetchInteger();
    const std::int32_t maximum = machine.FetchInteger();
    if (action >= MotorFaculty::involuntaryActionCount)
        VEXOMachine::ThrowRunError(RunError::BadLatency);
    RequireCreatureTarg(machine).GetMotorFaculty().involuntaryActions[action].latency =
        static_cast<std::uint8_t>(RandomGenerator::InRange(minimum, maximum));
}

HELP(CreatureHandlers, AgentRV_IITT) =
    "Returns the agent that the creature @#TARG@ pays attention to, or @#NULL@.  In the creature's "
    "own scripts this is @#_IT_@.";
AgentHandle CreatureHandlers::AgentRV_IITT(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetItAgent();
}

HELP(CreatureHandlers, AgentRV_SEEN) =
    "Returns the agent of a category (see @#CATI@) that the creature @#TARG@ has in mind, or "
    "@#NULL@.  That is the one it would act on if it attended to the category.";
AgentHandle CreatureHandlers::AgentRV_SEEN(VEXOMachine& machine) {
    RequireCreatureTarg(machine);
    const std::int32_t category = machine.FetchInteger();
    return RequireCreatureTarg(machine).GetSensoryFaculty().GetAgentInMind(category);
}

namespace {

// Null where there is no such category.
std::int32_t* FindAlgorithm(VEXOMachine& machine, std::int32_t category) {
    auto& algorithms = RequireCreatureTarg(machine).GetSensoryFaculty().categoryAlgorithms;
    const auto place = static_cast<std::size_t>(category);
    return place < algorithms.size() ? &algorithms[place] : nullptr;
}

}  // namespace

HELP(CreatureHandlers, Command_CALG) =
    "Choose how a creature (TARG) decides which particular object in a category to look at.  "
    "PICK_NEAREST_IN_X_DIRECTION=0, PICK_A_RANDOM_ONE=1, PICK_NEAREST_IN_CURRENT_ROOM=2, "
    "PICK_NEAREST_TO_GROUND=3, PICK_RANDOM_NEAREST_IN_X_DIRECTION=4.";
void CreatureHandlers::Command_CALG(VEXOMachine& machine) {
    const std::int32_t category = machine.FetchInteger();
    const std::int32_t algorithm = machine.FetchInteger();
    if (std::int32_t* stored = FindAlgorithm(machine, category)) *stored = algorithm;
}

HELP(CreatureHandlers, IntegerRV_CALG) =
    "Returns how the creature @#TARG@ decides which agent of a category to look at: see the "
    "@#CALG@ command.  -1 when there is no such category.";
std::int32_t CreatureHandlers::IntegerRV_CALG(VEXOMachine& machine) {
    const std::int32_t* stored = FindAlgorithm(machine, machine.FetchInteger());
    return stored ? *stored : -1;
}

HELP(CreatureHandlers, Command_DSEE) =
    "Frames all agents that creatures have in mind (1), or none (0).  Those that they attend to "
    "are red.";
void CreatureHandlers::Command_DSEE(VEXOMachine& machine) {
    debugAids.attentionHighlight = machine.FetchInteger() != 0;
}

// ---- Drives and other loci ----------------------------------------------------------------------

HELP(CreatureHandlers, FloatRV_DRIV) =
    "Returns a drive of the creature @#TARG@, 0 to 19: from 0.0 when it is satisfied to 1.0.  The "
    "@#DRIV@ command changes it.";
float CreatureHandlers::FloatRV_DRIV(VEXOMachine& machine) {
    RequireCreatureTarg(machine);
    const std::int32_t drive = machine.FetchInteger();
    const float level = RequireCreatureTarg(machine).GetDriveLevel(drive);
    if (level <= -1) VEXOMachine::ThrowRunError(RunError::NoDrive);
    return level;
}

HELP(CreatureHandlers, Command_DRIV) =
    "Adjusts a drive of the creature @#TARG@, 0 to 19, by -1.0 to 1.0.  It learns from that, as if "
    "@#OWNR@ had done it.  Nothing happens without a creature or such a drive.";
void CreatureHandlers::Command_DRIV(VEXOMachine& machine) {
    const std::int32_t drive = machine.FetchInteger();
    const float amount = machine.FetchFloat();
    if (!machine.GetTarg().IsCreatureAgent()) return;
    Creature& creature = machine.GetTarg().GetCreatureAgentReference();
    SensoryFaculty& senses = creature.GetSensoryFaculty();
    const auto place = static_cast<std::size_t>(drive);
    if (place >= senses.driveChemicals.size() || !Chemicals::Exists(senses.driveChemicals[place]))
        return;
    const std::int32_t chemical = senses.driveChemicals[place];
    const CreatureMonitor::ScriptScope script(machine);
    CreatureMonitor* const monitor = creature.GetMonitor();
    const CreatureMonitor::SourceScope source(monitor,
                                              script.GetSource(ChemicalChangeSource::scriptDrive));
    const float& level = creature.GetBiochemistry().levels[static_cast<std::size_t>(chemical)];
    const float before = level;
    const DriveChangeResult result =
        senses.ApplyDriveChange(chemical, amount, GetRunningEvent(machine), machine.GetOwner());
    if (!monitor) return;
    monitor->Record(
        DriveEvent{drive,
                   chemical,
                   amount,
                   level - before,
                   {result.code, result.drive, result.expectedScript, result.actualScript}});
}

HELP(CreatureHandlers, IntegerRV_DRVBang) =
    "Returns the number of the drive that is highest in the creature @#TARG@.  Of equal ones it is "
    "the first.";
std::int32_t CreatureHandlers::IntegerRV_DRVBang(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).FindHighestDrive();
}

namespace {

LocusName FetchLocusName(VEXOMachine& machine) {
    LocusName name;
    name.kind = machine.FetchInteger();
    name.organ = machine.FetchInteger();
    name.tissue = machine.FetchInteger();
    name.locus = machine.FetchInteger();
    return name;
}

float& RequireLocus(Creature& creature, const LocusName& name) {
    float* const locus = creature.GetLocusAddress(name);
    if (locus == creature.GetSpareLocus()) VEXOMachine::ThrowRunError(RunError::NoLocus);
    return *locus;
}

}  // namespace

HELP(CreatureHandlers, Command_LOCI) =
    "Sets a locus of the creature @#TARG@: a number at which its chemistry touches brain and body. "
    " See @#Receptor Locus Numbers@ (type 0) and @#Emitter Locus Numbers@ (type 1) for what there "
    "is.";
void CreatureHandlers::Command_LOCI(VEXOMachine& machine) {
    const LocusName name = FetchLocusName(machine);
    Creature& creature = RequireCreatureTarg(machine);
    const AgentHandle held = &creature;
    const float value = machine.FetchFloat();
    RequireLocus(creature, name) = value;
}

HELP(CreatureHandlers,
     FloatRV_LOCI) = "Returns a locus of the creature @#TARG@: see the @#LOCI@ command.";
float CreatureHandlers::FloatRV_LOCI(VEXOMachine& machine) {
    const LocusName name = FetchLocusName(machine);
    return RequireLocus(RequireCreatureTarg(machine), name);
}

// ---- Which creature -----------------------------------------------------------------------------

HELP(CreatureHandlers, IntegerRV_CREA) = "Returns 1 if the agent is a creature, otherwise 0.";
std::int32_t CreatureHandlers::IntegerRV_CREA(VEXOMachine& machine) {
    return machine.FetchAgent().IsCreatureAgent();
}

HELP(CreatureHandlers, Command_MIRL) =
    "Selects the creature that the player's views and commands are about, or none with @#NULL@.  "
    "All agents then run their script @#Selected Creature Changed@.";
void CreatureHandlers::Command_MIRL(VEXOMachine& machine) {
    AgentHandle creature = machine.FetchAgent();
    if (creature.IsValid() && !creature.IsCreatureAgent())
        VEXOMachine::ThrowRunError(RunError::CantSelect);
    World::Current()->SetSelectedCreature(creature);
}
