#include <gtest/gtest.h>

#include <bit>
#include <random>

#include "creature/brain_fixture.h"
#include "creature/plain_brain.h"

namespace {

using Gene = std::vector<std::uint8_t>;

// Genes of small brains whose rules are drawn at random, but so that much of them has an effect.
class GeneMaker {
public:
    explicit GeneMaker(unsigned seed) : random(seed) {}

    int Below(int n) { return static_cast<int>(random() % n); }

    Gene MakeLobe(char letter) {
        Gene gene = {'l', 'o', 'b', static_cast<std::uint8_t>(letter), 0, 1, 0, 0, 0, 0};
        gene.push_back(1 + Below(6));
        gene.push_back(1 + Below(5));
        gene.resize(25);
        gene[17] = Below(2);
        AddRule(gene);
        AddRule(gene);
        return gene;
    }

    Gene MakeTract(int lobes) {
        Gene gene = {0, 1};
        const bool migrates = Below(3) == 0;
        const bool forward = Below(2);
        for (const bool isSource : {true, false}) {
            gene.insert(gene.end(), {'l', 'o', 'b', static_cast<std::uint8_t>('a' + Below(lobes))});
            const bool counts = !migrates || isSource == forward;
            const int count = counts ? (Below(2) ? 1 : 1 + Below(30)) : 0;
            gene.insert(gene.end(), {0, 0, 0, 255, 0, static_cast<std::uint8_t>(count)});
        }
        gene.resize(32);
        gene[22] = migrates;
        gene[23] = Below(2);
        gene[26] = Below(2);
        AddRule(gene);
        AddRule(gene);
        return gene;
    }

private:
    void AddRule(Gene& gene) {
        const int length = Below(17);
        for (int i = 0; i < 16; ++i) {
            const bool isUsed = i < length && Below(12);
            gene.push_back(isUsed ? Below(3) ? Below(256) : 2 + 32 * Below(2) : 0);
            gene.push_back(Below(3) ? Below(256) : 1 + Below(4));
            gene.push_back(Below(2) ? Below(256) : Below(20));
        }
    }

    std::mt19937 random;
};

void ExpectSame(const StateTable& states, const plain::Cell& cell) {
    for (int state = 0; state < SVRule::states; ++state) {
        const float value = states.At(cell.id, state);
        if (std::isnan(value) && std::isnan(cell.state[state])) continue;
        ASSERT_EQ(std::bit_cast<std::uint32_t>(value),
                  std::bit_cast<std::uint32_t>(cell.state[state]))
            << "state " << state << " of " << cell.id << ": " << value << ", not "
            << cell.state[state];
    }
}

}  // namespace

// Whatever the genes say, and to the bit.
TEST_F(BrainTest, ThinksAsAPlainReadingOfItsGenes) {
    for (unsigned seed = 0; seed < 200; ++seed) {
        SCOPED_TRACE(seed);
        GeneMaker genes(seed);
        plain::Common common;
        common.chance.state = seed;
        BeginAgain(seed);
        for (float& chemical : common.chemicals)
            chemical = static_cast<float>(genes.Below(5)) / 4;

        Brain brain;
        brain.SetChemicals(common.chemicals);
        std::string genome;
        std::vector<std::unique_ptr<plain::Lobe>> plainLobes;
        std::vector<std::unique_ptr<plain::Tract>> plainTracts;
        for (char letter = 'a'; letter < 'd'; ++letter) {
            const Gene gene = genes.MakeLobe(letter);
            genome += GeneText{Genes::lobe, {gene.begin(), gene.end()}};
            plainLobes.push_back(std::make_unique<plain::Lobe>(gene, common));
        }
        for (int i = 0; i < 4; ++i) {
            const Gene gene = genes.MakeTract(3);
            genome += GeneText{Genes::tract, {gene.begin(), gene.end()}};
            plainTracts.push_back(std::make_unique<plain::Tract>(gene, plainLobes, common));
        }
        Grow(brain, genome);
        const auto forAll = [&](auto does) {
            std::ranges::for_each(plainLobes, does);
            std::ranges::for_each(plainTracts, does);
        };
        forAll([](const auto& component) { component->Initialise(); });
        for (int update = 0; update < 100; ++update) {
            for (std::size_t i = 0; i < plainLobes.size(); ++i) {
                const int neuron = genes.Below(plainLobes[i]->neurons.size());
                const float amount = static_cast<float>(genes.Below(100)) / 50 - 1;
                brain.GetLobes()[i]->AddInput(neuron, amount);
                plainLobes[i]->inputs[neuron] += amount;
            }
            brain.Update();
            forAll([](const auto& component) { component->Update(); });
        }
        for (std::size_t i = 0; i < plainLobes.size(); ++i) {
            Lobe& lobe = *brain.GetLobes()[i];
            ASSERT_EQ(lobe.GetWinner(), plainLobes[i]->winner);
            for (const plain::Cell& cell : plainLobes[i]->neurons)
                ExpectSame(lobe.GetStates(), cell);
        }
        for (std::size_t i = 0; i < plainTracts.size(); ++i) {
            Tract& tract = *brain.GetTracts()[i];
            ASSERT_EQ(tract.GetDendrites().size(), plainTracts[i]->dendrites.size());
            for (const auto& dendrite : plainTracts[i]->dendrites)
                ExpectSame(tract.GetStates(), *dendrite);
        }
        ASSERT_EQ(RandomGenerator::GetState(), common.chance.state);
        if (HasFatalFailure()) return;
    }
}
