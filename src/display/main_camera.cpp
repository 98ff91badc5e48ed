#include "display/main_camera.h"

#include <SDL3/SDL_video.h>

#include <algorithm>
#include <utility>

#include "display/camera_sprite.h"
#include "display/camera_world.h"
#include "display/display_engine.h"
#include "display/entity_image.h"
#include "display/input_event_queue.h"
#include "display/map_image.h"
#include "display/remote_camera.h"
#include "display/translated_char_target.h"
#include "foundation/app_requests.h"
#include "foundation/game_time.h"
#include "foundation/numbers.h"
#include "foundation/player_choices.h"
#include "map/map.h"
#include "map/map_geometry.h"
#include "platform/virtual_keys.h"

namespace {

MainCamera* current = nullptr;

}  // namespace

MainCamera& MainCamera::Instance() {
    if (!current) current = new MainCamera;
    return *current;
}

MainCamera* MainCamera::Current() {
    return current;
}

void MainCamera::Destroy() {
    delete std::exchange(current, nullptr);
}

MainCamera::MainCamera() = default;
MainCamera::~MainCamera() = default;

// --- Rendering ---

bool MainCamera::Render(float elapsedMs, bool update, bool force) {
    if (disabled) return false;
    DisplayEngine& engine = DisplayEngine::Instance();
    if (update) {
        const Rect view = GetViewRect();
        const float zoom = engine.GetZoom();
        if (!metaRoomChangePending) Scroll(elapsedMs);
        force = force || GetViewRect() != view || engine.GetZoom() != zoom;
    }
    const int resetCount = engine.GetResetCount();
    if (resetCount != lastResetCount || engine.NeedsRedrawEveryFrame()) needsRedraw = true;
    if (!force && !needsRedraw) return false;
    // Without a window to draw into, the next frame tries again.
    const bool canRender = engine.CanRender();
    if (canRender) UpdateView(!progressShown);
    needsRedraw = !canRender;
    lastResetCount = resetCount;
    return true;
}

bool MainCamera::HasNewLook() {
    PrepareView(true);
    const std::uint64_t look = DrawList::GetLook(sprite->view);
    return std::exchange(lastLook, look) != look;
}

void MainCamera::Tick() {
    // While somebody moves the view it doesn't go back to the agent, which may get out of sight.
    const bool nudged = std::exchange(nudgedThisTick, false);
    if (!nudged && !dragging && !IsPanning()) FollowAgentToMetaRoom();
    FollowTrackedAgent();
}

void MainCamera::Scroll(float elapsedMs) {
    if (UpdatePan(elapsedMs)) {
        // The player waits until the view is there.
    } else if (dragging) {
        const Vector2 place = inputEventQueue.GetMousePosition();
        const Point mouse = {ToInt32(place.x), ToInt32(place.y)};
        MoveBy(dragAnchor.x - mouse.x, dragAnchor.y - mouse.y);
        dragAnchor = mouse;
    } else if (UpdateEdgeScroll(elapsedMs)) {
        nudgedThisTick = true;
    }
    int dx = 0, dy = 0;
    if (trackStyle == TrackStyle::Hard && trackedAgent.IsValid() && !IsTrackedAgentInside(dx, dy)) {
        MoveBy(-dx, -dy);
    }
}

void MainCamera::PrepareView(bool show) {
    CameraWorld& world = CameraWorld::Instance();
    world.PlaceFloatingAgents();
    DrawableObjectHandler& view = sprite->view;
    view.interfaceSize = interfaceViewSize == Point{} ? GetViewSize() : interfaceViewSize;
    view.pointer = world.GetPointerPosition();
    if (!show) {
        needsRedraw = true;
    } else if (const auto shaders = world.TakeChangedShaders()) {
        DisplayEngine::Instance().SetFullscreenShaders(*shaders);
        needsRedraw = true;
    }
}

// --- Scrolling by the player ---

Point MainCamera::FindScrollDirection() const {
    constexpr int byEdges = 1, byKeys = 2;
    Point direction;
    const DisplayEngine& engine = DisplayEngine::Instance();
    SDL_Window* window = engine.GetWindow();
    const bool atEdges = engine.IsFullscreen() || playerChoices.windowedEdgeScrolling ||
                         (window && SDL_GetWindowMouseGrab(window));
    if (atEdges && (playerChoices.scrollMask & byEdges)) {
        // Beyond the seam of a metaroom that wraps, the view goes on and its places don't.
        Point pointer = pointerImage->GetPosition();
        pointer.x =
            RoundToInt32(WrapX(static_cast<float>(pointer.x), static_cast<float>(pointer.y)));
        const Rect& view = GetViewRect();
        CameraWorld& world = CameraWorld::Instance();
        if (pointer.x <= view.left + world.GetNudgeBorder('l')) {
            direction.x = -1;
        } else if (pointer.x >= view.right - world.GetNudgeBorder('r')) {
            direction.x = 1;
        }
        if (pointer.y <= view.top + world.GetNudgeBorder('t')) {
            direction.y = -1;
        } else if (pointer.y >= view.bottom - world.GetNudgeBorder('b')) {
            direction.y = 1;
        }
    }
    if ((playerChoices.scrollMask & byKeys) && !IsKeyDown(Key::ctrl) && !IsKeyDown(Key::alt)) {
        const TranslatedCharTarget* const focus = TranslatedCharTarget::focus;
        const bool isTyping = focus && !focus->AllowsScrollKeys();
        const auto isHeld = [isTyping](int key) {
            const bool isLetter = key >= 'A' && key <= 'Z';
            return !(isLetter && isTyping) && IsKeyDown(key);
        };
        const auto& [left, right, up, down] = playerChoices.scrollKeys;
        if (isHeld(left)) {
            direction.x = -1;
        } else if (isHeld(right)) {
            direction.x = 1;
        }
        if (isHeld(up)) {
            direction.y = -1;
        } else if (isHeld(down)) {
            direction.y = 1;
        }
    }
    return direction;
}

// The velocity of the current step, in pixels a tick.
int Camera::Nudge::Advance(int wanted, bool nextStep) {
    const auto& up = playerChoices.scrollSpeedsUp;
    const auto& down = playerChoices.scrollSpeedsDown;
    if (wanted != 0) {
        if (step == 0 || nextStep) ++step;
        step = std::min(step, static_cast<int>(up.size()));
        speed = up[static_cast<std::size_t>(step - 1)];
        direction = wanted;
    } else if (step > 0) {
        step = std::min(step, static_cast<int>(down.size()));
        speed = down[static_cast<std::size_t>(step - 1)];
        if (nextStep) --step;
    } else {
        speed = 0;
    }
    return speed * direction;
}

bool MainCamera::UpdateEdgeScroll(float elapsedMs) {
    if (!scrollingEnabled || !pointerImage) return false;
    const Point wanted = FindScrollDirection();
    const auto stepTime = static_cast<float>(std::max(gameTime.tickLength, 1));
    nudgeTime += elapsedMs;
    const bool nextStep = nudgeTime >= stepTime;
    if (nextStep) nudgeTime -= stepTime;
    if (nudgeTime >= stepTime) nudgeTime = 0;

    const float factor = (IsKeyDown(Key::shift) ? 2.0f : 1.0f) * elapsedMs / stepTime;
    const Vector2 speed = {static_cast<float>(nudgeX.Advance(wanted.x, nextStep)),
                           static_cast<float>(nudgeY.Advance(wanted.y, nextStep))};
    if (speed == Vector2{}) {
        nudgeTime = 0;
        nudgeFraction = {};
        return false;
    }
    nudgeFraction += speed * factor;
    const int dx = TakeWhole(nudgeFraction.x), dy = TakeWhole(nudgeFraction.y);
    MoveBy(dx, dy);
    return true;
}

// --- From the window to the world ---

Vector2 MainCamera::ScreenToWorldX(Vector2 point) const {
    const Rect& view = GetViewRect();
    point += Vector2{static_cast<float>(view.left), static_cast<float>(view.top)};
    if (const MetaRoom* room = GetWrappingMetaRoom()) {
        point.x = FoldPosition(point.x, room->left, room->width);
    }
    return point;
}

Point MainCamera::ScreenToWorld(Point point) const {
    const Vector2 world =
        ScreenToWorldX({static_cast<float>(point.x), static_cast<float>(point.y)});
    return {RoundToInt32(world.x), RoundToInt32(world.y)};
}

bool MainCamera::IsOnScreen(Point corner, Point size) const {
    const Point place = {KeepInWorld(corner.x), KeepInWorld(corner.y)};
    return IsRectVisible({place.x, place.y, KeepInWorld(place.x + KeepInWorld(size.x)),
                          KeepInWorld(place.y + KeepInWorld(size.y))});
}

Point MainCamera::GetViewSize() const {
    const DisplayEngine& engine = DisplayEngine::Instance();
    // Zoomed in, the last pixel of the world often lies partly outside the window.
    const auto toInterface = [&engine](int length, int window) {
        const float seen =
            std::min(static_cast<float>(length) * engine.GetZoom(), static_cast<float>(window));
        return static_cast<int>(seen / engine.GetInterfaceScale() + 0.5f);
    };
    const Point size = GetScreenSize();
    return {std::max(toInterface(size.x, engine.GetLogicalWidth()),
                     std::min(engine.GetInterfaceMinimumWidth(), engine.GetInterfaceWidth())),
            std::max(toInterface(size.y, engine.GetLogicalHeight()),
                     std::min(engine.GetInterfaceMinimumHeight(), engine.GetInterfaceHeight()))};
}

void MainCamera::UpdateInterfaceSize() {
    UpdateViewRect();
    const Point size = GetViewSize();
    if (size != interfaceViewSize && interfaceViewSize != Point{}) appRequests.refreshView = true;
    interfaceViewSize = size;
}

// --- Zoom ---

void MainCamera::ZoomTo(float zoom, int anchorX, int anchorY) {
    if (disabled) return;
    DisplayEngine& engine = DisplayEngine::Instance();
    const float before = engine.GetZoom();
    const float after = engine.SetZoom(zoom);
    if (after == before) return;

    // The mouse stands still in the window, and so at another place of the view.
    const float ratio = before / after;
    inputEventQueue.ScaleMousePositions(ratio);

    // The centre is that of the world in view, which may not fill the window.
    const Point sizeBefore = GetScreenSize();
    UpdateViewRect();
    const Point size = GetScreenSize();
    const auto moved = [ratio](int anchor, int lengthBefore, int length) {
        if (anchor < 0) return lengthBefore / 2 - length / 2;
        return anchor - ToInt32(static_cast<float>(anchor) * ratio + 0.5f);
    };
    MoveBy(moved(anchorX, sizeBefore.x, size.x), moved(anchorY, sizeBefore.y, size.y));
    needsRedraw = true;

    CameraWorld::Instance().KeepFloatingAgentsInPlace();
    UpdateInterfaceSize();
}

void MainCamera::ZoomBy(float factor, int anchorX, int anchorY) {
    if (factor > 0) ZoomTo(DisplayEngine::Instance().GetZoom() * factor, anchorX, anchorY);
}

// --- Metarooms ---

void MainCamera::MoveToMetaRoomWithTransition(const std::string& background, const Rect& metaRoom,
                                              int x, int y, int transition, bool centre) {
    ChangeMetaRoom(background, metaRoom, x, y, centre);
    UpdateInterfaceSize();
    DoTransition(transition);
}

void MainCamera::DoTransition(int transition) {
    DisplayEngine& engine = DisplayEngine::Instance();
    bool shown = false;
    if (playerChoices.screenTransitions && transition >= 1 && transition <= 6) {
        UpdateView(false);
        metaRoomChangePending = false;
        switch (transition) {
            case 1:
                shown = engine.PlayCurtainTransitionH();
                break;
            case 2:
                shown = engine.PlayGalleryTransition();
                break;
            case 3:
                engine.PlayShrinkTransition(engine.GetLogicalWidth() / 2,
                                            engine.GetLogicalHeight() / 2);
                break;
            case 4:
                engine.PlayDissolveTransition();
                break;
            case 5:
                shown = engine.PlayWipeTransition();
                break;
            case 6:
                engine.PlayCurtainTransitionV();
                break;
        }
    }
    metaRoomChangePending = false;
    if (!shown) UpdateView(!progressShown);
    engine.ReleaseTransitionFrame();
}
