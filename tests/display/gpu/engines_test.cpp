#include <functional>
#include <random>

#include "display/background.h"
#include "display/display_fixture.h"
#include "display/draw_list.h"
#include "display/gpu/gpu_display_engine.h"
#include "display/line.h"
#include "display/sprite.h"

namespace {

// A window and all that stands in it, drawn by one engine and then by the other.
class GPUScenes : public DisplayTest {
protected:
    GPUScenes() : DisplayTest("ScaleMethod nearest\nFullQualityZoom 0\n") {}

    void SetUp() override {
        if (!HasGraphicsCard()) GTEST_SKIP() << "needs a window on a real or virtual screen";
        DisplayTest::SetUp();
        std::mt19937 random(5);
        std::vector<uint16_t> pixels(37 * 29);
        for (uint16_t& pixel : pixels) {
            pixel = random() % 4 == 0 ? uint16_t{0} : static_cast<uint16_t>(random());
        }
        plain = MakeBitmap(37, 29, pixels);
        wide = std::make_unique<Bitmap>();
        wide->width = 30;
        wide->height = 40;
        auto own = std::make_unique<uint32_t[]>(30 * 40);
        std::generate_n(own.get(), 30 * 40, [&] { return static_cast<uint32_t>(random()); });
        wide->SetDecodedPixels(std::move(own));
        compressed = std::make_unique<CompressedBitmap>();
        compressed->width = 8;
        compressed->height = 4;
        std::vector<uint16_t> runs;
        std::vector<uint32_t> rows;
        for (uint16_t row = 0; row < 4; ++row) {
            rows.push_back(static_cast<uint32_t>(runs.size()));
            runs.insert(runs.end(), {static_cast<uint16_t>(row * 2), 7, red565, 0, blue565, 0});
        }
        runs.push_back(0);
        compressed->SetRuns(runs, rows);
    }

    template <class Engine>
    void Use() {
        MainCamera::Destroy();
        DisplayEngine::Replace(std::make_unique<Engine>());
        ASSERT_TRUE(DisplayTest::Engine().Start("", false));
        Camera().Create(-1, -1, "");
        Camera().disabled = Camera().suspended = false;
    }

    std::unique_ptr<Bitmap> plain, wide;
    std::unique_ptr<CompressedBitmap> compressed;
};

struct Difference {
    int pixels = 0;
    int most = 0;
};

Difference Compare(const Picture& a, const Picture& b, int allowed) {
    Difference found;
    if (a.width != b.width || a.height != b.height) return {-1, 255};
    for (size_t i = 0; i < a.pixels.size(); ++i) {
        int most = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            most = std::max(most, std::abs(static_cast<int>(a.pixels[i] >> shift & 255) -
                                           static_cast<int>(b.pixels[i] >> shift & 255)));
        }
        if (most > allowed) ++found.pixels;
        found.most = std::max(found.most, most);
    }
    return found;
}

}  // namespace

TEST_F(GPUScenes, DrawTheSamePictures) {
    using Stage = std::vector<std::unique_ptr<Sprite>>;
    const auto put = [](Stage& stage, Bitmap& bitmap, int x, int y,
                        const std::function<void(Sprite&)>& edit = {}) {
        auto sprite = std::make_unique<Sprite>();
        sprite->layers[0].plain = &bitmap;
        if (edit) edit(*sprite);
        sprite->UpdateBounds({x, y, x + bitmap.width, y + bitmap.height});
        DrawList::Add(*sprite);
        stage.push_back(std::move(sprite));
    };
    struct Scene {
        const char* name;
        std::function<void(Stage&)> make;
        float zoom = 1;
    };
    const Scene scenes[] = {
        {"every format",
         [&](Stage& s) {
             put(s, *plain, 10, 10);
             put(s, *wide, 100, 10);
             put(s, *compressed, 200, 10);
         }},
        {"tints",
         [&](Stage& s) {
             for (int i = 0; i < 40; ++i) {
                 put(s, i % 2 ? *plain : *wide, 10 + i % 10 * 45, 10 + i / 10 * 50, [&](Sprite& p) {
                     p.tintOn = true;
                     p.tint = MakeTintParams(
                         static_cast<int16_t>(100 + i * 3), 140, static_cast<int16_t>(160 - i),
                         static_cast<uint8_t>(i * 6), static_cast<uint8_t>(255 - i * 5));
                 });
             }
         }},
        {"turned",
         [&](Stage& s) {
             for (int i = 0; i < 12; ++i) {
                 put(s, *plain, 20 + i * 60, 100,
                     [&](Sprite& p) { p.EditOptions().Rotation = static_cast<uint16_t>(i * 30); });
             }
         }},
        {"scaled",
         [&](Stage& s) {
             int x = 20;
             for (const float scale : {0.613f, 1.377f, 2.239f, 3.711f}) {
                 put(s, *plain, x, 100, [&](Sprite& p) {
                     p.EditOptions().UseScale = true;
                     p.EditOptions().Scale = scale;
                 });
                 x += 150;
             }
         }},
    };
    std::vector<Picture> first;
    const auto drawAll = [&] {
        std::vector<Picture> pictures;
        for (const Scene& scene : scenes) {
            Stage stage;
            scene.make(stage);
            Engine().SetZoom(scene.zoom);
            pictures.push_back(RenderWindow());
        }
        return pictures;
    };
    Use<SDLDisplayEngine>();
    const auto bySDL = drawAll();
    Use<GPUDisplayEngine>();
    const auto byGPU = drawAll();
    for (size_t i = 0; i < bySDL.size(); ++i) {
        const Difference d = Compare(bySDL[i], byGPU[i], 2);
        EXPECT_LE(d.pixels, 0) << scenes[i].name;
    }
}
