#include <gtest/gtest.h>

#include "app/app.h"
#include "foundation/app_state.h"

TEST(WindowTitle, TellsWhatIsUnusual) {
    const AppState before = appState;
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
        appState.gameName = c.game;
        appState.worldSpeed = c.worldSpeed;
        const std::string title = App::GetWindowTitle();
        EXPECT_TRUE(title.ends_with(c.ending)) << title;
        EXPECT_EQ(*c.game != 0, title.starts_with("Quayholm - ")) << title;
    }
    appState = before;
}
