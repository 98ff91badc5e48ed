/*
 * Draws the same scenes with the SDL engine and the GPU engine and compares the pictures pixel by
 * pixel, with the first as the yardstick. Use installs an engine and sets up window and camera, a
 * scene puts sprites on the stage, and DrawAll renders it and clears up for the next one. The
 * fading disc and the transitions are compared in the same manner, by the number of pixels that
 * differ. The last tests concern the GPU engine alone: sharper zooming, texture uploads that must
 * not be repeated, and recovery from a hidden window or a lost device.
 */
#include <functional>
#include <random>
#include <span>

#include "display/display_fixture.h"
#include "display/draw_list.h"
#include "display/line.h"
#include "display/remote_camera.h"
#include "display/sprite.h"

namespace {

// Lets a test choose the moment of a transition.
template <class Engine>
class SteppingEngine : public Engine {
public:
    void Show(const TransitionStep& step) {
        // The transition has to be open before a step can be presented. As the base class is a
        // template parameter, its members are only found through this.
        this->OpenTransition();
        this->PresentTransitionStep(step);
    }
};

// A fixed seed makes mt19937 return the same numbers everywhere, so both engines get the same
// picture.
std::unique_ptr<Bitmap> MakeNoise(int width, int height, unsigned seed) {
    std::mt19937 random(seed);
    std::vector<std::uint16_t> pixels(static_cast<std::size_t>(width * height));
    for (std::uint16_t& pixel : pixels) {
        // About a quarter of the pixels are set to 0, which a random 16-bit value would be only
        // once in 65536.
        pixel = random() % 4 == 0 ? std::uint16_t{0} : static_cast<std::uint16_t>(random());
    }
    return MakeBitmap(width, height, pixels);
}

std::unique_ptr<Bitmap> MakeHalfTransparentNoise(int width, int height) {
    std::mt19937 random(9);
    const auto area = static_cast<std::size_t>(width * height);
    auto pixels = std::make_unique<std::uint32_t[]>(area);
    std::generate_n(pixels.get(), area, [&] { return static_cast<std::uint32_t>(random()); });
    auto bitmap = std::make_unique<Bitmap>();
    // SetDecodedPixels isn't told a size, so it is set here and must match the length of the
    // array.
    bitmap->width = width;
    bitmap->height = height;
    bitmap->SetDecodedPixels(std::move(pixels));
    return bitmap;
}

// Builds a diagonal stripe of run-length words. The low bit of a run tells opaque from transparent
// and the bits above it hold the length: 7 means three opaque pixels, and row 5 starts with 10,
// five transparent ones.
std::unique_ptr<CompressedBitmap> MakeRuns() {
    auto bitmap = std::make_unique<CompressedBitmap>();
    bitmap->width = 40;
    bitmap->height = 30;
    std::vector<std::uint16_t> words;
    std::vector<std::uint32_t> rows;
    for (std::uint16_t row = 0; row < 30; ++row) {
        // Each row's entry is the index of its first word, so it is taken before the words are
        // added: 0, 6, 12 and so on.
        rows.push_back(static_cast<std::uint32_t>(words.size()));
        // Transparent pixels, then three opaque ones, of which one is black.
        words.insert(words.end(), {static_cast<std::uint16_t>(row * 2), 7, red565, 0, blue565, 0});
    }
    words.push_back(0);
    bitmap->SetRuns(std::move(words), std::move(rows));
    return bitmap;
}

// The most by which any channel differs, and how many pixels do.
struct Difference {
    int most = 0;
    int pixels = 0;
};
// Where a pixel's middle falls between two of the original, either may be taken.
constexpr int mostRoundedOtherwise = 800;

// One engine's picture ends where the game's does, the other one's shows the bars beside it too.
Difference Compare(const Picture& inner, const Picture& outer) {
    Difference found;
    const int left = (outer.width - inner.width) / 2;
    for (int y = 0; y < inner.height; ++y) {
        for (int x = 0; x < inner.width; ++x) {
            const std::uint32_t a = inner.At(x, y), b = outer.At(left + x, y);
            int most = 0;
            // Shifts of 0, 8 and 16 pick the three colour channels. The top byte isn't compared.
            for (int shift = 0; shift < 24; shift += 8) {
                most = std::max(most, std::abs(static_cast<int>(a >> shift & 255) -
                                               static_cast<int>(b >> shift & 255)));
            }
            if (most > 0) ++found.pixels;
            found.most = std::max(found.most, most);
        }
    }
    return found;
}

// Scenes that both engines draw.
class GPUScenes : public DisplayTest {
protected:
    // With these settings the GPU engine picks pixels as the SDL engine does.
    // ShowMoreOfSmallSpritesWhenZoomed turns the second one on again.
    GPUScenes() : DisplayTest("ScaleMethod nearest\nFullQualityZoom 0\n") {}

    void SetUp() override {
        if (!HasGraphicsCard()) GTEST_SKIP() << "needs a window on a real or virtual screen";
        DisplayTest::SetUp();
        // The software renderer, which would take its place here, rounds otherwise.
        SDL_SetHint(SDL_HINT_RENDER_DRIVER, "opengl");
    }
    // GoogleTest calls TearDown even after a skipped SetUp, so the same condition keeps it from
    // undoing what was never set up.
    void TearDown() override {
        if (HasGraphicsCard()) DisplayTest::TearDown();
    }

    using Edit = std::function<void(Sprite&)>;
    // The bitmap is only borrowed, while the stage owns the sprite. Edits come before
    // UpdateBounds, so that the bounds are worked out with the options in place. The draw list may
    // refer to the sprite before it joins the stage, because moving the pointer doesn't move the
    // sprite.
    void Put(Bitmap& bitmap, int x, int y, const Edit& edit = {}) {
        auto sprite = std::make_unique<Sprite>();
        sprite->layers[0].bitmap = &bitmap;
        if (edit) edit(*sprite);
        sprite->UpdateBounds({x, y, x + bitmap.width, y + bitmap.height});
        DrawList::Add(*sprite);
        stage.push_back(std::move(sprite));
    }
    void PutWithOptions(Bitmap& bitmap, int x, int y,
                        const std::function<void(DrawOptions&)>& edit) {
        Put(bitmap, x, y, [&](Sprite& sprite) { edit(sprite.EditOptions()); });
    }

    struct Scene {
        const char* name;
        std::function<void()> set;
    };

    template <class Wanted>
    void Use(Point window) {
        // The camera is destroyed before its engine is replaced, and a new one is created once the
        // new engine runs in a window of the right size.
        MainCamera::Destroy();
        DisplayEngine::Replace(std::make_unique<SteppingEngine<Wanted>>());
        // A failed ASSERT leaves only this function, not the test that called it. It also requires
        // a function that returns void.
        ASSERT_TRUE(Engine().Start("", false));
        SDL_SetWindowSize(Engine().GetWindow(), window.x, window.y);
        // The window system may resize the window later, so the test waits for it. Then it tells
        // the engine itself.
        SDL_SyncWindow(Engine().GetWindow());
        Engine().OnWindowResized(window.x, window.y);
        Camera().Create(-1, -1, "");
        Camera().disabled = Camera().suspended = false;
    }

    template <class Wanted>
    std::vector<Picture> DrawAll(std::span<const Scene> scenes, Point window) {
        Use<Wanted>(window);
        std::vector<Picture> pictures;
        for (const Scene& scene : scenes) {
            scene.set();
            Camera().UpdateView(true);
            pictures.push_back(RenderWindow());
            const std::vector<std::uint32_t>& pixels = pictures.back().pixels;
            // Two black pictures would compare as equal, so a scene that draws nothing has to fail
            // here.
            EXPECT_NE(std::count(pixels.begin(), pixels.end(), black),
                      static_cast<std::ptrdiff_t>(pixels.size()))
                << scene.name << " shows nothing";
            // Whatever a scene may have changed is put back, or it would show in the next one.
            stage.clear();
            otherPlace.reset();
            Engine().SetZoom(1);
            Engine().screenTint = {};
        }
        return pictures;
    }

    std::vector<std::unique_ptr<DrawableObject>> stage;
    std::unique_ptr<RemoteCamera> otherPlace;
    std::unique_ptr<Bitmap> noise = MakeNoise(37, 29, 5);
    std::unique_ptr<Bitmap> large = MakeNoise(600, 300, 6);
    std::unique_ptr<Bitmap> faint = MakeHalfTransparentNoise(30, 40);
    std::unique_ptr<CompressedBitmap> runs = MakeRuns();
};

}  // namespace

// Each setup runs its scenes through one engine and then the other, and pictures are matched by
// their index. A new scene therefore only needs an entry in the list, but its place matters to the
// setup that stops after five.
TEST_F(GPUScenes, LookTheSameWithBothEngines) {
    const std::vector<Scene> scenes = {
        {"every format",
         [&] {
             // The half-transparent picture and the runs stand partly on the large one and partly
             // on black, so blending is tested over both.
             Put(*large, 100, 200);
             Put(*noise, 10, 10);
             Put(*faint, 100, 190);
             Put(*runs, 200, 190);
         }},
        {"mirrored, flipped and faint",
         [&] {
             Put(*large, 0, 0);
             Put(*faint, 10, 10, [](Sprite& s) { s.mirrorAll = s.layers[0].mirror = true; });
             Put(*noise, 60, 10, [](Sprite& s) { s.flipAll = s.layers[0].flip = true; });
             Put(*noise, 110, 10, [](Sprite& s) {
                 s.useTransparency = true;
                 s.transparency = 100;
             });
         }},
        {"tints",
         [&] {
             for (int i = 0; i < 40; ++i) {
                 // Forty sprites stand in four rows of ten: the remainder gives the column and the
                 // whole division the row. At i = 39 the last two tint values are 234 and 60, so
                 // they stay within a byte.
                 Put(i % 2 ? *noise : *faint, 10 + i % 10 * 45, 10 + i / 10 * 50, [&](Sprite& s) {
                     s.tintOn = true;
                     s.tint = MakeTintParams(static_cast<std::int16_t>(100 + i * 3), 140,
                                             static_cast<std::int16_t>(160 - i),
                                             static_cast<std::uint8_t>(i * 6),
                                             static_cast<std::uint8_t>(255 - i * 5));
                 });
             }
         }},
        {"turned",
         [&] {
             for (int i = 1; i < 12; ++i) {
                 PutWithOptions(*noise, i * 60, 100, [&](DrawOptions& o) {
                     // The angles go from 31 to 341 and so stay below a full turn. Odd ones keep
                     // the pivot in place, even ones don't.
                     o.Rotation = static_cast<std::uint16_t>(i * 31);
                     o.KeepPivotInPlace = i % 2 != 0;
                     o.PivotX = 10;
                 });
             }
         }},
        {"scaled",
         [&] {
             int x = 50;
             // None of these factors is a whole number, so the engines have to agree on which
             // source pixels are repeated or left out.
             for (const float scale : {0.613f, 1.377f, 2.239f, 3.711f}) {
                 PutWithOptions(*noise, x, 100, [&](DrawOptions& o) {
                     o.UseScale = true;
                     o.Scale = scale;
                 });
                 x += 150;
             }
         }},
        {"shadows and outlines",
         [&] {
             for (int i = 0; i < 4; ++i) {
                 PutWithOptions(i == 3 ? *large : *noise, 50 + i * 60, 50, [&](DrawOptions& o) {
                     o.UseShadow = true;
                     o.ShadowOffsetX = -10;
                     o.ShadowTransparency = 128;
                     // The first sprite has a shadow only. The others add an outline with a radius
                     // of 3, 6 and 9, the last one on the large picture.
                     o.UseGlow = i > 0;
                     o.GlowGreen = 200;
                     o.GlowRadius = i * 3;
                 });
             }
         }},
        {"lines",
         [&] {
             for (int i = 0; i < 8; ++i) {
                 const LineStyle solid = {200, static_cast<std::uint8_t>(i * 30), 90, 0, 0, 0};
                 const LineStyle dashed = {0, 0, 0, 3, 2, static_cast<std::uint32_t>(i)};
                 // The solid lines start out level and the dashed ones upright. Both tilt as i
                 // grows, until they reach 45 degrees at i = 7.
                 stage.push_back(Line::Create(20, 20, 300, 20 + i * 40, solid, 0));
                 stage.push_back(Line::Create(500, 300, 500 - i * 40, 20, dashed, 0));
             }
         }},
        {"another place",
         [&] {
             // The sprite lies far outside the main view and is seen only through the other
             // camera, which shows 100 by 100 pixels of the world at twice their size.
             Put(*noise, 3010, 2010);
             otherPlace = std::make_unique<RemoteCamera>(Rect{3000, 2000, 3100, 2100},
                                                         Rect{50, 50, 250, 250}, "", 5);
         }},
        {"twice as large",
         [&] {
             Put(*noise, 10, 10);
             Put(*faint, 20, 10);
             Engine().SetZoom(2);
         }},
        {"less than half",
         [&] {
             Put(*large, 10, 10);
             Engine().SetZoom(0.43f);
         }},
        {"interface",
         [&] {
             Put(*noise, 10, 10, [](Sprite& s) { s.SetScreenLayer(ScreenLayer::Screen); });
             Put(*noise, 60, 10, [](Sprite& s) { s.SetScreenLayer(ScreenLayer::ScaledScreen); });
             Engine().SetZoom(2);
         }},
        {"strands over the screen",
         [&] {
             Put(*large, 10, 10);
             Engine().screenTint.on = true;
         }},
    };
    const struct {
        const char* name;
        std::vector<std::pair<std::string, std::string>> settings;
        Point window{800, 600};
        // More than there are scenes, so by default none is left out. The 5 below stops after the
        // scaled sprites, before the shadows, outlines, lines and the second camera.
        std::size_t sceneCount = 100;
    } setups[] = {
        {"plain", {}},
        {"stretched", {{"DisplayScale", "2"}}},
        {"between black bars", {{"LockResolution", "1"}}, {1000, 600}},
        // Sprites still stand on whole pixels. What SDL lays over the screen doesn't.
        {"between uneven bars", {{"LockResolution", "1"}}, {1001, 600}, 5},
        {"picture tube", {{"CRT", "1"}}},
    };
    for (const auto& setup : setups) {
        for (const auto& [key, value] : setup.settings) {
            // DrawAll starts a new engine each time, so the settings have to be in place before
            // it. They are removed afterwards and don't reach the next setup.
            Configurator::User().Set(key, value);
        }
        const std::span shown(scenes.data(), std::min(scenes.size(), setup.sceneCount));
        const std::vector<Picture> expected = DrawAll<SDLDisplayEngine>(shown, setup.window);
        const std::vector<Picture> drawn = DrawAll<GPUDisplayEngine>(shown, setup.window);
        for (std::size_t i = 0; i < shown.size(); ++i) {
            const auto [most, pixels] = Compare(expected[i], drawn[i]);
            // A channel may be off by 2 of 255, for rounding in blending. The number of differing
            // pixels is only printed to help with a failure.
            EXPECT_LE(most, 2) << scenes[i].name << ", " << setup.name << ": " << pixels;
        }
        for (const auto& [key, value] : setup.settings) {
            Configurator::User().Remove(key);
        }
    }
}

TEST_F(GPUScenes, SqueezeTheWorldIntoADisc) {
    const auto draw = [&] {
        Put(*large, 0, 0);
        Engine().SetFading(true);
        // It takes a second, in steps of a quarter at most.
        for (int frame = 0; frame < 5; ++frame) {
            // Five frames 255 ms apart take more than the second that the effect needs, so DrawAll
            // then captures its end and not a moment that depends on timing.
            Camera().Render(0, false, true);
            SDL_Delay(255);
        }
    };
    const Scene scenes[] = {{"disc", draw}};
    const Picture expected = DrawAll<SDLDisplayEngine>(scenes, {800, 600}).front();
    const Picture drawn = DrawAll<GPUDisplayEngine>(scenes, {800, 600}).front();
    // Before the squeeze the large sprite covers this point, some 370 pixels from the middle of
    // the window.
    EXPECT_EQ(drawn.At(90, 100), black);
    // Neighbouring pixels of noise can have quite different colours, so the pixels that differ are
    // counted, however much they do. 800 is one in 600 of this window.
    EXPECT_LE(Compare(expected, drawn).pixels, mostRoundedOtherwise);
}

// The old view is captured with the sprite at the top left, and the new one has it further down
// and to the right. Each engine then presents one fixed step made of both, and saves it as a file.
TEST_F(GPUScenes, PlayTheSameTransitions) {
    const auto draw = [&]<class Engine>(SteppingEngine<Engine>* engine) {
        Put(*large, 0, 0);
        Camera().UpdateView(false);
        engine->CaptureTransitionFrame();
        stage.clear();
        Put(*large, 200, 300);
        Camera().UpdateView(false);
        const std::string path = folder.Path("window.png");
        // The path has to be set before Show, as that is the frame to be saved.
        engine->SetWindowSnapshotPath(path);
        using Piece = TransitionStep::Piece;
        // These rectangles hold a position and a size, unlike the bounds of sprites, which hold
        // two corners. The third piece shrinks the whole old view to 217 by 163, and the fourth
        // enlarges the noise.
        engine->Show({{{Piece::OldView, {0, 0, 800, 600}, {0, 0, 800, 600}},
                       {Piece::NewView, {100, 0, 500, 600}, {100, 0, 500, 600}},
                       {Piece::OldView, {0, 0, 800, 600}, {300, 200, 217, 163}},
                       {Piece::Image, {0, 0, 37, 29}, {500, 400, 139, 111}}},
                      {{0, 0, 20, 600}, {780, 0, 20, 600}},
                      noise.get()});
        stage.clear();
        return ReadPicture("window.png");
    };
    Use<SDLDisplayEngine>({800, 600});
    // The cast is valid only because Use has just installed an engine of exactly this type.
    const Picture expected = draw(static_cast<SteppingEngine<SDLDisplayEngine>*>(&Engine()));
    Use<GPUDisplayEngine>({800, 600});
    const Picture drawn = draw(static_cast<SteppingEngine<GPUDisplayEngine>*>(&Engine()));
    // This point lies in the shrunken old view. The new view beneath is black there, since its
    // sprite begins at row 300, so a missing piece would be noticed.
    EXPECT_NE(drawn.At(350, 250), black);
    EXPECT_LE(Compare(expected, drawn).pixels, mostRoundedOtherwise);
}

// The one difference that is meant: sprites are drawn at their final size, not as part of a picture
// that is then enlarged.
TEST_F(GPUScenes, ShowMoreOfSmallSpritesWhenZoomed) {
    const auto image = MakeBitmap(2, 1, {red565, green565});
    const auto draw = [&] {
        PutWithOptions(*image, 10, 10, [](DrawOptions& o) {
            // Two pixels are squeezed into one, which zooming by 2 spreads over two screen pixels
            // again. Drawn at its final size, the sprite shows both its colours there.
            o.UseSize = true;
            o.Width = o.Height = 1;
        });
        Engine().SetZoom(2);
        return Sketch(RenderWindow(), {18, 20, 26, 21});
    };
    Configurator::User().Set("FullQualityZoom", "1");
    Use<GPUDisplayEngine>({800, 600});
    // The sprite shrinks about its middle and lands on column 11 of the world, which is 22 and 23
    // on the screen. The strip starts at 18, so four dots come first.
    EXPECT_EQ(draw(), "....rg..\n");
}

TEST_F(GPUScenes, TellTheCardNothingTwice) {
    // The variable is set only while the engine starts, so that engines of later tests don't print
    // statistics.
    setenv("K7Q_RENDER_STATS", "1", 1);
    Use<GPUDisplayEngine>({800, 600});
    unsetenv("K7Q_RENDER_STATS");
    for (int i = 0; i < 12; ++i) {
        PutWithOptions(*noise, i * 10, i * 5, [&](DrawOptions& o) {
            // Sprites 0 and 7 get outlines, with radii of 5 and 6, so the outlines too must not
            // cost new textures in each frame.
            o.UseGlow = i % 7 == 0;
            o.GlowRadius = 5 + i % 3;
        });
    }
    Put(*large, 0, 0);
    testing::internal::CaptureStderr();
    for (int frame = 0; frame < 120; ++frame) {
        Camera().Render(0, false, true);
    }
    const std::string lines = testing::internal::GetCapturedStderr();
    // The first line of statistics covers the frames in which the textures had to be created, so
    // the search starts after it.
    const std::string second = lines.substr(lines.find('\n') + 1);
    EXPECT_NE(second.find("tex-create=0.00 tex-reupload=0.0 tex-upload=0KB"), std::string::npos)
        << lines;
    // Members are destroyed in reverse order, the bitmaps before the stage. Clearing it here ends
    // the sprites while their bitmaps still exist.
    stage.clear();
}

TEST_F(GPUScenes, GoOnWhateverHappensToTheWindow) {
    Use<GPUDisplayEngine>({800, 600});
    Put(*large, 0, 0);
    SDL_Window* const window = Engine().GetWindow();
    SDL_HideWindow(window);
    SDL_SyncWindow(window);
    EXPECT_FALSE(Engine().CanRender());
    // With the window hidden, both calls must simply return.
    Camera().Render(0, false, true);
    Engine().RenderFrame(nullptr);
    SDL_ShowWindow(window);
    // The engine hears of the new size only later, and fills the window at once.
    SDL_SetWindowSize(window, 500, 400);
    SDL_SyncWindow(window);
    EXPECT_EQ(RenderWindow().width, 500);
    Engine().OnWindowResized(500, 400);
    EXPECT_EQ(RenderWindow().width, 500);

    Engine().MarkDeviceLost();
    // After the first loss a single poll is enough to bring the device back.
    Engine().PollDeviceRecovery();
    EXPECT_TRUE(Engine().CanRender());
    // A device that goes again at once isn't tried at once again.
    Engine().MarkDeviceLost();
    Engine().PollDeviceRecovery();
    EXPECT_FALSE(Engine().CanRender());
    Camera().Render(0, false, true);
    // Polls for up to ten seconds, 1000 times 10 ms, and goes on as soon as the device is back.
    for (int i = 0; i < 1000 && !Engine().CanRender(); ++i) {
        SDL_Delay(10);
        Engine().PollDeviceRecovery();
    }
    const Picture drawn = RenderWindow();
    // The new device has to take on the current size of the window, not the 800 it was started
    // with.
    EXPECT_EQ(drawn.width, 500);
    EXPECT_NE(drawn.At(1, 1), 0u);
    stage.clear();
}
