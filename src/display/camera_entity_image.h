#pragma once

#include <memory>

#include "display/entity_image.h"

class RemoteCamera;

// The picture of a camera part: the live view of a camera that it owns, and an optional image in
// front of it, such as a frame. Moving it moves the camera's picture, not what the camera sees.
class EntityImageWithEmbeddedCamera : public EntityImage {
public:
    EntityImageWithEmbeddedCamera();
    // An empty name is no image in front. Throws when there can be no camera.
    EntityImageWithEmbeddedCamera(const FilePath& overlay, std::int32_t plane, std::int32_t x,
                                  std::int32_t y, std::uint32_t firstImage, std::int32_t viewWidth,
                                  std::int32_t viewHeight, std::int32_t cameraWidth,
                                  std::int32_t cameraHeight);
    ~EntityImageWithEmbeddedCamera() override;

    // Null when it was read from an archive that held none.
    RemoteCamera* GetCamera() const { return camera.get(); }

    void ShowInMainCamera(bool force) override;
    void HideFromMainCamera() override;
    void SetPosition(std::int32_t x, std::int32_t y) override;
    void SetPlane(std::int32_t newPlane) override;
    void SetDrawKind(ScreenLayer kind) override;

    const char* GetClassName() const override { return "EntityImageWithEmbeddedCamera"; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;

protected:
    bool MayLackGallery() const override { return true; }

private:
    void PlaceCameraPicture();

    std::unique_ptr<RemoteCamera> camera;
};
