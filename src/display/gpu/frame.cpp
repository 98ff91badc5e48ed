/*
 * Leads a frame from the drawing of the view to the window. RenderView tidies up and lets the base
 * class draw, while the Bind methods choose whether the batcher records for a picture or for the
 * window. The snapshot of the world is then laid on the window, followed by mask and tint, all of
 * it only recorded. Present or Flush hands the recording to the graphics card, and EndSubmission
 * clears it. A failed submission marks the device as lost, after which RenderView returns at once
 * and Present just drops what was recorded.
 */
#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "display/background.h"
#include "display/console.h"
#include "display/gpu/gpu_display_engine.h"
#include "foundation/game_time.h"
#include "images/pixel.h"

void GPUDisplayEngine::RenderView(Background& background, const DrawableObjectHandler& view,
                                  bool doNotFinish, RenderTarget* target) {
    if (deviceLost) return;
    if (!target) {
        // A view that was drawn but not shown.
        if (!batcher.IsEmpty()) Flush();
        // The clock starts again at 4096 seconds, because a float loses its fine steps as it
        // grows. A runTime of 4097500 gives 1.5.
        constexpr std::uint64_t timeRestarts = 4'096'000;
        batcher.time = static_cast<float>(gameTime.runTime % timeRestarts) * 0.001f;
        textures.now = SDL_GetTicks();
        // The batcher is empty by now, so no recorded command points to a picture that is released
        // here. Views drawn into a target skip this, as they can come while a frame is still being
        // recorded.
        for (RenderTexture* picture : {&snapshot, &scene, &otherScene}) {
            GPUDevice::ReleaseIdle(*picture);
        }
        for (RenderTexture& picture : scratch) {
            GPUDevice::ReleaseIdle(picture);
        }
        batcher.ReleaseIdlePictures();
    }
    WindowDisplayEngine::RenderView(background, view, doNotFinish, target);
    // While the window can't be seen, no frame comes that would take this along.
    if (target && !CanRender() && !batcher.IsEmpty()) Flush();
}

// --- Where to draw ---

GPUDisplayEngine::DrawState GPUDisplayEngine::GetState() const {
    // Shader and tint are not part of this state; SetState leaves them as they are.
    return {batcher.GetPlace(), filter, batcher.shrinksSmoothly, highlight};
}

void GPUDisplayEngine::SetState(const DrawState& state) {
    batcher.SetPlace(state.place);
    filter = state.filter;
    batcher.shrinksSmoothly = state.shrinksSmoothly;
    highlight = state.highlight;
}

// The offset moves what is drawn.
void GPUDisplayEngine::BindPicture(const RenderTexture& picture, Vector2 offset) {
    // What isn't given here takes its default, so filter and highlight of the previous target
    // don't carry over. Callers that need them again have to save the state before.
    SetState({{picture.texture.get(), picture.size, {1, 1}, offset, {}}});
}

void GPUDisplayEngine::BindWindow(float scale) {
    const Vector2 total = outputScale * scale;
    const bool isItsOwnSize = total == Vector2{1, 1};
    // No texture stands for the window. At a total scale of 1 the texels meet the pixels exactly,
    // so nothing needs smoothing. Unlike BindPicture, this keeps the highlight.
    SetState({{nullptr, {}, total, outputOffset, {}},
              isItsOwnSize ? ScaleMethod::Nearest : settings.scaleMethod,
              false,
              highlight});
}

void GPUDisplayEngine::SetRenderScale(float scale, int width, int height) {
    if (!device) return;
    BindWindow(scale);
    DrawPlace place = batcher.GetPlace();
    const auto left = static_cast<int>(place.offset.x), top = static_cast<int>(place.offset.y);
    const auto reach = [](int length, float by) {
        return static_cast<int>(std::ceil(static_cast<float>(length) * by));
    };
    // The far edges round up, so that a pixel that is only partly covered isn't cut off: a width
    // of 321 at scale 1.5 reaches 482. BindWindow has just set a place without a clip, so the clip
    // has to follow it.
    place.clip = {left, top, left + reach(width, place.scale.x),
                  top + reach(height, place.scale.y)};
    batcher.SetPlace(place);
}

bool GPUDisplayEngine::BindSnapshot() {
    // Every sprite at its final size, instead of the picture of all of them enlarged or reduced.
    const bool fullQuality =
        settings.fullQualityZoom && GetZoom() != 1 && !settings.crt.on && !IsFading();
    const Point size = fullQuality ? logicalSize : worldViewSize;
    if (!device.Fit(snapshot, size)) {
        static bool reported = false;
        // The failure would return in every frame, so it is printed once in the whole run.
        if (!std::exchange(reported, true)) {
            PrintError("Frame snapshot target creation failed: ", SDL_GetError(),
                       " - falling back to direct-to-window rendering");
        }
        return false;
    }
    BindPicture(snapshot);
    if (fullQuality) {
        SetState({{snapshot.texture.get(), size, Vector2{1, 1} * GetZoom(), {}, {}},
                  settings.scaleMethod,
                  true,
                  0});
    }
    return true;
}

// --- The world ---

void GPUDisplayEngine::DrawWorld(Background& background, const DrawableObjectHandler& view) {
    const Vector2 previousPosition = viewPosition;
    // World drawing can be nested, so the old value is kept and put back instead of simply setting
    // false. DrawRegion reads the flag to decide whether shaders get the view position.
    const bool wasInView = std::exchange(isInView, true);
    viewPosition = {static_cast<float>(background.viewPosition.x + background.origin.x),
                    static_cast<float>(background.viewPosition.y + background.origin.y)};
    WindowDisplayEngine::DrawWorld(background, view);
    // The alpha of the target serves as a mark: DrawBackground marks the area with 0 once the
    // background is drawn, and this marks it with 255 once the whole world is.
    batcher.MarkScene(
        {0, 0, static_cast<float>(viewRect.right), static_cast<float>(viewRect.bottom)}, 255);
    isInView = wasInView;
    // What floats over the world is still seen from there.
    if (wasInView) viewPosition = previousPosition;
}

void GPUDisplayEngine::DrawBackground(Background& background) {
    GPUBatcher::UserShader shader = MakeUserShader(cameraShader.name, &cameraShader.params);
    // Lets the batcher join the background's quads even if the shader reads the scene; otherwise
    // each of them would be a draw of its own.
    shader.forBackground = true;
    batcher.SetShader(shader);
    WindowDisplayEngine::DrawBackground(background);
    // Without this, whatever is drawn after the background would run through the camera shader
    // too.
    batcher.SetShader({});
    batcher.MarkScene(
        {0, 0, static_cast<float>(viewRect.right), static_cast<float>(viewRect.bottom)}, 0);
}

// --- The whole picture ---

void GPUDisplayEngine::ShowSnapshot() {
    Clear();
    Quad quad;
    quad.region = snapshot.GetRegion();
    quad.to = {0, 0, static_cast<float>(logicalSize.x), static_cast<float>(logicalSize.y)};
    quad.blend = BlendMode::Opaque;
    quad.filter = snapshot.size == outputSize ? ScaleMethod::Nearest : settings.scaleMethod;
    batcher.Add(quad);
    if (!settings.crt.on || settings.crt.gain <= 0) return;
    // Brings back the brightness that the mask takes.
    quad.blend = BlendMode::Add;
    // A gain of 0.25 becomes an alpha of 63, so about a quarter of the picture is added to itself.
    quad.colour = PackRGBA({255, 255, 255}, static_cast<std::uint32_t>(settings.crt.gain * 255));
    batcher.Add(quad);
}

void GPUDisplayEngine::ShowRoundWorld(int squeezed) {
    Clear();
    const DrawState previous = GetState();
    // The picture area is in pixels of the output, so it needs a place without scale or offset.
    // The previous state comes back afterwards.
    SetState({});
    const FloatRect area = GetPictureArea();
    batcher.AddEffect(PipelineKind::RoundWorld, BlendMode::Opaque, area,
                      {area.x, area.y, area.width, area.height, static_cast<float>(snapshot.size.y),
                       static_cast<float>(squeezed)},
                      snapshot.GetRegion(), settings.scaleMethod != ScaleMethod::Nearest);
    SetState(previous);
}

void GPUDisplayEngine::ApplyCRTMask() {
    if (!settings.crt.on) return;
    // The state stays reset after this call, as it does after DrawScreenTint, so a caller that
    // goes on drawing has to bind its target again.
    SetState({});
    const FloatRect area = GetPictureArea();
    float rowHeight = area.height / static_cast<float>(std::max(snapshot.size.y, 1));
    // Scan lines closer than 1.5 pixels can't be told apart, so they fall back to 2: a picture 576
    // high from 480 rows has rows of 1.2 and gets 2. The max above only keeps the division from
    // meeting zero.
    if (snapshot.size.y < 1 || rowHeight < 1.5f) rowHeight = 2;
    // Pixels are counted from their middles.
    batcher.AddEffect(PipelineKind::CRT, BlendMode::Modulate, GetOutputArea(),
                      {area.x, area.y + 0.5f, area.width, area.height, rowHeight,
                       settings.crt.scanlines, settings.crt.mask, settings.crt.vignette});
}

void GPUDisplayEngine::DrawScreenTint() {
    if (!screenTint.on) return;
    SetState({});
    // Modulate multiplies what is already there, so white changes nothing and black hides
    // everything.
    Fill(GetOutputArea(), PackRGBA({screenTint.red, screenTint.green, screenTint.blue}),
         BlendMode::Modulate);
    if (!screenTint.stripes) return;
    const FloatRect picture = GetPictureArea();
    const Vector2 world = GetWorldPart({picture.width, picture.height});
    batcher.AddEffect(PipelineKind::Stripes, BlendMode::Blend, GetOutputArea(),
                      {picture.x, picture.y, world.x, world.y});
}

// --- The way to the window ---

void GPUDisplayEngine::Present(const std::string& pictureFile) {
    // Recorded commands would otherwise pile up, since nothing submits them any more.
    if (deviceLost) return batcher.Reset();
    SDL_GPUCommandBuffer* commands = device.BeginCommands();
    GPUBatcher::Window screen;
    screen.format = device.GetWindowFormat();
    std::uint32_t width = 0, height = 0;
    bool done = commands != nullptr;
    if (done && !SDL_WaitAndAcquireGPUSwapchainTexture(commands, window, &screen.texture, &width,
                                                       &height)) {
        // Cancelling is allowed only as long as no swapchain texture was acquired, which is the
        // case here.
        SDL_CancelGPUCommandBuffer(commands);
        done = false;
    }
    const bool keepPicture = !pictureFile.empty();
    if (done) {
        screen.size = {static_cast<int>(width), static_cast<int>(height)};
        done = SubmitFrame(commands, screen, keepPicture);
        // The submission stands first so that it happens even when the recording failed: a command
        // buffer that holds a swapchain texture can't be cancelled.
        done = SDL_SubmitGPUCommandBuffer(commands) && done;
    }
    EndSubmission();
    std::vector<std::uint32_t> pixels;
    if (done && keepPicture && device.ReadTexture(scene.texture.get(), scene.size, pixels)) {
        WritePicture(pictureFile, pixels, scene.size);
    }
    // A window that is just going away has nothing to draw into, which is no fault.
    if (done && !screen.texture) return;
    OnPresent(done, "GPU present failed: ");
    if (!done) return MarkDeviceLost();
    pipelines.MakeNext();
}

bool GPUDisplayEngine::SubmitFrame(SDL_GPUCommandBuffer* commands, const GPUBatcher::Window& screen,
                                   bool keepPicture) {
    const std::vector<GPUBatcher::UserShader> passes = GetFullscreenPasses();
    // A saved picture is read back from the scene texture, so asking for one is enough to draw
    // through it, even without passes or shaders.
    const bool wantsScene = keepPicture || !passes.empty() || batcher.ReadsScene();
    // If the scene texture can't be made, the frame goes straight to the window without the
    // fullscreen passes.
    if (!wantsScene || !device.Fit(scene, outputSize)) return batcher.Submit(commands, screen);

    if (!batcher.Submit(commands, {scene.texture.get(), scene.size, pictureFormat, true})) {
        return false;
    }
    Quad whole;
    whole.to = GetOutputArea();
    whole.blend = BlendMode::Opaque;
    for (const GPUBatcher::UserShader& pass : passes) {
        if (!device.Fit(otherScene, outputSize)) break;
        BindPicture(otherScene);
        batcher.SetShader(pass);
        whole.region = scene.GetRegion();
        whole.filter = ScaleMethod::Linear;
        batcher.Add(whole);
        // After the swap the newest result is in scene again, so the next pass and the final copy
        // always read from there. When the loop breaks off, the passes done so far still show.
        std::swap(scene, otherScene);
    }
    batcher.SetShader({});
    SetState({});
    whole.region = scene.GetRegion();
    // The scene has exactly the size of the output, so each texel meets one pixel.
    whole.filter = ScaleMethod::Nearest;
    batcher.Add(whole);
    return batcher.Submit(commands, screen);
}

bool GPUDisplayEngine::Flush() {
    SDL_GPUCommandBuffer* commands = device.BeginCommands();
    if (!commands) {
        batcher.Reset();
        MarkDeviceLost();
        return false;
    }
    // There is no window texture here; this is for recordings that belong to pictures.
    const bool recorded = batcher.Submit(commands, {});
    // Submitted even after a failed recording, so that the command buffer isn't left open.
    const bool done = SDL_SubmitGPUCommandBuffer(commands) && recorded;
    EndSubmission();
    if (!done) MarkDeviceLost();
    return done;
}

void GPUDisplayEngine::EndSubmission() {
    // The order matters: the batcher first forgets its pointers to textures, then freed atlas
    // places can be taken again, and retired resources go last. It must come after the submission,
    // whose commands may still use them.
    batcher.Reset();
    textures.EndFrame();
    device.ReleaseRetired();
}
