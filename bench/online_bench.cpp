// What the online service costs the game: at every tick, and when much comes at once.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <functional>
#include <thread>

#include "net/game/net_manager.h"
#include "net/network_module.h"
#include "service/stand_in_service.h"
#include "support/game_folder.h"
#include "world/world.h"

namespace {

// A game that can go online, and somebody who writes to it.
class Line {
public:
    Line() {
        folder.Write("server.cfg", "\"Override Server\" 127.0.0.1\n\"Override Port\" " +
                                       std::to_string(service.GetPort()) + "\n");
        ModuleRegistry::Instance().Register(network);
        manager.SetUser("Ann", "secret");
    }
    ~Line() { manager.ForgetUser(); }

    void GoOnline() {
        manager.GoOnline();
        Await([&] { return manager.client.IsOnline(); });
    }
    void Await(const std::function<bool()>& condition) {
        while (!condition()) {
            Tick();
            std::this_thread::yield();
        }
    }
    void Tick() { network.Update(++tick); }

    const GameFolder folder;
    StandInService service;
    World world;
    NetManager& manager = NetManager::Instance();

private:
    NetworkImplementation& network = NetworkImplementation::Instance();
    std::uint32_t tick = 0;
};

void TickWithTheService(benchmark::State& state, bool online) {
    Line line;
    if (online) line.GoOnline();
    line.Tick();
    for (auto _ : state)
        line.Tick();
}

// The memory is what the last round has left behind.
void TenThousandMessages(benchmark::State& state) {
    constexpr int count = 10000;
    const std::string payload =
        WriteScriptMessage({"garden", 1000, VEXOVar(std::string(1000, 'x')), VEXOVar(1)});
    Line line;
    line.GoOnline();
    CParlixClient ben;
    ben.Connect("127.0.0.1", line.service.GetPort(), "Ben", "secret",
                [](UserId, std::string_view) { return true; });
    line.Await([&] {
        ben.Update();
        return ben.IsOnline();
    });
    std::size_t lost = 0;
    std::size_t memory = 0;
    for (auto _ : state) {
        memory = mallinfo2().uordblks;
        for (int i = 0; i < count; ++i)
            ben.SendUserMessage(payload, line.manager.GetUserId());
        // The service answers behind the last of them.
        const auto sent = ben.Ask(PacketType::StatusQuery, line.manager.GetUserId());
        std::size_t received = 0;
        const auto take = [&] { received += line.manager.TakeScriptMessages().size(); };
        line.manager.Update();
        while (!sent->IsFinished() || received < count) {
            line.manager.Update();
            take();
            if (!line.manager.client.IsOnline()) break;
        }
        lost += count - received;
        memory = mallinfo2().uordblks - memory;
    }
    state.SetItemsProcessed(state.iterations() * count);
    state.counters["lost"] = double(lost);
    state.counters["bytes_left"] = double(std::int64_t(memory));
}

}  // namespace

BENCHMARK_CAPTURE(TickWithTheService, offline, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(TickWithTheService, online, true)->Unit(benchmark::kMicrosecond);
BENCHMARK(TenThousandMessages)->Unit(benchmark::kMillisecond)->UseRealTime();
