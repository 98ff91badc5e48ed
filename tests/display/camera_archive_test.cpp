#include <sstream>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "display/camera_sprite.h"
#include "display/display_fixture.h"
#include "display/remote_camera.h"
#include "foundation/archive.h"
#include "images/bytes.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"
#include "map/map.h"
#include "world/world.h"

namespace {

class SavedCameraTest : public DisplayTest {
protected:
    void SetUp() override {
        DisplayTest::SetUp();
        WriteBackground("hall", 16, std::vector<std::uint16_t>(16 * 8, blue565));
        world = std::make_unique<World>();
        Map& map = *Map::Current();
        map.SetSize(9000, 9000, 500);
        hall = map.AddMetaRoom(1000, 1000, 2000, 1000, "hall");
        annex = map.AddMetaRoom(5000, 1000, 2000, 1000, "hall");
        map.SetCurrentMetaRoom(hall);
        Camera().MoveToMetaRoom(*map.GetMetaRoom(hall), 1500, 1200, false);
    }

    void TearDown() override {
        AgentManager::Instance().KillAllAgents();
        MainCamera::Destroy();
        world.reset();
        DisplayTest::TearDown();
        SharedGallery::DestroyAll();
    }

    static std::string Save(int version) {
        std::ostringstream stream;
        VivarionsArchive archive(stream, version);
        Camera().Write(archive);
        archive.WriteInt(4711);
        archive.Finish();
        return stream.str();
    }

    // Into a new main camera. The number behind it shows that nothing was read too much.
    static void Load(const std::string& saved) {
        MainCamera::Destroy();
        Camera().disabled = Camera().suspended = false;
        std::istringstream stream(saved);
        VivarionsArchive archive(stream);
        ASSERT_TRUE(Camera().Read(archive));
        EXPECT_EQ(archive.ReadInt(), 4711);
    }

    Agent* AddAgent(Vector2 place) {
        auto* agent = new Agent;
        agent->SetWidth(10);
        agent->SetHeight(10);
        AgentManager::Instance().AddAgent(agent);
        agent->MoveTo(place);
        return agent;
    }

    std::unique_ptr<World> world;
    int hall = -1;
    int annex = -1;
};

}  // namespace

TEST_F(SavedCameraTest, ComeBackInEveryFormat) {
    for (const Dialect dialect : {Dialect::Standard, Dialect::Village, Dialect::DirectDisplay}) {
        for (const int version : {66, 39}) {
            SCOPED_TRACE(std::to_string(static_cast<int>(dialect)) + ", " +
                         std::to_string(version));
            thisGame.dialect = dialect;
            Camera().scrollingEnabled = false;
            Camera().dragging = true;
            Camera().suspended = true;  // as where there is no window
            const Rect view = Camera().GetViewRect();
            Load(Save(version));
            EXPECT_EQ(Camera().GetPosition(), (Point{1500, 1200}));
            EXPECT_EQ(Camera().GetViewRect(), view);
            EXPECT_EQ(Camera().scrollingEnabled, version < 44);
            EXPECT_FALSE(Camera().dragging);
            EXPECT_EQ(RenderWindow().At(400, 300), blue);
            EXPECT_EQ(Camera().GetScreenSize(), (Point{800, 600}));
        }
    }
}

TEST_F(SavedCameraTest, BringTheCamerasInsideTheWorld) {
    auto* camera = new RemoteCamera({5100, 1100, 5300, 1200}, {1600, 1300, 1700, 1350}, "", 7);
    const std::string saved = Save(66);
    delete camera;
    Load(saved);
    ASSERT_EQ(Camera().remoteCameras.size(), 1u);
    camera = Camera().remoteCameras[0];
    EXPECT_EQ(camera->GetViewRect(), (Rect{5100, 1100, 5300, 1200}));
    EXPECT_EQ(camera->GetSprite().Bounds(), (Rect{1600, 1300, 1700, 1350}));
    EXPECT_EQ(camera->GetSprite().plane, 7);
    EXPECT_TRUE(camera->GetSprite().HasTarget());
    delete camera;
    EXPECT_TRUE(Camera().remoteCameras.empty());
}

// Where it lies on top the newest gets the clicks, in whatever order the archive has them.
TEST_F(SavedCameraTest, SeeTheNewestAgentOnTop) {
    AgentManager& agents = AgentManager::Instance();
    std::vector<std::unique_ptr<Bitmap>> dots;
    for (const std::uint16_t colour : {red565, blue565, green565})
        dots.push_back(MakeBitmap(8, 8, colour));
    folder.Write(
        "Images/dot.s16",
        AsText(EncodeSpriteFile(
            PixelsAre565, std::vector<Bitmap*>{dots[0].get(), dots[1].get(), dots[2].get()})));
    std::vector<AgentHandle> made;
    for (int colour = 0; colour < 3; ++colour) {
        made.push_back(agents.CreateSimpleAgent({2, 7, 1}, "dot", 1, colour, 5));
        made.back().GetAgentReference().MoveTo({1600, 1300});
    }
    made[0].GetAgentReference().objectVariables[0] = VEXOVar(made[2]);
    made.clear();
    for (const int version : {66, 41}) {
        EXPECT_EQ(Sketch(RenderWindow(), {100, 100, 104, 101}), "gggg\n") << version;
        std::stringstream saved;
        VivarionsArchive writer(saved, version);
        agents.Write(writer, {});
        writer.Finish();
        agents.KillAllAgents();
        VivarionsArchive reader(saved);
        ASSERT_TRUE(agents.Read(reader));
    }
    EXPECT_EQ(Sketch(RenderWindow(), {100, 100, 104, 101}), "gggg\n");
}

TEST_F(SavedCameraTest, SeeOnOverTheSeam) {
    Map& map = *Map::Current();
    map.AddRoom(annex, 5000, 7000, 1000, 1000, 2000, 2000);
    ASSERT_TRUE(map.SetWraps(annex, true));
    auto* camera = new RemoteCamera({6900, 1100, 7100, 1200}, {1600, 1300, 1700, 1350}, "", 7);
    EXPECT_EQ(Sketch(RenderWindow(), {188, 120, 192, 121}), "bbbb\n");
    const std::string saved = Save(66);
    delete camera;
    Load(saved);
    camera = Camera().remoteCameras[0];
    Camera().AddDrawable(&camera->GetSprite());
    EXPECT_EQ(Sketch(RenderWindow(), {188, 120, 192, 121}), "bbbb\n");
    delete camera;
}

TEST_F(SavedCameraTest, FollowAnAgent) {
    Agent* agent = AddAgent({1900, 1500});
    MainCamera& camera = Camera();
    // The rectangle leaves 100 pixels on the left and right, and 75 above and below.
    camera.TrackAgent(agent, 75, 75, Camera::TrackStyle::Hard, 0);
    camera.FollowTrackedAgent();
    EXPECT_EQ(camera.GetPosition(), (Point{1500, 1200}));
    agent->MoveTo({2245, 1500});  // its centre is at 2250
    camera.FollowTrackedAgent();
    EXPECT_EQ(camera.GetPosition(), (Point{1550, 1200}));
    agent->MoveTo({2245, 1240});
    camera.FollowTrackedAgent();
    EXPECT_EQ(camera.GetPosition(), (Point{1550, 1170}));
    camera.MoveBy(0, 30);

    camera.TrackAgent(agent, 75, 75, Camera::TrackStyle::Flexible, 0);
    agent->MoveTo({2500, 1500});
    camera.FollowTrackedAgent();
    EXPECT_EQ(camera.GetPosition(), (Point{1550, 1200}));
    EXPECT_EQ(camera.GetTrackedAgent(), AgentHandle(agent));

    camera.TrackAgent(agent, 75, 75, Camera::TrackStyle::Brittle, 0);
    camera.FollowTrackedAgent();
    EXPECT_FALSE(camera.GetTrackedAgent().IsLive());

    // It comes along to another metaroom and back, until somebody pans the view away.
    agent->MoveTo({2000, 1500});
    camera.CentreOn(2000, 1500, Camera::PanMode::Jump);
    camera.TrackAgent(agent, 75, 75, Camera::TrackStyle::Brittle, 0);
    camera.Tick();
    for (const auto& [room, x] : {std::pair{annex, 6000.0f}, {hall, 2000.0f}}) {
        agent->MoveTo({x, 1500});
        camera.Tick();
        EXPECT_EQ(Map::Current()->GetCurrentMetaRoom(), room);
    }
    camera.PanTo(1000, 1000);
    while (camera.UpdatePan(50)) {
        camera.Tick();
    }
    EXPECT_EQ(camera.GetPosition(), (Point{1001, 1001}));
    EXPECT_FALSE(camera.GetTrackedAgent().IsLive());

    // Into another metaroom, and no further than its death.
    camera.TrackAgent(agent, 75, 75, Camera::TrackStyle::Hard, 0);
    agent->MoveTo({6000, 1500});
    camera.FollowAgentToMetaRoom();
    EXPECT_EQ(Map::Current()->GetCurrentMetaRoom(), annex);
    EXPECT_EQ(camera.GetPosition(), (Point{5605, 1205}));
    AgentManager::Instance().KillAgent(agent);
    camera.FollowTrackedAgent();
    EXPECT_FALSE(camera.GetTrackedAgent().IsLive());
}

TEST_F(SavedCameraTest, FollowAnAgentFromInsideTheWorld) {
    Agent* agent = AddAgent({2000, 1500});
    RemoteCamera camera({1900, 1450, 2100, 1550}, {0, 0, 200, 100}, "", 0);
    for (const auto style : {Camera::TrackStyle::Brittle, Camera::TrackStyle::Flexible}) {
        camera.TrackAgent(agent, 75, 75, style, 0);
        camera.Tick();
        for (const float x : {6000.0f, 2000.0f}) {
            agent->MoveTo({x, 1500});
            camera.Tick();
            EXPECT_EQ(camera.GetPosition(), (Point{static_cast<int>(x) - 95, 1455}));
        }
    }
    EXPECT_EQ(Map::Current()->GetCurrentMetaRoom(), hall);
}
