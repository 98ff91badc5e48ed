// What it costs that creatures see and hear.

#include <benchmark/benchmark.h>

#include <string>

#include "creature/linguistic_faculty.h"
#include "creature/sensory_faculty.h"
#include "creature/stimulus.h"
#include "map/map.h"
#include "nursery.h"

namespace {

// A long row of rooms with so many creatures in it. Each has a hundred agents in reach, half of
// them creatures where there are enough.
class Crowd {
public:
    explicit Crowd(int count) {
        constexpr float spacing = 20;
        constexpr int width = 1000;
        Map& map = *Map::Current();
        const int rooms = std::max(1, count * static_cast<int>(spacing) / width) + 1;
        map.SetSize(static_cast<float>(rooms * width), 1000, 200);
        const int metaRoom = map.AddMetaRoom(0, 0, rooms * width, 1000, "");
        for (int i = 0; i < rooms; ++i) {
            map.AddRoom(metaRoom, i * width, i * width + width, 0, 0, 1000, 1000);
            if (i > 0) map.SetDoorPermeability(i - 1, i, 100);
        }
        for (int i = 0; i < count; ++i) {
            const std::string moniker = "c" + std::to_string(i);
            nursery.game.Write("Genetics/" + moniker + ".gen", nursery.genome);
            nursery.Fill(moniker.c_str());
            creatures.push_back(nursery.Hatch());
            Place(creatures.back().GetAgentReference(),
                  count == 1 ? 500 : static_cast<float>(i) * spacing);
        }
        const int things = count == 1 ? 100 : count;
        for (int i = 0; i < things; ++i) {
            auto* thing = new Agent;
            thing->classifier = {2, static_cast<std::uint32_t>(10 + i % 40), 1};
            Place(*thing, static_cast<float>(i) * (count == 1 ? 9 : spacing));
            AgentManager::Instance().AddAgent(thing);
        }
    }

    Nursery nursery;
    std::vector<AgentHandle> creatures;

private:
    static void Place(Agent& agent, float x) {
        agent.SetWidth(20);
        agent.SetHeight(20);
        agent.MoveTo({x, 500});
    }
};

void Senses(benchmark::State& state) {
    Crowd crowd(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        for (const AgentHandle& creature : crowd.creatures)
            creature.GetCreatureReference().GetSensoryFaculty().Update();
    }
    state.counters["us_each"] =
        benchmark::Counter(static_cast<double>(state.iterations() * state.range(0)) * 1e-6,
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

// By creatures that know all words, so that each may be meant.
void Hear(benchmark::State& state, const std::string& sentence) {
    Crowd crowd(static_cast<int>(state.range(0)));
    Stimulus stimulus;
    stimulus.deliveryMode = Stimulus::hearing;
    stimulus.from = crowd.nursery.egg;
    stimulus.sentence = sentence;
    crowd.nursery.egg->MoveTo({1000, 500});
    for (const AgentHandle& creature : crowd.creatures) {
        creature.GetCreatureReference().GetLinguisticFaculty().LearnAllWords();
        creature.GetAgentReference().range = 10000;
    }
    for (auto _ : state)
        DeliverStimulus(stimulus);
}

const std::string words = "please push the small red ball ";

void Sentence(benchmark::State& state) {
    Hear(state, words);
}

// The player may paste one where he speaks.
void Book(benchmark::State& state) {
    std::string text;
    while (text.size() < 100'000)
        text += words;
    Hear(state, text);
}

}  // namespace

BENCHMARK(Senses)->Arg(1)->Arg(500)->Unit(benchmark::kMicrosecond);
BENCHMARK(Sentence)->Arg(100)->Unit(benchmark::kMicrosecond);
BENCHMARK(Book)->Arg(10)->Unit(benchmark::kMillisecond);
