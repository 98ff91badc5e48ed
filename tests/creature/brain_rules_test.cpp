#include <gtest/gtest.h>

#include <bit>
#include <random>

#include "creature/brain/gene_bytes.h"
#include "creature/brain/lobe.h"
#include "creature/brain/tract.h"
#include "creature/plain_brain.h"
#include "foundation/catalogue.h"
#include "foundation/random.h"
#include "support/places.h"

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

void ExpectSame(StateTable& states, int item, const plain::Cell& cell) {
    for (int state = 0; state < SVRule::states; ++state) {
        const float value = states.At(item, state);
        if (std::isnan(value) && std::isnan(cell.state[state])) continue;
        ASSERT_EQ(std::bit_cast<std::uint32_t>(value),
                  std::bit_cast<std::uint32_t>(cell.state[state]))
            << "state " << state << " of " << item << ": " << value << ", not "
            << cell.state[state];
    }
}

}  // namespace

// Whatever the genes say, and to the bit.
TEST(Brain, ThinksAsAPlainReadingOfItsGenes) {
    Catalogue::Instance().Load({SourceFolder() + "/content/starter/Catalogue"}, "en");
    for (unsigned seed = 0; seed < 400; ++seed) {
        SCOPED_TRACE(seed);
        GeneMaker genes(seed);
        plain::Common common;
        common.chance.state = seed;
        RandomGenerator::Seed(seed);
        RuleContext::scratch = {};
        for (float& chemical : common.chemicals)
            chemical = static_cast<float>(genes.Below(5)) / 4;

        std::vector<std::unique_ptr<Lobe>> lobes;
        std::vector<Lobe*> known;
        std::vector<std::unique_ptr<plain::Lobe>> plainLobes;
        for (char letter = 'a'; letter < 'd'; ++letter) {
            const Gene gene = genes.MakeLobe(letter);
            known.push_back(lobes.emplace_back(std::make_unique<Lobe>(GeneBytes(gene))).get());
            plainLobes.push_back(std::make_unique<plain::Lobe>(gene, common));
        }
        std::vector<std::unique_ptr<Tract>> tracts;
        std::vector<std::unique_ptr<plain::Tract>> plainTracts;
        for (int i = 0; i < 4; ++i) {
            const Gene gene = genes.MakeTract(3);
            tracts.push_back(std::make_unique<Tract>(GeneBytes(gene), known));
            plainTracts.push_back(std::make_unique<plain::Tract>(gene, plainLobes, common));
        }
        const auto forAll = [&](auto does) {
            for (std::size_t i = 0; i < lobes.size(); ++i)
                does(*lobes[i], *plainLobes[i]);
            for (std::size_t i = 0; i < tracts.size(); ++i)
                does(*tracts[i], *plainTracts[i]);
        };
        forAll([&](auto& component, auto& plain) {
            component.chemicals = common.chemicals;
            component.Initialise();
            plain.Initialise();
        });
        for (int update = 0; update < 100; ++update) {
            for (std::size_t i = 0; i < lobes.size(); ++i) {
                const int neuron = genes.Below(lobes[i]->GetNeuronCount());
                const float amount = static_cast<float>(genes.Below(100)) / 50 - 1;
                lobes[i]->AddInput(neuron, amount);
                plainLobes[i]->inputs[neuron] += amount;
            }
            forAll([](auto& component, auto& plain) {
                component.Update();
                plain.Update();
            });
        }
        for (std::size_t i = 0; i < lobes.size(); ++i) {
            ASSERT_EQ(lobes[i]->GetWinner(), plainLobes[i]->winner);
            for (const plain::Cell& cell : plainLobes[i]->neurons)
                ExpectSame(lobes[i]->GetStates(), cell.id, cell);
        }
        for (std::size_t i = 0; i < tracts.size(); ++i) {
            ASSERT_EQ(tracts[i]->GetDendrites().size(), plainTracts[i]->dendrites.size());
            for (const auto& cell : plainTracts[i]->dendrites)
                ExpectSame(tracts[i]->GetStates(), cell->id, *cell);
        }
        ASSERT_EQ(RandomGenerator::GetState(), common.chance.state);
        if (HasFatalFailure()) return;
    }
}
