#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

#include "foundation/agent_handle.h"
#include "foundation/checked_format.h"
#include "foundation/exception.h"
#include "foundation/record.h"
#include "script/cells.h"
#include "script/integer_stack.h"
#include "script/macro_script.h"
#include "script/op_spec.h"
#include "script/run_error.h"
#include "script/vexo_var.h"

class LoadRecord;
class RemoteCamera;
class SaveRecord;

// The text of a run error, for whoever reports it.
class VEXOMachineRunError : public BasicException {
public:
    using BasicException::BasicException;
};

// Runs one compiled script at a time on behalf of an owner agent (or nobody). A machine runs a
// bounded number of instructions for each call, can be blocked by a command and go on in a later
// tick, and is saved with its agent. Any script may kill the owner of any machine, this one
// included: UpdateVM holds what it needs until it returns.
//
// After a run error has left UpdateVM, the machine stands at the next statement: a later call goes
// on there, unless the caller stops the script.
class VEXOMachine : public PersistentObject {
public:
    class InvalidAgentHandle : public VEXOMachineRunError {
    public:
        using VEXOMachineRunError::VEXOMachineRunError;
    };

    // The player, or the end of the program, has ended a script that held the game.
    class Aborted : public VEXOMachineRunError {
    public:
        using VEXOMachineRunError::VEXOMachineRunError;
    };

    static constexpr int runToEnd = -1;  // a quanta
    enum class RunState { Stopped, Running, Blocked };

    VEXOMachine();
    ~VEXOMachine() override;
    PERSISTENT_MEMBERS(VEXOMachine)

    struct Quick;

    // Running
    void StartScriptExecuting(const ScriptHandle& script, const AgentHandle& owner,
                              const VEXOVar& from, const VEXOVar& p1, const VEXOVar& p2);
    void StopScriptExecuting();
    void UpdateVM(int quanta);
    // Ends the current call of UpdateVM after the running instruction.
    void EndSlice() { quantaLeft = 0; }
    // For commands that may take long, between their steps: asks the player when the game has stood
    // still for half a minute.
    void CheckPatience();
    bool IsRunning() const { return runState != RunState::Stopped; }
    const ScriptHandle& GetScript() const { return script; }
    // Byte positions in the script's code: of the running instruction, and of what comes next.
    std::int32_t GetInstructionStart() const { return instruction->position; }
    std::int32_t GetInstructionPointer() const { return next->position; }

    // For a command that has to wait: the same command runs again at each later call, without
    // reading a new opcode or its operands, until it calls Unblock. What it needs to remember it
    // keeps on the stacks, which are saved. Raises an error in a run to the end.
    bool IsBlocked() const { return runState == RunState::Blocked; }
    void Block();
    void Unblock();
    // What undoes that command's work if its script ends before it does. Not saved.
    void UndoUnlessFinished(std::function<void()> undo) { undoBlocked = std::move(undo); }

    // Operands. Each call takes the next one, and raises a run error when it has another form.
    bool FetchNumber(std::int32_t& integer, float& real);  // true when it is an integer
    std::int32_t FetchInteger();                           // a float rounds, halves to even
    float FetchFloat();
    void FetchString(std::string& text);
    std::string FetchString();
    AgentHandle FetchAgent();  // null when dying
    void FetchVariable(VEXOVar& value, int depthLimit = VEXOVar::maxListDepth);
    // The variable itself. Whoever fetches more operands before using it takes a HeldVariable.
    VEXOVar& FetchVariableReference();
    std::int32_t FetchJump();
    void FetchByteString(std::vector<std::uint8_t>& bytes);
    bool EvaluateCondition();
    // The next operand, with which the ones behind it begin too.
    const Cell* PeekOperand() const { return next; }

    // Flow. A place in the script is the byte position of an instruction.
    void JumpTo(std::int32_t position);
    void PushInteger(std::int32_t value) { integers.Push(value); }
    std::int32_t PopInteger();
    void PushString(std::string text) { strings.push_back(std::move(text)); }
    std::string PopString();
    bool HasPushedString() const { return !strings.empty(); }
    void PushAgent(const AgentHandle& agent) { agents.push_back(agent); }
    AgentHandle PopAgent();
    // Opens a loop over agents, the last one first: goes to its NEXT, whose position is the jump
    // that the command fetched before its operands.
    void Enumerate(const std::vector<AgentHandle>& found, std::int32_t nextPosition);
    void NextEnumerated();
    // One for each list loop that is under way, so that its list keeps its length. Not saved.
    struct ListLoop {
        std::int32_t operands;
        std::size_t size;
        std::uint64_t identity;
    };
    std::vector<ListLoop>& GetListLoops() { return listLoops; }
    void SetInst(bool on) { inst = on; }
    bool GetInst() const { return inst; }
    void SetLock(bool on) { lock = on; }
    bool GetLock() const { return lock; }

    // Errors. Arguments fill the placeholders of the text.
    static std::string RunErrorText(RunError error);
    template <class... Arguments>
    [[noreturn]] static void ThrowRunError(RunError error, const Arguments&... arguments) {
        throw VEXOMachineRunError(FormatText(RunErrorText(error), arguments...));
    }
    template <class... Arguments>
    [[noreturn]] static void ThrowInvalidAgentHandle(RunError error,
                                                     const Arguments&... arguments) {
        throw InvalidAgentHandle(FormatText(RunErrorText(error), arguments...));
    }
    template <class... Arguments>
    [[noreturn]] static void ThrowNetRunError(NetRunError error, const Arguments&... arguments) {
        throw VEXOMachineRunError(FormatText(NetErrorText(error), arguments...));
    }
    [[noreturn]] static void ThrowRunErrorFromException(const std::exception& exception) {
        throw VEXOMachineRunError(exception.what());
    }
    // Up to 50 bytes of a source with a mark at the position.
    static void ErrorExcerpt(std::ostream& stream, std::int32_t position,
                             const std::string& source);

    // The script's view of the world
    AgentHandle& GetTarg() { return targ; }
    void SetTarg(const AgentHandle& agent) { targ = agent; }
    AgentHandle& GetOwner() { return owner; }
    AgentHandle& GetIt() { return it; }
    VEXOVar& GetFrom() { return from; }
    VEXOVar& GetP1() { return p1; }
    VEXOVar& GetP2() { return p2; }
    VEXOVar& GetLocal(int number) {
        usedLocals = std::max(usedLocals, number + 1);
        return locals[static_cast<std::size_t>(number)];
    }
    std::int32_t GetPart() const { return part; }
    void SetPart(std::int32_t number) { part = number; }

    // The camera inside the world that the script has chosen for its camera commands, as long as it
    // exists; null stands for the main camera.
    RemoteCamera* GetCurrentCamera() const { return camera.lock().get(); }
    void SetCurrentCamera(RemoteCamera* chosen);

    // Gives the running script the part, target and local variables of another machine, which gets
    // them back when the script ends without an error.
    void BorrowView(VEXOMachine& other);

    // For handlers of variables: which of the hundred numbered variables is asked for, and whether
    // the returned reference is to one that scripts can delete by its name.
    int GetVariableNumber() const { return variableIndex % 100; }
    void MarkPlainVariable() { reference = {}; }
    void MarkNamedVariable() { reference = {.root = nullptr, .depth = 0, .named = true}; }

    // Text that the script writes and reads; either may be missing.
    void SetOutput(std::ostream* stream);
    std::ostream* GetOutput() const { return output; }
    std::ostream& RequireOutput() const {
        if (!output) ThrowRunError(RunError::NoOutput);
        return *output;
    }
    void SetOwnedOutput(std::unique_ptr<std::ostream> stream);
    void SetOwnedInput(std::unique_ptr<std::istream> stream);
    std::istream* GetInput() const { return input.get(); }

private:
    friend class HeldVariable;
    // How the last fetched variable is reached: as an element in so many lists, the outermost of
    // which is the root, or by name.
    struct Reference {
        VEXOVar* root = nullptr;
        std::int32_t depth = 0;
        bool named = false;
    };

    void Run();
    void HoldWhileTacked();
    void ResumeAfterError();
    [[noreturn]] static void ThrowBadJump();
    [[noreturn]] static void ThrowEmptyStack();
    [[noreturn]] static void Abort();
    void AskAboutFrozenScript();
    void ClearLocals();
    void CopyView(const VEXOMachine& from);
    void DescribeLocals(SaveRecord& record);
    void DescribeLocals(LoadRecord& record);
    void Resume(const ScriptHandle& running, std::int32_t position, std::int32_t start,
                const std::string& blocked);
    static std::string NetErrorText(NetRunError error);

    bool FetchOtherNumber(std::int32_t& integer, float& real);
    std::int32_t FetchRounded();
    VEXOVar& CallVariable();
    int FetchComparison();
    bool EvaluateComparison();
    bool CompareVariable();

    // Running
    const ScriptCells* cells;
    const Cell* next;
    const Cell* instruction;
    ScriptHandle script;
    RunState runState = RunState::Stopped;
    std::function<void()> undoBlocked;
    int quantaLeft = 0;
    bool inst = false;
    bool lock = false;
    IntegerStack integers;
    std::vector<AgentHandle> agents;
    std::vector<std::string> strings;
    std::vector<ListLoop> listLoops;

    // The last variable
    Reference reference;
    std::uint16_t variableIndex = 0;
    static inline std::uint32_t runs = 0;  // calls of UpdateVM, of all machines

    // The script's view of the world
    AgentHandle targ;
    AgentHandle owner;
    AgentHandle it;
    VEXOVar from;
    VEXOVar p1;
    VEXOVar p2;
    std::int32_t part = 0;
    std::array<VEXOVar, 100> locals;
    int usedLocals = 0;  // those from here on are integer 0
    VEXOMachine* lender = nullptr;

    std::weak_ptr<RemoteCamera> camera;

    // Streams
    std::ostream* output = nullptr;
    std::unique_ptr<std::ostream> ownedOutput;
    std::unique_ptr<std::istream> input;
};

inline bool VEXOMachine::FetchNumber(std::int32_t& integer, float& real) {
    const Cell& cell = *next;
    if (cell.kind == Cell::Integer) {
        ++next;
        integer = cell.integer;
        return true;
    }
    if (cell.kind == Cell::Local && locals[cell.index].IsPlainInteger()) {
        ++next;
        integer = locals[cell.index].GetInteger();
        return true;
    }
    return FetchOtherNumber(integer, real);
}

inline std::int32_t VEXOMachine::FetchInteger() {
    const Cell& cell = *next;
    if (cell.kind != Cell::Integer) return FetchRounded();
    ++next;
    return cell.integer;
}

inline std::int32_t VEXOMachine::FetchJump() {
    const Cell& cell = *next;
    if (cell.kind != Cell::Jump) ThrowRunError(RunError::WrongKind);
    ++next;
    return cell.integer;
}

inline void VEXOMachine::JumpTo(std::int32_t position) {
    const Cell* target = cells->At(position);
    if (!target) ThrowBadJump();
    next = target;
}

inline std::int32_t VEXOMachine::PopInteger() {
    if (integers.IsEmpty()) ThrowEmptyStack();
    const std::int32_t value = integers.Peek();
    integers.Drop();
    return value;
}

inline VEXOVar& VEXOMachine::FetchVariableReference() {
    reference = {};
    const Cell& cell = *next;
    if (cell.kind != Cell::Local) return CallVariable();
    ++next;
    return locals[cell.index];
}
