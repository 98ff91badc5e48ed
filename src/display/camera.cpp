#include "display/camera.h"

#include <algorithm>
#include <cmath>

#include "display/camera_sprite.h"
#include "display/camera_world.h"
#include "display/display_engine.h"
#include "display/entity_image.h"
#include "display/wrap_copies.h"
#include "foundation/configurator.h"
#include "foundation/log.h"
#include "foundation/numbers.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "map/map.h"

namespace {

int Modulo(int value, int period) {
    const int rest = value % period;
    return rest < 0 ? rest + period : rest;
}

}  // namespace

Camera::Camera(bool remote) : sprite(std::make_unique<CameraSprite>(*this, remote)) {}

Camera::~Camera() = default;

const Rect& Camera::GetViewRect() const {
    return sprite->view.viewRect;
}

bool Camera::IsRemote() const {
    return sprite->view.remote;
}

int Camera::GetMetaRoomID() const {
    return Map::Current() ? Map::Current()->GetCurrentMetaRoom() : -1;
}

const MetaRoom* Camera::GetWrappingMetaRoom() const {
    const Map* map = Map::Current();
    const MetaRoom* room = map ? map->GetMetaRoom(GetMetaRoomID()) : nullptr;
    return room && room->wraps ? room : nullptr;
}

// --- Backgrounds and metarooms ---

FilePath Camera::FindBackgroundFile(const std::string& name) {
    const std::string lower = LowerCased(name);
    FilePath plain;
    for (const PictureFormat& format : pictureFormats) {
        if (format.use == PictureFormat::Sprites) continue;
        const FilePath file(lower + "." + format.ending, DirectoryKind::Backgrounds);
        if (file.Exists()) return file;
        if (format.codec == PictureCodec::Pixels) plain = file;
    }
    return plain;
}

std::string Camera::GetDefaultBackground() {
    std::string name = "GreatOutdoors";
    if (!FindBackgroundFile(name).Exists()) name.clear();
    Configurator::User().Get("Default Background", name);
    return name;
}

void Camera::Create(int width, int height, const std::string& name) {
    backgroundFile = {};
    if (!name.empty()) {
        const FilePath file = FindBackgroundFile(name);
        if (file.Exists()) {
            backgroundFile = file;
        } else {
            FlightRecorder::Log(
                FlightRecorder::Fatal,
                "Camera::Create: default background '%s' not found, starting without one",
                file.GetLocation().c_str());
        }
    }
    Background& background = sprite->CurrentBackground();
    background.origin = {};
    background.viewPosition = position;
    if (!backgroundFile.GetName().empty() && background.SetGallery(backgroundFile.GetLocation())) {
        background.sizeFromGallery = true;
        background.limitToGallery = false;
        background.UpdateSize();
    }
    visibleSize = maximumSize = {width, height};
    UpdateViewRect();
}

void Camera::BackgroundChanged(const Gallery& gallery) {
    for (Background* background : {&sprite->CurrentBackground(), &sprite->PreviousBackground()}) {
        if (background->GetGallery() == &gallery) background->UpdateSize();
    }
    needsRedraw = true;
    UpdateViewRect();
}

bool Camera::ChangeMetaRoom(const std::string& name, const Rect& metaRoom, int x, int y,
                            bool centre) {
    metaRoomChangePending = true;
    previousBackgroundFile = backgroundFile;
    backgroundFile = FindBackgroundFile(name);

    sprite->SwapBackgrounds();
    Background& background = sprite->CurrentBackground();
    if (!background.SetGallery(backgroundFile.GetLocation())) {
        sprite->SwapBackgrounds();
        return false;
    }
    background.origin = {metaRoom.left, metaRoom.top};
    background.sizeFromGallery = false;
    background.limitToGallery = true;
    background.wrap = false;
    background.requestedWidth = metaRoom.Width();
    background.requestedHeight = metaRoom.Height();
    background.UpdateSize();

    const bool toCorner = x == 0 && y == 0;
    // A camera inside the world knows its metaroom by its position.
    position = toCorner ? background.origin : Point{KeepInWorld(x), KeepInWorld(y)};
    ApplyWrapState();
    UpdateViewRect();  // the view may have been cut to a smaller metaroom
    Point wanted = position;
    if (centre && !toCorner) {
        wanted.x -= GetScreenSize().x / 2;
        wanted.y -= GetScreenSize().y / 2;
    }
    MoveTo(wanted);
    needsRedraw = true;
    return true;
}

void Camera::MoveToMetaRoom(const std::string& background, const Rect& metaRoom, int x, int y,
                            bool centre) {
    ChangeMetaRoom(background, metaRoom, x, y, centre);
    metaRoomChangePending = false;
    UpdateView(false);
}

void Camera::MoveToMetaRoom(const MetaRoom& metaRoom, int x, int y, bool centre) {
    if (metaRoom.background.empty()) return;
    MoveToMetaRoom(metaRoom.background, metaRoom.GetShownArea(), x, y, centre);
}

void Camera::ApplyWrapState() {
    const MetaRoom* room = GetWrappingMetaRoom();
    DrawableObjectHandler& view = sprite->view;
    view.wraps = room != nullptr;
    view.wrapLeft = room ? RoundToInt32(room->left) : 0;
    view.wrapWidth = room ? RoundToInt32(room->width) : 0;
    for (Background* background : {&sprite->CurrentBackground(), &sprite->PreviousBackground()}) {
        background->wrap = view.wraps;
        background->period = view.wrapWidth;
    }
}

// --- The view rectangle ---

Point Camera::GetVisibleSize() {
    const Background& background = sprite->CurrentBackground();
    const bool isLimited = maximumSize.x != -1 && maximumSize.y != -1;
    // A picture inside the world doesn't change with the player's window and zoom.
    if (isLimited && IsRemote()) return visibleSize = background.LimitView(maximumSize);
    Point size = background.GetViewSize();
    if (!isLimited) return size;
    if (size.x == 0 || size.x > maximumSize.x) size.x = maximumSize.x;
    if (size.y == 0 || size.y > maximumSize.y) size.y = maximumSize.y;
    visibleSize = size;
    return size;
}

void Camera::UpdateViewRect() {
    const Point size = GetVisibleSize();
    sprite->view.viewRect = {position.x, position.y, position.x + size.x, position.y + size.y};
}

Point Camera::ClampToMetaRoom(Point wanted) {
    const Background& background = sprite->CurrentBackground();
    const Point size = GetVisibleSize();
    // A view larger than the background stands at its left and top edges. Without a background
    // there is nothing to stay inside.
    const auto clamp = [](int place, int length, int origin, int whole) {
        return whole == 0 ? place : std::max(std::min(place, origin + whole - length), origin);
    };
    const MetaRoom* wrapping = GetWrappingMetaRoom();
    if (!wrapping) {
        wanted.x = clamp(wanted.x, size.x, background.origin.x, background.Width());
    } else if (const int period = RoundToInt32(wrapping->width); period >= 1) {
        const int left = RoundToInt32(wrapping->left);
        wanted.x = left + Modulo(wanted.x - left, period);
    }
    wanted.y = clamp(wanted.y, size.y, background.origin.y, background.Height());
    return wanted;
}

void Camera::MoveTo(Point wanted) {
    const Point before = position;
    position = ClampToMetaRoom(wanted);
    UpdateViewRect();
    const Point origin = sprite->CurrentBackground().origin;
    sprite->CurrentBackground().viewPosition = {position.x - origin.x, position.y - origin.y};
    if (position != before) needsRedraw = true;
}

float Camera::WrapX(float x, float y) const {
    const MetaRoom* room = GetWrappingMetaRoom();
    if (!room || !std::isfinite(x) || !std::isfinite(room->width) || room->width <= 0) return x;
    const int at = Map::Current()->GetMetaRoomIDForPoint({x, y});
    if (at >= 0 && at != room->id) return x;
    const Rect& view = GetViewRect();
    const double centre = (static_cast<double>(view.left) + view.right) * 0.5;
    return static_cast<float>(x + ShiftToNearestCopy(x, centre, room->width));
}

bool Camera::IsRectVisible(const Rect& rect) const {
    const DrawableObjectHandler& view = sprite->view;
    const Rect& seen = view.viewRect;
    const auto isSeenAt = [&](std::int64_t shift) {
        return rect.right + shift >= seen.left && seen.right >= rect.left + shift &&
               seen.bottom >= rect.top && rect.bottom >= seen.top;
    };
    if (!view.wraps || view.wrapWidth <= 0) return isSeenAt(0);
    if (rect.right < view.wrapLeft || view.wrapLeft + view.wrapWidth < rect.left) {
        const Vector2 centre = {
            (static_cast<float>(rect.left) + static_cast<float>(rect.right)) * 0.5f,
            (static_cast<float>(rect.top) + static_cast<float>(rect.bottom)) * 0.5f};
        return Map::Current()->GetMetaRoomIDForPoint(centre) < 0 && isSeenAt(0);
    }
    const auto copies =
        WrapCopies::Find(static_cast<float>(rect.left), static_cast<float>(rect.right),
                         static_cast<float>(seen.left), static_cast<float>(seen.right),
                         static_cast<float>(view.wrapWidth));
    if (!copies) return isSeenAt(0);
    for (std::int64_t k = copies->first; k <= copies->last; ++k) {
        if (isSeenAt(k * view.wrapWidth)) return true;
    }
    return false;
}

// --- What it shows ---

void Camera::AddDrawable(DrawableObject* drawable) {
    if (drawable) DrawList::Add(*drawable);
}

bool Camera::RemoveDrawable(DrawableObject* drawable) {
    return drawable && DrawList::Remove(*drawable);
}

void Camera::AddEntityImage(EntityImage* image) {
    if (image) AddDrawable(&image->GetSprite());
}

bool Camera::RemoveEntityImage(EntityImage* image, bool stopTracking) {
    if (!image) return false;
    if (stopTracking && trackedAgent.IsValid() &&
        CameraWorld::Instance().GetMainImage(trackedAgent) == image) {
        StopTracking();
    }
    return RemoveDrawable(&image->GetSprite());
}

void Camera::ReinsertEntityImage(EntityImage* image) {
    RemoveEntityImage(image, false);
    AddEntityImage(image);
}

// --- Rendering ---

void Camera::Refresh() {
    FollowAgentToMetaRoom();
    needsRedraw = true;
}

void Camera::UpdateView(bool show) {
    if (suspended || (metaRoomChangePending && show)) return;
    ApplyWrapState();
    MoveTo(position);
    if (IsRemote() && !sprite->HasTarget()) return;
    PrepareView(show);
    ApplyCameraShader();
    DisplayEngine::Instance().RenderView(sprite->CurrentBackground(), sprite->view, !show,
                                         sprite->GetTarget());
}

void Camera::ApplyCameraShader() const {
    if (!Map::Current()) return;
    const MetaRoom* room = Map::Current()->GetMetaRoom(GetMetaRoomID());
    DisplayEngine::Instance().SetCameraShader(room ? room->shader : std::string(),
                                              room ? room->shaderParameters : ShaderParams{});
}
