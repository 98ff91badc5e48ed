#include <benchmark/benchmark.h>

#include "foundation/catalogue.h"
#include "platform/memory_info.h"
#include "support/places.h"

int main(int argumentCount, char** arguments) {
    KeepFreedMemory();  // as the game does
    Catalogue::Instance().Load({SourceFolder() + "/content/starter/Catalogue"}, "en");
    benchmark::Initialize(&argumentCount, arguments);
    if (benchmark::ReportUnrecognizedArguments(argumentCount, arguments)) return 1;
    benchmark::RunSpecifiedBenchmarks();
}
