#include "display/texture_filter.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int side = 256;

// A round figure on a transparent background.
std::vector<std::uint32_t> MakeFigure() {
    std::vector<std::uint32_t> pixels(side * side);
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            const int dx = x - side / 2, dy = y - side / 2;
            if (dx * dx + dy * dy < side * side / 5) {
                pixels[static_cast<std::size_t>(y * side + x)] =
                    0xFF306090 + static_cast<std::uint32_t>(x);
            }
        }
    }
    return pixels;
}

void RejectPlainFigure(benchmark::State& state) {
    TextureFilter filter;
    std::vector<std::uint32_t> pixels = MakeFigure();
    for (auto _ : state) {
        benchmark::DoNotOptimize(
            filter.Undither(pixels, side, side, TextureFilter::Dithering::Unknown));
    }
}
BENCHMARK(RejectPlainFigure)->Unit(benchmark::kMicrosecond);

void Defringe(benchmark::State& state) {
    TextureFilter filter;
    const std::vector<std::uint32_t> figure = MakeFigure();
    for (auto _ : state) {
        std::vector<std::uint32_t> pixels = figure;
        filter.Defringe(pixels, side, side);
        benchmark::DoNotOptimize(pixels.data());
    }
}
BENCHMARK(Defringe)->Unit(benchmark::kMicrosecond);

}  // namespace
