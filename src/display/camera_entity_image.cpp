#include "display/camera_entity_image.h"

#include <algorithm>

#include "display/camera_sprite.h"
#include "display/main_camera.h"
#include "display/remote_camera.h"
#include "foundation/error_message.h"
#include "foundation/numbers.h"

REGISTER_PERSISTENT_CLASS(EntityImageWithEmbeddedCamera)

EntityImageWithEmbeddedCamera::EntityImageWithEmbeddedCamera() = default;

EntityImageWithEmbeddedCamera::EntityImageWithEmbeddedCamera(
    const FilePath& overlay, std::int32_t plane, std::int32_t x, std::int32_t y,
    std::uint32_t firstImage, std::int32_t viewWidth, std::int32_t viewHeight,
    std::int32_t cameraWidth, std::int32_t cameraHeight)
    : EntityImage(overlay, 0, plane, x, y, firstImage, firstImage) {
    const auto area = [this](std::int32_t width, std::int32_t height) {
        return Rect{position.x, position.y, position.x + KeepInWorld(width),
                    position.y + KeepInWorld(height)};
    };
    try {
        camera = std::make_unique<RemoteCamera>(
            area(viewWidth, viewHeight),
            area(std::min(cameraWidth, viewWidth), std::min(cameraHeight, viewHeight)),
            std::string(), ToInt32(std::int64_t{plane} - 1));
    } catch (const Camera::CameraException& error) {
        constexpr const char* context =
            "EntityImageWithEmbeddedCamera::EntityImageWithEmbeddedCamera";
        ErrorMessageHandler::ShowException(error, context);
        throw EntityImageException(ErrorMessageHandler::Format("display_engine", 17, context),
                                   __LINE__);
    }
}

EntityImageWithEmbeddedCamera::~EntityImageWithEmbeddedCamera() = default;

void EntityImageWithEmbeddedCamera::PlaceCameraPicture() {
    if (!camera) return;
    const Point size = camera->GetDisplaySize();
    camera->GetSprite().UpdateBounds({position.x, position.y, position.x + KeepInWorld(size.x),
                                      position.y + KeepInWorld(size.y)});
}

void EntityImageWithEmbeddedCamera::ShowInMainCamera(bool force) {
    EntityImage::ShowInMainCamera(force);
    if (camera) MainCamera::Instance().AddDrawable(&camera->GetSprite());
}

void EntityImageWithEmbeddedCamera::HideFromMainCamera() {
    EntityImage::HideFromMainCamera();
    if (camera) MainCamera::Instance().RemoveDrawable(&camera->GetSprite());
}

void EntityImageWithEmbeddedCamera::SetPosition(std::int32_t x, std::int32_t y) {
    EntityImage::SetPosition(x, y);
    PlaceCameraPicture();
}

void EntityImageWithEmbeddedCamera::SetPlane(std::int32_t newPlane) {
    EntityImage::SetPlane(newPlane);
    if (!camera) return;
    MainCamera& main = MainCamera::Instance();
    main.RemoveDrawable(&camera->GetSprite());
    camera->GetSprite().plane = newPlane;
    if (inMainCamera) main.AddDrawable(&camera->GetSprite());
}

void EntityImageWithEmbeddedCamera::SetDrawKind(ScreenLayer kind) {
    EntityImage::SetDrawKind(kind);
    if (camera) camera->GetSprite().SetScreenLayer(kind);
}

bool EntityImageWithEmbeddedCamera::Write(VivarionsArchive& archive) {
    EntityImage::Write(archive);
    archive.WriteObject(camera.get());
    return true;
}

bool EntityImageWithEmbeddedCamera::Read(VivarionsArchive& archive) {
    if (!EntityImage::Read(archive)) return false;
    camera = archive.ReadOwnObject<RemoteCamera>();
    if (!camera) return true;
    // Older worlds hold where the picture was on the screen, not in the world.
    PlaceCameraPicture();
    if (inMainCamera) MainCamera::Instance().AddDrawable(&camera->GetSprite());
    return true;
}
