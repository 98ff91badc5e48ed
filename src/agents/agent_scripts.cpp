// How events become scripts, and what happens when a script fails.

#include <sstream>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/machine_pool.h"
#include "agents/script_event.h"
#include "display/main_camera.h"
#include "foundation/catalogue.h"
#include "foundation/debug_aids.h"
#include "foundation/error_message.h"
#include "foundation/game_time.h"
#include "foundation/log.h"
#include "foundation/numbers.h"
#include "map/map.h"
#include "platform/dialogs.h"
#include "script/scriptorium.h"
#include "script/vexo_machine.h"
#include "world/world.h"
#include "world/world_message.h"

namespace {

constexpr std::size_t mostMachines = 10;

// A report of an error must not fail for want of a text.
std::string TextOrNothing(const char* tag, int index) {
    const Catalogue& catalogue = Catalogue::Instance();
    return index < catalogue.FindTag(tag).value_or(0) ? catalogue.Get(tag, index) : std::string();
}

// A script that an event starts again may still wait for one that it called. Were that run to go on
// later, runs would pile up.
void EndEarlierRun(const ScriptHandle& script,
                   std::vector<std::unique_ptr<VEXOMachine>>& machines) {
    const auto isSame = [&](const auto& machine) { return machine->GetScript() == script; };
    const auto first = std::find_if(machines.begin(), machines.end() - 1, isSame);
    std::vector ended(std::make_move_iterator(first), std::make_move_iterator(machines.end() - 1));
    machines.erase(first, machines.end() - 1);
    for (auto& machine : ended)
        MachinePool::GiveBack(std::move(machine));
}

void ShowInCamera(Vector2 point) {
    const int x = ToInt32(RoundEven(point.x));
    const int y = ToInt32(RoundEven(point.y));
    MainCamera& camera = MainCamera::Instance();
    const int metaRoom = Map::Current()->GetMetaRoomIDForPoint(point);
    if (metaRoom == camera.GetMetaRoomID()) {
        camera.CentreOn(x, y, Camera::PanMode::Jump);
    } else if (metaRoom >= 0) {
        World::Current()->SetMetaRoom(metaRoom, 0, x, y, true);
    }
    camera.Refresh();
    camera.Render(0, false, true);
}

}  // namespace

// ---- Starting -----------------------------------------------------------------------------------

ScriptStart Agent::ExecuteScriptForClassifier(const Classifier& key, const VEXOVar& from,
                                              const VEXOVar& p1, const VEXOVar& p2) {
    if (garbaged) return ScriptStart::NoScript;
    if (IsRunningScript()) {
        if (key.event == ScriptEvent::timer) return ScriptStart::Busy;
        if (key.event != ScriptEvent::agentException && machines.back()->GetLock())
            return ScriptStart::Busy;
    }
    const ScriptHandle script = Scriptorium::Current()->FindScript(key);
    if (!script) return ScriptStart::NoScript;
    if (IsRunningScript()) EndEarlierRun(script, machines);
    try {
        GetCurrentMachine().StartScriptExecuting(script, this, from, p1, p2);
    } catch (const VEXOMachineRunError& error) {
        ReportRunError(error);
        ReturnFinishedMachines();
        return ScriptStart::Started;
    }
    RunCurrentMachine(1);
    return ScriptStart::Started;
}

ScriptStart Agent::ExecuteScriptForEvent(std::int32_t event, const VEXOVar& from, const VEXOVar& p1,
                                         const VEXOVar& p2) {
    const Classifier key(classifier.family, classifier.genus, classifier.species,
                         static_cast<std::uint32_t>(event));
    return ExecuteScriptForClassifier(key, from, p1, p2);
}

ScriptStart Agent::ExecuteScriptForClassifierFromAgent(const Classifier& key,
                                                       const AgentHandle& from, const VEXOVar& p1,
                                                       const VEXOVar& p2) {
    return ExecuteScriptForClassifier(key, VEXOVar(from), p1, p2);
}

ScriptStart Agent::ExecuteScriptForEventFromAgent(std::int32_t event, const AgentHandle& from,
                                                  const VEXOVar& p1, const VEXOVar& p2) {
    return ExecuteScriptForEvent(event, VEXOVar(from), p1, p2);
}

ScriptStart Agent::ExecuteOwnEvent(std::int32_t event) {
    return ExecuteScriptForEventFromAgent(event, this, VEXOVar::NoParameter, VEXOVar::NoParameter);
}

bool Agent::CanCallScript() const {
    return !IsRunningScript() || machines.size() < mostMachines;
}

void Agent::CallScript(std::int32_t event, const VEXOVar& p1, const VEXOVar& p2) {
    const AgentHandle self = this;
    if (!CanCallScript()) throw BasicException("CallScript recursion too deep");
    VEXOMachine* caller = nullptr;
    if (IsRunningScript()) {
        caller = machines.back().get();
        machines.push_back(MachinePool::Take());
        machines.back()->SetInst(caller->GetInst());
    }
    const bool missing =
        ExecuteScriptForEventFromAgent(event, self, p1, p2) == ScriptStart::NoScript;
    // The caller goes on when the called script has ended.
    if (!caller || machines.empty() || machines.back().get() == caller) return;
    for (const auto& machine : machines) {
        if (machine.get() == caller) caller->EndSlice();
    }
    // Agents that touch each other call in every tick: an idle machine must not take the slice.
    if (missing) ReturnFinishedMachines();
}

// ---- Machines -----------------------------------------------------------------------------------

bool Agent::IsRunningScript() const {
    return !machines.empty() && machines.back()->IsRunning();
}

VEXOMachine& Agent::GetCurrentMachine() {
    if (machines.empty()) machines.push_back(MachinePool::Take());
    return *machines.back();
}

void Agent::StopAllScripts() {
    while (!machines.empty()) {
        std::unique_ptr<VEXOMachine> machine = std::move(machines.back());
        machines.pop_back();
        MachinePool::GiveBack(std::move(machine));
    }
}

// A finished script uncovers the one that called it. A machine that has a file open stays with the
// agent, and so does one in the middle of a command, which may start the next script.
void Agent::ReturnFinishedMachines() {
    while (!machines.empty() && !machines.back()->IsRunning()) {
        const VEXOMachine& machine = *machines.back();
        if (MachinePool::IsAtWork(machine)) return;
        if (machines.size() == 1 && (machine.GetOutput() || machine.GetInput())) return;
        std::unique_ptr<VEXOMachine> finished = std::move(machines.back());
        machines.pop_back();
        MachinePool::GiveBack(std::move(finished));
    }
}

void Agent::RunCurrentMachine(int quanta) {
    const AgentHandle self = this;
    try {
        MachinePool::Run(*machines.back(), quanta);
    } catch (const VEXOMachine::InvalidAgentHandle& error) {
        if (!RunExceptionScript(error)) ReportRunError(error);
    } catch (const VEXOMachine::Aborted& error) {
        ReportRunError(error);
        StopAllScripts();
    } catch (const VEXOMachineRunError& error) {
        ReportRunError(error);
    }
    ReturnFinishedMachines();
}

// A script that lost the agent it worked with may have one to sort things out.
bool Agent::RunExceptionScript(const std::exception& error) {
    if (!IsRunningScript()) return false;
    const std::uint32_t failed = machines.back()->GetScript()->classifier.event;
    if (failed == ScriptEvent::agentException) return false;
    return ExecuteScriptForEventFromAgent(ScriptEvent::agentException, this,
                                          VEXOVar(static_cast<std::int32_t>(failed)),
                                          VEXOVar(error.what())) == ScriptStart::Started;
}

// ---- Errors -------------------------------------------------------------------------------------

std::string Agent::DescribeRunError(const std::exception& error) const {
    constexpr const char* tag = "runtime_error";
    const MacroScript* script = IsRunningScript() ? machines.back()->GetScript().Get() : nullptr;
    std::ostringstream report;
    report << TextOrNothing(tag, 4);
    classifier.WriteText(report);
    classifier.WriteHelpText(report);
    report << ' ';
    if (script) {
        report << TextOrNothing(tag, 7) << ' ';
        script->classifier.WriteText(report, true);
        report << ' ';
    }
    report << TextOrNothing(tag, 5) << ' ' << static_cast<std::uint32_t>(uniqueId) << " \n"
           << error.what();
    if (script && script->debugInfo) {
        report << '\n';
        script->debugInfo->WriteExcerpt(report, machines.back()->GetInstructionStart());
    }
    return report.str();
}

// Nobody stops a script that fails with every tick when there is no screen, or when it is the
// hand's and all others are killed for it. The log has its error once, and then how often it came,
// whenever that is ten times as much.
static bool IsOldError(const VEXOMachine& machine, const std::exception& error) {
    if (CanShowDialogs() && !debugAids.autoKill) return false;
    std::ostringstream name;
    machine.GetScript()->classifier.WriteText(name, true);
    name << " at " << machine.GetInstructionStart() << ": " << error.what();
    const std::uint32_t count = ++AgentManager::Instance().unseenErrors[name.str()];
    std::uint64_t mark = 10;
    while (mark < count)
        mark *= 10;
    if (count == mark)
        FlightRecorder::Log(FlightRecorder::Fatal, "%u times: %s", count, name.str().c_str());
    return count > 1;
}

void Agent::ReportRunError(const std::exception& error) {
    const auto log = [](int index) {
        FlightRecorder::Log(FlightRecorder::Fatal, "%s",
                            TextOrNothing("runtime_error_log", index).c_str());
    };
    const std::string description = DescribeRunError(error);
    const bool isAsked = GatheredErrors::Add(description);
    const bool isKilled = debugAids.autoKill && !HasType(pointerAgentBit);
    if (!isAsked && !isKilled && IsRunningScript() && IsOldError(*machines.back(), error)) return;
    const std::string report = description + "\n\n" + ErrorReport::Header();
    FlightRecorder::Log(FlightRecorder::Fatal, "%s%s",
                        TextOrNothing("runtime_error_log", 0).c_str(), report.c_str());
    if (debugAids.autoKill) {
        log(5);
        if (isKilled) EndForPlayer();
        return;
    }
    if (isAsked) return;

    enum Answer { carryOn, pause, kill, freeze, stop, show };
    Dialog dialog{.title = TextOrNothing("system_title", 0),
                  .text = report,
                  .buttons = {},
                  .defaultButton = stop,
                  .answerUnseen = carryOn};
    for (const int caption : {0, 1, 2, 6, 8, 3})
        dialog.buttons.push_back(TextOrNothing("runtime_error", caption));
    int answer = show;
    while ((answer = ShowDialog(dialog)) == show)
        ShowInCamera(GetCentre());

    switch (answer) {
        case carryOn:
            log(4);
            break;
        case pause:
            log(1);
            running = false;
            break;
        case kill:
            log(2);
            EndForPlayer();
            break;
        case freeze:
            log(3);
            gameTime.running = false;
            break;
        case stop:
            log(6);
            StopAllScripts();
            break;
    }
}

// Nothing kills the hand. It loses its script, and what would start that again at once.
void Agent::EndForPlayer() {
    if (!HasType(pointerAgentBit)) {
        markedForDeath = true;
    } else if (IsRunningScript()) {
        const auto event = std::int32_t(machines.front()->GetScript()->classifier.event);
        if (event == ScriptEvent::timer) timerRate = 0;
        if (event >= ScriptEvent::rawKeyDown && event <= ScriptEvent::rawTranslatedChar)
            inputMask &= ~(1 << (event - ScriptEvent::rawKeyDown));
    }
    StopAllScripts();
}

// ---- Messages -----------------------------------------------------------------------------------

void Agent::HandleMessageAsEvent(const WorldMessage& message) {
    ExecuteScriptForEvent(message.number, message.from, message.p1, message.p2);
}

std::int32_t Agent::NextClickAction(Vector2) {
    for (int tried = 0; clickStep != -1 && tried < 3; ++tried) {
        const std::int32_t message = clickMessages[static_cast<std::size_t>(clickStep)];
        clickStep = (clickStep + 1) % 3;
        if (message == -1) continue;
        clickAction = message;
        break;
    }
    return clickAction;
}

void Agent::HandleOtherMessage(const WorldMessage& message) {
    HandleMessageAsEvent(message);
}

// Creatures were promised something by the agent's permissions. Authors want to know when there is
// no script behind them.
void Agent::HandlePromisedEvent(const WorldMessage& message, std::int32_t event, const char* name) {
    if (ExecuteScriptForEvent(event, message.from, message.p1, message.p2) != ScriptStart::NoScript)
        return;
    if (!message.IsFromCreature()) return;
    ErrorMessageHandler::NonLocalisable("No %s script available for <%u, %u, %u> despite BHVR\n",
                                        "Agent::Handle[etc]", name, classifier.family,
                                        classifier.genus, classifier.species);
}

void Agent::HandleActivate1(const WorldMessage& message) {
    HandlePromisedEvent(message, ScriptEvent::activate1, "activate 1");
}
void Agent::HandleActivate2(const WorldMessage& message) {
    HandlePromisedEvent(message, ScriptEvent::activate2, "activate 2");
}
void Agent::HandleDeactivate(const WorldMessage& message) {
    HandlePromisedEvent(message, ScriptEvent::deactivate, "deactivate");
}
void Agent::HandleHit(const WorldMessage& message) {
    HandlePromisedEvent(message, ScriptEvent::hit, "hit");
}
void Agent::HandleEat(const WorldMessage& message) {
    HandlePromisedEvent(message, ScriptEvent::eat, "eat");
}

void Agent::HandlePickUp(const WorldMessage& message) {
    if (message.from.GetKind() != VEXOVar::Kind::Agent) return;
    const AgentHandle self = this;
    const AgentHandle taker = message.from.GetAgent();
    if (!taker.IsLive()) return;
    Agent& newCarrier = taker.GetAgentReference();
    const bool byVehicle = newCarrier.HasType(vehicleBit);
    bool allowed = false;
    if (newCarrier.HasType(pointerAgentBit)) {
        allowed = TestAttributes(Attribute::mouseable) != 0;
    } else if (newCarrier.HasType(creatureAgentBit)) {
        allowed = (permissions & Permission::pickUp) != 0;
    } else {
        allowed = byVehicle || TestAttributes(Attribute::carryable);
    }
    if (!allowed || carrier == taker || !CanBeTakenBy(taker)) return;
    if (carrier.IsValid()) {
        const AgentHandle old = carrier;
        const bool fromVehicle = old.GetAgentReference().HasType(vehicleBit);
        old.GetAgentReference().Drop(self);
        if (self.IsLive()) {
            ExecuteScriptForEventFromAgent(
                fromVehicle ? ScriptEvent::vehicleDrop : ScriptEvent::drop, old,
                VEXOVar::NoParameter, VEXOVar::NoParameter);
        }
        // The scripts may have changed everything.
        if (!self.IsLive() || carrier.IsValid() || !CanBeTakenBy(taker)) return;
    }
    newCarrier.PickUp(self);
    if (!self.IsLive()) return;
    notYetPlaced = false;
    ExecuteScriptForEventFromAgent(byVehicle ? ScriptEvent::vehiclePickup : ScriptEvent::pickup,
                                   taker, message.p1, message.p2);
}

void Agent::HandleDrop(const WorldMessage& message) {
    if (message.from.GetKind() != VEXOVar::Kind::Agent) return;
    DropFromCarrier(message.from.GetAgent(), message.p1, message.p2, false);
}
