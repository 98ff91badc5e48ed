/*
 * Turns shader names and parameters into batcher shaders, and runs them over sprites, captured
 * groups of sprites and the whole window. MakeUserShader is the common step: it registers the name
 * with the pipelines and adds the current view and zoom. BeginShaderCapture sends drawing into a
 * scratch picture until EndShaderCapture draws that picture through the shader, so the two go in
 * pairs and don't nest. The functions at the end register, prepare and reload packs.
 */
#include <utility>

#include "display/console.h"
#include "display/gpu/gpu_display_engine.h"
#include "display/shader_pack.h"

// Shaders of game content: over one object, over a camera's background, and over the whole window.

GPUBatcher::UserShader GPUDisplayEngine::MakeUserShader(const std::string& name,
                                                        const ShaderParams* params) {
    GPUBatcher::UserShader shader;
    shader.pack = device ? pipelines.Register(name) : std::uint16_t{0};
    shader.view = viewPosition;
    shader.zoom = GetZoom();
    if (params) shader.params = *params;
    return shader;
}

void GPUDisplayEngine::SetUserShader(const std::string& name, const ShaderParams* params,
                                     const ShaderMargins& margins) {
    spriteShader = MakeUserShader(name, params);
    spriteMargins = margins;
}

void GPUDisplayEngine::SetCameraShader(const std::string& name, const ShaderParams& params) {
    cameraShader = {name, params};
}

// Keeps names rather than packs. GetFullscreenPasses looks the packs up on each call, so a list
// may be set while there is no device.
void GPUDisplayEngine::SetFullscreenShaders(const std::vector<ShaderCall>& shaders) {
    fullscreenShaders = shaders;
}

std::vector<GPUBatcher::UserShader> GPUDisplayEngine::GetFullscreenPasses() {
    std::vector<GPUBatcher::UserShader> passes;
    if (!settings.fullscreenShaders) return passes;
    for (const ShaderCall& call : fullscreenShaders) {
        // Counts accepted passes, not calls. With a limit of 2 and the calls A, B, C, D where A is
        // unusable, B and C run and D ends the loop.
        if (passes.size() >= settings.mostFullscreenShaders) {
            if (!std::exchange(shaderLimitReported, true)) {
                PrintInfo("Fullscreen shader limit (", settings.mostFullscreenShaders,
                          ") reached; extra passes skipped. Raise FullscreenShaderLimit to run "
                          "more.");
            }
            break;
        }
        GPUBatcher::UserShader pass = MakeUserShader(call.name, &call.params);
        // The pass covers the window, so the camera's position and zoom that MakeUserShader filled
        // in don't apply.
        pass.view = {};
        pass.zoom = 1;
        if (pipelines.IsUsable(pass.pack) && !pipelines.ReadsScene(pass.pack)) {
            passes.push_back(pass);
        }
    }
    return passes;
}

// --- Objects of several layers ---

bool GPUDisplayEngine::BeginShaderCapture(Point position, int width, int height,
                                          const std::string& name, const ShaderParams* params,
                                          const ShaderMargins& margins,
                                          const DrawOptions* options) {
    // False leaves the state as it was, with nothing captured, and EndShaderCapture then does
    // nothing.
    if (capture.on || width <= 0 || height <= 0 || name.empty() || !device) return false;
    const RenderTexture* picture = GetScratch(capturePicture, {width, height});
    if (!picture) return false;
    // Filled in before BindPicture, so that the state, view and zoom are those of the caller and
    // not of the scratch picture.
    capture = {true,
               GetState(),
               position,
               {width, height},
               MakeUserShader(name, params),
               margins,
               options ? *options : DrawOptions{}};
    BindPicture(*picture, {static_cast<float>(-position.x), static_cast<float>(-position.y)});
    batcher.Clear(0);
    return true;
}

void GPUDisplayEngine::EndShaderCapture() {
    if (!capture.on) return;
    capture.on = false;
    TextureRegion region = scratch[capturePicture].GetRegion(capture.size);
    // Blending has multiplied the colours by their alpha.
    if (const RenderTexture* straight = GetScratch(straightPicture, capture.size)) {
        // Half-transparent white is held here as 0.5 in colour and alpha. Blended again like that,
        // it would add 0.25 instead of 0.5.
        BindPicture(*straight);
        batcher.Clear(0);
        batcher.AddEffect(
            PipelineKind::Unpremultiply, BlendMode::Opaque,
            {0, 0, static_cast<float>(capture.size.x), static_cast<float>(capture.size.y)}, {},
            region);
        region = straight->GetRegion(capture.size);
    }
    // The caller's target must be bound again before DrawRegion, or the picture would be drawn
    // into a scratch picture.
    SetState(capture.previous);
    spriteShader = capture.shader;
    spriteMargins = capture.margins;
    DrawRegion(region, capture.size, capture.position, capture.options);
    ClearUserShader();
}

// --- Packs ---

void GPUDisplayEngine::ReloadShaderPacks() {
    if (device) pipelines.ReloadAll();
}

void GPUDisplayEngine::PreloadShaderPack(const std::string& name) {
    if (device && !deviceLost) pipelines.Prepare(pipelines.Register(name));
}

bool GPUDisplayEngine::LoadShaderPack(const std::string& name) {
    // True here means that there is nothing to check, not that the pack was read.
    if (name.empty() || !device || deviceLost || !ShaderPack::UserShadersEnabled()) return true;
    // A bad one may have been mended since it was read.
    const bool wasRead = pipelines.IsRegistered(name);
    const std::uint16_t pack = pipelines.Register(name);
    if (pack == 0) return false;
    // Asked for before Register, which would make the answer true for a new name too. A pack read
    // just now needs no second reading.
    if (wasRead && !pipelines.IsUsable(pack)) pipelines.Reload(pack);
    pipelines.Prepare(pack);
    return pipelines.IsUsable(pack);
}

bool GPUDisplayEngine::GetShaderPackFlag(const std::string& name) {
    return device && pipelines.ReadsScene(pipelines.Register(name));
}
