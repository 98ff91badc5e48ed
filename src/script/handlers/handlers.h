#pragma once

// Every word of the language has one row in ../dictionary/*.def and one handler, declared here from
// that row: name, operand letters (see op_spec.h), family and handler. Help text and handler are
// defined together, in a file of this folder named after its topic:
//
//     #include "script/handlers/handlers.h"
//     #include "script/vexo_machine.h"
//
//     HELP(AgentHandlers, Command_TICK) =
//         "Runs the Timer script of @#TARG@ every tick_rate ticks; 0 stops that.";
//     void AgentHandlers::Command_TICK(VEXOMachine& machine) {
//         ...
//     }
//
// There is no other list to keep: the linker asks for whatever is missing or there twice. The help
// text is HTML and says what an author needs: effect, units, range, default, what fails. "@#NAME@"
// links to another word ("@#NEW: SIMP@") or to a table of the reference ("@#Script Numbers@"), <p>
// and <br> break lines, "<" and ">" are written &lt; and &gt;. Parameters are called as in the row.
//
// The second words of a namespace have handlers of their own, and the first word has none.

#include <cstdint>
#include <string>

#include "script/op_spec.h"

#define HELP(family, handler) const char family::handler##_Help[]

#define DECLARE(family, handler, result, ...)                        \
    namespace family {                                               \
    extern const char handler##_Help[];                              \
    result handler(VEXOMachine& machine __VA_OPT__(, ) __VA_ARGS__); \
    }
#define FLOW(name, spec, flow, parameters, category, edition, family, handler) \
    DECLARE(family, handler, void)
#define COMMAND(name, spec, parameters, category, edition, family, handler) \
    DECLARE(family, handler, void)
#define INTEGER(name, spec, parameters, category, edition, family, handler) \
    DECLARE(family, handler, std::int32_t)
#define FLOAT(name, spec, parameters, category, edition, family, handler) \
    DECLARE(family, handler, float)
#define STRING(name, spec, parameters, category, edition, family, handler) \
    DECLARE(family, handler, void, std::string& result)
#define AGENT(name, spec, parameters, category, edition, family, handler) \
    DECLARE(family, handler, AgentHandle)
#define VARIABLE(name, spec, parameters, category, edition, family, handler) \
    DECLARE(family, handler, VEXOVar&)
#define NUMBERED_VARIABLES(prefix, family, handler) \
    namespace family {                              \
    VEXOVar& handler(VEXOMachine& machine);         \
    }
#define NAMESPACE(table, name)
#include "script/dictionary/all_rows.def"
#undef DECLARE
