#include "display/display_engine.h"

#include <dlfcn.h>

#include <cmath>
#include <functional>

#include "display/display_fixture.h"
#include "display/draw_list.h"
#include "display/sprite.h"
#include "foundation/configurator.h"
#include "platform/window_errors.h"

TEST(DisplayEngine, NeedsNoWindow) {
    DisplayEngine::Replace(nullptr);
    DisplayEngine& engine = DisplayEngine::Instance();
    const auto dot = MakeBitmap(1, 1, red565);
    engine.DrawImageWithOptions({0, 0}, *dot, {});
    engine.DrawLine(0, 0, 5, 5, 1, 2, 3, 0, 0, 0);
    EXPECT_EQ(engine.GetRefreshIntervalNs(), 16666667u);
    EXPECT_EQ(engine.GetRendererDescription(), "");
    EXPECT_FALSE(engine.CanRender());
    EXPECT_FALSE(engine.PlayWipeTransition());
    EXPECT_FALSE(engine.ShowBitmapNow(*dot));
    engine.BeginProgress(10);
    EXPECT_FALSE(engine.IsProgressShown());
    // A camera that scripts make has its target all the same.
    RenderTarget* target = engine.CreateRenderTarget(64, 32);
    ASSERT_NE(target, nullptr);
    EXPECT_FALSE(engine.DrawRenderTarget({0, 0, 9, 9}, target, {0, 0, 9, 9}, TargetBlend::None));
    engine.DestroyRenderTarget(target);
    EXPECT_EQ(target, nullptr);
    EXPECT_EQ(engine.CreateRenderTarget(0, 10), nullptr);
    engine.Shutdown();
    DisplayEngine::Replace(nullptr);
}

TEST(DisplayEngine, DrawsIntoBitmaps) {
    DisplayEngine& engine = DisplayEngine::Instance();
    const auto canvas = MakeBitmap(4, 3, green565);
    const auto figure = MakeBitmap(2, 1, {0, red565});
    const int version = canvas->changeCount;
    engine.BlitBitmap(*canvas, {3, 0}, *figure, 0, 0);
    engine.BlitBitmap(*canvas, {0, -1}, *figure, 0, 0);
    EXPECT_EQ(canvas->changeCount, version);
    engine.BlitBitmap(*canvas, {2, 1}, *figure, 0, 0);
    EXPECT_EQ(canvas->GetPixels()[4 + 2], 0);
    EXPECT_EQ(canvas->GetPixels()[4 + 3], red565);
    engine.BlitBitmap(*canvas, {0, 0}, *figure, 7, 9);
    EXPECT_EQ(canvas->GetPixels()[0], 7);
    EXPECT_EQ(canvas->GetPixels()[1], 9);
    engine.DrawLineToBitmap(*canvas, -5, 2, 50, 2, 0, 0, 0);
    EXPECT_EQ(canvas->GetPixels()[8], 0xC7FF);
    EXPECT_EQ(canvas->GetPixels()[11], 0xC7FF);
    EXPECT_EQ(canvas->changeCount, version + 3);
    EXPECT_TRUE(canvas->noFilter);

    // Half-transparent pixels fall on one side, and black stays opaque.
    const auto wide = std::make_unique<Bitmap>();
    wide->width = 2;
    wide->height = 1;
    auto pixels = std::make_unique<std::uint32_t[]>(2);
    pixels[0] = 0x7F0000FF;
    pixels[1] = black;
    wide->SetDecodedPixels(std::move(pixels));
    engine.BlitBitmap(*canvas, {0, 0}, *wide, 0, 0);
    EXPECT_EQ(canvas->GetPixels()[0], 0);
    EXPECT_EQ(canvas->GetPixels()[1], OpaqueBlack565);
    DisplayEngine::Replace(nullptr);
}

TEST_F(DisplayTest, KeepsScalesWithinLimits) {
    const struct {
        float wanted, zoom, interfaceScale;
    } cases[] = {{0.1f, 0.25f, 0.5f}, {1.005f, 1, 1}, {9, 8, 8}, {NAN, 8, 8}, {2, 2, 2}};
    for (const auto& c : cases) {
        EXPECT_EQ(Engine().SetZoom(c.wanted), c.zoom);
        EXPECT_EQ(Engine().SetInterfaceScale(c.wanted), c.interfaceScale);
    }
    EXPECT_EQ(Engine().GetViewWidth(), 400);
    EXPECT_EQ(Engine().GetInterfaceWidth(), 400);
    EXPECT_EQ(Engine().GetLogicalWidth(), 800);
    appRequests.refreshView = false;
    Engine().SaveInterfaceScale(1.25f);
    EXPECT_EQ(Configurator::User().GetString("InterfaceScale"), "1.25");
    EXPECT_TRUE(appRequests.refreshView);
}

TEST_F(DisplayTest, UploadsWhatHasChanged) {
    for (const bool fillsWindow : {false, true}) {
        const auto dot = MakeBitmap(1, 1, red565);
        Sprite sprite;
        sprite.layers[0].bitmap = dot.get();
        sprite.EditOptions().UseSize = fillsWindow;
        sprite.EditOptions().Width = 800;
        sprite.EditOptions().Height = 600;
        const Point place = fillsWindow ? Point{400, 300} : Point{5, 5};
        sprite.UpdateBounds({place.x, place.y, place.x + 1, place.y + 1});
        DrawList::Add(sprite);
        EXPECT_EQ(RenderWindow().At(5, 5), red);
        dot->GetOwnPixels()[0] = green565;
        EXPECT_EQ(RenderWindow().At(5, 5), red);
        dot->Changed();
        EXPECT_EQ(RenderWindow().At(5, 5), green);

        // More tints than a bitmap keeps textures for.
        sprite.tintOn = true;
        for (int round = 0; round < 2; ++round) {
            for (std::int16_t tint = 0; tint < 10; ++tint) {
                sprite.tint =
                    MakeTintParams(static_cast<std::int16_t>(138 + tint * 10), 128, 128, 128, 128);
                EXPECT_EQ(RenderWindow().At(5, 5), PackRGBA(TintColour(sprite.tint, {0, 255, 0})));
            }
        }
    }
}

// Whole, these would take hundreds of megabytes.
TEST_F(DisplayTest, DrawsWhatShowsOfHugePictures) {
    const auto tiles = MakeBitmap(2, 2, {red565, green565, blue565, 0xFFFF});
    const struct {
        const char* name;
        int degrees;
        bool mirror;
        const char* sketch;
    } cases[] = {{"upright", 0, false, "rg\nbw\n"},
                 {"mirrored", 0, true, "gr\nwb\n"},
                 {"turned", 90, false, "br\nwg\n"},
                 {"upside down", 180, false, "wb\ngr\n"}};
    for (const auto& c : cases) {
        Sprite sprite;
        sprite.layers[0].bitmap = tiles.get();
        sprite.layers[0].mirror = c.mirror;
        sprite.EditOptions().UseScale = true;
        sprite.EditOptions().Scale = 5000;
        sprite.EditOptions().Rotation = c.degrees;
        sprite.UpdateBounds({399, 299, 401, 301});
        DrawList::Add(sprite);
        const Picture window = RenderWindow();
        for (const int distance : {5, 290}) {
            const auto at = [&](int x, int y) {
                return window.At(400 + x * distance, 300 + y * distance);
            };
            const Picture corners = {{at(-1, -1), at(1, -1), at(-1, 1), at(1, 1)}, 2, 2};
            EXPECT_EQ(Sketch(corners, {0, 0, 2, 2}), c.sketch) << c.name << " " << distance;
        }
        DrawList::Remove(sprite);
    }
}

// An outline is drawn with pictures in between, of no more than what shows.
TEST_F(DisplayTest, TheOutlineOfAGiantTakesAFewDraws) {
    const auto tile = MakeBitmap(30, 30, red565);
    setenv("K7Q_RENDER_STATS", "1", 1);
    TearDown();
    SetUp();
    unsetenv("K7Q_RENDER_STATS");
    for (const int size : {300, 9000}) {
        Sprite sprite;
        sprite.layers[0].bitmap = tile.get();
        DrawOptions& options = sprite.EditOptions();
        options.UseSize = options.UseGlow = true;
        options.Width = options.Height = size;
        options.GlowGreen = 255;
        options.GlowRadius = 16;
        options.Rotation = 90;
        // Its right edge stands in the middle of the window.
        sprite.UpdateBounds({385 - size / 2, 285, 415 - size / 2, 315});
        DrawList::Add(sprite);
        EXPECT_EQ(Sketch(RenderWindow(), {398, 300, 418, 301}), "rrgggggggggggggggg..\n") << size;
        testing::internal::CaptureStderr();
        for (int frame = 0; frame < 60; ++frame) {
            Camera().Render(0, false, true);
        }
        const std::string line = testing::internal::GetCapturedStderr();
        const std::size_t extraDraws = line.find("fx-extra=");
        ASSERT_NE(extraDraws, std::string::npos) << line;
        EXPECT_LE(std::stof(line.substr(extraDraws + 9)), 24) << line;
        DrawList::Remove(sprite);
    }
}

// Things that can be touched but hardly seen lie over parts of a background.
TEST_F(DisplayTest, TheOutlineOfAFaintThingIsFaint) {
    constexpr int side = 300;
    auto pixels = std::make_unique<std::uint32_t[]>(side * side);
    std::fill_n(pixels.get(), side * side, 0x08FFFFFFu);
    Bitmap bitmap;
    bitmap.width = bitmap.height = side;
    bitmap.SetDecodedPixels(std::move(pixels));
    Sprite sprite;
    sprite.layers[0].bitmap = &bitmap;
    DrawOptions& options = sprite.EditOptions();
    options.UseGlow = true;
    options.GlowRed = 255;
    options.GlowRadius = 16;
    sprite.UpdateBounds({200, 200, 200 + side, 200 + side});
    DrawList::Add(sprite);
    const Picture window = RenderWindow();
    EXPECT_NEAR(window.At(190, 300) & 0xFF, 8, 1);
    EXPECT_NEAR(window.At(350, 350) & 0xFF, 16, 2);
}

// Transparent pixels are mixed in, and could bring black along.
TEST_F(DisplayTest, SmoothEdgesKeepTheirColour) {
    std::vector<std::uint16_t> pixels(40 * 40);
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        const std::size_t x = i % 40, y = i / 40;
        if (x > 5 && x < 35 && y > x / 2 && y < 30) pixels[i] = 0xFFFF;
    }
    const auto figure = MakeBitmap(40, 40, pixels), paper = MakeBitmap(600, 500, 0xFFFF);
    for (const char* method : {"linear", "pixelart"}) {
        Configurator::User().Set("ScaleMethod", method);
        TearDown();
        SetUp();
        for (const float zoom : {1.0f, 1.25f, 0.6f}) {
            Sprite sprites[3];
            sprites[0].layers[0].bitmap = paper.get();
            sprites[0].UpdateBounds({0, 0, 600, 500});
            sprites[1].plane = sprites[2].plane = 1;
            sprites[2].EditOptions().Rotation = 30;
            for (int i = 0; i < 3; ++i) {
                if (i > 0) {
                    sprites[i].layers[0].bitmap = figure.get();
                    sprites[i].UpdateBounds({i * 100, 100, i * 100 + 40, 140});
                }
                DrawList::Add(sprites[i]);
            }
            Engine().SetZoom(zoom);
            Camera().UpdateView(true);
            const Picture window = RenderWindow();
            for (int y = 30; y < 250; ++y) {
                for (int x = 30; x < 300; ++x) {
                    ASSERT_EQ(window.At(x, y), 0xFFFFFFFF)
                        << x << ", " << y << " at " << zoom << ", " << method;
                }
            }
            for (Sprite& sprite : sprites) {
                DrawList::Remove(sprite);
            }
        }
    }
}

// While the world is paused, frames are drawn only then.
TEST_F(DisplayTest, KnowsWhetherItWouldShowSomethingElse) {
    const auto first = MakeBitmap(20, 20, red565), second = MakeBitmap(20, 20, green565);
    const auto twin = MakeBitmap(20, 20, green565);
    Sprite sprite;
    sprite.layers[0].bitmap = first.get();
    sprite.UpdateBounds({100, 100, 120, 120});
    const struct {
        const char* name;
        std::function<void()> change;
        bool isSeen = true;
    } steps[] = {
        {"shown", [&] { DrawList::Add(sprite); }},
        {"placed where it is",
         [&] {
             sprite.UpdateBounds({100, 100, 120, 120});
         },
         false},
        {"moved",
         [&] {
             sprite.UpdateBounds({101, 100, 121, 120});
         }},
        {"another image", [&] { sprite.layers[0].bitmap = second.get(); }},
        {"an image that looks the same", [&] { sprite.layers[0].bitmap = twin.get(); }, false},
        {"drawn into", [&] { Engine().DrawLineToBitmap(*twin, 0, 0, 9, 0, 255, 0, 0); }},
        {"faint", [&] { sprite.useTransparency = true, sprite.transparency = 100; }},
        {"mirrored", [&] { sprite.layers[0].mirror = true; }},
        {"tinted", [&] { sprite.tintOn = true, sprite.tint.red = 200; }},
        {"outlined", [&] { sprite.EditOptions().UseGlow = true; }},
        {"outlined as it is", [&] { sprite.EditOptions().UseGlow = true; }, false},
        {"a wider outline", [&] { sprite.EditOptions().GlowRadius = 3; }},
        {"on the screen", [&] { sprite.SetScreenLayer(ScreenLayer::Screen); }},
        {"gone", [&] { DrawList::Remove(sprite); }},
    };
    Camera().HasNewLook();
    for (const auto& step : steps) {
        step.change();
        EXPECT_EQ(Camera().HasNewLook(), step.isSeen) << step.name;
        EXPECT_FALSE(Camera().HasNewLook()) << step.name;
    }
}

TEST_F(DisplayTest, TheWindowIsAfterFullScreenAsItWas) {
    Configurator::User().Set("RememberWindowGeometry", "0");
    for (const char* scale : {"1.1", "1.5", "50"}) {
        Configurator::User().Set("DisplayScale", scale);
        Engine().Shutdown();
        ASSERT_TRUE(Engine().Start("", false)) << scale;
        SDL_Window* const window = Engine().GetWindow();
        SDL_SetWindowSize(window, 1000, 701);
        SDL_SyncWindow(window);
        Engine().OnWindowResized(1000, 701);
        for (const bool full : {true, false, true, false}) {
            EXPECT_TRUE(Engine().ToggleFullscreen());
            EXPECT_EQ(Engine().IsFullscreen(), full);
            // The window system tells of it late, or never.
            if (full) Engine().OnWindowResized(1280, 1024);
            Engine().OnFullscreenReported();
            EXPECT_EQ(Engine().IsFullscreen(), full);
        }
        Point size;
        SDL_GetWindowSize(window, &size.x, &size.y);
        EXPECT_EQ(size, (Point{1000, 701})) << scale;
    }
}

TEST_F(DisplayTest, ScriptsHearOfTheViewsNewSizeWithTheFirstTick) {
    Camera().UpdateInterfaceSize();
    SDL_SetWindowSize(Engine().GetWindow(), 60, 50);
    SDL_SyncWindow(Engine().GetWindow());
    Engine().OnWindowResized(60, 50);
    Camera().UpdateInterfaceSize();
    EXPECT_EQ(Camera().GetInterfaceViewSize(), (Point{60, 50}));
}

TEST_F(DisplayTest, WhoBeginsInFullScreenFindsTheWindowOfLastTime) {
    SDL_SetWindowSize(Engine().GetWindow(), 700, 500);
    SDL_SetWindowPosition(Engine().GetWindow(), 60, 90);
    SDL_SyncWindow(Engine().GetWindow());
    Engine().OnWindowResized(700, 500);
    Engine().Shutdown();
    ASSERT_TRUE(Engine().Start("", true));
    EXPECT_TRUE(Engine().ToggleFullscreen());
    Point size, place;
    SDL_GetWindowSize(Engine().GetWindow(), &size.x, &size.y);
    EXPECT_EQ(size, (Point{700, 500}));
    SDL_GetWindowPosition(Engine().GetWindow(), &place.x, &place.y);
    EXPECT_EQ(place, (Point{60, 90}));
}

TEST_F(DisplayTest, NoWindowOpensForAGraphicsCardThatIsNotThere) {
    if (!HasGraphicsCard()) GTEST_SKIP() << "needs a window on a real or virtual screen";
    auto engine = std::make_unique<GPUDisplayEngine>();
    GPUDisplayEngine& gpu = *engine;
    DisplayEngine::Replace(std::move(engine));
    const bool isStarted = gpu.StartWithCard("", false);
    EXPECT_NE(isStarted, gpu.IsSoftware());
    EXPECT_EQ(gpu.GetWindow() != nullptr, isStarted);
}

TEST_F(DisplayTest, ComesBackAfterADeviceLoss) {
    const auto dot = MakeBitmap(1, 1, red565);
    Sprite sprite;
    sprite.layers[0].bitmap = dot.get();
    sprite.UpdateBounds({5, 5, 6, 6});
    DrawList::Add(sprite);
    EXPECT_EQ(RenderWindow().At(5, 5), red);
    EXPECT_FALSE(Camera().Render(16, true, false));
    appRequests.refreshView = false;
    Engine().MarkDeviceLost();
    testing::internal::CaptureStdout();
    Engine().PollDeviceRecovery();
    EXPECT_NE(testing::internal::GetCapturedStdout().find(" recreated after device loss: "),
              std::string::npos);
    EXPECT_TRUE(appRequests.refreshView);
    EXPECT_TRUE(Camera().Render(16, true, false));
    EXPECT_EQ(RenderWindow().At(5, 5), red);

    // A display that has changed is left alone until it has settled.
    Engine().OnDisplayChanged();
    EXPECT_FALSE(Engine().CanRender());
}

TEST_F(DisplayTest, PlaysEveryTransitionToTheNewView) {
    playerChoices.screenTransitionTime = 1;
    WriteBackground("old", 7, std::vector<std::uint16_t>(35, red565));
    WriteBackground("new", 7, std::vector<std::uint16_t>(35, blue565));
    for (int transition = 1; transition <= 6; ++transition) {
        Camera().MoveToMetaRoomWithTransition("old", {0, 0, 896, 640}, 9, 9, 0, false);
        Camera().UpdateView(false);
        Engine().CaptureTransitionFrame();
        const std::uint64_t before = Engine().GetPresentedFrameCount();
        Camera().MoveToMetaRoomWithTransition("new", {0, 0, 896, 640}, 9, 9, transition, false);
        // There is no gallery for the second one: the new view is simply there.
        EXPECT_GE(Engine().GetPresentedFrameCount() - before, transition == 2 ? 1u : 2u);
        EXPECT_FALSE(Camera().metaRoomChangePending);
        EXPECT_EQ(RenderWindow().At(400, 300), blue);
    }
    // What was captured serves one transition.
    Camera().UpdateView(false);
    Engine().CaptureTransitionFrame();
    EXPECT_TRUE(Engine().PlayWipeTransition());
    EXPECT_FALSE(Engine().PlayWipeTransition());
}

TEST_F(DisplayTest, ShowsProgressWhileNothingElseIsDrawn) {
    Engine().BeginProgress(10);
    EXPECT_FALSE(Engine().IsProgressShown());
    auto bar = MakeBitmap(100, 10, green565);
    Camera().UpdateView(false);
    EXPECT_TRUE(Engine().SetProgressImage(*bar));
    bar.reset();
    Engine().BeginProgress(10);
    EXPECT_TRUE(Engine().IsProgressShown());
    const auto presented = [] { return Engine().GetPresentedFrameCount(); };
    std::uint64_t before = presented();
    Engine().AdvanceProgress(1);
    EXPECT_EQ(presented(), before + 1);
    Engine().AdvanceProgress(1);
    EXPECT_EQ(presented(), before + 1) << "too soon";
    Engine().AdvanceProgress(8);
    EXPECT_EQ(presented(), before + 2) << "the full bar is always shown";
    before = presented();
    Camera().Render(0, false, true);
    EXPECT_EQ(presented(), before);
    // A script has gone to another place meanwhile. The last view stays behind the bar.
    playerChoices.screenTransitionTime = 1;
    Engine().ReleaseTransitionFrame();
    Engine().CaptureTransitionFrame();
    EXPECT_TRUE(Engine().PlayWipeTransition());
    before = presented();
    Engine().EndProgress();
    Camera().Render(0, false, false);
    EXPECT_EQ(presented(), before + 1);
}

TEST_F(DisplayTest, OutlivesARefusalOfTheWindowSystem) {
    if (!HasGraphicsCard()) GTEST_SKIP() << "needs a window on a real or virtual screen";
    SurviveWindowErrors([] {});
    void* const display = SDL_GetPointerProperty(SDL_GetWindowProperties(Engine().GetWindow()),
                                                 SDL_PROP_WINDOW_X11_DISPLAY_POINTER, nullptr);
    void* const library = dlopen("libX11.so.6", RTLD_NOW | RTLD_NOLOAD);
    ASSERT_TRUE(display && library);
    constexpr unsigned long noWindow = 1;
    reinterpret_cast<int (*)(void*, unsigned long)>(dlsym(library, "XDestroyWindow"))(display,
                                                                                      noWindow);
    reinterpret_cast<int (*)(void*, int)>(dlsym(library, "XSync"))(display, 0);
}
