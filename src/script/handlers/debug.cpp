#include "agents/agent_manager.h"
#include "display/display_engine.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "foundation/catalogue.h"
#include "foundation/game_time.h"
#include "script/debug_state.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "script/value_text.h"
#include "world/world.h"

namespace {

// "[family genus species event position] " of the script that writes a line, if that is wanted.
std::string ContextTag(const VEXOMachine& machine) {
    if (!debugState.contextTags) return "";
    const ScriptHandle& script = machine.GetScript();
    if (!script) return "[-1 -1 -1 -1 -1] ";
    std::string tag = "[";
    const Classifier& classifier = script->classifier;
    for (const std::uint32_t number :
         {classifier.family, classifier.genus, classifier.species, classifier.event}) {
        tag += std::to_string(number) + ' ';
    }
    const DebugInfo* info = script->debugInfo.get();
    tag += std::to_string(info ? info->PositionOfAddress(machine.GetInstructionStart()) : -1);
    return tag + "] ";
}

VEXOMachine& GetTargMachine(VEXOMachine& machine) {
    return RequireTarg(machine).GetCurrentMachine();
}

std::int32_t GetTargScript(VEXOMachine& machine, std::uint32_t Classifier::*number) {
    const ScriptHandle& script = GetTargMachine(machine).GetScript();
    return script ? static_cast<std::int32_t>(script->classifier.*number) : -1;
}

std::string BadSelector(std::int32_t number) {
    return VEXOMachine::RunErrorText(RunError::NoDebugValue) + std::to_string(number);
}

std::string ValueText(VEXOVar value) {
    std::string text;
    AppendValueText(text, value);
    return text;
}

}  // namespace

HELP(DebugHandlers, Command_DBG_PAWS) =
    "Pauses everything in the game: no agent and no creature gets a tick.  Scripts of outside "
    "tools still run.  @#DBG: PLAY@ goes on, @#DBG: TOCK@ lets one tick through.  See also @#PAWS@ "
    "and, for the game's own pause button, @#WPAU@.";
void DebugHandlers::Command_DBG_PAWS(VEXOMachine&) {
    gameTime.running = false;
}

HELP(DebugHandlers, Command_DBG_PLAY) =
    "Lets the game go on after @#DBG: PAWS@, and ends the stepping of @#DBG: TACK@.";
void DebugHandlers::Command_DBG_PLAY(VEXOMachine&) {
    gameTime.running = true;
    debugState.holding = false;
    debugState.tackedAgent = nullptr;
}

HELP(DebugHandlers,
     IntegerRV_PAWS) = "Returns 1 if the game is paused by @#DBG: PAWS@, or 0 if it runs.";
std::int32_t DebugHandlers::IntegerRV_PAWS(VEXOMachine&) {
    return !gameTime.running;
}

HELP(DebugHandlers, Command_DBG_TOCK) = "Runs one tick while the game is paused by @#DBG: PAWS@.";
void DebugHandlers::Command_DBG_TOCK(VEXOMachine&) {
    gameTime.singleStep = true;
}

HELP(DebugHandlers, Command_DBG_FLSH) =
    "Forgets what the player has done since the last tick, as the end of each tick does.  Use it "
    "when you run ticks with @#DBG: TOCK@ and don't want keys and clicks to be handled twice.";
void DebugHandlers::Command_DBG_FLSH(VEXOMachine&) {
    inputEventQueue.EndTick();
}

HELP(DebugHandlers, Command_DBG_POLL) =
    "Sends all lines of the debug log to the output stream, and empties the log.  See "
    "@#DBG: OUTS@, @#DBG: OUTV@ and @#DBG: OUTM@.";
void DebugHandlers::Command_DBG_POLL(VEXOMachine& machine) {
    std::ostream& output = machine.RequireOutput();
    for (const std::string& line : debugState.log)
        output << line << '\n';
    debugState.log.clear();
}

HELP(DebugHandlers, Command_DBG_OUTS) =
    "Adds a string to the debug log, as a line of its own.  A tool reads the log with "
    "@#DBG: POLL@.";
void DebugHandlers::Command_DBG_OUTS(VEXOMachine& machine) {
    const std::string text = machine.FetchString();
    debugState.log.push_back(ContextTag(machine) + text);
}

HELP(DebugHandlers, Command_DBG_OUTV) =
    "Adds an integer or float to the debug log, as a line of its own.  A tool reads the log with "
    "@#DBG: POLL@.";
void DebugHandlers::Command_DBG_OUTV(VEXOMachine& machine) {
    std::int32_t integer = 0;
    float real = 0;
    const VEXOVar value = machine.FetchNumber(integer, real) ? VEXOVar(integer) : VEXOVar(real);
    debugState.log.push_back(ContextTag(machine) + ValueText(value));
}

HELP(DebugHandlers, Command_DBG_OUTM) =
    "Adds a value of any kind to the debug log, as a line of its own, written like that of "
    "@#OUTM@.  A tool reads the log with @#DBG: POLL@.";
void DebugHandlers::Command_DBG_OUTM(VEXOMachine& machine) {
    VEXOVar value;
    machine.FetchVariable(value);
    debugState.log.push_back(ContextTag(machine) + ValueText(std::move(value)));
}

HELP(DebugHandlers, Command_DBG_CTAG) =
    "With 1, every new line of the debug log begins with the script that wrote it and the place in "
    "its source: [family genus species event position].  0 ends that.";
void DebugHandlers::Command_DBG_CTAG(VEXOMachine& machine) {
    debugState.contextTags = machine.FetchInteger() != 0;
}

HELP(DebugHandlers, Command_DBG_ASRT) =
    "Confirms that a condition is true.  If it isn't, it displays a runtime error dialog.  "
    "Conditions are evaluated the same as for @#DOIF@.";
void DebugHandlers::Command_DBG_ASRT(VEXOMachine& machine) {
    if (!machine.EvaluateCondition()) VEXOMachine::ThrowRunError(RunError::ConditionFailed);
}

HELP(DebugHandlers, Command_DBG_WTIK) =
    "Changes the world tick that @#WTIK@ returns, for example to test what happens in another "
    "season.  Messages that wait for their time keep the tick for which they were sent.";
void DebugHandlers::Command_DBG_WTIK(VEXOMachine& machine) {
    World::Current()->SetTick(static_cast<std::uint32_t>(machine.FetchInteger()));
}

HELP(DebugHandlers, Command_DBG_TACK) =
    "Holds the whole game before the next command that the agent runs, so that a tool can look at "
    "it with @#DBG#@ and @#DBGA@.  Each further DBG: TACK lets it run one command.  "
    "@#DBG: PLAY@, or the Pause key, ends the stepping.";
void DebugHandlers::Command_DBG_TACK(VEXOMachine& machine) {
    debugState.holding = false;
    debugState.tackedAgent = machine.FetchAgent();
}

HELP(DebugHandlers, AgentRV_TACK) =
    "Returns the agent whose commands are stepped through with @#DBG: TACK@, or @#NULL@.";
AgentHandle DebugHandlers::AgentRV_TACK(VEXOMachine&) {
    return debugState.tackedAgent;
}

HELP(DebugHandlers, Command_DBG_SHDR) =
    "Reads all files of the Shaders folder again, and gives agents that use one its new form.";
void DebugHandlers::Command_DBG_SHDR(VEXOMachine&) {
    DisplayEngine::Instance().ReloadShaderPacks();
    for (AgentWalk walk; Agent* agent = walk.Next();) {
        try {
            if (agent->HasShader()) agent->ReapplyShader();
        } catch (const std::exception&) {
            // Its shader is gone or broken now: the agent shows without one.
        }
    }
    MainCamera::Instance().Refresh();
}

HELP(DebugHandlers, IntegerRV_CODF) =
    "Returns the family of the script that @#TARG@ is running, or -1 when it runs none.";
std::int32_t DebugHandlers::IntegerRV_CODF(VEXOMachine& machine) {
    return GetTargScript(machine, &Classifier::family);
}

HELP(DebugHandlers, IntegerRV_CODG) =
    "Returns the genus of the script that @#TARG@ is running, or -1 when it runs none.";
std::int32_t DebugHandlers::IntegerRV_CODG(VEXOMachine& machine) {
    return GetTargScript(machine, &Classifier::genus);
}

HELP(DebugHandlers, IntegerRV_CODS) =
    "Returns the species of the script that @#TARG@ is running, or -1 when it runs none.";
std::int32_t DebugHandlers::IntegerRV_CODS(VEXOMachine& machine) {
    return GetTargScript(machine, &Classifier::species);
}

HELP(DebugHandlers, IntegerRV_CODE) =
    "Returns the event number of the script that @#TARG@ is running, or -1 when it runs none.  See "
    "@#Script Numbers@.";
std::int32_t DebugHandlers::IntegerRV_CODE(VEXOMachine& machine) {
    return GetTargScript(machine, &Classifier::event);
}

HELP(DebugHandlers, IntegerRV_CODP) =
    "Returns how far @#TARG@ has come in its script: the position in the source, which @#SORC@ "
    "returns, of the command that it runs next.  -1 when it runs no script.";
std::int32_t DebugHandlers::IntegerRV_CODP(VEXOMachine& machine) {
    const VEXOMachine& other = GetTargMachine(machine);
    const ScriptHandle& script = other.GetScript();
    if (!script || !script->debugInfo) return -1;
    return script->debugInfo->PositionOfAddress(other.GetInstructionPointer());
}

HELP(DebugHandlers, StringRV_DBGHash) =
    "Returns something of the machine that runs the scripts of @#TARG@, as text.  variable "
    "is<br>0 to 99 - VA00 to VA99<br>-1 - 1 after @#INST@<br>-2 - 1 after @#LOCK@<br>-3 - "
    "@#TARG@<br>-4 - @#OWNR@<br>-5 - @#FROM@<br>-6 - @#_IT_@<br>-7 - @#PART@<br>-8 - @#_P1_@<br>-9 "
    "- @#_P2_@<p>Agents show as their @#UNID@.";
void DebugHandlers::StringRV_DBGHash(VEXOMachine& machine, std::string& result) {
    const std::int32_t number = machine.FetchInteger();
    VEXOMachine& other = GetTargMachine(machine);
    switch (number) {
        case -1:
            result = other.GetInst() ? "1" : "0";
            break;
        case -2:
            result = other.GetLock() ? "1" : "0";
            break;
        case -3:
            result = ValueText(VEXOVar(other.GetTarg()));
            break;
        case -4:
            result = ValueText(VEXOVar(other.GetOwner()));
            break;
        case -5:
            result = ValueText(other.GetFrom());
            break;
        case -6:
            result = ValueText(VEXOVar(other.GetIt()));
            break;
        case -7:
            result = std::to_string(other.GetPart());
            break;
        case -8:
            result = ValueText(other.GetP1());
            break;
        case -9:
            result = ValueText(other.GetP2());
            break;
        default:
            result = number >= 0 && number < 100 ? ValueText(other.GetLocal(number))
                                                 : BadSelector(number);
            break;
    }
}

HELP(DebugHandlers, StringRV_DBGA) =
    "Returns something of @#TARG@ as text.  variable is<br>0 to 99 - OV00 to OV99<br>-1 - the "
    "ticks that its timer has counted; see @#TICK@";
void DebugHandlers::StringRV_DBGA(VEXOMachine& machine, std::string& result) {
    const std::int32_t number = machine.FetchInteger();
    const Agent& agent = RequireTarg(machine);
    if (number == -1) {
        result = std::to_string(agent.timerCounter);
    } else if (number >= 0 && number < 100) {
        result = ValueText(agent.objectVariables[static_cast<std::size_t>(number)]);
    } else {
        result = BadSelector(number);
    }
}

HELP(DebugHandlers, IntegerRV_HEAP) =
    "Returns how many objects the engine holds.  index is<br>1 - agents, with killed ones to which "
    "something still refers<br>2 - creatures<br>Any other index gives -1.";
std::int32_t DebugHandlers::IntegerRV_HEAP(VEXOMachine& machine) {
    switch (machine.FetchInteger()) {
        case 1:
            return HandledAgent::GetObjectCount();
        case 2:
            return static_cast<std::int32_t>(AgentManager::Instance().GetCreatures().size());
        default:
            return -1;
    }
}
