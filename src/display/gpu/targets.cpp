/*
 * Gives callers pictures to draw into, which can then be drawn themselves or read back as pixels.
 * CreateRenderTarget only notes a size; the texture comes with the first DrawInto, and until then
 * drawing or reading the target returns false. The set of targets lets ForgetTargets drop the
 * textures while the callers' pointers stay valid.
 */
#include <SDL3/SDL_timer.h>

#include <utility>

#include "display/gpu/gpu_display_engine.h"

struct GPUDisplayEngine::Target : RenderTarget {
    RenderTexture picture;  // goes with a lost device, and comes back when something is drawn
};

RenderTarget* GPUDisplayEngine::CreateRenderTarget(int width, int height) {
    if (width <= 0 || height <= 0) return nullptr;
    auto* target = new Target;
    target->width = width;
    target->height = height;
    targets.insert(target);
    return target;
}

// Sets the caller's pointer to null. A null target is fine: nothing is erased or deleted.
void GPUDisplayEngine::DestroyRenderTarget(RenderTarget*& target) {
    auto* gone = static_cast<Target*>(std::exchange(target, nullptr));
    targets.erase(gone);
    delete gone;
}

void GPUDisplayEngine::ForgetTargets() {
    for (Target* target : targets) {
        target->picture = {};
    }
}

bool GPUDisplayEngine::DrawInto(RenderTarget& target, const std::function<void()>& draw) {
    RenderTexture& picture = static_cast<Target&>(target).picture;
    // Comes before any change of state, so a failure needs no restoring; draw is then not called.
    if (!device.Fit(picture, {target.width, target.height})) return false;
    const DrawState previous = GetState();
    BindPicture(picture);
    draw();
    SetState(previous);
    return true;
}

bool GPUDisplayEngine::DrawRenderTarget(const Rect& destination, RenderTarget* target,
                                        const Rect& source, TargetBlend blend) {
    if (!target || !device || destination.IsEmpty() || source.IsEmpty()) return false;
    const RenderTexture& picture = static_cast<Target*>(target)->picture;
    if (!picture.texture) return false;
    const auto width = static_cast<float>(target->width);
    const auto height = static_cast<float>(target->height);
    Quad quad;
    quad.region = picture.GetRegion();
    // Fractions of the picture: in a target 128 wide, a source from 32 to 96 gives x 0.25 and
    // width 0.5.
    quad.part = {static_cast<float>(source.left) / width, static_cast<float>(source.top) / height,
                 static_cast<float>(source.Width()) / width,
                 static_cast<float>(source.Height()) / height};
    quad.to = {static_cast<float>(destination.left), static_cast<float>(destination.top),
               static_cast<float>(destination.Width()), static_cast<float>(destination.Height())};
    quad.blend = blend == TargetBlend::None ? BlendMode::Opaque : BlendMode::Blend;
    quad.filter = filter;
    batcher.Add(quad);
    return true;
}

bool GPUDisplayEngine::ReadRenderTarget32(RenderTarget* target, std::vector<std::uint32_t>& pixels,
                                          int& width, int& height) {
    if (!target || !device || deviceLost) return false;
    const RenderTexture& picture = static_cast<Target*>(target)->picture;
    // Quads still waiting in the batcher may belong to this picture, so they are flushed before it
    // is read. Width and height are set only on success.
    if (!picture.texture || (!batcher.IsEmpty() && !Flush()) ||
        !device.ReadTexture(picture.texture.get(), picture.size, pixels)) {
        return false;
    }
    width = target->width;
    height = target->height;
    return true;
}
