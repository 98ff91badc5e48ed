/*
 * Compares the brain with a simple second implementation of the same genes. For each seed, random
 * lobes and tracts are made, grown once as a Brain and once as plain components, and given the
 * same chemicals, inputs and random seed. After a hundred updates, winners, states and the state
 * of the random generator must agree. All draws for genes and inputs come from one GeneMaker in a
 * fixed order, so a failing seed can be repeated; adding a draw anywhere changes all the cases
 * after it.
 */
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

    // n must be above zero. The plain remainder gives the same genes with every standard library,
    // which its distributions don't promise.
    int Below(int n) { return static_cast<int>(random() % n); }

    Gene MakeLobe(char letter) {
        // Two sides of up to 6 and 5 make lobes of 1 to 30 neurons. The draws in braces are
        // evaluated from left to right, so their order is certain.
        Gene gene = {
            'l', 'o', 'b', Byte(letter), 0, 1, 0, 0, 0, 0, Byte(1 + Below(6)), Byte(1 + Below(5))};
        gene.resize(25);
        const bool together = Below(2);
        gene[17] = !together && Below(2);
        AddRule(gene, false);
        // Where the update rule begins: 25 + 16 * 3 = 73, behind the rule for initialising.
        const std::size_t rule = gene.size();
        AddRule(gene, together);
        if (together) LetTakeTurns(gene, rule);
        return gene;
    }

    // Half of the lobes have neurons that can be updated together, but for when they are disturbed
    // and when they compete.
    void LetTakeTurns(Gene& gene, std::size_t rule) {
        constexpr int neuron = 3, disturb = 41, compete = 42, entry = 3;
        for (std::size_t i = rule; i < gene.size(); i += entry) {
            // Operand kinds are read modulo 16. Those from 1 to 4 all become the neuron itself, so
            // that no line looks elsewhere.
            if (gene[i + 1] % 16 > 0 && gene[i + 1] % 16 < 5) gene[i + 1] = neuron;
        }
        // Below(15) leaves out the sixteenth entry, which is kept for competing.
        gene[rule + entry * Below(15)] = disturb;
        gene[gene.size() - entry] = compete;
    }

    // Half of them are wired so that their dendrites can be updated together, and most of those
    // have rules that allow it.
    Gene MakeTract(const std::vector<std::unique_ptr<plain::Lobe>>& lobes) {
        const int from = Below(lobes.size());
        const int to = Below(lobes.size());
        const bool together = Below(2);
        const bool migrates = !together && Below(2);
        int sourceCount = together ? 1 : 1 + Below(30);
        // Two times in three there is one dendrite for each neuron of the destination; otherwise
        // the number is random, to reach the less regular wirings too.
        int destinationCount = together && Below(3) ? lobes[to]->neurons.size() : 1 + Below(30);
        // A migrating tract has one of its two counts left at zero.
        if (migrates) (Below(2) ? sourceCount : destinationCount) = 0;
        Gene gene = {0, 1};
        gene.insert(gene.end(),
                    {'l', 'o', 'b', Byte('a' + from), 0, 0, 0, 255, 0, Byte(sourceCount)});
        gene.insert(gene.end(),
                    {'l', 'o', 'b', Byte('a' + to), 0, 0, 0, 255, 0, Byte(destinationCount)});
        gene.resize(32);
        gene[22] = migrates;
        gene[23] = Below(2);
        gene[26] = Below(2);
        const bool orderly = together && Below(4);
        AddRule(gene, orderly);
        AddRule(gene, orderly);
        return gene;
    }

private:
    static std::uint8_t Byte(int value) { return static_cast<std::uint8_t>(value); }

    // An orderly rule does nothing that would make one dendrite wait for another.
    void AddRule(Gene& gene, bool orderly) {
        const int length = Below(17);
        for (int i = 0; i < 16; ++i) {
            // Entries behind the length get opcode 0, and so does about one in twelve before it,
            // which leaves gaps within rules.
            const bool isUsed = i < length && Below(12);
            // A third of the opcodes are 2 or 34 and a third of the operands lie between 1 and 4.
            // With even draws, too many rules would leave no trace in the states.
            int opcode = Below(3) ? Below(69) : 2 + 32 * Below(2);
            int operand = Below(3) ? Below(16) : 1 + Below(4);
            if (orderly) {
                const bool isStore =
                    opcode == 1 || opcode == 2 || opcode == 34 || opcode == 35 || opcode == 45;
                const bool isJump = opcode == 48 || opcode == 49 || opcode == 52 || opcode > 66;
                if (opcode == 41 || opcode == 42 || opcode == 43 || (opcode > 56 && opcode < 67))
                    opcode = 16;
                if (operand == 5) operand = 3;
                if (isStore) operand = 2 + Below(2);
                if (isJump) operand = 15;
            }
            // Multiples are added so that genes also hold numbers beyond the last opcode and
            // operand, which have to wrap: 34 + 2 * 69 = 172 must act as 34. The largest sums, 206
            // and 255, still fit into a byte.
            gene.push_back(isUsed ? opcode + 69 * Below(3) : 0);
            gene.push_back(operand + 16 * Below(16));
            gene.push_back(Below(2) ? Below(256) : Below(20));
        }
    }

    std::mt19937 random;
};

void ExpectSame(const StateTable& states, const plain::Cell& cell) {
    for (int state = 0; state < SVRule::states; ++state) {
        const float value = states.At(cell.id, state);
        // Any NaN matches any other, as its bits may depend on how the calculation was arranged.
        // Everything else is compared by bits, which also tells -0 from 0.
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
    for (unsigned seed = 0; seed < 120; ++seed) {
        SCOPED_TRACE(seed);
        GeneMaker genes(seed);
        plain::Common common;
        // Both sides start from the same random state, this one here and the brain's in
        // BeginAgain.
        common.chance.state = seed;
        BeginAgain(seed);
        for (float& chemical : common.chemicals)
            chemical = static_cast<float>(genes.Below(5)) / 4;

        Brain brain;
        brain.SetChemicals(common.chemicals);
        std::string genome;
        std::vector<std::unique_ptr<plain::Lobe>> plainLobes;
        std::vector<std::unique_ptr<plain::Tract>> plainTracts;
        // Lobes come first because a tract's gene draws on their number and sizes.
        for (char letter = 'a'; letter < 'd'; ++letter) {
            const Gene gene = genes.MakeLobe(letter);
            genome += GeneText{Genes::lobe, {gene.begin(), gene.end()}};
            plainLobes.push_back(std::make_unique<plain::Lobe>(gene, common));
        }
        for (int i = 0; i < 4; ++i) {
            const Gene gene = genes.MakeTract(plainLobes);
            genome += GeneText{Genes::tract, {gene.begin(), gene.end()}};
            plainTracts.push_back(std::make_unique<plain::Tract>(gene, plainLobes, common));
        }
        Grow(brain, genome);
        // Lobes go before tracts and each in genome order, as in the brain: they share one stream
        // of random numbers and read each other's states, so another order would give other
        // results.
        const auto forAll = [&](auto does) {
            std::ranges::for_each(plainLobes, does);
            std::ranges::for_each(plainTracts, does);
        };
        forAll([](const auto& component) { component->Initialise(); });
        for (int update = 0; update < 100; ++update) {
            for (std::size_t i = 0; i < plainLobes.size(); ++i) {
                const int neuron = genes.Below(plainLobes[i]->neurons.size());
                // From -1 to 0.98 in steps of a fiftieth.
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
        // Equal states at the end show that both sides drew equally many random numbers, even
        // where a draw left no mark on a neuron or dendrite.
        ASSERT_EQ(RandomGenerator::GetState(), common.chance.state);
        // A failed ASSERT in ExpectSame leaves only that function, so the test has to stop itself
        // before the next seed.
        if (HasFatalFailure()) return;
    }
}
