#include "app/main_loop.h"

#include <gtest/gtest.h>

#include "support/game_folder.h"
#include "support/own_process.h"
#include "world/world.h"

// Scripts have a second to save. It used to pass as fast as the machine could tick, and creatures
// starved in it.
TEST(MainLoop, KeepsTheWorldsPaceToTheEnd) {
    const auto countLastTicks = [] {
        const GameFolder game;
        World world;
        world.SetName("Startup");
        MainLoop loop;
        MainLoop::RequestEnd();
        loop.Run();
        return appState.tickCount;
    };
    InProcessOfItsOwn([&] {
        const std::uint32_t ticks = countLastTicks();
        EXPECT_LE(5u, ticks);
        EXPECT_GE(21u, ticks);
    });
    InProcessOfItsOwn([&] {
        appState.running = false;
        EXPECT_EQ(0u, countLastTicks());
    });
}
