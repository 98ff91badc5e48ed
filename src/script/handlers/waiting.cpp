#include "foundation/random.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"

HELP(GeneralHandlers, Command_WAIT) =
    "Blocks the script for the given number of ticks, at least one.  Ends the effect of @#INST@.  "
    "An error in scripts that run in one go, such as injected ones.";
void GeneralHandlers::Command_WAIT(VEXOMachine& machine) {
    if (machine.IsBlocked()) {
        const std::int32_t left = machine.PopInteger();
        if (left <= 1) {
            machine.Unblock();
        } else {
            machine.PushInteger(left - 1);
        }
        return;
    }
    const std::int32_t ticks = machine.FetchInteger();
    machine.PushInteger(std::max(ticks, 1));
    machine.Block();
}

HELP(GeneralHandlers, IntegerRV_RAND) =
    "Returns a random integer between value1 and value2 inclusive of both values.  You can use "
    "negative values, and have them either way round.";
std::int32_t GeneralHandlers::IntegerRV_RAND(VEXOMachine& machine) {
    const std::int32_t value1 = machine.FetchInteger();
    const std::int32_t value2 = machine.FetchInteger();
    return RandomGenerator::InRange(value1, value2);
}

HELP(GeneralHandlers, FloatRV_RNDF) =
    "Returns a random float between value1 and value2, either of which may be the larger one.  See "
    "also @#RAND@.";
float GeneralHandlers::FloatRV_RNDF(VEXOMachine& machine) {
    const float value1 = machine.FetchFloat();
    const float value2 = machine.FetchFloat();
    return RandomGenerator::FloatInRange(value1, value2);
}
