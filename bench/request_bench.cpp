#include <benchmark/benchmark.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <thread>

#include "app/request_interface.h"

namespace {

std::atomic<int> woken = 0;

}  // namespace

// From the moment in which a tool sends a request to the one in which it has the answer.
static void RequestAndAnswer(benchmark::State& state) {
    const std::string game = "request_bench " + std::to_string(ProcessNumber());
    RequestInterface engine;
    engine.Start(game, [] {
        ++woken;
        woken.notify_one();
    });
    std::atomic<bool> ended = false;
    std::thread loop([&] {
        while (!ended) {
            const int seen = woken;
            if (!engine.HandleIncoming()) woken.wait(seen);
        }
    });
    RequestBlock tool;
    tool.Open(game);
    for (auto _ : state) {
        tool.mutex.Take(-1);
        std::strcpy(tool.GetText(), "execute\noutv 1");
        const auto start = std::chrono::steady_clock::now();
        tool.request.Send();
        tool.result.Take(-1);
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        tool.mutex.Send();
        // The engine pauses after each answer.
        std::this_thread::sleep_for(std::chrono::milliseconds(6));
    }
    ended = true;
    ++woken;
    woken.notify_one();
    loop.join();
}
BENCHMARK(RequestAndAnswer)->UseManualTime()->Iterations(200)->Unit(benchmark::kMicrosecond);
