#include <algorithm>

#include "display/camera_sprite.h"
#include "display/display_engine.h"
#include "display/entity_image.h"
#include "display/main_camera.h"
#include "display/remote_camera.h"
#include "foundation/record.h"
#include "foundation/this_game.h"

// Cameras as worlds hold them. What a player does not see again after loading, such as the time
// left in a step of a pan, is not kept.
namespace {

// Only worlds of that dialect, and old ones, leave out all but the background's name.
bool HoldsOnlyName(ArchiveVersion version) {
    return version >= ArchiveVersion::GalleryFiles && version < ArchiveVersion::Effects &&
           thisGame.dialect == Dialect::DirectDisplay;
}

template <class Record>
void DescribePoint(Record& r, Point& point) {
    r.Int(point.x);
    r.Int(point.y);
}

template <class Record>
void DescribeRect(Record& r, Rect& rect) {
    r.Int(rect.left);
    r.Int(rect.top);
    r.Int(rect.right);
    r.Int(rect.bottom);
}

template <class Record>
void Skip(Record& r, int count) {
    for (int zero = 0; count > 0; --count) {
        r.Int(zero);
    }
}

}  // namespace

template <class Record>
void Camera::Describe(Record& r) {
    const bool veryOld = r.Version() < ArchiveVersion::GalleryFiles;
    const bool village = thisGame.dialect == Dialect::Village;
    if (veryOld) Skip(r, 12);
    bool remote = IsRemote();
    r.Int(remote);
    if (veryOld && village) Skip(r, 1);

    DescribePoint(r, panSpeed);
    DescribePoint(r, panRemaining);
    DescribePoint(r, panTravelled);
    Point reserved = {4, 4};
    DescribePoint(r, reserved);
    DescribePoint(r, visibleSize);
    if (r.Reading()) maximumSize = visibleSize;
    DescribeRect(r, sprite->view.viewRect);
    DescribePoint(r, position);

    r.Value(trackedAgent);
    r.Int(trackXPercent);
    r.Int(trackYPercent);
    r.Int(trackStyle);
    r.Int(trackInside);
    DescribePoint(r, trackCheckPosition);
    r.Int(trackedMetaRoom);
    r.Int(trackTransition);

    r.Int(dragging);
    DescribePoint(r, dragAnchor);
    r.Object(pointerImage);
    for (int Nudge::*value : {&Nudge::speed, &Nudge::step, &Nudge::direction}) {
        r.Int(nudgeX.*value);
        r.Int(nudgeY.*value);
    }
    r.Int(metaRoomChangePending);
    r.Int(suspended);

    if (HoldsOnlyName(r.Version())) {
        r.Value(backgroundFile);
        if (r.Reading()) RestoreNamedBackground();
        return;
    }
    DescribeBackground(r, sprite->CurrentBackground(), backgroundFile);
    DescribeBackground(r, sprite->PreviousBackground(), previousBackgroundFile);
    if (veryOld) {
        bool swapped = false;
        r.Int(swapped);
        if (swapped) sprite->SwapBackgrounds();
        if (village) {
            Skip(r, 1);
            r.Int(scrollingEnabled);
        }
        needsRedraw = true;
        return;
    }
    if (r.Version() < ArchiveVersion::ShortCameras) Skip(r, 1);
    r.Since(ArchiveVersion::CameraScrolling).Int(scrollingEnabled);
    r.Since(ArchiveVersion::CameraSizes).Int(maximumSize.x);
    r.Since(ArchiveVersion::CameraSizes).Int(maximumSize.y);
}

template <class Record>
void Camera::DescribeBackground(Record& r, Background& background, FilePath& file) {
    DescribePoint(r, background.viewPosition);
    DescribePoint(r, background.origin);
    Point tiles = {background.TileColumns(), background.TileRows()};
    DescribePoint(r, tiles);
    Point size = {background.Width(), background.Height()};
    DescribePoint(r, size);
    r.Value(file);
    if (!r.Reading()) return;
    // Games move: the picture is looked for again by its name.
    if (!file.GetName().empty() && !file.Exists()) {
        const std::string& name = file.GetName();
        const FilePath found = FindBackgroundFile(name.substr(0, name.rfind('.')));
        if (found.Exists()) file = found;
    }
    ShowBackground(background, file, size);
}

void Camera::ShowBackground(Background& background, const FilePath& file, Point size) {
    if (file.GetName().empty() || !background.SetGallery(file.GetLocation())) return;
    background.sizeFromGallery = false;
    background.limitToGallery = false;
    background.requestedWidth = size.x;
    background.requestedHeight = size.y;
    background.UpdateSize();
}

void Camera::RestoreNamedBackground() {
    const std::string& name = backgroundFile.GetName();
    const FilePath found = FindBackgroundFile(name.substr(0, name.rfind('.')));
    backgroundFile = found.Exists() ? found : FilePath();
    const Rect drawn = DisplayEngine::Instance().GetViewRect();
    Background& background = sprite->CurrentBackground();
    background.origin = {};
    background.viewPosition = position;
    ShowBackground(background, backgroundFile,
                   {visibleSize.x < 1 ? drawn.right : visibleSize.x,
                    visibleSize.y < 1 ? drawn.bottom : visibleSize.y});
    UpdateViewRect();
}

PERSISTENT_RECORD(Camera)

bool MainCamera::Write(VivarionsArchive& archive) {
    Camera::Write(archive);
    archive.WriteInt(static_cast<std::int32_t>(remoteCameras.size()));
    for (RemoteCamera* camera : remoteCameras) {
        archive.WriteObject(camera);
    }
    return true;
}

bool MainCamera::Read(VivarionsArchive& archive) {
    if (!Camera::Read(archive)) return false;
    dragging = false;      // the player has let go of the button long ago
    suspended = disabled;  // whoever saved the world may have had no window
    for (std::int32_t left = archive.ReadCount(); left > 0; --left) {
        RemoteCamera* camera = archive.ReadOthersObject<RemoteCamera>();
        if (!camera) continue;
        // It has listed itself; this puts it where it was.
        std::erase(remoteCameras, camera);
        remoteCameras.push_back(camera);
    }
    return true;
}

REGISTER_PERSISTENT_CLASS(MainCamera)

template <class Record>
void RemoteCamera::DescribePicture(Record& r) {
    DescribePoint(r, displaySize);
    Rect box = sprite->Bounds();
    DescribeRect(r, box);
    r.Int(sprite->plane);
    const Point size = GetScreenSize();
    Vector2 scale;
    if (size.x > 0 && size.y > 0) {
        scale = {static_cast<float>(displaySize.x) / static_cast<float>(size.x),
                 static_cast<float>(displaySize.y) / static_cast<float>(size.y)};
    }
    r.Float(scale.x);
    r.Float(scale.y);
    if (r.Reading()) sprite->UpdateBounds(box);
}

bool RemoteCamera::Write(VivarionsArchive& archive) {
    Camera::Write(archive);
    SaveRecord record(archive);
    DescribePicture(record);
    return true;
}

bool RemoteCamera::Read(VivarionsArchive& archive) {
    if (!Camera::Read(archive)) return false;
    LoadRecord record(archive);
    DescribePicture(record);
    UpdateViewRect();
    // The camera of an imported agent is in no list yet.
    auto& cameras = MainCamera::Instance().remoteCameras;
    if (std::find(cameras.begin(), cameras.end(), this) == cameras.end()) cameras.push_back(this);
    return true;
}

REGISTER_PERSISTENT_CLASS(RemoteCamera)
