#include "script/handlers/pending/pending.h"

PENDING_COMMAND(
    GeneralHandlers, Command_DOIF,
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
    "rvalue.")
PENDING_COMMAND(GeneralHandlers, Command_ELIF, "")
PENDING_COMMAND(GeneralHandlers, Command_ELSE, "")
PENDING_COMMAND(GeneralHandlers, Command_ENDI, "Closes a @#DOIF@...@#ELIF@...@#ELSE@... set.")
PENDING_COMMAND(
    GeneralHandlers, Command_ENUM,
    "Iterate through each agent which conforms to the given classification, setting @#TARG@ to "
    "point to each valid agent in turn. family, genus and/or species can be zero to act as "
    "wildcards.  @#NEXT@ terminates the block of code which is executed with each TARG.  After "
    "an ENUM, TARG is set to @#OWNR@.")
PENDING_COMMAND(GeneralHandlers, Command_ESEE, "")
PENDING_COMMAND(GeneralHandlers, Command_ETCH, "")
PENDING_COMMAND(
    GeneralHandlers, Command_NEXT,
    "Closes an enumeration loop begun with @#ENUM@, @#ESEE@, @#ETCH@ or @#EPAS@, or a @#ELST@ "
    "list loop.  After an agent enumeration, TARG is set to @#OWNR@.")
PENDING_COMMAND(GeneralHandlers, Command_REPS, "")
PENDING_COMMAND(GeneralHandlers, Command_REPE, "")
PENDING_COMMAND(GeneralHandlers, Command_LOOP, "")
PENDING_COMMAND(GeneralHandlers, Command_UNTL, "")
PENDING_COMMAND(GeneralHandlers, Command_EVER, "")
PENDING_COMMAND(
    GeneralHandlers, Command_SUBR,
    "Defines the start of a subroutine. Specify a label after the @#SUBR@ command - the label is "
    "case sensitive, and should start with a letter. If this instruction is hit during normal "
    "program flow, it works as a @#STOP@ instruction.  See @#GSUB@ and @#RETN@.")
PENDING_COMMAND(
    GeneralHandlers, Command_GOTO,
    "Don't use this command.  It jumps directly to a label defined by @#SUBR@. This command is "
    "only here because it is used implicitly by @#DOIF@ blocks. This is a really dangerous "
    "command to use manually, because if you jump out of a block of code (eg a @#LOOP@...@#EVER@ "
    "block), the stack frame will no longer be correct, and the script will most likely crash. "
    "Don't use it!  See @#SUBR@.")
PENDING_COMMAND(GeneralHandlers, Command_STOP, "")
PENDING_COMMAND(GeneralHandlers, Command_GSUB, "")
PENDING_COMMAND(GeneralHandlers, Command_RETN, "")
PENDING_COMMAND(GeneralHandlers, Command_INST, "")
PENDING_COMMAND(GeneralHandlers, Command_SLOW, "")
