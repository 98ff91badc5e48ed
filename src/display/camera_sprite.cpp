#include "display/camera_sprite.h"

#include <algorithm>

#include "display/camera.h"
#include "display/display_engine.h"
#include "images/gallery.h"

CameraSprite::CameraSprite(Camera& camera, bool remote)
    : view(*this, backgrounds[0]), camera(camera) {
    isCameraSprite = true;
    view.remote = remote;
    bounds = {0, 0, 4, 4};
}

CameraSprite::~CameraSprite() {
    DisplayEngine* engine = DisplayEngine::Current();
    if (target && engine) engine->DestroyRenderTarget(target);
}

bool CameraSprite::ResizeTarget() {
    constexpr int largestSide = 16384;
    DisplayEngine& engine = DisplayEngine::Instance();
    if (target) engine.DestroyRenderTarget(target);
    const int width = view.viewRect.Width(), height = view.viewRect.Height();
    // No game could show a photograph of more pixels.
    if (std::max(width, height) > largestSide || !PixelRoom().Take(width, height)) return false;
    target = engine.CreateRenderTarget(width, height);
    return target != nullptr;
}

// Nobody compares the pictures of another place.
std::uint64_t CameraSprite::GetLook() const {
    static std::uint64_t look = 0;
    return ++look;
}

void CameraSprite::Draw() {
    if (bounds.IsEmpty() || !HasTarget()) return;
    DisplayEngine& engine = DisplayEngine::Instance();
    // Its metaroom may wrap only now: a script has changed it, or the camera has just been loaded.
    camera.ApplyWrapState();
    camera.ApplyCameraShader();
    engine.RenderView(CurrentBackground(), view, true, target);

    Rect shown = {screenPosition.x, screenPosition.y, screenPosition.x + bounds.Width(),
                  screenPosition.y + bounds.Height()};
    Rect source = {0, 0, target->width, target->height};
    if (GetScreenLayer() == ScreenLayer::World) {
        const Rect whole = shown;
        const Rect screen = engine.GetViewRect();
        shown = {std::max(shown.left, screen.left), std::max(shown.top, screen.top),
                 std::min(shown.right, screen.right), std::min(shown.bottom, screen.bottom)};
        const auto toView = [](int distance, int viewLength, int shownLength) {
            return static_cast<int>(static_cast<std::int64_t>(distance) * viewLength / shownLength);
        };
        source = {target->width - toView(whole.right - shown.left, target->width, whole.Width()),
                  target->height - toView(whole.bottom - shown.top, target->height, whole.Height()),
                  toView(shown.right - whole.left, target->width, whole.Width()),
                  toView(shown.bottom - whole.top, target->height, whole.Height())};
    }
    engine.DrawRenderTarget(shown, target, source, TargetBlend::None);
}
