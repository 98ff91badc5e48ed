#include "foundation/app_requests.h"
#include "foundation/debug_aids.h"
#include "foundation/game_time.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"
#include "world/world.h"

namespace {

// The name after another one; the first after an empty one, and an empty one after the last.
void FindNextName(const GameVariables& variables, const std::string& previous,
                  std::string& result) {
    auto next = variables.begin();
    if (!previous.empty()) {
        next = variables.find(previous);
        if (next == variables.end()) return;
        ++next;
    }
    if (next != variables.end()) result = next->first;
}

}  // namespace

HELP(GeneralHandlers, IntegerRV_TIME) =
    "Returns the time of day in the world.  This can be<br>0 - dawn<br>1 - morning<br>2 - "
    "afternoon<br>3 - evening<br>4 - night<p>Each lasts a fifth of the day, which has 20 minutes "
    "unless the @#GAME@ variable @#engine_LengthOfDayInMinutes@ says otherwise.";
std::int32_t GeneralHandlers::IntegerRV_TIME(VEXOMachine&) {
    const World& world = *World::Current();
    return world.calendar.GetTimeOfDay(world.GetTick(), gameTime.tickLength);
}

HELP(GeneralHandlers, IntegerRV_YEAR) =
    "Returns the number of years that have passed in the world.  A year has as many days as its "
    "seasons together; see @#SEAN@ and @#DATE@.";
std::int32_t GeneralHandlers::IntegerRV_YEAR(VEXOMachine&) {
    const World& world = *World::Current();
    return world.calendar.GetYear(world.GetTick(), gameTime.tickLength);
}

HELP(GeneralHandlers, IntegerRV_SEAN) =
    "Returns the current season.  This can be<br>0 - spring<br>1 - summer<br>2 - autumn<br>3 - "
    "winter<p>The @#GAME@ variable engine_LengthOfSeasonInDays sets the season length.  See also "
    "@#HIST SEAN@.";
std::int32_t GeneralHandlers::IntegerRV_SEAN(VEXOMachine&) {
    const World& world = *World::Current();
    return world.calendar.GetSeason(world.GetTick(), gameTime.tickLength);
}

HELP(GeneralHandlers, IntegerRV_DATE) =
    "Returns the day within the current season, from 0 on.  A season has 3 days unless the @#GAME@ "
    "variable @#engine_LengthOfSeasonInDays@ says otherwise.";
std::int32_t GeneralHandlers::IntegerRV_DATE(VEXOMachine&) {
    const World& world = *World::Current();
    return world.calendar.GetDay(world.GetTick(), gameTime.tickLength);
}

HELP(GeneralHandlers, IntegerRV_WTIK) =
    "Returns the number of ticks since the world was made.  See also @#ETIK@ and @#HIST WTIK@.";
std::int32_t GeneralHandlers::IntegerRV_WTIK(VEXOMachine&) {
    return static_cast<std::int32_t>(World::Current()->GetTick());
}

HELP(GeneralHandlers, IntegerRV_ETIK) =
    "Returns the number of ticks since the engine was started.  See also @#WTIK@, which is saved "
    "with the world.";
std::int32_t GeneralHandlers::IntegerRV_ETIK(VEXOMachine&) {
    return static_cast<std::int32_t>(gameTime.tickCount);
}

HELP(GeneralHandlers, Variable_GAME) =
    "A game variable: a number, string, agent or list that belongs to the world and is saved with "
    "it.  Another world has others.  A variable is made when it is first used, with the value 0.  "
    "Capitals count in its name, which may not be empty.  Those that begin with \"engine_\" steer "
    "the engine: see @#Game Variables@.  @#DELG@ deletes one, @#GAMN@ lists them.";
VEXOVar& GeneralHandlers::Variable_GAME(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    VEXOVar& variable = World::Current()->GetGameVar(name);
    machine.MarkNamedVariable();
    return variable;
}

HELP(GeneralHandlers, Variable_ZIDA) =
    "An engine variable: like @#GAME@, but it keeps its value when another world is loaded, and is "
    "lost when the game ends.  @#DELE@ deletes one, @#EAMN@ lists them.";
VEXOVar& GeneralHandlers::Variable_ZIDA(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    if (name.empty()) throw VEXOMachineRunError("Empty string ZIDA variables not allowed");
    VEXOVar& variable = engineVariables[name];
    machine.MarkNamedVariable();
    return variable;
}

HELP(GeneralHandlers, Command_DELG) =
    "Deletes the @#GAME@ variable with this name.  Nothing happens when there is none.";
void GeneralHandlers::Command_DELG(VEXOMachine& machine) {
    World::Current()->GetGameVariables().erase(machine.FetchString());
}

HELP(GeneralHandlers, Command_DELE) =
    "Deletes the @#ZIDA@ variable with this name.  Nothing happens when there is none.";
void GeneralHandlers::Command_DELE(VEXOMachine& machine) {
    engineVariables.erase(machine.FetchString());
}

HELP(GeneralHandlers, StringRV_GAMN) =
    "Steps through the names of all @#GAME@ variables: \"\" gives the first one, and each name the "
    "next.  After the last, or for a name that isn't there, it returns \"\".";
void GeneralHandlers::StringRV_GAMN(VEXOMachine& machine, std::string& result) {
    FindNextName(World::Current()->GetGameVariables(), machine.FetchString(), result);
}

HELP(GeneralHandlers, Command_RGAM) =
    "Makes the engine look again at the @#GAME@ variables that steer it (see @#Game "
    "Variables@).  It copies some of them when a world is loaded, and scripts that change them "
    "later need this.";
void GeneralHandlers::Command_RGAM(VEXOMachine&) {
    World::Current()->ReadEngineGameVars();
}

HELP(GeneralHandlers, StringRV_EAMN) =
    "Steps through the names of all @#ZIDA@ variables, as @#GAMN@ does with those of the world.";
void GeneralHandlers::StringRV_EAMN(VEXOMachine& machine, std::string& result) {
    FindNextName(engineVariables, machine.FetchString(), result);
}

HELP(GeneralHandlers, IntegerRV_WOLF) =
    "Switches how the engine runs.  Bits that kanga_mask lacks are cleared, then those of "
    "eeyore_mask are turned over; the result is returned, so that WOLF 15 0 only reads them.<br>1 "
    "- draw the display<br>2 - run ticks as fast as possible<br>4 - draw once at the end of this "
    "tick<br>8 - kill agents whose scripts have a run error, without asking";
std::int32_t GeneralHandlers::IntegerRV_WOLF(VEXOMachine& machine) {
    const std::int32_t kept = machine.FetchInteger();
    const std::int32_t turned = machine.FetchInteger();
    bool* const flags[] = {&appRequests.displayRendering, &gameTime.fastTicks,
                           &appRequests.refreshOnce, &debugAids.autoKill};
    std::int32_t bits = 0;
    for (int i = 0; i < 4; ++i) {
        bits |= *flags[i] << i;
    }
    bits = turned ^ (kept & bits);
    for (int i = 0; i < 4; ++i) {
        *flags[i] = bits >> i & 1;
    }
    appRequests.refreshTitle = true;
    return bits;
}
