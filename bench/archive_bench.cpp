// Writing and reading an archive beside zlib alone on the same bytes.

#include <benchmark/benchmark.h>
#include <zlib.h>

#include <random>
#include <sstream>
#include <string>

#include "foundation/archive.h"

namespace {

// Four bytes at a time, as saved members are: mostly small numbers, some floats.
const std::vector<std::int32_t>& Values() {
    static const std::vector<std::int32_t> values = [] {
        std::mt19937 random(1);
        std::vector<std::int32_t> made(2'000'000);
        for (std::int32_t& value : made) {
            value = random() % 8 == 0 ? static_cast<std::int32_t>(random())
                                      : static_cast<std::int32_t>(random() % 50);
        }
        return made;
    }();
    return values;
}

std::string Archive() {
    std::ostringstream stream;
    VivarionsArchive archive(stream, 66);
    for (const std::int32_t value : Values())
        archive.WriteInt(value);
    archive.Finish();
    return stream.str();
}

std::string Packed() {
    std::string packed(compressBound(Values().size() * 4), '\0');
    uLongf size = packed.size();
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size,
              reinterpret_cast<const Bytef*>(Values().data()), Values().size() * 4, 6);
    packed.resize(size);
    return packed;
}

void WriteArchive(benchmark::State& state) {
    Values();
    for (auto _ : state)
        benchmark::DoNotOptimize(Archive());
}

void WriteZlibAlone(benchmark::State& state) {
    Values();
    for (auto _ : state)
        benchmark::DoNotOptimize(Packed());
}

void ReadArchive(benchmark::State& state) {
    const std::string bytes = Archive();
    for (auto _ : state) {
        std::istringstream stream(bytes);
        VivarionsArchive archive(stream);
        std::int32_t sum = 0;
        for (std::size_t i = 0; i < Values().size(); ++i)
            sum ^= archive.ReadInt();
        benchmark::DoNotOptimize(sum);
    }
}

void ReadZlibAlone(benchmark::State& state) {
    const std::string packed = Packed();
    std::string plain(Values().size() * 4, '\0');
    for (auto _ : state) {
        uLongf size = plain.size();
        uncompress(reinterpret_cast<Bytef*>(plain.data()), &size,
                   reinterpret_cast<const Bytef*>(packed.data()), packed.size());
        benchmark::DoNotOptimize(plain);
    }
}

BENCHMARK(WriteArchive)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteZlibAlone)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadArchive)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadZlibAlone)->Unit(benchmark::kMillisecond);

}  // namespace
