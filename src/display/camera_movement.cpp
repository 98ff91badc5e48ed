#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "display/camera.h"
#include "display/camera_world.h"
#include "display/wrap_copies.h"
#include "foundation/game_time.h"
#include "foundation/numbers.h"
#include "map/map.h"

namespace {

// The speed of the next step of a pan: it grows by 8 in the first half of the way and shrinks in
// the second.
int NextPanSpeed(int remaining, int speed, int travelled) {
    if (std::abs(remaining) <= 8) return remaining;
    if (remaining < 0) return -NextPanSpeed(-remaining, -speed, -travelled);
    if (speed >= remaining) return remaining;
    return travelled < remaining ? speed + 8 : std::max(speed - 8, 4);
}

}  // namespace

int Camera::TakeWhole(float& distance) {
    const int whole = static_cast<int>(distance);
    distance -= static_cast<float>(whole);
    return whole;
}

void Camera::CentreOn(int x, int y, PanMode mode) {
    if (mode == PanMode::SmoothIfVisible) {
        const int nearest = RoundToInt32(WrapX(static_cast<float>(x), static_cast<float>(y)));
        const Rect& view = GetViewRect();
        const bool visible =
            nearest >= view.left && nearest <= view.right && y >= view.top && y <= view.bottom;
        mode = visible ? PanMode::Smooth : PanMode::Jump;
    }
    const Point target = {x - GetScreenSize().x / 2, y - GetScreenSize().y / 2};
    if (mode == PanMode::Jump) {
        MoveTo(target);
    } else {
        PanTo(target.x, target.y);
    }
}

void Camera::PanTo(int x, int y) {
    const Point target = ClampToMetaRoom({x, y});
    int dx = target.x - position.x;
    if (const MetaRoom* room = GetWrappingMetaRoom(); room && room->width > 0) {
        dx += RoundToInt32(ShiftToNearestCopy(dx, 0, room->width));
    }
    panRemaining = {dx / 4 * 4, (target.y - position.y) / 4 * 4};
    panSpeed = panTravelled = {};
    panStepTime = 0;
    panFraction = {};
}

bool Camera::IsPanning() const {
    return panRemaining != Point{} || panSpeed != Point{};
}

bool Camera::UpdatePan(float elapsedMs) {
    if (!IsPanning()) {
        panStepTime = 0;
        panFraction = {};
        return false;
    }
    const auto stepTime = static_cast<float>(std::max(gameTime.tickLength, 1));
    constexpr int mostSteps = 16;
    for (int step = 0; step < mostSteps && elapsedMs > 0; ++step) {
        if (panStepTime <= 0) {
            if (panRemaining == Point{}) {
                panSpeed = panTravelled = {};
                break;
            }
            panSpeed = {NextPanSpeed(panRemaining.x, panSpeed.x, panTravelled.x),
                        NextPanSpeed(panRemaining.y, panSpeed.y, panTravelled.y)};
            panTravelled = {panTravelled.x + panSpeed.x, panTravelled.y + panSpeed.y};
            panRemaining = {panRemaining.x - panSpeed.x, panRemaining.y - panSpeed.y};
        }
        const float time = std::min(elapsedMs, stepTime - panStepTime);
        panFraction += Vector2{static_cast<float>(panSpeed.x), static_cast<float>(panSpeed.y)} *
                       (time / stepTime);
        const int dx = TakeWhole(panFraction.x), dy = TakeWhole(panFraction.y);
        if (dx != 0 || dy != 0) MoveBy(dx, dy);
        panStepTime += time;
        if (panStepTime >= stepTime) panStepTime = 0;
        elapsedMs -= time;
    }
    return true;
}

// --- Tracking ---

void Camera::TrackAgent(const AgentHandle& agent, int xPercent, int yPercent, TrackStyle style,
                        int transition) {
    const Vector2 centre = CameraWorld::Instance().GetCentre(agent);
    trackedAgent = agent;
    trackXPercent = xPercent;
    trackYPercent = yPercent;
    trackStyle = style;
    trackTransition = transition;
    trackInside = false;
    trackCheckPosition = position;
    trackedMetaRoom = Map::Current() ? Map::Current()->GetMetaRoomIDForPoint(centre) : -1;
}

const AgentHandle& Camera::GetTrackedAgent() {
    trackedAgent.IsValid();
    return trackedAgent;
}

bool Camera::IsTrackedAgentInside(int& dx, int& dy) const {
    dx = dy = 0;
    int roomX = 0, roomY = 0, roomWidth = 0, roomHeight = 0;
    if (!Map::Current() ||
        !Map::Current()->GetMetaRoomBounds(GetMetaRoomID(), roomX, roomY, roomWidth, roomHeight)) {
        return false;
    }
    const Vector2 centre = CameraWorld::Instance().GetCentre(trackedAgent);
    constexpr int farAway = 1 << 30;  // how much further that is than the view still fits
    const int y = std::clamp(TruncToInt32(centre.y), -farAway, farAway);
    const int x = std::clamp(RoundToInt32(WrapX(std::trunc(centre.x), static_cast<float>(y))),
                             -farAway, farAway);

    // The tracking rectangle reaches to the edges of the metaroom where the view does.
    const Rect& view = GetViewRect();
    const auto marginOf = [](int length, int percent) {
        return (length - std::clamp(percent, 0, 1000) * length / 100) / 2;
    };
    const int marginX = marginOf(view.Width(), trackXPercent);
    const int marginY = marginOf(view.Height(), trackYPercent);
    int left = view.left + marginX;
    int right = std::max(view.right - marginX, left + 1);
    if (!GetWrappingMetaRoom()) {
        if (roomX >= view.left) left = view.left;
        if (view.right >= roomX + roomWidth - 1) right = view.right;
    }
    const int top = roomY < view.top ? view.top + marginY : view.top;
    const int bottom = view.bottom >= roomY + roomHeight - 1
                           ? view.bottom
                           : std::max(view.bottom - marginY, view.top + marginY + 1);
    dx = x < left ? left - x : x > right ? right - x : 0;
    dy = y < top ? top - y : y > bottom ? bottom - y : 0;
    return dx == 0 && dy == 0;
}

void Camera::FollowTrackedAgent() {
    if (!trackedAgent.IsValid()) return;
    int dx = 0, dy = 0;
    trackInside = IsTrackedAgentInside(dx, dy);
    if (!trackInside && trackStyle == TrackStyle::Hard) MoveBy(-dx, -dy);
    trackCheckPosition = position;
    if (!trackInside && trackStyle == TrackStyle::Brittle) {
        StopTracking();
    } else if (Map::Current()) {
        trackedMetaRoom =
            Map::Current()->GetMetaRoomIDForPoint(CameraWorld::Instance().GetCentre(trackedAgent));
    }
}

const MetaRoom* Camera::FindMetaRoomToFollow() {
    int dx = 0, dy = 0;
    if (!Map::Current() || !trackedAgent.IsValid() ||
        (trackStyle == TrackStyle::Flexible && !trackInside) || IsTrackedAgentInside(dx, dy)) {
        return nullptr;
    }
    const int room =
        Map::Current()->GetMetaRoomIDForPoint(CameraWorld::Instance().GetCentre(trackedAgent));
    if (room == GetMetaRoomID()) {
        MoveBy(-dx, -dy);
        return nullptr;
    }
    // A camera that doesn't hold on only comes along when the agent has just gone there.
    if (trackStyle != TrackStyle::Hard && room == trackedMetaRoom) return nullptr;
    return Map::Current()->GetMetaRoom(room);
}

void Camera::FollowAgentToMetaRoom() {
    // The player has moved the view since: it stays with him.
    const bool leftAlone = trackStyle != TrackStyle::Flexible || position == trackCheckPosition;
    const MetaRoom* room = scrollingEnabled && leftAlone ? FindMetaRoomToFollow() : nullptr;
    if (!room) return;
    const int id = room->id;
    CameraWorld::Instance().DropCarried();
    if (!trackedAgent.IsValid()) return;
    const Vector2 centre = CameraWorld::Instance().GetCentre(trackedAgent);
    CameraWorld::Instance().SetMetaRoom(id, trackTransition, RoundToInt32(centre.x),
                                        RoundToInt32(centre.y), true);
}
