#include <SDL3/SDL.h>

#include <string>
#include <string_view>
#include <utility>

#include "display/console.h"
#include "display/gpu/gpu_device.h"
#include "display/sdl/sdl_display_engine.h"
#include "images/bitmap.h"

namespace {

std::string GetName(SDL_Renderer* renderer) {
    const char* name = SDL_GetRendererName(renderer);
    return name ? name : "(unknown)";
}

// OpenGL has no graphics card to draw with, and leaves all to the processor.
bool IsSlowOpenGL(SDL_Renderer* renderer) {
    if (!renderer || !GetName(renderer).starts_with("opengl")) return false;
    constexpr unsigned rendererName = 0x1F01;  // GL_RENDERER
    using GetString = const char* (*)(unsigned);
    const auto getString = reinterpret_cast<GetString>(SDL_GL_GetProcAddress("glGetString"));
    const char* const name = getString ? getString(rendererName) : nullptr;
    return name && GPUDevice::IsSoftwareName(name);
}

}  // namespace

SDLDisplayEngine::~SDLDisplayEngine() {
    Shutdown();
    ForgetBitmaps();
}

bool SDLDisplayEngine::OpenRenderer() {
    if (!settings.hardware) PrintInfo("GPU rendering disabled; forcing software renderer");
    CreateRenderer();
    if (!renderer) {
        PrintError("SDL_CreateRenderer failed: ", SDL_GetError());
        return false;
    }
    SetVideoMemory(IsSoftware() ? VideoMemory{} : VideoMemory::Query());
    pixels.undither = settings.undither;
    pixels.defringe = settings.defringe;
    return true;
}

void SDLDisplayEngine::CreateRenderer() {
    const char* const any = nullptr;
    // Only X11 is sure to show what the software renderer draws without OpenGL.
    const bool isX11 = std::string_view(SDL_GetCurrentVideoDriver()) == "x11";
    if (settings.hardware || !isX11) {
        renderer = SDL_CreateRenderer(window, settings.hardware ? any : SDL_SOFTWARE_RENDERER);
        if (SDL_GetHint(SDL_HINT_RENDER_DRIVER) || !IsSlowOpenGL(renderer)) return;
        SDL_DestroyRenderer(renderer);
    }
    // The software renderer takes a fraction of the time, unless its pictures go through OpenGL.
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    renderer = SDL_CreateRenderer(window, SDL_SOFTWARE_RENDERER);
    // Some window systems know no other way to show them.
    if (!renderer) renderer = SDL_CreateRenderer(window, any);
}

void SDLDisplayEngine::CloseRenderer() {
    DropTextures();
    if (renderer) SDL_DestroyRenderer(std::exchange(renderer, nullptr));
}

bool SDLDisplayEngine::SwitchVSync(bool on) {
    int interval = 0;
    return SDL_SetRenderVSync(renderer, on ? 1 : SDL_RENDERER_VSYNC_DISABLED) &&
           SDL_GetRenderVSync(renderer, &interval) && interval != 0;
}

int SDLDisplayEngine::GetMaxTextureSize() const {
    if (!renderer) return 0;
    return static_cast<int>(SDL_GetNumberProperty(SDL_GetRendererProperties(renderer),
                                                  SDL_PROP_RENDERER_MAX_TEXTURE_SIZE_NUMBER, 0));
}

bool SDLDisplayEngine::IsSoftware() const {
    const char* name = renderer ? SDL_GetRendererName(renderer) : nullptr;
    return !name || std::string(name) == SDL_SOFTWARE_RENDERER;
}

std::string SDLDisplayEngine::GetRendererDescription() const {
    if (!renderer) return "";
    return GetName(renderer) + (IsSoftware() ? " [SOFTWARE]" : "");
}

Point SDLDisplayEngine::GetOutputSize() const {
    Point size;
    SDL_GetRenderOutputSize(renderer, &size.x, &size.y);
    return size;
}

void SDLDisplayEngine::ApplyLayout(bool letterbox) {
    if (!renderer) return;
    const auto mode =
        letterbox ? SDL_LOGICAL_PRESENTATION_LETTERBOX : SDL_LOGICAL_PRESENTATION_STRETCH;
    if (SDL_SetRenderLogicalPresentation(renderer, logicalSize.x, logicalSize.y, mode)) return;
    PrintError("SDL_SetRenderLogicalPresentation failed: ", SDL_GetError());
    int width = 0, height = 0;
    SDL_RendererLogicalPresentation inForce{};
    if (SDL_GetRenderLogicalPresentation(renderer, &width, &height, &inForce) && width > 0 &&
        height > 0) {
        logicalSize = {width, height};
    }
}

void SDLDisplayEngine::WindowToRenderCoords(float x, float y, float& outX, float& outY) const {
    outX = x;
    outY = y;
    if (renderer) SDL_RenderCoordinatesFromWindow(renderer, x, y, &outX, &outY);
}

void SDLDisplayEngine::RenderToWindowCoords(float x, float y, float& outX, float& outY) const {
    outX = x;
    outY = y;
    if (renderer) SDL_RenderCoordinatesToWindow(renderer, x, y, &outX, &outY);
}

void SDLDisplayEngine::SetRenderScale(float scale, int width, int height) {
    if (!renderer) return;
    const SDL_Rect clip = {0, 0, width, height};
    SDL_SetRenderScale(renderer, scale, scale);
    SDL_SetRenderClipRect(renderer, &clip);
}

void SDLDisplayEngine::Clear() {
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, SDL_ALPHA_OPAQUE);
    SDL_RenderClear(renderer);
}

void SDLDisplayEngine::ClearWindow() {
    if (!renderer) return;
    SDL_SetRenderTarget(renderer, nullptr);
    Clear();
}

// --- A lost device ---

void SDLDisplayEngine::OnRenderTargetsReset(bool deviceReset) {
    if (!renderer) return;
    if (deviceReset) DropTextures();
    ++resetCount;
}

bool SDLDisplayEngine::RecoverFromDeviceLoss() {
    if (!window) return false;
    CloseRenderer();
    CreateRenderer();
    if (!renderer) {
        PrintError("Renderer recreation failed: ", SDL_GetError());
        return false;
    }
    UpdateVSync();
    ++resetCount;
    Layout();
    PrintInfo("SDL3 renderer recreated after device loss: ", GetName(renderer));
    return true;
}

// --- Shaders, which this renderer can't run ---

void SDLDisplayEngine::ReportShader(const std::string& name) {
    if (name.empty() || std::exchange(shadersReported, true)) return;
    PrintError("User shaders are not supported by the SDL_Render fallback renderer; '", name,
               "' and any others will draw unshaded");
}

void SDLDisplayEngine::SetUserShader(const std::string& name, const ShaderParams*,
                                     const ShaderMargins&) {
    ReportShader(name);
}

bool SDLDisplayEngine::BeginShaderCapture(Point, int, int, const std::string&, const ShaderParams*,
                                          const ShaderMargins&, const DrawOptions*) {
    return false;
}

void SDLDisplayEngine::SetCameraShader(const std::string& name, const ShaderParams&) {
    ReportShader(name);
}

void SDLDisplayEngine::SetFullscreenShaders(const std::vector<ShaderCall>& shaders) {
    if (!shaders.empty()) ReportShader(shaders.front().name);
}
