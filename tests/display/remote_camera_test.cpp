#include "display/remote_camera.h"

#include "display/camera_sprite.h"
#include "display/display_fixture.h"
#include "display/draw_list.h"
#include "display/line.h"
#include "display/sprite.h"

namespace {

struct Dot {
    Dot(int x, int y, std::uint16_t colour) : bitmap(MakeBitmap(10, 10, colour)) {
        sprite.layers[0].bitmap = bitmap.get();
        sprite.UpdateBounds({x, y, x + 10, y + 10});
        DrawList::Add(sprite);
    }

    std::unique_ptr<Bitmap> bitmap;
    Sprite sprite;
};

}  // namespace

TEST_F(DisplayTest, ShowsAnotherPlaceInsideTheWorld) {
    Dot far(3010, 2010, red565), shy(3030, 2010, green565), nearby(110, 110, blue565);
    shy.sprite.cameraShy = true;
    RemoteCamera camera({3000, 2000, 3200, 2100}, {100, 100, 200, 150}, "", 5);
    Picture picture = RenderWindow();
    // Half as large, over what lies below it.
    EXPECT_EQ(Sketch(picture, {103, 107, 117, 108}), "..rrrrr.......\n");
    EXPECT_EQ(picture.At(115, 115), black);
    EXPECT_EQ(Camera().remoteCameras.size(), 1u);

    // Partly out of sight, it shows the part of the place that belongs there.
    camera.GetSprite().UpdateBounds({-6, 100, 94, 150});
    EXPECT_EQ(Sketch(RenderWindow(), {0, 107, 6, 108}), "rrrr..\n");

    // A photograph: the shy one is not on it, nor is the camera's own picture.
    camera.Refresh();
    std::vector<std::uint16_t> pixels;
    int width = 0, height = 0;
    ASSERT_TRUE(Engine().ReadRenderTarget16(camera.GetSprite().GetTarget(), pixels, width, height));
    EXPECT_EQ(width, 200);
    EXPECT_EQ(height, 100);
    const auto at = [&](int x, int y) { return pixels[static_cast<std::size_t>(y * width + x)]; };
    EXPECT_EQ(at(10, 10), red565);
    EXPECT_EQ(at(30, 10), OpaqueBlack565);
}

TEST_F(DisplayTest, ZoomsARemoteCameraAboutItsCentre) {
    RemoteCamera camera({0, 0, 400, 300}, {0, 0, 200, 150}, "", 0);
    camera.ZoomView(-20, -1, -1);
    EXPECT_EQ(camera.GetScreenSize(), (Point{380, 280}));
    camera.ZoomView(10000, -1, -1);
    EXPECT_EQ(camera.GetScreenSize(), (Point{380, 280}));
    EXPECT_EQ(camera.GetSprite().GetTarget()->width, 380);
    EXPECT_EQ(camera.GetDisplaySize(), (Point{200, 150}));
    camera.ZoomView(INT32_MIN, INT32_MIN, INT32_MAX);
    EXPECT_EQ(camera.GetScreenSize(), (Point{380, 280}));
}

TEST_F(DisplayTest, DrawsLinesInTheMainViewOnly) {
    RenderWindow();
    auto solid = Line::Create(10, 10, 13, 11, {255, 0, 0}, 0);
    auto dashed = Line::Create(10, 20, 17, 20, {0, 0, 255, 2, 2, 3}, 0);
    auto cut = Line::Create(-100, 30, 2, 30, {}, 0);
    ASSERT_TRUE(solid && dashed && cut);
    Picture picture = RenderWindow();
    EXPECT_EQ(Sketch(picture, {9, 10, 15, 12}), ".rrr..\n....r.\n");
    EXPECT_EQ(Sketch(picture, {9, 20, 19, 21}), "..bb..bb..\n");
    EXPECT_EQ(picture.At(2, 30), 0xFFFFFFC0);
    EXPECT_EQ(picture.At(3, 30), black);
    // None of it is in view, or there is nothing of it.
    EXPECT_EQ(Line::Create(900, 10, 950, 700, {}, 0), nullptr);
    EXPECT_EQ(Line::Create(10, 10, 10, 10, {}, 0), nullptr);

    RemoteCamera camera({0, 0, 100, 100}, {200, 200, 300, 300}, "", 0);
    EXPECT_EQ(RenderWindow().At(210, 210), black);
}
