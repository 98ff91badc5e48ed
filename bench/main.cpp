#include <benchmark/benchmark.h>

#include "platform/memory_info.h"

int main(int argumentCount, char** arguments) {
    KeepFreedMemory();  // as the game does
    benchmark::Initialize(&argumentCount, arguments);
    if (benchmark::ReportUnrecognizedArguments(argumentCount, arguments)) return 1;
    benchmark::RunSpecifiedBenchmarks();
}
