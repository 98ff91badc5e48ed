#include "agents/agent_manager.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

// Whose eyes and skin count: the owner's, or the target's for scripts without one.
AgentHandle RequireViewer(VEXOMachine& machine) {
    if (machine.GetOwner().IsValid()) return machine.GetOwner();
    return RequireTarg(machine).GetSelfHandle();
}

}  // namespace

// The compiler lays out the jumps; the integer stack holds what is under way. Nothing marks which
// block left an entry there, so a script that jumps out of a block confuses the next one to end.

HELP(GeneralHandlers, Command_DOIF) =
    "Execute a block of code if the condition is true.  The code block ends at the next @#ELSE@, "
    "@#ELIF@ or @#ENDI@.  A condition is composed of one or more comparisons joined by AND or "
    "OR.  A comparison compares two values with EQ, NE, GT, GE, LT, LE, or alternatively =, "
    "&lt;&gt;, &gt;, &gt;=, &lt;, &lt;=.<br><br>DOIF ov00 GE 5 AND ov00 LT 10<br>--- code block "
    "1 ---<br>ELIF ov00 GE 10 OR ov00 LT 100<br>--- code block 2 ---<br>ELSE<br>--- code block 3 "
    "---<br>ENDI<br><br>Conditions are evaluated simply from left to right, so \"a AND b OR c\" "
    "is the same as \"(a AND b) OR c\", not \"a AND ( b OR c )\".<p>Evaluation short-circuits: "
    "once AND or OR determines the result, the remaining comparisons are not evaluated, so in "
    "<tt>doif va00 ne null and va00 eq va01</tt> the second comparison is skipped when va00 is "
    "null.  This applies even to a comparison with a side effect, such as one that runs code "
    "with @#VEXO@, so put such a comparison in a nested DOIF if you need it to run "
    "regardless.<p>Conditional statements may not work correctly with commands overloaded by "
    "rvalue.";
void GeneralHandlers::Command_DOIF(VEXOMachine& machine) {
    const std::int32_t otherwise = machine.FetchJump();
    if (!machine.EvaluateCondition()) machine.JumpTo(otherwise);
}

HELP(GeneralHandlers, Command_ELIF) =
    "ELse IF: comes after a @#DOIF@ or another ELIF.  When no condition before it was true, its "
    "own is tested, and the code behind it runs when that is true.";
void GeneralHandlers::Command_ELIF(VEXOMachine& machine) {
    Command_DOIF(machine);
}

HELP(GeneralHandlers, Command_ELSE) =
    "Comes after @#DOIF@ or @#ELIF@: the code behind it runs when no condition before it was true.";
void GeneralHandlers::Command_ELSE(VEXOMachine& machine) {
    machine.FetchJump();
}

HELP(GeneralHandlers, Command_ENDI) = "Closes a @#DOIF@...@#ELIF@...@#ELSE@... set.";
void GeneralHandlers::Command_ENDI(VEXOMachine&) {}

HELP(GeneralHandlers, Command_REPS) =
    "Runs the code up to the matching @#REPE@ count times.  A count below 1 is an error.";
void GeneralHandlers::Command_REPS(VEXOMachine& machine) {
    const std::int32_t count = machine.FetchInteger();
    if (count <= 0) VEXOMachine::ThrowRunError(RunError::NoRepetitions);
    machine.PushInteger(machine.GetInstructionPointer());
    machine.PushInteger(count);
}

HELP(GeneralHandlers, Command_REPE) = "Closes a @#REPS@ loop.";
void GeneralHandlers::Command_REPE(VEXOMachine& machine) {
    const std::int32_t count = machine.PopInteger();
    const std::int32_t body = machine.PopInteger();
    if (count <= 1) return;
    machine.JumpTo(body);
    machine.PushInteger(body);
    machine.PushInteger(count - 1);
}

HELP(GeneralHandlers, Command_LOOP) =
    "Begins a loop that ends with @#UNTL@ or @#EVER@.  Its code runs at least once.";
void GeneralHandlers::Command_LOOP(VEXOMachine& machine) {
    machine.PushInteger(machine.GetInstructionPointer());
}

HELP(GeneralHandlers, Command_UNTL) =
    "Closes a @#LOOP@: its code runs again until the condition is true.  Conditions are evaluated "
    "the same as for @#DOIF@.";
void GeneralHandlers::Command_UNTL(VEXOMachine& machine) {
    const std::int32_t body = machine.PopInteger();
    if (machine.EvaluateCondition()) return;
    machine.JumpTo(body);
    machine.PushInteger(body);
}

HELP(GeneralHandlers, Command_EVER) =
    "Closes a @#LOOP@ that runs for ever: only @#STOP@, or another event of the agent, ends it.";
void GeneralHandlers::Command_EVER(VEXOMachine& machine) {
    const std::int32_t body = machine.PopInteger();
    machine.JumpTo(body);
    machine.PushInteger(body);
}

HELP(GeneralHandlers, Command_ENUM) =
    "Iterate through each agent which conforms to the given classification, setting @#TARG@ to "
    "point to each valid agent in turn. family, genus and/or species can be zero to act as "
    "wildcards.  @#NEXT@ terminates the block of code which is executed with each TARG.  After "
    "an ENUM, TARG is set to @#OWNR@.";
void GeneralHandlers::Command_ENUM(VEXOMachine& machine) {
    const std::int32_t next = machine.FetchJump();
    const Classifier classifier = FetchClassifier(machine);
    std::vector<AgentHandle> found;
    AgentManager::Instance().FindByClassifier(classifier, found);
    machine.Enumerate(found, next);
}

HELP(GeneralHandlers, Command_ESEE) =
    "As @#ENUM@, but goes through the agents that @#OWNR@ can see, or @#TARG@ when there is no "
    "OWNR: those within its range (@#RNGE@), with no wall between them.  Creatures don't see "
    "agents that are @#Invisible@.  See also @#STAR@ and @#SEEE@.";
void GeneralHandlers::Command_ESEE(VEXOMachine& machine) {
    const std::int32_t next = machine.FetchJump();
    const AgentHandle viewer = RequireViewer(machine);
    const Classifier classifier = FetchClassifier(machine);
    std::vector<AgentHandle> found;
    AgentManager::Instance().FindVisibleAgents(viewer, found, classifier);
    machine.Enumerate(found, next);
}

HELP(GeneralHandlers, Command_ETCH) =
    "As @#ENUM@, but goes through the agents that @#OWNR@ touches, or @#TARG@ when there is no "
    "OWNR: those whose bounding boxes overlap its own, and itself.  See also @#TTAR@ and @#TOUC@.";
void GeneralHandlers::Command_ETCH(VEXOMachine& machine) {
    const std::int32_t next = machine.FetchJump();
    const AgentHandle viewer = RequireViewer(machine);
    const Classifier classifier = FetchClassifier(machine);
    std::vector<AgentHandle> found;
    if (viewer.IsLive()) {
        const Agent& agent = viewer.GetAgentReference();
        AgentManager::Instance().FindByClassifierInRect(
            classifier,
            {agent.position.x, agent.position.y, agent.position.x + agent.width,
             agent.position.y + agent.height},
            found);
    }
    machine.Enumerate(found, next);
}

HELP(GeneralHandlers, Command_NEXT) =
    "Closes an enumeration loop begun with @#ENUM@, @#ESEE@, @#ETCH@, @#EPAS@ or @#ECON@, or a "
    "@#ELST@ list loop.  After an agent enumeration, TARG is set to @#OWNR@.";
void GeneralHandlers::Command_NEXT(VEXOMachine& machine) {
    machine.NextEnumerated();
}

HELP(GeneralHandlers, Command_SUBR) =
    "Defines the start of a subroutine. Specify a label after the @#SUBR@ command - the label is "
    "case sensitive, and should start with a letter. If this instruction is hit during normal "
    "program flow, it works as a @#STOP@ instruction.  See @#GSUB@ and @#RETN@.";
void GeneralHandlers::Command_SUBR(VEXOMachine& machine) {
    machine.StopScriptExecuting();
}

HELP(GeneralHandlers, Command_STOP) =
    "Ends the running script.  Every script ends so by itself after its last command.";
void GeneralHandlers::Command_STOP(VEXOMachine& machine) {
    machine.StopScriptExecuting();
}

HELP(GeneralHandlers, Command_GOTO) =
    "Don't use this command.  It jumps directly to a label defined by @#SUBR@. This command is "
    "only here because it is used implicitly by @#DOIF@ blocks. This is a really dangerous "
    "command to use manually, because if you jump out of a block of code (eg a @#LOOP@...@#EVER@ "
    "block), the stack frame will no longer be correct, and the script will most likely crash. "
    "Don't use it!  See @#SUBR@.";
void GeneralHandlers::Command_GOTO(VEXOMachine& machine) {
    machine.JumpTo(machine.FetchJump());
}

HELP(GeneralHandlers, Command_GSUB) =
    "Runs the subroutine behind the label that @#SUBR@ defines, and goes on here when it comes to "
    "@#RETN@.";
void GeneralHandlers::Command_GSUB(VEXOMachine& machine) {
    const std::int32_t subroutine = machine.FetchJump();
    machine.PushInteger(machine.GetInstructionPointer());
    machine.JumpTo(subroutine);
}

HELP(GeneralHandlers, Command_RETN) =
    "Returns from a subroutine to where @#GSUB@ called it.  Not from inside a loop or enumeration: "
    "that has to be over.";
void GeneralHandlers::Command_RETN(VEXOMachine& machine) {
    machine.JumpTo(machine.PopInteger());
}

HELP(GeneralHandlers, Command_INST) =
    "Makes the script run in one go: without it an agent runs 5 commands in each tick.  A command "
    "that waits, such as @#WAIT@ or @#OVER@, ends it, and so does @#SLOW@.";
void GeneralHandlers::Command_INST(VEXOMachine& machine) {
    machine.SetInst(true);
}

HELP(GeneralHandlers,
     Command_SLOW) = "Ends the effect of @#INST@: the script runs 5 commands in each tick again.";
void GeneralHandlers::Command_SLOW(VEXOMachine& machine) {
    machine.SetInst(false);
}
