/*
 * Checks which reactions and emitters a chemistry suppresses because they would yield energy
 * without food, and what the world's setting changes about it. The fixture sets the game variable
 * before genes are read, and LivingMetabolism gives the creature its food and drive before it
 * reads them. GetSuppressed writes the engine's list in the notation of PlainFairness, so both can
 * be compared as text.
 */
#include "creature/biochemistry/fairness.h"

#include <gtest/gtest.h>

#include "creature/biochemistry/living_chemistry.h"
#include "creature/biochemistry/plain_fairness.h"
#include "world/world.h"

namespace {

// The same two numbers go into the creature's senses and into PlainFairness. If they differed, the
// two analyses would answer different questions.
constexpr std::int32_t food = 5;
constexpr std::int32_t drive = 7;

class MetabolicFairnessTest : public ::testing::Test {
protected:
    MetabolicFairnessTest() { SetFairness(1); }
    void SetFairness(std::int32_t value) {
        world.GetGameVar("engine_metabolic_fairness").SetInteger(value);
    }

    World world;
};

struct LivingMetabolism : LivingChemistry {
    // The genes aren't handed to the base, which would read them before the senses exist. The
    // suppressed operations are there as soon as the genes are read, without an update.
    explicit LivingMetabolism(const std::vector<NumberGene>& genes) {
        creature.senses = std::make_unique<SensoryFaculty>();
        creature.senses->driveChemicals = {drive};
        Stimulus& eaten = creature.senses->stimulusTable[78];
        eaten.chemical[2] = food;
        // An amount above 0 makes this chemical something the creature gains by eating.
        eaten.amount[2] = 0.5f;
        ReadGenes(genes);
    }
    std::string GetSuppressed() const {
        std::string text;
        for (const MetabolicFairness::SuppressedOperation& operation : chemistry->suppressed) {
            // The kind 0, 1 or 2 picks the letter for reaction, emitter or neuroemitter. The
            // larger of organ and output is the one that applies, which holds as long as the other
            // field stays below it.
            text += PlainFairness::Name(
                "ren"[operation.kind],
                static_cast<std::size_t>(std::max(operation.organ, operation.output)),
                operation.index);
        }
        return text;
    }
};

// Of one of each chemical
NumberGene React(std::array<std::uint8_t, 2> from, std::array<std::uint8_t, 2> to) {
    // Chemical 0 stands for none. The last byte 0 is the fastest rate, at which half of what could
    // react does so in one tick.
    return {Genes::reaction, {1, from[0], 1, from[1], 1, to[0], 1, to[1], 0}};
}
// The threshold is 0 and the emitter's clock advances by a whole unit each tick. With a gain of 0
// it adds nothing and is no source.
NumberGene Emit(std::uint8_t chemical, std::uint8_t gain = 255) {
    return {Genes::emitter, {1, 1, 0, chemical, 0, 1, gain, 0}};
}

}  // namespace

TEST_F(MetabolicFairnessTest, SuppressesWhatMakesEnergyForNothing) {
    const NumberGene burning = React({food, 36}, {35, 0});
    // A name is the kind, the organ and the place in it, so "r0.0 " is the body's first reaction.
    // In the last row the emitter may stay, since chemical 20 is neither food nor energy; the
    // reaction that turns it into food is what goes.
    const struct {
        const char* what;
        std::vector<NumberGene> genes;
        std::string suppressed;
    } rows[] = {
        {"energy from spent energy alone", {React({36, 0}, {35, 0})}, "r0.0 "},
        {"energy out of nothing", {React({0, 0}, {35, 0})}, "r0.0 "},
        {"something else that comes back whole", {React({36, 20}, {35, 20})}, "r0.0 "},
        {"food", {burning}, ""},
        {"energy from an emitter", {Emit(35)}, "e0.0 "},
        {"an emitter that adds nothing", {Emit(35, 0)}, ""},
        {"food from an emitter", {Emit(food), burning}, "e0.0 "},
        {"food from what an emitter makes",
         {Emit(20), React({20, 0}, {food, 0}), burning},
         "r0.0 "},
    };
    for (const auto& row : rows)
        EXPECT_EQ(LivingMetabolism(row.genes).GetSuppressed(), row.suppressed) << row.what;
}

TEST_F(MetabolicFairnessTest, SuppressesTheSameAsThePlainRules) {
    int found = 0;
    for (std::uint32_t seed = 0; seed < 400; ++seed) {
        // One to three organs with 4 to 16 operations each; as 3 and 13 share no divisor, all 39
        // pairings occur.
        const LivingMetabolism living(RandomGenes(seed).Make(1 + seed % 3, 4 + seed % 13));
        const std::string plain = PlainFairness(*living.chemistry, {food}, {drive}).GetSuppressed();
        ASSERT_EQ(living.GetSuppressed(), plain) << seed;
        // A name like "r0.0 " has five characters, so this leaves out the seeds with nothing or
        // just one such name.
        found += plain.size() > 5;
    }
    EXPECT_GT(found, 50);
}

TEST_F(MetabolicFairnessTest, FollowsTheWishOfTheWorld) {
    SetFairness(2);
    LivingMetabolism living({{Genes::halfLives, std::vector<std::uint8_t>(256, 255)},
                             {Genes::initialConcentration, {35, 128}},
                             {Genes::initialConcentration, {36, 128}},
                             React({36, 0}, {35, 0})});
    Organ& body = *living.chemistry->organs[0];
    living.creature.life.born = true;
    living.Update(2);
    const float energy = living.Level(35);
    // Under the setting 2 the reaction still runs: about 0.51 of spent energy is there, half of it
    // turns, and 0.49 rises to about 0.75.
    EXPECT_GT(energy, 0.6f);
    // A body that has failed brings death only where the world is fair.
    body.longTermLifeForce = 0.4f;
    living.Update();
    EXPECT_EQ(living.creature.loci.death, 0);
    SetFairness(3);
    living.Update();
    EXPECT_EQ(living.creature.loci.death, 1);
    EXPECT_EQ(living.GetSuppressed(), "r0.0 ");

    body.longTermLifeForce = 400000;
    // It can't be slowed down either.
    body.clockRate = 0.1f;
    living.Update(4);
    // A tick costs about 0.008. At a rate of 0.1 four updates would bring no tick and no loss, so
    // the fall shows that the body ticked, and the lower bound allows at most three ticks. That it
    // falls at all shows that the reaction is held back.
    EXPECT_LT(living.Level(35), energy);
    EXPECT_GT(living.Level(35), energy - 0.03f);
}
