/*
 * Checks how display settings are read from a configuration file that holds some senseless values,
 * and how frame pacing judges vertical sync and measures the frame rate from nanosecond times
 * passed in as arguments.
 */
#include "display/display_settings.h"

#include <gtest/gtest.h>

#include "display/frame_pacing.h"
#include "support/game_folder.h"

TEST(DisplaySettings, TakeWhatMakesSense) {
    const GameFolder folder("\"Main Directory\" .\n",
                            "SplitDirectory 0\n"
                            "FullscreenResolution 1024x768\n"
                            "DisplayScale 1,5\n"
                            "ScaleMethod Linear\n"
                            "InterfaceScale -2\n"
                            "InterfaceMinimumWidth 0\n"
                            "TextureEvictionTimeout -5\n"
                            "FullQualityZoom 0\n"
                            "Dithering 0\n"
                            "CRT 1\n"
                            "CRTScanlines 2\n"
                            "CRTMask 1\n");
    // Read prints its summary itself, so capturing has to start before it.
    testing::internal::CaptureStdout();
    const DisplaySettings settings = DisplaySettings::Read();
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "World scale filter: linear\n"
              "Full-quality zoom: off\n"
              "CRT emulation enabled (scanlines 1, mask 1, vignette 0.16, gain 1)\n");
    EXPECT_EQ(settings.fullscreenResolution, (Point{1024, 768}));
    EXPECT_EQ(settings.displayScale, 1.5f);
    EXPECT_EQ(settings.scaleMethod, ScaleMethod::Linear);
    // Senseless values end up usable: a scale of -2 becomes 1, a minimum width of 0 becomes 800 by
    // 600, a timeout of -5 becomes 0.
    EXPECT_EQ(settings.interfaceScale, 1);
    EXPECT_EQ(settings.interfaceMinimum, (Point{800, 600}));
    EXPECT_EQ(settings.evictionTimeout, 0u);
    EXPECT_TRUE(settings.undither);
    EXPECT_TRUE(settings.vsync);
}

TEST(FramePacing, GivesUpOnVSyncThatDoesNothing) {
    constexpr std::uint64_t refresh = 16'000'000;
    FramePacing pacing;
    pacing.SetVSync(true);
    // Half of these frames take 1 ms against a refresh of 16 ms, but the full ones in between
    // prevent a verdict.
    for (int i = 0; i < 1000; ++i) {
        EXPECT_FALSE(pacing.CheckVSync(i % 2 == 0 ? 1'000'000 : refresh, refresh));
    }
    // The verdict is reported by one call only, though the short frames go on.
    int gaveUp = 0;
    for (int i = 0; i < 300; ++i) {
        gaveUp += pacing.CheckVSync(1'000'000, refresh);
    }
    EXPECT_EQ(gaveUp, 1);
    EXPECT_FALSE(pacing.IsVSyncTrusted());
}

TEST(FramePacing, MeasuresTheLastSecond) {
    constexpr std::uint64_t second = 1'000'000'000;
    FramePacing pacing;
    for (std::uint64_t frame = 1; frame <= 120; ++frame) {
        pacing.OnPresented(frame * second / 60);
    }
    EXPECT_NEAR(pacing.MeasureFPS(2 * second), 60, 1);
    EXPECT_EQ(pacing.MeasureFPS(4 * second), 0);
    // These 256 frames fill just half a second, so merely counting them would give 256 instead of
    // 512.
    for (std::uint64_t frame = 1; frame <= 256; ++frame) {
        pacing.OnPresented(9 * second + frame * second / 512);
    }
    EXPECT_NEAR(pacing.MeasureFPS(9 * second + second / 2), 512, 3);
}
