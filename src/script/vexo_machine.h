#pragma once

#include <array>
#include <cstdarg>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

#include "agents/agent_handle.h"
#include "foundation/exception.h"
#include "script/op_spec.h"
#include "script/vexo_var.h"

class Agent;
class Creature;
class MacroScript;
class VEXOMachine;

// The text of a run error, for whoever reports it.
class VEXOMachineRunError : public BasicException {
public:
    using BasicException::BasicException;
};

// Runs one compiled script at a time on behalf of an owner agent (or nobody). A machine runs a
// bounded number of instructions for each call, can be blocked by a command and go on in a later
// tick, and is saved with its agent. Any script may kill the owner of any machine, this one
// included: UpdateVM holds what it needs until it returns.
class VEXOMachine : public PersistentObject {
public:
    class InvalidAgentHandle : public VEXOMachineRunError {
    public:
        using VEXOMachineRunError::VEXOMachineRunError;
    };

    static constexpr int runToEnd = -1;  // a quanta
    enum class RunState { Stopped, Running, Blocked };

    VEXOMachine();
    ~VEXOMachine() override;
    const char* GetClassName() const override { return "VEXOMachine"; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;

    // Running
    void StartScriptExecuting(MacroScript* script, const AgentHandle& owner, const VEXOVar& from,
                              const VEXOVar& p1, const VEXOVar& p2);
    void StopScriptExecuting();
    void UpdateVM(int quanta);
    bool IsRunning() const { return runState != RunState::Stopped; }
    bool IsBlocked() const { return runState == RunState::Blocked; }
    // For a command that has to wait: the same command runs again at each later call, without
    // reading a new opcode, until it calls Unblock. Raises an error in a run to the end.
    void Block();
    void Unblock();

    // Operands
    bool FetchNumber(std::int32_t& integer, float& real);  // true when it is an integer
    std::int32_t FetchInteger();                           // a float rounds, halves to even
    float FetchFloat();
    void FetchString(std::string& text);
    std::string FetchString();
    AgentHandle FetchAgent();  // null when dying
    void FetchVariable(VEXOVar& value, int depthLimit = VEXOVar::maxListDepth);
    // The variable itself. Whoever fetches more operands before using it holds a HeldVariable.
    VEXOVar& FetchVariableReference();
    std::int32_t FetchSubCommand();
    std::int32_t FetchJump();
    void FetchByteString(std::vector<std::uint8_t>& bytes);
    bool EvaluateCondition();

    // Errors. The number names a text of the catalogue, its placeholders are filled.
    static std::string RunErrorText(int number);
    [[noreturn]] static void ThrowRunError(int number, ...);
    [[noreturn]] static void ThrowInvalidAgentHandle(int number, ...);
    [[noreturn]] static void ThrowNetRunError(int number, ...);
    [[noreturn]] static void ThrowRunErrorFromException(const std::exception& exception);

    // The script's view of the world
    AgentHandle& GetTarg() { return targ; }
    void SetTarg(const AgentHandle& agent) { targ = agent; }
    AgentHandle& GetOwner() { return owner; }
    AgentHandle& GetIt() { return it; }
    VEXOVar& GetFrom() { return from; }
    VEXOVar& GetP1() { return p1; }
    VEXOVar& GetP2() { return p2; }
    VEXOVar& GetLocal(int number) { return locals[number]; }
    std::int32_t GetPart() const { return part; }
    void SetPart(std::int32_t number) { part = number; }
    Agent& RequireTarg();   // run error when TARG is null or dying
    Agent& RequireOwner();  // the same for OWNR
    Creature& GetCreatureTarg();

    // Text that the script writes and reads; either may be missing.
    void SetOutput(std::ostream* stream) { output = stream; }
    std::ostream* GetOutput() const { return output; }
    void SetOwnedOutput(std::unique_ptr<std::ostream> stream);
    void SetOwnedInput(std::unique_ptr<std::istream> stream);
    std::istream* GetInput() const { return input.get(); }

private:
    friend class HeldVariable;
    std::ostream* output = nullptr;
    std::unique_ptr<std::ostream> ownedOutput;
    std::unique_ptr<std::istream> input;
    MacroScript* script = nullptr;
    RunState runState = RunState::Stopped;
    AgentHandle targ;
    AgentHandle owner;
    AgentHandle it;
    VEXOVar from;
    VEXOVar p1;
    VEXOVar p2;
    std::int32_t part = 0;
    std::array<VEXOVar, 100> locals;
};
