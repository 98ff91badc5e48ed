#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "foundation/numbers.h"
#include "foundation/random.h"
#include "platform/virtual_keys.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"

namespace {

Point GetMouseInWorld() {
    const Vector2 mouse = inputEventQueue.GetMousePosition();
    return MainCamera::Instance().ScreenToWorld({ToInt32(mouse.x), ToInt32(mouse.y)});
}

}  // namespace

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

HELP(GeneralHandlers, IntegerRV_KEYD) =
    "Returns 1 if the key with the given code is held down or was tapped since the last tick, 0 if "
    "not.  Letters and digits have the codes of their capital characters, the arrows 37 to 40, "
    "Shift 16, Ctrl 17 and Alt 18.";
std::int32_t GeneralHandlers::IntegerRV_KEYD(VEXOMachine& machine) {
    const std::int32_t key = machine.FetchInteger();
    return IsKeyDown(key) || inputEventQueue.WasPressed(key);
}

HELP(GeneralHandlers, StringRV_CHAR) =
    "Returns the character that the player typed last, as a string.  Useful in the script @#Raw "
    "Translated Char@.  An empty string when there is none.";
void GeneralHandlers::StringRV_CHAR(VEXOMachine&, std::string& result) {
    const std::int32_t code = inputEventQueue.lastCharacter;
    if (code >= 1 && code <= 255) result.assign(1, static_cast<char>(code));
}

HELP(GeneralHandlers,
     IntegerRV_MOPX) = "Returns the x position of the mouse in the world, through the main camera.";
std::int32_t GeneralHandlers::IntegerRV_MOPX(VEXOMachine&) {
    return GetMouseInWorld().x;
}

HELP(GeneralHandlers,
     IntegerRV_MOPY) = "Returns the y position of the mouse in the world, through the main camera.";
std::int32_t GeneralHandlers::IntegerRV_MOPY(VEXOMachine&) {
    return GetMouseInWorld().y;
}

HELP(GeneralHandlers, FloatRV_MOVX) =
    "Returns how fast the mouse moves to the right, in pixels of the window for each tick: the "
    "mean of the last three ticks.";
float GeneralHandlers::FloatRV_MOVX(VEXOMachine&) {
    return inputEventQueue.GetMouseVelocity().x;
}

HELP(GeneralHandlers, FloatRV_MOVY) =
    "Returns how fast the mouse moves down, in pixels of the window for each tick: the mean of the "
    "last three ticks.";
float GeneralHandlers::FloatRV_MOVY(VEXOMachine&) {
    return inputEventQueue.GetMouseVelocity().y;
}
