/*
 * Opens, closes and reopens what the display needs of the graphics device, and converts between
 * window, output pixels and logical picture. The device is opened first and closed last, as
 * pipelines, textures and batcher are made with it; recovery from its loss runs through both.
 * ApplyLayout sets the scale and offset that the conversions go by, so they are right only for the
 * window size of the last layout.
 */
#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>

#include "display/console.h"
#include "display/gpu/gpu_display_engine.h"
#include "foundation/error_message.h"
#include "foundation/player_settings.h"

GPUDisplayEngine::~GPUDisplayEngine() {
    Shutdown();
}

bool GPUDisplayEngine::StartWithCard(const std::string& sprite, bool fullScreen) {
    // Holds only while Start runs: OpenRenderer then refuses a software device, whereas a later
    // recovery may settle for one.
    needsCard = true;
    const bool done = Start(sprite, fullScreen);
    needsCard = false;
    return done;
}

bool GPUDisplayEngine::OpenRenderer() {
    if (!device.Create(window)) {
        PrintError("SDL3 GPU device creation failed");
        return false;
    }
    if (needsCard && device.IsSoftware()) {
        CloseRenderer();
        return false;
    }
    // Each step needs the device, and the first failure stops the rest. CloseRenderer then also
    // clears up what was only partly opened.
    if (!pipelines.Create(device) || !textures.Open(device, settings) || !batcher.Open(device)) {
        PrintError("GPU renderer initialisation failed");
        CloseRenderer();
        return false;
    }
    SetVideoMemory(device.IsSoftware() ? VideoMemory{} : VideoMemory::Query());
    return true;
}

void GPUDisplayEngine::CloseRenderer() {
    if (!device) return;
    batcher.Close();
    textures.Close();
    pipelines.Release();
    // These are emptied while the device that their textures belong to still exists.
    for (RenderTexture* picture : {&snapshot, &scene, &otherScene, &oldFrame, &newFrame}) {
        *picture = {};
    }
    scratch = {};
    ForgetTargets();
    snapshotInUse = false;
    device.Close();
}

bool GPUDisplayEngine::RecoverFromDeviceLoss() {
    if (!window) return false;
    CloseRenderer();
    if (!OpenRenderer()) return false;
    UpdateVSync();
    ++resetCount;
    Layout();
    PrintInfo("SDL3 GPU device recreated after device loss: ", device.GetDriver());
    return true;
}

void GPUDisplayEngine::WarnIfSoftware() const {
    if (!IsSoftware()) return;
    const std::string& name = device.GetName();
    PrintInfo("WARNING: no hardware GPU found; using software renderer (", name, ")");
    // The setting silences only the message to the player; the line in the console is printed
    // regardless.
    if (ReadIntegerSetting("WarnSoftwareRendering") == 0) return;
    ErrorMessageHandler::NonLocalisable(
        "No hardware-accelerated graphics device was found, so the game is running on a software "
        "renderer (" +
            name +
            ").  It will still run, but is likely to be very slow.\n\nSet WarnSoftwareRendering to "
            "0 in your configuration to hide this message.",
        "GPU Renderer");
}

// --- The window's pixels ---

void GPUDisplayEngine::ApplyLayout(bool letterbox) {
    keepsShape = letterbox;
    outputSize = {};
    if (window) SDL_GetWindowSizeInPixels(window, &outputSize.x, &outputSize.y);
    // At least one pixel each way, because WindowToRenderCoords divides by the scale and
    // RenderToWindowCoords by the size.
    outputSize = {std::max(outputSize.x, 1), std::max(outputSize.y, 1)};
    const auto width = static_cast<float>(logicalSize.x),
               height = static_cast<float>(logicalSize.y);
    const auto outputWidth = static_cast<float>(outputSize.x);
    const auto outputHeight = static_cast<float>(outputSize.y);
    outputScale = {outputWidth / width, outputHeight / height};
    outputOffset = {};
    if (!keepsShape) return;
    // The smaller scale lets the picture fit both ways. For 800 by 600 on 1920 by 1080 they are
    // 2.4 and 1.8; with 1.8 the picture is 1440 wide and starts at 240.
    const float scale = std::min(outputScale.x, outputScale.y);
    outputScale = {scale, scale};
    // Whole pixels: between two of them, every sprite would show its neighbours' colours.
    outputOffset = {std::floor((outputWidth - width * scale) / 2),
                    std::floor((outputHeight - height * scale) / 2)};
}

// Goes from window units to pixels first, as the two differ on dense displays, and then undoes the
// layout. In the example above, with a window 960 units wide, x = 480 becomes pixel 960 and then
// 400. Points beside the picture give values outside the logical size.
void GPUDisplayEngine::WindowToRenderCoords(float x, float y, float& outX, float& outY) const {
    int width = 0, height = 0;
    if (window) SDL_GetWindowSize(window, &width, &height);
    if (width > 0) x *= static_cast<float>(outputSize.x) / static_cast<float>(width);
    if (height > 0) y *= static_cast<float>(outputSize.y) / static_cast<float>(height);
    outX = (x - outputOffset.x) / outputScale.x;
    outY = (y - outputOffset.y) / outputScale.y;
}

void GPUDisplayEngine::RenderToWindowCoords(float x, float y, float& outX, float& outY) const {
    outX = x * outputScale.x + outputOffset.x;
    outY = y * outputScale.y + outputOffset.y;
    int width = 0, height = 0;
    // Without a window size, the result stays in output pixels.
    if (!window || !SDL_GetWindowSize(window, &width, &height)) return;
    outX *= static_cast<float>(width) / static_cast<float>(outputSize.x);
    outY *= static_cast<float>(height) / static_cast<float>(outputSize.y);
}

FloatRect GPUDisplayEngine::GetPictureArea() const {
    return {outputOffset.x, outputOffset.y, static_cast<float>(logicalSize.x) * outputScale.x,
            static_cast<float>(logicalSize.y) * outputScale.y};
}

FloatRect GPUDisplayEngine::GetOutputArea() const {
    return {0, 0, static_cast<float>(outputSize.x), static_cast<float>(outputSize.y)};
}
