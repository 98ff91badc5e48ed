// What scripts let creatures feel and hear. Of each command there are four: for those who hear the
// sender, who see him, who touch him, and for one creature.

#include "agents/agent_categories.h"
#include "creature/monitor.h"
#include "creature/sensory_faculty.h"
#include "creature/stimulus.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"

namespace {

Stimulus BeginStimulus(VEXOMachine& machine, Stimulus::Delivery mode) {
    Stimulus stimulus;
    stimulus.deliveryMode = mode;
    stimulus.scriptNumber = GetRunningEvent(machine);
    if (mode == Stimulus::target) stimulus.to = machine.FetchAgent();
    return stimulus;
}

Stimulus BeginStimulusOfOwner(VEXOMachine& machine, Stimulus::Delivery mode) {
    if (mode != Stimulus::target) RequireOwner(machine);
    return BeginStimulus(machine, mode);
}

void Send(Stimulus stimulus, const AgentHandle& from) {
    stimulus.from = from;
    // What is sent to everybody is about the sender.
    if (stimulus.deliveryMode != Stimulus::target) stimulus.nounId = GetCategoryIdOfAgent(from);
    DeliverStimulus(stimulus);
}

void SendStimulus(VEXOMachine& machine, Stimulus::Delivery mode) {
    const CreatureMonitor::ScriptScope scope(machine);
    Stimulus stimulus = BeginStimulusOfOwner(machine, mode);
    stimulus.stimulusNumber = machine.FetchInteger();
    stimulus.strength = machine.FetchFloat();
    if (stimulus.strength == 0) {
        stimulus.strength = 1;
        stimulus.noLearning = true;
    }
    Send(std::move(stimulus), machine.GetOwner());
}

void SendUrge(VEXOMachine& machine, Stimulus::Delivery mode) {
    const CreatureMonitor::ScriptScope scope(machine);
    Stimulus stimulus = BeginStimulusOfOwner(machine, mode);
    if (mode == Stimulus::target) stimulus.nounId = machine.FetchInteger();
    stimulus.nounStim = machine.FetchFloat();
    stimulus.verbId = machine.FetchInteger();
    stimulus.verbStim = machine.FetchFloat();
    Send(std::move(stimulus), machine.GetTarg());
}

void SendChemicals(VEXOMachine& machine, Stimulus::Delivery mode) {
    const CreatureMonitor::ScriptScope scope(machine);
    Stimulus stimulus = BeginStimulusOfOwner(machine, mode);
    for (std::size_t i = 0; i < stimulus.chemical.size(); ++i) {
        stimulus.chemical[i] = ChemicalFromGeneByte(machine.FetchInteger());
        stimulus.amount[i] = machine.FetchFloat();
    }
    Send(std::move(stimulus), machine.GetOwner());
}

void SendOrder(VEXOMachine& machine, Stimulus::Delivery mode) {
    const CreatureMonitor::ScriptScope scope(machine);
    Stimulus stimulus = BeginStimulus(machine, mode);
    stimulus.sentence = machine.FetchString();
    Send(std::move(stimulus), machine.GetTarg());
}

}  // namespace

// ---- Stimuli ------------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_STIM_SHOU) =
    "Shout a stimulus to all vivarions who can hear @#OWNR@.  The strength is a multiplier for "
    "the stimulus.  Set to 1 for a default stimulation, 2 for a stronger stimulation and so on.  "
    "It is important you use this, rather than send several stims, as it affects learning.  Set "
    "strength to 0 to prevent learning altogether, and send a strength 1 chemical change.  See "
    "the table of @#Stimulus Numbers@.";
void CreatureHandlers::Command_STIM_SHOU(VEXOMachine& machine) {
    SendStimulus(machine, Stimulus::hearing);
}

HELP(CreatureHandlers, Command_STIM_SIGN) =
    "Sends a stimulus to all creatures that can see @#OWNR@.  See @#STIM SHOU@.";
void CreatureHandlers::Command_STIM_SIGN(VEXOMachine& machine) {
    SendStimulus(machine, Stimulus::seeing);
}

HELP(CreatureHandlers, Command_STIM_TACT) =
    "Sends a stimulus to all creatures that touch @#OWNR@.  See @#STIM SHOU@.";
void CreatureHandlers::Command_STIM_TACT(VEXOMachine& machine) {
    SendStimulus(machine, Stimulus::touching);
}

HELP(CreatureHandlers, Command_STIM_WRIT) =
    "Sends a stimulus from @#OWNR@ to one creature, wherever it is.  See @#STIM SHOU@.";
void CreatureHandlers::Command_STIM_WRIT(VEXOMachine& machine) {
    SendStimulus(machine, Stimulus::target);
}

// ---- Urges --------------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_URGE_SHOU) =
    "Urges all creatures that can hear @#TARG@ to do something with it.  The strengths say how "
    "much they want to attend to it and to do the verb: from -1 to 1 they are one reason among "
    "others, above 1 there is no choice.  A strength above 1 with verb -1 gives the choice back.  "
    "The verb is the number of the creature's script less 16 (see @#Script Numbers@).";
void CreatureHandlers::Command_URGE_SHOU(VEXOMachine& machine) {
    SendUrge(machine, Stimulus::hearing);
}

HELP(CreatureHandlers, Command_URGE_SIGN) =
    "Urges all creatures that can see @#TARG@ to do something with it.  See @#URGE SHOU@.";
void CreatureHandlers::Command_URGE_SIGN(VEXOMachine& machine) {
    SendUrge(machine, Stimulus::seeing);
}

HELP(CreatureHandlers, Command_URGE_TACT) =
    "Urges all creatures that touch @#TARG@ to do something with it.  See @#URGE SHOU@.";
void CreatureHandlers::Command_URGE_TACT(VEXOMachine& machine) {
    SendUrge(machine, Stimulus::touching);
}

HELP(CreatureHandlers, Command_URGE_WRIT) =
    "Urges one creature to do something with agents of a category, whatever that is; -1 stands for "
    "none.  See @#URGE SHOU@ and @#CATI@.";
void CreatureHandlers::Command_URGE_WRIT(VEXOMachine& machine) {
    SendUrge(machine, Stimulus::target);
}

// ---- Chemicals ----------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_SWAY_SHOU) =
    "Adjusts four drives of all creatures that can hear @#OWNR@, each by -1.0 to 1.0.  They learn "
    "from it.  Drive 255 stands for none.  Numbers from 108 on mean chemicals, from chemical 1 on.";
void CreatureHandlers::Command_SWAY_SHOU(VEXOMachine& machine) {
    SendChemicals(machine, Stimulus::hearing);
}

HELP(CreatureHandlers, Command_SWAY_SIGN) =
    "Adjusts four drives of all creatures that can see @#OWNR@.  See @#SWAY SHOU@.";
void CreatureHandlers::Command_SWAY_SIGN(VEXOMachine& machine) {
    SendChemicals(machine, Stimulus::seeing);
}

HELP(CreatureHandlers, Command_SWAY_TACT) =
    "Adjusts four drives of all creatures that touch @#OWNR@.  See @#SWAY SHOU@.";
void CreatureHandlers::Command_SWAY_TACT(VEXOMachine& machine) {
    SendChemicals(machine, Stimulus::touching);
}

HELP(CreatureHandlers, Command_SWAY_WRIT) =
    "Adjusts four drives of one creature, on behalf of @#OWNR@.  See @#SWAY SHOU@.";
void CreatureHandlers::Command_SWAY_WRIT(VEXOMachine& machine) {
    SendChemicals(machine, Stimulus::target);
}

// ---- Words --------------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_ORDR_SHOU) =
    "Lets @#TARG@ say something to all creatures that can hear it.  From the hand they take it for "
    "a command, a question, praise or blame; from a thing they learn what that is called.  "
    "\"learn noun 24 ball\" teaches them a word of the lists verb, noun, drive, special, "
    "qualifier, personal and nice_drive, and \"perfect\" in place of \"learn\" makes them know it "
    "at once.";
void CreatureHandlers::Command_ORDR_SHOU(VEXOMachine& machine) {
    SendOrder(machine, Stimulus::hearing);
}

HELP(CreatureHandlers, Command_ORDR_SIGN) =
    "Lets @#TARG@ say something to all creatures that can see it.  See @#ORDR SHOU@.";
void CreatureHandlers::Command_ORDR_SIGN(VEXOMachine& machine) {
    SendOrder(machine, Stimulus::seeing);
}

HELP(CreatureHandlers, Command_ORDR_TACT) =
    "Lets @#TARG@ say something to all creatures that touch it.  See @#ORDR SHOU@.";
void CreatureHandlers::Command_ORDR_TACT(VEXOMachine& machine) {
    SendOrder(machine, Stimulus::touching);
}

HELP(CreatureHandlers,
     Command_ORDR_WRIT) = "Lets @#TARG@ say something to one creature.  See @#ORDR SHOU@.";
void CreatureHandlers::Command_ORDR_WRIT(VEXOMachine& machine) {
    SendOrder(machine, Stimulus::target);
}
