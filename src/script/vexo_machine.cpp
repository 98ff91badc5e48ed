#include "script/vexo_machine.h"

#include <algorithm>
#include <chrono>
#include <istream>
#include <optional>
#include <ostream>
#include <sstream>

#include "display/remote_camera.h"
#include "foundation/app_requests.h"
#include "foundation/catalogue.h"
#include "foundation/crash_handler.h"
#include "platform/dialogs.h"
#include "platform/process.h"
#include "script/debug_state.h"
#include "script/quick_commands.h"
#include "script/scripted_agent.h"

DebugState debugState;

namespace {

constexpr std::int64_t frozenAfter = 1000000;  // instructions in one call
constexpr int lookAfter = 50000;               // instructions between two looks at the clock
// Scripts that run scripts take up the program's own stack.
constexpr int nestingLimit = 64;
int nesting = 0;

// What the outermost script does until it returns, with all the scripts that it runs meanwhile.
struct Hold {
    using Clock = std::chrono::steady_clock;
    std::optional<Clock::time_point> start;  // none before somebody looks at the clock
    bool isAllowed = false;                  // the player doesn't mind
    bool isAborted = false;                  // every script in it ends
    int scripts = 0;
};
Hold hold;

// Keeps alive what a machine runs on, which its own script may let go of. A script that another one
// runs in the middle of a command can also end agents whose variables that command has in hand:
// their memory stays until the outermost script has returned.
class RunGuard {
public:
    RunGuard(const AgentHandle& running, const ScriptHandle& code) : owner(running), script(code) {
        if (nesting >= nestingLimit) {
            throw VEXOMachineRunError("Scripts that run other scripts are nested too deeply");
        }
        if (nesting == 0) {
            hold = {};
            ValueMemory::isLimited = true;
        }
        if (++nesting == 2) AgentHandle::KeepDeadAgents();
        if (!script) return;
        const Classifier& type = script->classifier;
        CrashHandler::runningScript = {type.family, type.genus, type.species, type.event};
    }
    ~RunGuard() {
        CrashHandler::runningScript = outerScript;
        owner = nullptr;
        if (--nesting > 0) return;
        ValueMemory::isLimited = false;
        AgentHandle::FreeDeadAgents();
    }
    RunGuard(const RunGuard&) = delete;
    RunGuard& operator=(const RunGuard&) = delete;

private:
    AgentHandle owner;
    ScriptHandle script;
    const std::array<std::uint32_t, 4> outerScript = CrashHandler::runningScript;
};

}  // namespace

VEXOMachine::VEXOMachine()
    : cells(&ScriptCells::Idle()),
      next(cells->GetFirst()),
      instruction(next),
      from(AgentHandle()) {}

VEXOMachine::~VEXOMachine() {
    StopScriptExecuting();
}

void VEXOMachine::StartScriptExecuting(const ScriptHandle& newScript, const AgentHandle& newOwner,
                                       const VEXOVar& newFrom, const VEXOVar& newP1,
                                       const VEXOVar& newP2) {
    // The arguments may be this machine's own.
    const ScriptHandle heldScript = newScript;
    AgentHandle heldOwner = newOwner;
    VEXOVar heldFrom = newFrom;
    VEXOVar heldP1 = newP1;
    VEXOVar heldP2 = newP2;
    const ScriptCells& newCells = heldScript->GetCells();
    StopScriptExecuting();
    script = heldScript;
    ++script->useCount;
    cells = &newCells;
    next = instruction = cells->GetFirst();
    runState = RunState::Running;
    usedLocals = std::max(usedLocals, cells->GetLocalCount());
    p1 = std::move(heldP1);
    p2 = std::move(heldP2);
    from = std::move(heldFrom);
    targ = heldOwner;
    owner = std::move(heldOwner);
    if (owner.IsCreatureAgent()) it = owner.GetScriptedAgentReference().GetAttendedAgent();
}

void VEXOMachine::SetCurrentCamera(RemoteCamera* chosen) {
    camera = chosen ? chosen->GetWeakPointer() : std::weak_ptr<RemoteCamera>();
}

void VEXOMachine::StopScriptExecuting() {
    if (runState == RunState::Stopped) return;
    if (VEXOMachine* other = std::exchange(lender, nullptr); other && other->IsRunning()) {
        other->CopyView(*this);
    }
    runState = RunState::Stopped;
    if (script) --script->useCount;  // none while it is read from an archive
    cells = &ScriptCells::Idle();
    next = instruction = cells->GetFirst();
    integers.Drop(integers.GetSize());
    agents.clear();
    strings.clear();
    listLoops.clear();
    inst = false;
    lock = false;
    quantaLeft = 0;
    part = 0;
    camera.reset();
    from.SetAgent(nullptr);
    p1.SetInteger(0);
    p2.SetInteger(0);
    ClearLocals();
    it = nullptr;
    targ = nullptr;
    // These may take the agent with them, and this machine with the agent.
    const ScriptHandle oldScript = std::move(script);
    const AgentHandle oldOwner = std::move(owner);
    if (const auto undo = std::exchange(undoBlocked, nullptr)) undo();
}

// Numbers and texts only lose their meaning: the next script may use the memory again.
void VEXOMachine::ClearLocals() {
    for (int i = 0; i < usedLocals; ++i) {
        VEXOVar& local = locals[static_cast<std::size_t>(i)];
        const VEXOVar::Kind kind = local.GetKind();
        if (kind == VEXOVar::Kind::Agent || kind == VEXOVar::Kind::List ||
            kind == VEXOVar::Kind::Blob) {
            local.SetInteger(0);
        } else {
            local.MarkStale();
        }
    }
    usedLocals = 0;
}

void VEXOMachine::BorrowView(VEXOMachine& other) {
    CopyView(other);
    lender = &other;
}

void VEXOMachine::CopyView(const VEXOMachine& from) {
    part = from.part;
    SetTarg(from.targ);
    const int count = std::max(usedLocals, from.usedLocals);
    std::copy_n(from.locals.begin(), count, locals.begin());
    usedLocals = count;
}

void VEXOMachine::UpdateVM(int quanta) {
    if (owner.IsValid() && owner.GetScriptedAgentReference().markedForDeath) return;
    if (runState == RunState::Stopped) return;
    // What an aborted script has started waits for its next tick.
    if (nesting > 0 && hold.isAborted) return;
    const RunGuard guard(owner, script);
    ++runs;
    quantaLeft = quanta;
    try {
        // A script may also hold the game by running others without end.
        if (nesting > 1 && ++hold.scripts % 1000 == 0) CheckPatience();
        Run();
    } catch (const VEXOMachineRunError&) {
        ResumeAfterError();
        throw;
    } catch (const std::exception& exception) {
        ResumeAfterError();
        ThrowRunErrorFromException(exception);
    }
}

void VEXOMachine::Run() {
    const QuickCommand* const quickCommands = GetQuickCommands();
    std::int64_t count = 0;  // somebody may let it run for long
    int untilLook = lookAfter;
    while (quantaLeft != 0) {
        const bool isTacked = debugState.tackedAgent.GetIdentity() != nullptr;
        if (isTacked) HoldWhileTacked();
        const bool isCounted = quantaLeft > 0 && !inst;
        const Cell* after = nullptr;
        int quickOnes = 0;
        if (runState == RunState::Running) {
            // A quick command changes nothing that has to be looked at before the next one.
            const int most = isTacked ? 1 : isCounted ? std::min(quantaLeft, untilLook) : untilLook;
            const Cell* cell = next;
            for (;;) {
                if (cell->kind != Cell::Command) {
                    instruction = next = cell;
                    throw VEXOMachineRunError("The script went to a place where no command begins");
                }
                after = cell->quick ? quickCommands[cell->quick](*this, cell) : nullptr;
                if (!after || ++quickOnes >= most) break;
                cell = after;
            }
            instruction = cell;
            next = after ? after : cell + 1;
        }
        if (isCounted) quantaLeft -= quickOnes;
        untilLook -= quickOnes;
        if (!after) {
            instruction->command(*this);
            if (quantaLeft > 0 && !inst) --quantaLeft;
            if (runState != RunState::Running) break;
            if (hold.isAborted) Abort();
            --untilLook;
        }
        if (untilLook > 0) continue;
        untilLook = lookAfter;
        count += lookAfter;
        if (count >= frozenAfter && (!hold.isAllowed || IsEndRequested())) {
            AskAboutFrozenScript();
            count = 0;
        }
        CheckPatience();
    }
}

// Holds the whole game before an instruction of the agent that is being debugged. What comes in
// meanwhile may end the hold, pick another agent or kill this one.
void VEXOMachine::HoldWhileTacked() {
    if (!debugState.tackedAgent.IsValid() || !debugState.handleEvents ||
        !(debugState.tackedAgent == owner)) {
        return;
    }
    debugState.holding = true;
    while (debugState.holding && !appRequests.quit) {
        debugState.handleEvents();
    }
}

// Ends every script that takes part in the hold. None of them can catch that: those that wait for
// another one end when it returns.
void VEXOMachine::Abort() {
    hold.isAborted = true;
    throw Aborted(RunErrorText(RunError::Stopped));
}

// Whoever asks the program to end has less patience than a player.
void VEXOMachine::CheckPatience() {
    const auto now = Hold::Clock::now();
    if (!hold.start) hold.start = now;
    const auto patience = std::chrono::seconds(IsEndRequested() ? 1 : 30);
    if (now - *hold.start < patience || (hold.isAllowed && !IsEndRequested())) return;
    AskAboutFrozenScript();
}

// A script that runs so long freezes the game. Unless the player doesn't mind, he is asked again
// after as long a time, which begins when he has answered.
void VEXOMachine::AskAboutFrozenScript() {
    enum { abort, retry, ignore };
    std::ostringstream text;
    text << Catalogue::Instance().Get("vexo_user_abort_frozen_script", 0) << "\n\n";
    script->classifier.WriteText(text, true);
    if (script->debugInfo) script->debugInfo->WriteExcerpt(text, GetInstructionStart());
    const int answer = ShowDialog({.title = "VEXOMachine::UpdateVM",
                                   .text = text.str(),
                                   .buttons = {"Abort", "Retry", "Ignore"},
                                   .defaultButton = retry,
                                   .answerUnseen = abort});
    if (answer == abort) Abort();
    hold.isAllowed = answer == ignore;
    hold.start.reset();
}

// Whoever reports the error may let the script go on: then at the next statement, never in the
// middle of the operands that weren't read.
void VEXOMachine::ResumeAfterError() {
    lender = nullptr;
    if (runState == RunState::Stopped) return;
    if (const auto undo = std::exchange(undoBlocked, nullptr)) undo();
    runState = RunState::Running;
    if (next->kind == Cell::Command) return;
    if (cells->Contains(instruction)) next = instruction + 1;
    while (next->kind != Cell::Command) {
        ++next;
    }
}

void VEXOMachine::Block() {
    if (quantaLeft == runToEnd) ThrowRunError(RunError::CantWait);
    runState = RunState::Blocked;
    inst = false;
}

void VEXOMachine::Unblock() {
    runState = RunState::Running;
    undoBlocked = nullptr;
}

void VEXOMachine::ThrowBadJump() {
    throw VEXOMachineRunError("The script jumps to a place outside its commands");
}

void VEXOMachine::ThrowEmptyStack() {
    throw VEXOMachineRunError("A block or subroutine ends that hasn't begun");
}

std::string VEXOMachine::PopString() {
    if (strings.empty()) throw VEXOMachineRunError("A command has lost its operands");
    std::string value = std::move(strings.back());
    strings.pop_back();
    return value;
}

AgentHandle VEXOMachine::PopAgent() {
    if (agents.empty()) ThrowEmptyStack();
    AgentHandle agent = std::move(agents.back());
    agents.pop_back();
    return agent;
}

void VEXOMachine::Enumerate(const std::vector<AgentHandle>& found, std::int32_t nextPosition) {
    agents.insert(agents.end(), found.begin(), found.end());
    PushInteger(static_cast<std::int32_t>(found.size()));
    PushInteger(next->position);
    JumpTo(nextPosition);
}

void VEXOMachine::NextEnumerated() {
    const std::int32_t body = PopInteger();
    const std::int32_t count = PopInteger();
    if (count <= 0) {
        SetTarg(owner);
        return;
    }
    SetTarg(PopAgent());
    PushInteger(count - 1);
    PushInteger(body);
    JumpTo(body);
}

void VEXOMachine::SetOutput(std::ostream* stream) {
    ownedOutput = nullptr;
    output = stream;
}

void VEXOMachine::SetOwnedOutput(std::unique_ptr<std::ostream> stream) {
    ownedOutput = std::move(stream);
    output = ownedOutput.get();
}

void VEXOMachine::SetOwnedInput(std::unique_ptr<std::istream> stream) {
    input = std::move(stream);
}
