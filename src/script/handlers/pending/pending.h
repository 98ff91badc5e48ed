#pragma once

// Words that the compiler knows and nobody has built yet. Each raises a run error with its name.
// ../handlers.h tells what to do with a line when its word is built.

#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"

[[noreturn]] void RaisePending(VEXOMachine& machine, const char* handler);

#define PENDING(family, handler, help, result, ...)                           \
    HELP(family, handler) = help;                                             \
    result family::handler(VEXOMachine& machine __VA_OPT__(, ) __VA_ARGS__) { \
        RaisePending(machine, #handler);                                      \
    }
#define PENDING_COMMAND(family, handler, help) PENDING(family, handler, help, void)
#define PENDING_INTEGER(family, handler, help) PENDING(family, handler, help, std::int32_t)
#define PENDING_FLOAT(family, handler, help) PENDING(family, handler, help, float)
#define PENDING_STRING(family, handler, help) PENDING(family, handler, help, void, std::string&)
#define PENDING_AGENT(family, handler, help) PENDING(family, handler, help, AgentHandle)
#define PENDING_VARIABLE(family, handler, help) PENDING(family, handler, help, VEXOVar&)
#define PENDING_NUMBERED(family, handler)            \
    VEXOVar& family::handler(VEXOMachine& machine) { \
        RaisePending(machine, #handler);             \
    }
