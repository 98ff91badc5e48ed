#include <gtest/gtest.h>

#include "app/app.h"
#include "foundation/game_time.h"
#include "foundation/this_game.h"
#include "support/kept_state.h"

TEST(WindowTitle, TellsWhatIsUnusual) {
    const KeptState before;
    const struct {
        const char* game;
        int worldSpeed;
        const char* ending;
    } cases[] = {
        {"", 50, " 2.296 (QV 7.16)"},        {"Quayholm", 25, " 2.296 (QV 7.16) - Speed 2x"},
        {"Quayholm", 75, " - Speed 0.67x"},  {"Quayholm", 5, " - Speed 10x"},
        {"Quayholm", 200, " - Speed 0.25x"},
    };
    for (const auto& c : cases) {
        thisGame.name = c.game;
        gameTime.worldSpeed = c.worldSpeed;
        const std::string title = App::GetWindowTitle();
        EXPECT_TRUE(title.ends_with(c.ending)) << title;
        EXPECT_EQ(*c.game != 0, title.starts_with("Quayholm - ")) << title;
    }
}
