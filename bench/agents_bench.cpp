// What agents cost: a tick, their memory, and saving them.

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <zlib.h>

#include <sstream>

#include "agents/agent_manager.h"
#include "agents/simple_agent.h"
#include "foundation/archive.h"
#include "foundation/file_path.h"
#include "foundation/random.h"
#include "map/map.h"
#include "script/orderiser.h"
#include "script/request.h"
#include "script/scriptorium.h"
#include "world/world.h"

namespace {

// A row of rooms with agents. Those with pictures show no gallery, which can't be saved.
class Population {
public:
    explicit Population(int count, bool withPictures = true) {
        Map& map = *Map::Current();
        constexpr int rooms = 20;
        map.SetSize(rooms * 1000, 1000, 200);
        const int metaRoom = map.AddMetaRoom(0, 0, rooms * 1000, 1000, "");
        for (int i = 0; i < rooms; ++i)
            map.AddRoom(metaRoom, i * 1000, i * 1000 + 1000, 0, 0, 1000, 1000);
        for (int i = 0; i + 1 < rooms; ++i)
            map.SetDoorPermeability(i, i + 1, 100);
        RandomGenerator::Seed(1);
        for (int i = 0; i < count; ++i) {
            const Classifier type(2, 1, static_cast<std::uint32_t>(1 + i % 50));
            Agent* agent =
                withPictures ? new SimpleAgent(type, 0, FilePath(), 1, 0, 100, false) : new Agent;
            agent->classifier = type;
            agent->SetWidth(20);
            agent->SetHeight(20);
            agent->MoveTo({static_cast<float>(RandomGenerator::Below(rooms * 1000 - 40) + 10),
                           static_cast<float>(RandomGenerator::Below(900) + 20)});
            agent->notYetPlaced = false;
            AgentManager::Instance().AddAgent(agent);
            agents.push_back(agent);
        }
        AgentManager::Instance().Update();
    }

    void Install(const char* source) {
        Orderiser compiler;
        const ScriptHandle script = compiler.OrderFromVXS(source);
        script->classifier = {2, 1, 0, 100};
        Scriptorium::Current()->InstallScript(script);
        for (Agent* agent : agents)
            agent->ExecuteOwnEvent(100);
    }

    World world;
    std::vector<Agent*> agents;
};

void CountEach(benchmark::State& state) {
    state.SetItemsProcessed(state.iterations() * state.range(0));
    state.counters["ns_each"] =
        benchmark::Counter(static_cast<double>(state.iterations() * state.range(0)) * 1e-9,
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

void Tick(benchmark::State& state) {
    for (auto _ : state)
        AgentManager::Instance().Update();
    CountEach(state);
}

void AgentsIdle(benchmark::State& state) {
    Population population(static_cast<int>(state.range(0)));
    Tick(state);
}

void AgentsRunning(benchmark::State& state) {
    Population population(static_cast<int>(state.range(0)));
    population.Install("loop addv ov00 1 subv ov01 1 setv va00 ov00 ever");
    Tick(state);
}

// Scripts that count agents, and step through them.
void AgentsCounted(benchmark::State& state) {
    Population population(static_cast<int>(state.range(0)));
    for (auto _ : state)
        RunRequest("execute\nreps 100 setv va00 totl 2 1 0 repe");
}

void AgentsStepped(benchmark::State& state) {
    Population population(static_cast<int>(state.range(0)));
    for (auto _ : state)
        RunRequest("execute\ntarg null reps 100 targ ncls targ 2 1 0 repe");
}

void AgentsPicked(benchmark::State& state) {
    Population population(static_cast<int>(state.range(0)));
    for (auto _ : state)
        RunRequest("execute\nreps 100 rtar 2 1 0 repe");
}

void AgentsTouched(benchmark::State& state) {
    Population population(static_cast<int>(state.range(0)));
    for (auto _ : state)
        RunRequest("execute\nrtar 2 1 0 seta va00 targ reps 100 targ va00 etch 2 1 0 next repe");
}

// All of them look out for each other, and one in ten flies.
void AgentsBumping(benchmark::State& state) {
    Population population(static_cast<int>(state.range(0)));
    for (std::size_t i = 0; i < population.agents.size(); ++i) {
        Agent& agent = *population.agents[i];
        AgentManager::Instance().Wake(agent);
        agent.SetAttributes(Attribute::presence);
        if (i % 10 == 0) agent.motion.sidewaysSpeed = 2;
    }
    Tick(state);
}

// One in ten flies about and hits walls.
void AgentsMoving(benchmark::State& state) {
    Population population(static_cast<int>(state.range(0)));
    for (std::size_t i = 0; i < population.agents.size(); i += 10) {
        Agent& agent = *population.agents[i];
        AgentManager::Instance().Wake(agent);
        agent.SetAttributes(Attribute::sufferCollisions);
        agent.SetVelocity({static_cast<float>(RandomGenerator::InRange(-20, 20)),
                           static_cast<float>(RandomGenerator::InRange(-20, 20))});
    }
    Tick(state);
}

// Devices in a row, each of which feeds the next: a signal on every wire in every tick. AgentsIdle
// tells what the devices take without them.
void WiresSignalling(benchmark::State& state) {
    Population population(static_cast<int>(state.range(0)));
    Agent* previous = nullptr;
    float x = 100;
    for (Agent* agent : population.agents) {
        agent->MoveTo({x += 15, 500});
        agent->SetInputPort(0, std::make_unique<InputPort>(agent, "", "", Vector2{5, 5}));
        agent->SetOutputPort(0, std::make_unique<OutputPort>(agent, "", "", Vector2{15, 5}));
        agent->ports.GetInput(0)->messageNumber = 1000;
        if (previous) agent->ports.GetInput(0)->ConnectTo(*previous->ports.GetOutput(0));
        previous = agent;
    }
    for (auto _ : state) {
        for (const Agent* agent : population.agents)
            agent->ports.GetOutput(0)->Send(VEXOVar(1));
        AgentManager::Instance().Update();
        population.world.DeliverMessages();
    }
    CountEach(state);
}

void AgentMemory(benchmark::State& state) {
    constexpr int count = 10000;
    for (auto _ : state) {
        const std::size_t before = mallinfo2().uordblks;
        Population population(count);
        state.counters["bytes_each"] = static_cast<double>(mallinfo2().uordblks - before) / count;
    }
}

std::string Save() {
    std::ostringstream stream;
    VivarionsArchive archive(stream, 66);
    AgentManager::Instance().Write(archive);
    archive.Finish();
    return stream.str();
}

void AgentsSave(benchmark::State& state) {
    Population population(10000, false);
    for (auto _ : state)
        benchmark::DoNotOptimize(Save());
}

void AgentsLoad(benchmark::State& state) {
    Population population(10000, false);
    const std::string saved = Save();
    for (auto _ : state) {
        state.PauseTiming();
        AgentManager::Instance().KillAllAgents();
        state.ResumeTiming();
        std::istringstream stream(saved);
        VivarionsArchive archive(stream);
        AgentManager::Instance().Read(archive);
    }
}

// The same bytes, without agents.
constexpr std::size_t headerSize = 79;

std::string Inflate(const std::string& saved) {
    std::string plain(400u << 20, '\0');
    uLongf size = plain.size();
    uncompress(reinterpret_cast<Bytef*>(plain.data()), &size,
               reinterpret_cast<const Bytef*>(saved.data()) + headerSize,
               saved.size() - headerSize);
    plain.resize(size);
    return plain;
}

void AgentsSaveByZlibAlone(benchmark::State& state) {
    Population population(10000, false);
    const std::string plain = Inflate(Save());
    std::string packed(compressBound(plain.size()), '\0');
    for (auto _ : state) {
        uLongf size = packed.size();
        compress2(reinterpret_cast<Bytef*>(packed.data()), &size,
                  reinterpret_cast<const Bytef*>(plain.data()), plain.size(), 6);
    }
    state.counters["MB"] = static_cast<double>(plain.size()) / 1e6;
}

void AgentsLoadByZlibAlone(benchmark::State& state) {
    Population population(10000, false);
    const std::string saved = Save();
    std::string plain(Inflate(saved).size(), '\0');
    for (auto _ : state) {
        uLongf size = plain.size();
        uncompress(reinterpret_cast<Bytef*>(plain.data()), &size,
                   reinterpret_cast<const Bytef*>(saved.data()) + headerSize,
                   saved.size() - headerSize);
    }
}

}  // namespace

BENCHMARK(AgentsCounted)->Arg(5000)->Unit(benchmark::kMicrosecond);
BENCHMARK(AgentsStepped)->Arg(5000)->Unit(benchmark::kMicrosecond);
BENCHMARK(AgentsPicked)->Arg(5000)->Unit(benchmark::kMicrosecond);
BENCHMARK(AgentsTouched)->Arg(5000)->Unit(benchmark::kMicrosecond);
BENCHMARK(AgentsBumping)->Arg(1000)->Arg(2000)->Unit(benchmark::kMicrosecond);
BENCHMARK(AgentsIdle)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMicrosecond);
BENCHMARK(AgentsRunning)
    ->Arg(1000)
    ->Arg(10000)
    ->Arg(100000)
    ->Arg(1000000)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(AgentsMoving)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMicrosecond);
BENCHMARK(WiresSignalling)->Arg(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(AgentMemory)->Iterations(1);
BENCHMARK(AgentsSave)->Unit(benchmark::kMillisecond);
BENCHMARK(AgentsSaveByZlibAlone)->Unit(benchmark::kMillisecond);
BENCHMARK(AgentsLoad)->Unit(benchmark::kMillisecond);
BENCHMARK(AgentsLoadByZlibAlone)->Unit(benchmark::kMillisecond);
