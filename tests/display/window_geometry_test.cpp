#include "display/window_geometry.h"

#include "display/display_fixture.h"
#include "foundation/configurator.h"

TEST_F(DisplayTest, RemembersTheWindow) {
    const Configurator& user = Configurator::User();
    SDL_Window* window = Engine().GetWindow();
    SDL_SetWindowPosition(window, 40, 30);
    SDL_SetWindowSize(window, 500, 400);
    SDL_SyncWindow(window);
    Engine().PersistWindowGeometry();
    EXPECT_EQ(user.GetString("WindowGeometryWidth"), "500");

    WindowGeometry saved;
    ASSERT_TRUE(LoadWindowGeometry(saved));
    WindowPlacement placement;
    ASSERT_TRUE(ChooseWindowDisplay(saved, placement));
    EXPECT_FALSE(placement.centre);
    EXPECT_EQ((Point{placement.x, placement.y}), (Point{saved.x, saved.y}));

    // A display that is gone, and a window that is larger than any.
    saved.displayName = "another one";
    saved.displayBounds = {9000, 0, 9100, 100};
    ASSERT_TRUE(ChooseWindowDisplay(saved, placement));
    EXPECT_TRUE(placement.centre);
    EXPECT_EQ(placement.x, placement.bounds.left + (placement.bounds.Width() - 500) / 2);
    saved.width = saved.height = 30000;
    ASSERT_TRUE(ChooseWindowDisplay(saved, placement));
    EXPECT_EQ((Point{placement.width, placement.height}),
              (Point{placement.bounds.Width(), placement.bounds.Height()}));
    saved.width = 63;
    EXPECT_FALSE(ChooseWindowDisplay(saved, placement));

    // The next start opens it as it was, unless the player doesn't want that.
    Engine().Shutdown();
    ASSERT_TRUE(Engine().Start("", false));
    EXPECT_EQ(Engine().GetLogicalWidth(), 500);
    // The first one, which comes with the game, shows as much on every display.
    Engine().Shutdown();
    Configurator::User().Set("WindowGeometryDisplayWidth", "1");
    Configurator::User().Set("DisplayScale", "1.5");
    ASSERT_TRUE(Engine().Start("", false));
    EXPECT_EQ(Engine().GetLogicalWidth(), 500);
    Configurator::User().Set("DisplayScale", "1");
    Configurator::User().Set("RememberWindowGeometry", "0");
    Engine().Shutdown();
    ASSERT_TRUE(Engine().Start("", false));
    EXPECT_EQ(Engine().GetLogicalWidth(), 800);
    EXPECT_FALSE(user.Contains("WindowGeometryWidth"));
}

TEST_F(DisplayTest, RemembersTheWindowWhileThereIsNoDisplay) {
    TearDown();
    SDL_SetHintWithPriority(SDL_HINT_VIDEO_DRIVER, "offscreen", SDL_HINT_OVERRIDE);
    ASSERT_TRUE(SDL_Init(SDL_INIT_VIDEO)) << SDL_GetError();
    SaveWindowGeometry(SDL_CreateWindow("", 500, 400, 0));
    EXPECT_EQ(Configurator::User().GetString("WindowGeometryWidth"), "800");
}
