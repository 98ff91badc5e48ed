/*
 * Tests a creature's chemistry in three ways: against PlainChemistry, which must agree to the bit
 * on random genes, against short gene lists whose results can be worked out by hand, and through
 * archives and dumps. LivingChemistry reads the genes and holds the creature around the engine's
 * chemistry. A test then sets levels or loci by hand, updates, and compares. Random genes come
 * from fixed seeds, so a failure repeats with the same seed.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <limits>

#include "creature/biochemistry/living_chemistry.h"
#include "creature/biochemistry/plain_chemistry.h"
#include "support/opened_archive.h"

namespace {

// One gene holds a byte for each of the 256 chemicals. With 255 the decay factor rounds to exactly
// 1, so such chemicals keep their level.
std::vector<std::uint8_t> HalfLives(std::uint8_t all) {
    return std::vector<std::uint8_t>(256, all);
}

// A body that has energy and ticks at every second update, and chemicals that stay.
std::vector<NumberGene> WithEnergy(std::vector<NumberGene> genes) {
    // The body has no gene of its own and keeps the clock rate 0.5: the clock stands at 0.5, then
    // at 1, which is a tick. Chemical 35 starts at 255 / 255 = 1, enough for many ticks.
    genes.insert(genes.begin(),
                 {{Genes::halfLives, HalfLives(255)}, {Genes::initialConcentration, {35, 255}}});
    return genes;
}

}  // namespace

TEST(Biochemistry, GivesTheSameNumbersAsThePlainRules) {
    for (std::uint32_t seed = 0; seed < 50; ++seed) {
        const std::vector<NumberGene> genes = RandomGenes(seed).Make(6, 20);
        PlainChemistry plain(genes);
        LivingChemistry living(genes);
        // Both sides need the same inputs. The values run from 0 to 1 in steps of a sixth, so
        // silent and full neurons both occur.
        for (std::size_t i = 0; i < plain.loci.neurons.size(); ++i)
            plain.loci.neurons[i] = living.creature.loci.neurons[i] = float(i % 7) / 6;
        for (int update = 0; update < 100; ++update) {
            plain.Update();
            living.Update();
            // The comparison is exact on purpose, as a difference in the last bit grows over the
            // updates. The test stops at the first one and names its seed and update.
            ASSERT_EQ(living.chemistry->levels, plain.concentration) << seed << ' ' << update;
            ASSERT_EQ(living.creature.loci.floating, plain.loci.floating) << seed << ' ' << update;
            ASSERT_EQ(living.creature.loci.death, plain.loci.death) << seed << ' ' << update;
        }
        std::size_t number = 0;
        for (const PlainChemistry::Organ& organ : plain.organs) {
            // Both sides keep their organs in the order of the genes, with the body first, so
            // counting along pairs them.
            const Organ& own = *living.chemistry->organs[number++];
            EXPECT_EQ(own.shortTermLifeForce, organ.shortTerm);
            EXPECT_EQ(own.longTermLifeForce, organ.longTerm);
            EXPECT_EQ(own.clockRate, organ.clockRate);
        }
    }
}

TEST(Biochemistry, DecaysByHalfLives) {
    std::vector<std::uint8_t> halfLives = HalfLives(255);
    // The byte 0 clears a chemical at once. The byte 32 gives x = 32 / 255 * 32, about 4.02, and a
    // factor of 2^(-1 / 2.2^x), about 0.971.
    halfLives[5] = 0;
    halfLives[6] = 32;
    // These two stand on either side of the rounding: 171 falls short of 1 by about 3.1e-8 and
    // still rounds to the float below 1, while 172 falls short by about 2.8e-8 and rounds to 1.
    halfLives[7] = 171;
    halfLives[8] = 172;
    LivingChemistry living({{Genes::halfLives, halfLives}});
    for (const std::size_t chemical : {5, 6, 7, 8})
        living.Level(chemical) = 1;
    living.Update();
    EXPECT_EQ(living.Level(5), 0);
    EXPECT_NEAR(living.Level(6), 0.97f, 0.005f);
    EXPECT_LT(living.Level(7), 1);
    EXPECT_EQ(living.Level(8), 1);
}

TEST(Biochemistry, AddsGenesOfLaterStagesToTheOrgansThatAreThere) {
    const std::vector<std::uint8_t> receptor{1, 1, 0, 5, 0, 0, 255, 0};
    const std::vector<std::uint8_t> organ{255, 0, 128, 0, 0};
    const std::vector<NumberGene> genes{{Genes::receptor, receptor, 1},
                                        // A copy stands behind all originals, wherever its gene is.
                                        {Genes::organ, organ, 0, 1},
                                        {Genes::receptor, receptor, 2},
                                        {Genes::organ, organ},
                                        {Genes::receptor, receptor},
                                        {Genes::receptor, receptor, 2}};
    LivingChemistry living(genes);
    const auto counts = [&] {
        std::vector<std::size_t> result;
        for (const auto& each : living.chemistry->organs)
            result.push_back(each->receptors.size());
        return result;
    };
    // The organs are the body, the original organ and its copy. At stage 0 only the receptor right
    // behind the original organ counts.
    EXPECT_EQ(counts(), (std::vector<std::size_t>{0, 1, 0}));
    living.ReadGenes(genes, 1);
    // The receptor of stage 1 stands before any organ gene, so it goes to the body.
    EXPECT_EQ(counts(), (std::vector<std::size_t>{1, 1, 0}));
    living.ReadGenes(genes, 2);
    // One receptor of stage 2 follows the copied organ and one follows the original, so both grow,
    // and nothing that was there is read twice.
    EXPECT_EQ(counts(), (std::vector<std::size_t>{1, 2, 1}));
}

TEST(Organ, IsInjuredByItsLocusAndByLackOfEnergy) {
    // Chemical 5 sets the injury of the body to 0.2, for one tick.
    LivingChemistry living(WithEnergy({{Genes::receptor, {2, 0, 2, 5, 0, 0, 51, 2}}}));
    Organ& body = *living.chemistry->organs[0];
    living.Level(5) = 1;
    living.Update(2);
    // The receptor sets the injury at the end of the tick, after injuries were dealt with, so the
    // harm shows one tick later.
    EXPECT_EQ(living.Level(Chemicals::injury), 0);
    living.Level(5) = 0;
    living.Update(2);
    // The injury costs 0.2 * 500000 / 10 = 10000 of the life force, and 10000 / 500000 = 0.02 goes
    // into the chemical. Ageing takes about 5 more in each of the two ticks.
    EXPECT_NEAR(living.Level(Chemicals::injury), 0.02f, 1e-6f);
    EXPECT_NEAR(body.shortTermLifeForce, 490000, 10);

    living.Level(Chemicals::energy) = 0;
    living.Update(2);
    EXPECT_FALSE(body.hadEnergy);
    EXPECT_NEAR(body.shortTermLifeForce, 490000 - 3906.25, 20);
    // It stands still for good once nothing is left that repair can reach.
    body.longTermLifeForce = 0.5f;
    living.Level(Chemicals::energy) = 1;
    living.Update(10);
    EXPECT_EQ(living.Level(Chemicals::energy), 1);
}

// What is saved goes on as it would have, and what isn't saved begins anew in both alike.
TEST(Biochemistry, GoesOnAfterLoading) {
    LivingChemistry first(RandomGenes(3).Make(8, 15));
    first.creature.loci.neurons.fill(0.5f);
    first.Update(50);
    const std::string saved = first.Save();
    // It gets no genes, so what it knows comes from the archive alone.
    LivingChemistry second;
    second.Load(saved);
    EXPECT_EQ(second.Save(), saved);
    // The first one loads too, so that both have lost whatever an archive leaves out.
    first.Load(saved);
    first.Update(10000);
    second.Update(10000);
    EXPECT_EQ(first.chemistry->levels, second.chemistry->levels);
    EXPECT_EQ(first.Save(), second.Save());
    // Without this the test would also pass on a chemistry in which nothing happens.
    EXPECT_GT(second.Level(Chemicals::spentEnergy), 0);
}

TEST(Biochemistry, LivesWithAnyNumberInItsArchive) {
    const OpenedArchive saved(LivingChemistry(RandomGenes(3).Make(2, 12)).Save());
    int loaded = 0;
    // As floats these are not a number, the largest finite one, and again not a number; as a
    // signed integer the last is -1.
    for (const std::uint32_t value : {0x7FC00000u, 0x7F7FFFFFu, 0xFFFFFFFFu}) {
        // Steps of three bytes write across the borders of four-byte values as well as onto them.
        // The version in front stays whole.
        for (std::size_t place = OpenedArchive::versionSize; place + 4 <= saved.values.size();
             place += 3) {
            OpenedArchive damaged = saved;
            std::memcpy(&damaged.values[place], &value, sizeof value);
            LivingChemistry other;
            try {
                other.Load(damaged.Close());
            } catch (const VivarionsArchive::Exception&) {
                // Refusing the archive is a proper answer. What counts is how the accepted ones
                // behave.
                continue;
            }
            ++loaded;
            other.Update(3);
            // A level that isn't a number fails both comparisons, so it is caught here too.
            for (const float level : other.chemistry->levels)
                ASSERT_TRUE(level >= 0 && level <= 1) << place << ' ' << value;
        }
    }
    // Enough damaged archives must get through loading, or the loop above would have tested
    // little.
    EXPECT_GT(loaded, 1000);
}

// It would never become one again.
TEST(Locus, IsANumberWhateverTheArchiveSays) {
    std::stringstream stream;
    VivarionsArchive(stream, VivarionsArchive::currentVersion)
        .WriteFloatRefTarget(std::numeric_limits<float>::quiet_NaN());
    VivarionsArchive archive(stream);
    // It starts at 1, so the 0 below must come from reading.
    Locus locus{1};
    locus.Read(archive);
    EXPECT_EQ(locus, 0);
}

TEST(Biochemistry, LoadsADumpWholeOrNotAtAll) {
    LivingChemistry first(RandomGenes(1).Make(1, 1));
    std::stringstream stream;
    first.chemistry->WriteDump(stream);
    const std::string dump = stream.str();
    ASSERT_EQ(dump.size(), 2057u);
    // The length is given because the text begins with a zero byte, which would otherwise end it
    // at once.
    EXPECT_EQ(dump.substr(2048), std::string("\0END DUMP", 9));

    const auto load = [](std::string text) {
        LivingChemistry second;
        std::istringstream input(text);
        const bool loaded = second.chemistry->ReadDump(input);
        // Chemical 39 is 0 in a chemistry without genes and not in the dump, so it tells whether a
        // refused dump left anything behind.
        EXPECT_EQ(loaded, second.Level(39) != 0);
        return loaded ? second.chemistry->levels : std::array<float, 256>{};
    };
    EXPECT_EQ(load(dump), first.chemistry->levels);
    std::string damaged = dump;
    const float nothing = std::numeric_limits<float>::quiet_NaN();
    // The place 400 lies within the 2048 bytes before the end mark, so size and mark still fit and
    // the value alone is wrong.
    std::memcpy(&damaged[400], &nothing, sizeof nothing);
    // One byte too few, everything shifted by one byte, a value that isn't a number, and nothing
    // at all.
    for (const std::string& bad : {dump.substr(0, 2056), dump.substr(1), damaged, std::string()})
        EXPECT_EQ(load(bad), (std::array<float, 256>{}));
}
