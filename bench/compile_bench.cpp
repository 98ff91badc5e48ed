#include <benchmark/benchmark.h>

#include <string>

#include "script/orderiser.h"

// Compiling script source. Every script of a world is compiled again when the world is loaded.
static void CompileScript(benchmark::State& state) {
    const std::string part =
        "* What a ball does when it is pushed.\n"
        "enum 2 21 0\n"
        "    doif ov00 gt 5 and posx lt 1000.0 or ov01 = \"red\"\n"
        "        setv va00 rand 1 100\n"
        "        addv va00 ov12\n"
        "        sets va01 \"A text that the ball says\"\n"
        "        velo 10 va00\n"
        "    else\n"
        "        anim [1 2 3 4 5 255]\n"
        "        mesg writ targ 1\n"
        "        setv game \"balls_pushed\" va00\n"
        "    endi\n"
        "next\n"
        "gsub finish\n";
    std::string source;
    for (int i = 0; i < 20; ++i)
        source += part;
    source += "stop\nsubr finish\nretn\n";
    Orderiser compiler;
    for (auto _ : state) {
        const ScriptHandle script = compiler.OrderFromVXS(source);
        if (!script) state.SkipWithError(compiler.GetErrorText().c_str());
        benchmark::DoNotOptimize(script);
    }
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(source.size()));
}
BENCHMARK(CompileScript);
