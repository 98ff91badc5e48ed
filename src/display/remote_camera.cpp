#include "display/remote_camera.h"

#include <algorithm>

#include "display/camera_sprite.h"
#include "display/camera_world.h"
#include "display/display_engine.h"
#include "display/main_camera.h"
#include "foundation/error_message.h"
#include "foundation/game_time.h"
#include "foundation/numbers.h"
#include "map/map.h"

namespace {

Vector2 ToVector(Point point) {
    return {static_cast<float>(point.x), static_cast<float>(point.y)};
}

}  // namespace

RemoteCamera::RemoteCamera() : Camera(true) {}

RemoteCamera::RemoteCamera(const Rect& view, const Rect& display, const std::string& background,
                           int plane)
    : Camera(true), displaySize{display.Width(), display.Height()} {
    const Point corner = {view.left, view.top};
    Create(view.Width(), view.Height(), background);
    sprite->plane = plane;
    sprite->UpdateBounds(display);
    if (!sprite->ResizeTarget()) {
        throw CameraException(
            ErrorMessageHandler::Format("display_engine", 17, "RemoteCamera::RemoteCamera"), 78);
    }
    suspended = false;

    if (const Map* map = Map::Current()) {
        int room = map->GetMetaRoomIDForPoint(ToVector(corner));
        if (room < 0) {
            room = map->GetMetaRoomIDForPoint(
                ToVector({view.left + view.Width() / 2, view.top + view.Height() / 2}));
        }
        if (const MetaRoom* found = map->GetMetaRoom(std::max(room, 0))) {
            MoveToMetaRoom(*found, corner.x, corner.y, false);
        }
    }
    MoveTo(corner);
    MainCamera& main = MainCamera::Instance();
    main.remoteCameras.push_back(this);
    main.AddDrawable(sprite.get());
}

RemoteCamera::~RemoteCamera() {
    if (MainCamera* main = MainCamera::Current()) std::erase(main->remoteCameras, this);
}

int RemoteCamera::GetMetaRoomID() const {
    const Map* map = Map::Current();
    if (!map) return -1;
    const int room = map->GetMetaRoomIDForPoint(ToVector(GetPosition()));
    return room >= 0 ? room
                     : map->GetMetaRoomIDForPoint(ToVector(sprite->CurrentBackground().origin));
}

void RemoteCamera::ZoomView(int pixels, int x, int y) {
    const Point size = GetScreenSize();
    Point centre = {GetPosition().x + size.x / 2, GetPosition().y + size.y / 2};
    if (x != -1 && y != -1) centre = {KeepInWorld(x), KeepInWorld(y)};
    const DisplayEngine& engine = DisplayEngine::Instance();
    const std::int64_t width = std::int64_t{size.x} + pixels,
                       height = std::int64_t{size.y} + pixels;
    if (width > 0 && width < engine.GetViewWidth() && height > 0 &&
        height < engine.GetViewHeight()) {
        maximumSize = {static_cast<int>(width), static_cast<int>(height)};
        UpdateViewRect();
        sprite->ResizeTarget();
    }
    CentreOn(centre.x, centre.y, PanMode::Jump);
}

void RemoteCamera::TrackAgent(const AgentHandle& agent, int xPercent, int yPercent,
                              TrackStyle style, int /*transition*/) {
    Camera::TrackAgent(agent, xPercent, yPercent, style, 0);
}

void RemoteCamera::FollowAgentToMetaRoom() {
    const MetaRoom* room = FindMetaRoomToFollow();
    if (!room) return;
    // With the agent in the middle: from a corner of the view it would be lost again at once.
    const Vector2 centre = CameraWorld::Instance().GetCentre(trackedAgent);
    MoveToMetaRoom(*room, RoundToInt32(centre.x), RoundToInt32(centre.y), true);
}

void RemoteCamera::Tick() {
    if (!UpdatePan(static_cast<float>(std::max(gameTime.tickLength, 1)))) FollowAgentToMetaRoom();
    FollowTrackedAgent();
}

void RemoteCamera::Refresh() {
    UpdateView(false);
}
