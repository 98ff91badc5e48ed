// The speed of the script machine, beside the same loops in Lua where that is installed.

#include <benchmark/benchmark.h>

#include <stdexcept>
#include <string>

#include "agents/agent.h"
#include "script/orderiser.h"
#include "script/vexo_machine.h"

#ifdef HAVE_LUA
#include <lua.hpp>
#endif

namespace {

struct Loop {
    const char* name;
    const char* vexo;
    const char* lua;
};

// Each stays under a million instructions, after which a script counts as frozen.
const Loop loops[] = {
    {"counting", "setv va00 0 loop addv va00 1 untl va00 ge 400000",
     "local a = 0 repeat a = a + 1 until a >= 400000"},
    {"arithmetic",
     "setv va00 0 setv va01 1 loop addv va00 1 mulv va01 5 addv va01 va00 modv va01 1000 "
     "doif va01 gt 500 subv va01 250 elif va01 lt 10 addv va01 va00 endi untl va00 ge 100000",
     "local a, b = 0, 1 repeat a = a + 1 b = b * 5 b = b + a b = b % 1000 "
     "if b > 500 then b = b - 250 elseif b < 10 then b = b + a end until a >= 100000"},
    {"floats",
     "setv va00 0 setv va01 1.5 loop addv va00 1 mulv va01 1.01 addv va01 0.5 "
     "doif va01 gt 500.0 subv va01 499.5 endi untl va00 ge 100000",
     "local a, b = 0, 1.5 repeat a = a + 1 b = b * 1.01 b = b + 0.5 "
     "if b > 500.0 then b = b - 499.5 end until a >= 100000"},
    {"agent_variables",
     "setv ov00 0 setv ov01 1 loop addv ov00 1 addv ov01 ov00 modv ov01 1000 "
     "doif ov01 gt 500 and ov00 ne 7 subv ov01 250 endi untl ov00 ge 100000",
     "local t = {a = 0, b = 1} repeat t.a = t.a + 1 t.b = t.b + t.a t.b = t.b % 1000 "
     "if t.b > 500 and t.a ~= 7 then t.b = t.b - 250 end until t.a >= 100000"},
    {"repeating", "setv va00 0 reps 400000 addv va00 1 repe",
     "local a = 0 for i = 1, 400000 do a = a + 1 end"},
    {"subroutines",
     "setv va00 0 loop gsub increase untl va00 ge 100000 stop subr increase addv va00 1 retn",
     "local a = 0 local function increase() a = a + 1 end repeat increase() until a >= 100000"},
    {"growing", "setl va00 reps 100000 addl va00 7 repe",
     "local list = {} for i = 1, 100000 do list[#list + 1] = 7 end"},
    {"lists",
     "setl va00 setv va01 1 reps 100000 mulv va01 421 addv va01 1663 modv va01 7875 addl va00 va01 "
     "repe srtl va00 0",
     "local list, a = {}, 1 for i = 1, 100000 do a = a * 421 a = a + 1663 a = a % 7875 "
     "list[#list + 1] = a end table.sort(list)"},
    {"queue", "setl va00 reps 32000 addf va00 7 repe reps 32000 popf va01 va00 repe",
     "local list, first, last = {}, 1, 0 for i = 1, 32000 do first = first - 1 list[first] = 7 end "
     "for i = 1, 32000 do local a = list[first] list[first] = nil first = first + 1 end"},
    {"characters",
     "sets va00 \"\" reps 1000 adds va00 \"0123456789\" repe setv va01 0 setv va02 0 "
     "reps 50000 addv va01 1 doif va01 gt strl va00 setv va01 1 endi addv va02 char va00 va01 repe",
     "local text = string.rep('0123456789', 1000) local i, sum = 0, 0 "
     "for n = 1, 50000 do i = i + 1 if i > #text then i = 1 end sum = sum + text:byte(i) end"},
    {"joined_conditions",
     "setv va00 0 setv va01 1 loop addv va00 1 doif va00 gt 500 and va00 ne 7 or va01 eq 3 "
     "addv va01 2 endi untl va00 ge 100000",
     "local a, b = 0, 1 repeat a = a + 1 if a > 500 and a ~= 7 or b == 3 then b = b + 2 end "
     "until a >= 100000"},
    {"strings",
     "reps 2000 sets va00 \"\" reps 100 adds va00 \"ab\" repe doif va00 eq \"x\" stop endi repe",
     "for i = 1, 2000 do local a = '' for j = 1, 100 do a = a .. 'ab' end "
     "if a == 'x' then return end end"},
};

void RunVEXO(benchmark::State& state, const char* source) {
    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(source);
    if (!script) throw std::runtime_error(compiler.GetErrorText());
    const AgentHandle owner = new Agent;
    VEXOMachine machine;
    for (auto _ : state) {
        machine.StartScriptExecuting(script, owner, VEXOVar::NoSender, VEXOVar::NoParameter,
                                     VEXOVar::NoParameter);
        machine.UpdateVM(VEXOMachine::runToEnd);
    }
}

#ifdef HAVE_LUA
void RunLua(benchmark::State& state, const char* source) {
    lua_State* lua = luaL_newstate();
    luaL_openlibs(lua);
    if (luaL_loadstring(lua, source) != LUA_OK) throw std::runtime_error(lua_tostring(lua, -1));
    for (auto _ : state) {
        lua_pushvalue(lua, -1);
        lua_call(lua, 0, 0);
    }
    lua_close(lua);
}
#endif

// What a timer script costs that does nothing.
void StartAndStop(benchmark::State& state) {
    RunVEXO(state, "");
}
BENCHMARK(StartAndStop);

[[maybe_unused]] const bool registered = [] {
    for (const Loop& loop : loops) {
        const std::string name = loop.name;
        benchmark::RegisterBenchmark((name + "/VEXO").c_str(), RunVEXO, loop.vexo)
            ->Unit(benchmark::kMillisecond);
#ifdef HAVE_LUA
        benchmark::RegisterBenchmark((name + "/Lua").c_str(), RunLua, loop.lua)
            ->Unit(benchmark::kMillisecond);
#endif
    }
    return true;
}();

}  // namespace
