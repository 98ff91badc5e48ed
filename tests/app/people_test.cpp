// The creatures of the starter game, left to themselves.

#include <gtest/gtest.h>

#include "support/own_process.h"
#include "support/starter_world.h"

namespace {

constexpr int minute = 60 * 20;

}  // namespace

TEST(People, LiveFromOneGenerationToTheNext) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        // All hatch soon, and are grown up at once.
        world.Ask("enum 2 2 1 addv va00 5 setv ov00 va00 next");
        world.Tick(3 * minute);
        EXPECT_EQ("80", world.Ask("enum 4 1 0 ages 4 next outv totl 4 1 0 outv totl 2 2 1"));
        // Without food they would be dead by the end of this.
        world.Tick(14 * minute);
        EXPECT_GE(std::stoi(world.Ask("outv totl 4 1 0")), 6);
        // Eggs that wait, and children
        EXPECT_NE("0", world.Ask("setv va00 totl 2 2 1 enum 4 1 0 doif cage lt 4 addv va00 1 endi "
                                 "next outv va00"));
        EXPECT_EQ("", world.game.Read("vivarions_engine_logfile.txt"));
    });
}
