#include "display/camera.h"

#include <SDL3/SDL.h>

#include "app/input_events.h"
#include "display/display_fixture.h"
#include "display/draw_list.h"
#include "display/input_event_queue.h"
#include "display/remote_camera.h"
#include "display/sprite.h"
#include "map/map.h"

namespace {

// Two metarooms: a ring of 1000 pixels with a picture of red and green columns, and a blue hall.
class CameraTest : public DisplayTest {
protected:
    void SetUp() override {
        DisplayTest::SetUp();
        WriteBackground("ring", 8,
                        {red565, green565, red565, green565, red565, green565, red565, green565});
        WriteBackground("hall", 16, std::vector<std::uint16_t>(16 * 8, blue565));
        map.SetSize(10000, 5000, 500);
        ring = map.AddMetaRoom(1000, 0, 1000, 129, "ring");
        hall = map.AddMetaRoom(4000, 1000, 2000, 1000, "hall");
        map.AddRoom(ring, 1000, 2000, 0, 0, 129, 129);
        ASSERT_TRUE(map.SetWraps(ring, true));
        Map::SetCurrent(&map);
        CameraWorld::Show(&world);
    }

    void TearDown() override {
        DisplayTest::TearDown();
        Map::SetCurrent(nullptr);
    }

    void GoTo(int id, int x, int y) {
        const MetaRoom& room = *map.GetMetaRoom(id);
        map.SetCurrentMetaRoom(id);
        const int left = static_cast<int>(room.left), top = static_cast<int>(room.top);
        Camera().MoveToMetaRoom(room.background,
                                {left, top, left + static_cast<int>(room.width) - 1,
                                 top + static_cast<int>(room.height) - 1},
                                x, y, false);
    }

    Map map;
    CameraWorld world;
    int ring = -1;
    int hall = -1;
};

}  // namespace

TEST_F(CameraTest, StaysInsideItsMetaRoom) {
    // A place of 0, 0 means the corner; the last row and column of a metaroom never show.
    GoTo(hall, 0, 0);
    EXPECT_EQ(Camera().GetPosition(), (Point{4000, 1000}));
    Camera().MoveBy(5000, -5000);
    EXPECT_EQ(Camera().GetPosition(), (Point{5999 - 800, 1000}));
    EXPECT_EQ(RenderWindow().At(799, 599), blue);

    // Nothing goes on behind a low background, nor in a hole of it.
    std::string file = folder.Read("Backgrounds/ring.blk");
    constexpr std::size_t fifthTile = 10 + 8 * 8 + 4 * 128 * 128 * 2;
    file[fifthTile] = file[fifthTile + 1] = 0;
    folder.Write("Backgrounds/ring.blk", file);
    GoTo(ring, 1500, 0);
    const Picture picture = RenderWindow();
    EXPECT_EQ(Sketch(picture, {11, 0, 14, 1}), "g.r\n");
    EXPECT_EQ(picture.At(400, 127), green);
    EXPECT_EQ(picture.At(400, 128), black);

    // From there to the middle of the large one.
    map.SetCurrentMetaRoom(hall);
    Camera().MoveToMetaRoom(*map.GetMetaRoom(hall), 5000, 1500, true);
    EXPECT_EQ(Camera().GetPosition(), (Point{4600, 1200}));
}

TEST_F(CameraTest, RunsRoundAMetaRoomThatWraps) {
    GoTo(ring, 1900, 0);
    const auto dot = MakeBitmap(30, 30, blue565);
    Sprite sprite, elsewhere;
    sprite.layers[0].bitmap = elsewhere.layers[0].bitmap = dot.get();
    sprite.UpdateBounds({1050, 50, 1080, 80});
    elsewhere.UpdateBounds({4050, 1050, 4080, 1080});
    DrawList::Add(sprite);
    DrawList::Add(elsewhere);
    // The last column of tiles is cut off where the ring closes.
    Picture picture = RenderWindow();
    EXPECT_EQ(Sketch(picture, {98, 10, 102, 11}), "ggrr\n");
    EXPECT_EQ(Sketch(picture, {148, 60, 152, 61}), "rrbb\n");
    EXPECT_EQ(Sketch(picture, {178, 60, 182, 61}), "bbrr\n");
    EXPECT_TRUE(Camera().IsRectVisible(sprite.Bounds()));
    EXPECT_FALSE(Camera().IsRectVisible({1750, 0, 1800, 50}));
    EXPECT_FALSE(Camera().IsRectVisible(elsewhere.Bounds()));

    // One step over the seam is one pixel, seen from either side of it.
    EXPECT_EQ(Camera().ScreenToWorld({99, 0}), (Point{1999, 0}));
    EXPECT_EQ(Camera().ScreenToWorld({100, 0}), (Point{1000, 0}));
    EXPECT_EQ(Camera().WrapX(1000, 0), 2000);
    Camera().MoveBy(110, 0);
    EXPECT_EQ(Camera().GetPosition().x, 1010);
    // Both ends of a wide view show the same place.
    sprite.UpdateBounds({1005, 50, 1035, 80});
    Engine().SetZoom(0.5f);
    Camera().needsRedraw = true;
    EXPECT_EQ(Engine().GetViewWidth(), 1600);
    picture = RenderWindow();
    EXPECT_EQ(picture.At(5, 30), blue);
    EXPECT_EQ(picture.At(505, 30), blue);
}

TEST_F(CameraTest, LeavesAMetaRoomThatWrapsAlsoInsideTheWorld) {
    RemoteCamera camera({1900, 0, 2100, 100}, {0, 0, 200, 100}, "", 0);
    EXPECT_EQ(camera.GetPosition(), (Point{1900, 0}));
    camera.MoveToMetaRoom(*map.GetMetaRoom(hall), 4500, 1300, false);
    EXPECT_EQ(camera.GetPosition(), (Point{4500, 1300}));
    camera.MoveToMetaRoom(*map.GetMetaRoom(ring), 1950, 0, true);
    EXPECT_EQ(camera.GetPosition(), (Point{1850, 0}));
    camera.MoveBy(300, 0);
    EXPECT_EQ(camera.GetPosition(), (Point{1150, 0}));
}

TEST_F(CameraTest, PansInStepsThatGrowAndShrink) {
    GoTo(hall, 4000, 1000);
    const auto steps = [&] {
        std::vector<int> moved;
        for (int x = Camera().GetPosition().x; Camera().UpdatePan(50);) {
            moved.push_back(Camera().GetPosition().x - x);
            x = Camera().GetPosition().x;
        }
        while (!moved.empty() && moved.back() == 0) {
            moved.pop_back();
        }
        return moved;
    };
    Camera().PanTo(4100, 1000);
    EXPECT_EQ(steps(), (std::vector<int>{8, 16, 24, 32, 20}));
    Camera().PanTo(4093, 1000);
    EXPECT_EQ(steps(), (std::vector<int>{-4}));

    // Frames share out a step, and the shorter way may lead over the seam.
    GoTo(ring, 1950, 0);
    Camera().PanTo(1050, 0);
    Camera().UpdatePan(25);
    EXPECT_EQ(Camera().GetPosition().x, 1954);
    while (Camera().UpdatePan(7)) {
    }
    EXPECT_EQ(Camera().GetPosition().x, 1050);

    // What is out of sight is jumped to.
    GoTo(hall, 4000, 1000);
    Camera().CentreOn(5000, 1500, Camera::PanMode::SmoothIfVisible);
    EXPECT_EQ(Camera().GetPosition(), (Point{4600, 1200}));
    Camera().CentreOn(5100, 1500, Camera::PanMode::SmoothIfVisible);
    EXPECT_EQ(Camera().GetPosition(), (Point{4600, 1200}));
    EXPECT_TRUE(Camera().UpdatePan(50));
}

TEST_F(CameraTest, ZoomsAboutThePointUnderTheMouse) {
    GoTo(hall, 4500, 1300);
    inputEventQueue.SetMousePosition({200, 100});
    const Point under = Camera().ScreenToWorld({200, 100});
    Camera().ZoomTo(2, 200, 100);
    EXPECT_EQ(Engine().GetZoom(), 2);
    EXPECT_EQ(inputEventQueue.GetMousePosition(), (Vector2{100, 50}));
    EXPECT_EQ(Camera().ScreenToWorld({100, 50}), under);
    EXPECT_EQ(Camera().GetScreenSize(), (Point{400, 300}));
    Camera().ZoomBy(0, -1, -1);
    EXPECT_EQ(Engine().GetZoom(), 2);
    Camera().ZoomBy(0.5f, 100, 50);
    EXPECT_EQ(Camera().GetPosition(), (Point{4500, 1300}));

    // The hall is smaller than this view. Nearer again, its middle is in the middle.
    Camera().ZoomTo(0.25f, -1, -1);
    EXPECT_EQ(Camera().GetViewRect(), (Rect{4000, 1000, 5999, 1999}));
    Camera().ZoomTo(1, -1, -1);
    EXPECT_EQ(Camera().GetPosition(), (Point{4599, 1199}));
}

// The hand is where the mouse is, however long the player turns the wheel.
TEST_F(CameraTest, ZoomsWithTheWheel) {
    GoTo(hall, 4500, 1300);
    SDL_Event key{}, wheel{};
    key.type = SDL_EVENT_KEY_DOWN;
    key.key.mod = SDL_KMOD_LCTRL;
    HandleSDLEvent(key);
    wheel.type = SDL_EVENT_MOUSE_WHEEL;
    wheel.wheel.mouse_x = 470;
    inputEventQueue.SetMousePosition({470, 0});
    for (const float direction : {1.f, -1.f}) {
        wheel.wheel.y = direction;
        for (int notch = 0; notch < 6; ++notch)
            HandleSDLEvent(wheel);
    }
    key.key.mod = SDL_KMOD_NONE;
    HandleSDLEvent(key);
    EXPECT_NEAR(470, inputEventQueue.GetMousePosition().x, 1);
}

TEST_F(CameraTest, KeepsTheOldPictureWhenTheNewOneIsMissing) {
    GoTo(hall, 4500, 1300);
    map.SetCurrentMetaRoom(ring);
    Camera().MoveToMetaRoom("nowhere", {1000, 0, 1999, 128}, 1200, 0, false);
    EXPECT_FALSE(Camera().metaRoomChangePending);
    EXPECT_EQ(RenderWindow().At(400, 300), blue);
}

TEST(Backgrounds, AreTakenFromTheBestFile) {
    GameFolder game;
    const auto find = [] { return Camera::FindBackgroundFile("Hall").GetName(); };
    EXPECT_EQ(find(), "hall.blk");
    for (const std::string name : {"hall.bmp", "hall.blk", "hall.blk32"}) {
        game.Write("Backgrounds/" + name, "");
        EXPECT_EQ(find(), name);
    }
}
