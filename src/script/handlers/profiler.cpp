#include <map>
#include <ostream>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "foundation/catalogue.h"
#include "foundation/game_time.h"
#include "foundation/log.h"
#include "script/handlers/handlers.h"
#include "script/value_text.h"
#include "script/vexo_machine.h"

namespace {

struct Usage {
    double seconds = 0;
    std::int32_t updates = 0;
};

// An agent that was made in this tick, or is paused, has no updates yet, and no share either.
double Ratio(double value, double divisor) {
    return divisor == 0 ? 0 : value / divisor;
}

void WriteReport(std::ostream& stream, const std::map<Classifier, Usage>& groups) {
    const Catalogue& catalogue = Catalogue::Instance();
    const auto number = [](double value) {
        std::string text;
        AppendFloat(text, value);
        return text;
    };
    const std::int32_t ticks = gameTime.profiledTicks;
    stream << catalogue.Get("agent_profiler", 0) << ": " << ticks;
    if (ticks == 0) {
        stream << '\n' << ErrorReport::Header() << '\n';
        return;
    }
    stream << ' ' << catalogue.Get("agent_profiler", 1) << ": "
           << number(gameTime.profiledPace / ticks) << " \n"
           << ErrorReport::Header() << "\n\n";
    for (int column = 0; column < 5; ++column) {
        stream << (column ? ", " : "") << catalogue.Get("agent_profiler_columns", column);
    }
    stream << '\n';
    double total = 0;
    for (const auto& [classifier, usage] : groups) {
        // As shares of the time that a tick may take.
        const double share = Ratio(usage.seconds * 1000, gameTime.tickLength);
        classifier.WriteText(stream);
        classifier.WriteHelpText(stream);
        stream << ", " << usage.updates << ", " << number(double{1} * usage.updates / ticks) << ", "
               << number(Ratio(share, usage.updates)) << ", " << number(share / ticks) << '\n';
        total += share / ticks;
    }
    stream << '\n' << catalogue.Get("agent_profiler", 2) << ": " << number(total) << " \n";
}

}  // namespace

HELP(DebugHandlers, Command_DBG_CPRO) =
    "Starts the agent profiler, and clears what it measured before.  @#DBG: PROF@ writes its "
    "report.";
void DebugHandlers::Command_DBG_CPRO(VEXOMachine&) {
    for (AgentWalk walk; Agent* agent = walk.Next();) {
        agent->profileTime = 0;
        agent->profileCount = 0;
    }
    gameTime.profiledTicks = 0;
    gameTime.profiledPace = 0;
    AgentManager::Instance().profiling = true;
}

HELP(DebugHandlers,
     Command_DBG_SPRO) = "Stops the agent profiler.  What it has measured stays for @#DBG: PROF@.";
void DebugHandlers::Command_DBG_SPRO(VEXOMachine&) {
    // Those that rest count their updates when somebody reaches for them.
    for (AgentWalk walk; walk.Next();) {
    }
    AgentManager::Instance().profiling = false;
}

HELP(DebugHandlers, Command_DBG_PROF) =
    "Sends the report of the agent profiler to the output stream, and stops it.  For each class of "
    "agents it tells how often they were updated and what share of the time of a tick they took, "
    "as values with commas between them.  Start it with @#DBG: CPRO@ and let the game run for a "
    "while first.";
void DebugHandlers::Command_DBG_PROF(VEXOMachine& machine) {
    bool& profiling = AgentManager::Instance().profiling;
    if (gameTime.profiledTicks == 0) profiling = false;
    std::ostream& output = machine.RequireOutput();
    std::map<Classifier, Usage> groups;
    for (AgentWalk walk; Agent* agent = walk.Next();) {
        Usage& usage = groups[agent->GetClassifier()];
        usage.seconds += static_cast<double>(agent->profileTime) / 1e9;
        usage.updates += agent->profileCount;
    }
    WriteReport(output, groups);
    profiling = false;
}
