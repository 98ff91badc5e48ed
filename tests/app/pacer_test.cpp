#include "app/pacer.h"

#include <gtest/gtest.h>

namespace {

int TicksIn(TickPacer& pacer, double elapsed, int tickLength, int worldSpeed) {
    int ticks = 0;
    pacer.BeginRound(elapsed, tickLength, worldSpeed);
    for (; pacer.IsTickDue(); pacer.OnTick())
        ++ticks;
    EXPECT_EQ(ticks > 0, pacer.EndRound());
    return ticks;
}

}  // namespace

TEST(TickPacer, KeepsThePaceAtEverySpeed) {
    const struct {
        int tickLength, worldSpeed, ticksInASecond;
    } cases[] = {{50, 50, 20}, {50, 25, 40}, {50, 100, 10}, {50, 5, 200}, {1, 50, 1000}};
    for (const auto& c : cases) {
        TickPacer pacer;
        int ticks = 0;
        for (int i = 0; i < 1000; ++i)
            ticks += TicksIn(pacer, 1.0, c.tickLength, c.worldSpeed);
        EXPECT_NEAR(c.ticksInASecond, ticks, 1) << c.tickLength << " " << c.worldSpeed;
    }
}

TEST(TickPacer, DropsWhatItCannotCatchUpWith) {
    TickPacer pacer;
    EXPECT_EQ(4, TicksIn(pacer, 2030, 50, 50));
    EXPECT_EQ(0, TicksIn(pacer, 19, 50, 50));  // 30 of the 2030 were left
    EXPECT_EQ(1, TicksIn(pacer, 1, 50, 50));
    EXPECT_EQ(40, TicksIn(pacer, 2000, 50, 5));
    EXPECT_EQ(1, TicksIn(pacer, 2000, 50, 200));
}

TEST(FramePacer, WaitsForTheSlowestLimitThatTheScreenDoesNotKeep) {
    constexpr std::uint64_t refresh = 16'666'667;
    const struct {
        bool presented, vsync, limits;
        int cap;
        std::uint64_t interval;
    } cases[] = {
        {true, true, true, 0, 0},
        {true, true, true, 30, 33'333'333},
        {true, true, false, 0, refresh},
        {true, true, false, 30, 33'333'333},
        {true, false, false, 30, 33'333'333},
        {true, false, false, 200, refresh},
        {false, true, true, 0, refresh},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.interval,
                  FramePacer::Interval(c.presented, c.cap, {c.vsync, c.limits, refresh}))
            << c.presented << c.vsync << c.limits << " " << c.cap;
    }
}

TEST(FramePacer, GivesEvenStepsWhenTheScreenHoldsFramesBack) {
    constexpr std::uint64_t refresh = 10'000'000;
    FramePacer pacer(0);
    const FramePacer::Display display{true, true, refresh};
    EXPECT_FLOAT_EQ(10, pacer.BeginFrame(refresh, display));
    pacer.EndFrame(true, display);
    EXPECT_FLOAT_EQ(10, pacer.BeginFrame(2 * refresh - 3'000'000, display));
    pacer.EndFrame(true, display);
    EXPECT_FLOAT_EQ(100, pacer.BeginFrame(500 * refresh, display));
}
