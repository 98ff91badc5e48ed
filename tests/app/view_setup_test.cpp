#include <gtest/gtest.h>

#include "support/running_game.h"

// There is no graphics card behind a window that is only pretended.
TEST(ViewSetup, ChoosesWhatDrawsTheGame) {
    const char* const none = "No compatible graphics device was found.";
    const char* const plain = "Renderer backend: SDL_Render [software [SOFTWARE]]";
    const struct {
        const char* wanted;
        const char* said;
        const char* unsaid;
    } cases[] = {
        {"", "GPU renderer unavailable; falling back to SDL_Render", none},
        {"", " (fell back from GPU)", none},
        {"Renderer vulkan\n", "it has fallen back to the older SDL_Render display path.", none},
        {"Renderer SDL\n", plain, "GPU renderer unavailable"},
        {"Renderer GPU\n", none, plain},
    };
    for (const auto& [wanted, said, unsaid] : cases) {
        RunningGame game;
        game.Write("user.cfg", std::string("FullScreen 0\nDisableSound 1\n") + wanted);
        game.Write("Bootstrap/000 Switcher/start.vxs", "quit");
        game.RunToEnd();
        const std::string output = game.GetOutput();
        EXPECT_NE(output.find(said), std::string::npos) << wanted << output;
        EXPECT_EQ(output.find(unsaid), std::string::npos) << wanted << output;
    }
}
