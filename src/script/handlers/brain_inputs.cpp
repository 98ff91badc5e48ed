// What scripts put into a brain and ask of it, apart from dumps.

#include "creature/brain/brain.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"

HELP(CreatureHandlers, Command_SPNL) =
    "Adds a value to what a neuron of the creature @#TARG@ gets at the next update of its brain.  "
    "The lobe is named by its four characters, such as \"driv\".  Nothing happens where there is "
    "no such neuron.";
void CreatureHandlers::Command_SPNL(VEXOMachine& machine) {
    const std::string lobe = machine.FetchString();
    const std::int32_t neuron = machine.FetchInteger();
    RequireCreatureTarg(machine);
    const float value = machine.FetchFloat();
    RequireCreatureTarg(machine).GetBrain().AddLobeInput(lobe, neuron, value);
}

HELP(CreatureHandlers, IntegerRV_INSHash) =
    "Returns how many instincts the creature @#TARG@ has still to learn in its dreams.  See also "
    "@#MON: INSQ@ and @#DREA@.";
std::int32_t CreatureHandlers::IntegerRV_INSHash(VEXOMachine& machine) {
    return static_cast<std::int32_t>(RequireCreatureTarg(machine).GetBrain().GetInstincts().size());
}
