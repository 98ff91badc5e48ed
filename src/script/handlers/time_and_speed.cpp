#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <clocale>
#include <ctime>

#include "foundation/app_requests.h"
#include "foundation/game_time.h"
#include "foundation/player_choices.h"
#include "foundation/strings.h"
#include "platform/system_text.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"
#include "world/world.h"

namespace {

std::tm LocalTime(std::time_t time) {
    const std::tm* local = std::localtime(&time);
    return local ? *local : std::tm{};
}

}  // namespace

HELP(GeneralHandlers, IntegerRV_RTIM) =
    "Returns the current real world time.  This is measured in seconds since midnight, 1 January "
    "1970 in UTC. To display, use @#RTIF@.";
std::int32_t GeneralHandlers::IntegerRV_RTIM(VEXOMachine&) {
    return static_cast<std::int32_t>(std::time(nullptr));
}

HELP(GeneralHandlers, StringRV_RTIF) =
    "Converts a real world time, as from @#RTIM@, to text in the local time zone.  Format holds "
    "text with codes in it:<br>%a %A - day of the week, short and long<br>%b %B - month, short and "
    "long<br>%c - date and time, %x - date, %X - time, as usual in the player's language<br>%d - "
    "day of the month<br>%H %I %p - hour of 24, hour of 12, AM or PM<br>%j - day of the year<br>%m "
    "- month<br>%M %S - minute, second<br>%U %W - week of the year, from Sunday and from "
    "Monday<br>%w - day of the week, 0 is Sunday<br>%y %Y - year without and with its "
    "century<br>%Z - time zone<br>%% - a percent sign<p>For example \"[%d/%m/%y %H:%M]\".";
void GeneralHandlers::StringRV_RTIF(VEXOMachine& machine, std::string& result) {
    const auto seconds = static_cast<std::uint32_t>(machine.FetchInteger());
    std::string format = machine.FetchString();
    const std::tm local = LocalTime(static_cast<std::time_t>(seconds));
    // The system's names of days and months may be in UTF-8, and the format has to go with them.
    const std::string locale = LowerCased(std::setlocale(LC_TIME, nullptr));
    const bool isUtf8 = locale.find("utf") != std::string::npos;
    if (isUtf8) format = ToUtf8(format);
    char text[4096];
    result.assign(text, std::strftime(text, sizeof text, format.c_str(), &local));
    if (isUtf8) result = FromUtf8(result);
}

HELP(GeneralHandlers, IntegerRV_DAYT) = "Returns the day of the month in the real world, 1 to 31.";
std::int32_t GeneralHandlers::IntegerRV_DAYT(VEXOMachine&) {
    return LocalTime(std::time(nullptr)).tm_mday;
}

HELP(GeneralHandlers, IntegerRV_MONT) = "Returns the month in the real world, 1 to 12.";
std::int32_t GeneralHandlers::IntegerRV_MONT(VEXOMachine&) {
    return LocalTime(std::time(nullptr)).tm_mon + 1;
}

HELP(GeneralHandlers, IntegerRV_MSEC) =
    "Returns the milliseconds that have passed since the engine started.  To measure how long "
    "something takes, subtract two of them.";
std::int32_t GeneralHandlers::IntegerRV_MSEC(VEXOMachine&) {
    return static_cast<std::int32_t>(SDL_GetTicks());
}

HELP(GeneralHandlers, Command_BUZZ) =
    "Sets the interval between two ticks at normal speed, in milliseconds.  It is 50 at first, "
    "which gives 20 ticks a second, and at least 1.  To let the player change the speed of the "
    "game, use @#WSPD@, which leaves the calendar alone.";
void GeneralHandlers::Command_BUZZ(VEXOMachine& machine) {
    gameTime.tickLength = std::max(machine.FetchInteger(), 1);
}

HELP(GeneralHandlers, IntegerRV_BUZZ) =
    "Returns the interval between two ticks at normal speed, in milliseconds.  See the command "
    "@#BUZZ@.";
std::int32_t GeneralHandlers::IntegerRV_BUZZ(VEXOMachine&) {
    return gameTime.tickLength;
}

HELP(GeneralHandlers, Command_WSPD) =
    "Sets the speed of the game.  50 is normal speed, 25 twice as fast and 100 half as fast; 0 "
    "goes back to normal, and other values are limited to 1 to 1000.  The time between two ticks "
    "is @#BUZZ@ multiplied by WSPD / 50 milliseconds, if the computer is fast enough: see @#PACE@.";
void GeneralHandlers::Command_WSPD(VEXOMachine& machine) {
    const std::int32_t speed = machine.FetchInteger();
    gameTime.worldSpeed = speed == 0 ? 50 : std::clamp(speed, 1, 1000);
    appRequests.refreshTitle = true;
}

HELP(GeneralHandlers, IntegerRV_WSPD) =
    "Returns the speed interval set by @#WSPD@.  50 is normal speed; the speed multiplier is 50 / "
    "WSPD.  The target real-time interval between ticks is @#BUZZ@ multiplied by WSPD / 50 "
    "milliseconds.";
std::int32_t GeneralHandlers::IntegerRV_WSPD(VEXOMachine&) {
    return gameTime.worldSpeed;
}

HELP(GeneralHandlers, Command_WPAU) =
    "Stops the time of the world with 1, and lets it go on with 0.  The time of day, the season, "
    "and heat, light and smells in the rooms stand still, and messages and sounds with a delay "
    "wait; agents and their scripts go on.  To stop an agent, use @#PAUS@.";
void GeneralHandlers::Command_WPAU(VEXOMachine& machine) {
    World::Current()->paused = machine.FetchInteger() == 1;
}

HELP(GeneralHandlers, IntegerRV_WPAU) =
    "Returns 1 if the time of the world stands still, else 0.  See the command @#WPAU@.";
std::int32_t GeneralHandlers::IntegerRV_WPAU(VEXOMachine&) {
    return World::Current()->paused;
}

HELP(GeneralHandlers, FloatRV_PACE) =
    "Returns how busy the computer is with the world: the average time that the last ten ticks "
    "took, divided by the time that a tick may take.  Below 1 there is time to spare; above 1 the "
    "game runs slower than it should.";
float GeneralHandlers::FloatRV_PACE(VEXOMachine&) {
    return gameTime.GetPace();
}

HELP(GeneralHandlers, IntegerRV_RACE) =
    "Returns the milliseconds between the beginnings of the last two ticks.  Without load that is "
    "about @#BUZZ@ at normal speed.";
std::int32_t GeneralHandlers::IntegerRV_RACE(VEXOMachine&) {
    return gameTime.lastTickInterval;
}

HELP(GeneralHandlers, IntegerRV_SCOL) =
    "Sets how the player scrolls the view, and returns the new setting, a sum of<br>1 - with the "
    "pointer at the edge of the window<br>2 - with the keyboard<br>4 - by dragging with the middle "
    "mouse button<br>8 - with the mouse wheel<p>The old setting is combined with and_mask, which "
    "keeps the bits that are 1 in it, and then with eor_mask, which flips them: \"scol 0 3 [] []\" "
    "allows edges and keyboard only, \"scol -1 0 [] []\" just asks.<p>The speeds are byte strings: "
    "how many pixels the view moves in each tick, first while it gets faster, then while it comes "
    "to rest, the last step first.  An empty one changes nothing.";
std::int32_t GeneralHandlers::IntegerRV_SCOL(VEXOMachine& machine) {
    const std::int32_t keep = machine.FetchInteger();
    const std::int32_t flip = machine.FetchInteger();
    std::vector<std::uint8_t> faster;
    std::vector<std::uint8_t> slower;
    machine.FetchByteString(faster);
    machine.FetchByteString(slower);
    playerChoices.scrollMask = (playerChoices.scrollMask & keep) ^ flip;
    if (!faster.empty()) playerChoices.scrollSpeedsUp = faster;
    if (!slower.empty()) playerChoices.scrollSpeedsDown = slower;
    return playerChoices.scrollMask;
}
