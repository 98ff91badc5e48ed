#pragma once

#include "display/background.h"
#include "display/draw_list.h"
#include "display/drawable.h"

class Camera;
class RenderTarget;

// What a camera draws: its view of the draw list, and its backgrounds. For a remote camera it is
// also the picture of that view inside the world, drawn through an off-screen target.
class CameraSprite : public DrawableObject {
    Background backgrounds[2];

public:
    CameraSprite(Camera& camera, bool remote);
    ~CameraSprite() override;

    void Draw() override;
    std::uint64_t GetLook() const override;

    // Makes a target for the view as it is now; it is shown as large as the bounds. False when
    // there can be none.
    bool ResizeTarget();
    // A camera that was loaded has none at first. Nor has one that sees nothing, such as a metaroom
    // without a size.
    bool HasTarget() { return target || ResizeTarget(); }
    RenderTarget* GetTarget() const { return target; }

    Background& CurrentBackground() { return *view.background; }
    // What the view showed before it last changed its metaroom.
    Background& PreviousBackground() {
        return view.background == &backgrounds[0] ? backgrounds[1] : backgrounds[0];
    }
    void SwapBackgrounds() { view.background = &PreviousBackground(); }

    DrawableObjectHandler view;

private:
    Camera& camera;
    RenderTarget* target = nullptr;
};
