/*
 * Opens SDL's GPU device for one window and makes the textures, shaders and transfer buffers that
 * are used with it. Create claims the window, finds the largest texture size and learns the card's
 * name, and Close undoes this in reverse. Textures are not freed when their owner lets go: the
 * deleter puts them on a list, which ReleaseRetired empties once no recorded commands name them.
 * Fit and ReleaseIdle share a picture's idle count, so that a picture in use stays and a forgotten
 * one goes. ReadTexture is the one call here that sends commands off itself and waits for their
 * result.
 */
#include "display/gpu/gpu_device.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "display/console.h"
#include "foundation/strings.h"

namespace {

// Older versions of SDL tell the name of the card only in their log.
class DeviceNameListener {
public:
    // The previous function is fetched before Listen takes its place, because Listen passes errors
    // on to it. The priority is lowered to info, as the line with the name would be filtered out
    // otherwise.
    DeviceNameListener() {
        SDL_GetLogOutputFunction(&previous, &previousData);
        SDL_SetLogPriority(SDL_LOG_CATEGORY_GPU, SDL_LOG_PRIORITY_INFO);
        SDL_SetLogOutputFunction(&Listen, this);
    }
    ~DeviceNameListener() {
        SDL_SetLogOutputFunction(previous, previousData);
        SDL_SetLogPriority(SDL_LOG_CATEGORY_GPU, SDL_LOG_PRIORITY_ERROR);
    }
    // SDL holds the address of this object while it listens, so it must not be copied.
    DeviceNameListener(const DeviceNameListener&) = delete;
    DeviceNameListener& operator=(const DeviceNameListener&) = delete;

    std::string name;

private:
    // Takes the name from a line such as "Vulkan Device: llvmpipe", which leaves "llvmpipe"; a
    // later such line replaces it. Of the other messages, errors go on to the previous function
    // and the rest are dropped.
    static void SDLCALL Listen(void* self, int category, SDL_LogPriority priority,
                               const char* message) {
        auto& listener = *static_cast<DeviceNameListener*>(self);
        constexpr std::string_view intro = "Vulkan Device: ";
        const std::string_view text = message;
        if (text.starts_with(intro)) {
            listener.name = text.substr(intro.size());
        } else if (priority >= SDL_LOG_PRIORITY_ERROR) {
            listener.previous(listener.previousData, category, priority, message);
        }
    }

    SDL_LogOutputFunction previous = nullptr;
    void* previousData = nullptr;
};

// Unset, empty or beginning with '0' means no: "1" turns debugging on, "0" leaves it off.
bool WantsDebugging() {
    const char* setting = std::getenv("K7Q_GPU_DEBUG");
    return setting && *setting && *setting != '0';
}

const char* GetFormatName(SDL_GPUTextureFormat format) {
    switch (format) {
        case SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM:
            return "R8G8B8A8";
        case SDL_GPU_TEXTUREFORMAT_R10G10B10A2_UNORM:
            return "R10G10B10A2";
        case SDL_GPU_TEXTUREFORMAT_B8G8R8A8_UNORM:
            return "B8G8R8A8";
        case SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT:
            return "R16G16B16A16F";
        case SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM_SRGB:
            return "R8G8B8A8_SRGB";
        case SDL_GPU_TEXTUREFORMAT_B8G8R8A8_UNORM_SRGB:
            return "B8G8R8A8_SRGB";
        default:
            return "?";
    }
}

}  // namespace

// Only puts the texture on the device's list. The deleter points to the GPUDevice, not to SDL's
// device, so that object must outlive the texture.
void GPUTextureDeleter::operator()(SDL_GPUTexture* texture) const {
    device->Retire(texture);
}

// Turns pixels into parts of the texture: 320x240 of a 640x480 picture gives right = 0.5 and
// bottom = 0.5. The picture must have a size, as it is the divisor.
TextureRegion RenderTexture::GetRegion(Point part) const {
    return {texture.get(),
            size,
            0,
            0,
            static_cast<float>(part.x) / static_cast<float>(size.x),
            static_cast<float>(part.y) / static_cast<float>(size.y),
            false};
}

bool GPUDevice::Create(SDL_Window* forWindow) {
    const bool debugging = WantsDebugging();
    const SDL_PropertiesID wanted = SDL_CreateProperties();
    // CreateShader hands over nothing but SPIR-V, so SDL has to choose a driver that takes it.
    SDL_SetBooleanProperty(wanted, SDL_PROP_GPU_DEVICE_CREATE_SHADERS_SPIRV_BOOLEAN, true);
    // SDL takes a missing one for true.
    SDL_SetBooleanProperty(wanted, SDL_PROP_GPU_DEVICE_CREATE_DEBUGMODE_BOOLEAN, debugging);
    // Must stand before the device is made, since the name is logged during that call. It puts the
    // log function back on each way out of here.
    DeviceNameListener listener;
    device = SDL_CreateGPUDeviceWithProperties(wanted);
    SDL_DestroyProperties(wanted);
    if (!device) {
        PrintError("SDL_CreateGPUDevice failed: ", SDL_GetError());
        return false;
    }
    if (!SDL_ClaimWindowForGPUDevice(device, forWindow)) {
        PrintError("SDL_ClaimWindowForGPUDevice failed: ", SDL_GetError());
        Close();
        return false;
    }
    // Set only after the claim has succeeded, so that Close after a failed claim doesn't release a
    // window that was never held.
    window = forWindow;
    SDL_SetGPUAllowedFramesInFlight(device, 2);
    maxTextureSize = FindMaxTextureSize();
    const char* driverName = SDL_GetGPUDeviceDriver(device);
    driver = driverName ? driverName : "?";
    name = listener.name;
#ifdef SDL_PROP_GPU_DEVICE_NAME_STRING
    // The name from the log is the fallback, and stays when the driver doesn't set this property.
    name = SDL_GetStringProperty(SDL_GetGPUDeviceProperties(device),
                                 SDL_PROP_GPU_DEVICE_NAME_STRING, name.c_str());
#endif
    PrintInfo("SDL3 GPU device: driver='", driver, "', device='", name,
              "', shader-formats=SPIR-V/0x2, debug=", debugging ? "on" : "off");
    return true;
}

// The card must be idle before the retired textures go, and they and the window need the device,
// which is therefore destroyed last. A second call does nothing. Name and driver are kept, so
// IsSoftware still answers for the last card.
void GPUDevice::Close() {
    if (!device) return;
    SDL_WaitForGPUIdle(device);
    ReleaseRetired();
    if (window) SDL_ReleaseWindowFromGPUDevice(device, std::exchange(window, nullptr));
    SDL_DestroyGPUDevice(std::exchange(device, nullptr));
    maxTextureSize = 0;
}

bool GPUDevice::SetPresentMode(bool vsync) {
    if (!device || !window) return false;
    SDL_GPUPresentMode mode = SDL_GPU_PRESENTMODE_VSYNC;
    if (!vsync) {
        for (const auto faster : {SDL_GPU_PRESENTMODE_MAILBOX, SDL_GPU_PRESENTMODE_IMMEDIATE}) {
            if (SDL_WindowSupportsGPUPresentMode(device, window, faster)) mode = faster;
        }
    }
    if (SDL_SetGPUSwapchainParameters(device, window, SDL_GPU_SWAPCHAINCOMPOSITION_SDR, mode)) {
        return vsync;
    }
    PrintError("SDL_SetGPUSwapchainParameters failed: ", SDL_GetError());
    return false;
}

// The card isn't asked for its limit, which SDL keeps to itself, but for a texture.
int GPUDevice::FindMaxTextureSize() {
    // Tries the largest first. A height of one keeps the trial small: 16384 pixels of 4 bytes are
    // 64 KiB. The trial texture goes to the retired list like any other.
    for (const int size : {16384, 8192, 4096}) {
        if (CreateTexture({size, 1}, false)) return size;
    }
    return 2048;
}

// Invalid until the window is claimed, as SDL knows its format only from then on.
SDL_GPUTextureFormat GPUDevice::GetWindowFormat() const {
    return window ? SDL_GetGPUSwapchainTextureFormat(device, window)
                  : SDL_GPU_TEXTUREFORMAT_INVALID;
}

// Looks for the known parts anywhere in the name, in lower case, so new entries must be in lower
// case too. An empty name counts as hardware.
bool GPUDevice::IsSoftwareName(const std::string& deviceName) {
    const std::string lower = LowerCased(deviceName);
    const char* const known[] = {"basic render", "llvmpipe", "lavapipe",
                                 "swiftshader",  "software", "warp"};
    return std::any_of(std::begin(known), std::end(known),
                       [&](const char* part) { return lower.find(part) != std::string::npos; });
}

std::string GPUDevice::Describe() const {
    if (!device) return "";
    std::string text = driver;
    if (!name.empty()) text += " / " + name;
    text += std::string(", swapchain ") + GetFormatName(GetWindowFormat());
    return IsSoftware() ? text + " [SOFTWARE]" : text;
}

// Without a device, or when SDL refuses, the result is null; the deleter isn't called for that.
GPUTexture GPUDevice::CreateTexture(Point size, bool drawable, int levels) {
    SDL_GPUTextureCreateInfo info{};
    info.type = SDL_GPU_TEXTURETYPE_2D;
    info.format = pictureFormat;
    info.usage = SDL_GPU_TEXTUREUSAGE_SAMPLER;
    if (drawable) info.usage |= SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;
    info.width = static_cast<std::uint32_t>(size.x);
    info.height = static_cast<std::uint32_t>(size.y);
    info.layer_count_or_depth = 1;
    info.num_levels = static_cast<std::uint32_t>(levels);
    return GPUTexture(device ? SDL_CreateGPUTexture(device, &info) : nullptr, {this});
}

// Being asked for starts the idle count anew. After a failure the size is set but the texture is
// null, so the next call tries again. A texture that is replaced is retired, and draws already
// recorded can still use it.
bool GPUDevice::Fit(RenderTexture& picture, Point size) {
    picture.idleFrames = 0;
    if (picture.texture && picture.size == size) return true;
    picture = {CreateTexture(size, true), size};
    return picture.texture != nullptr;
}

void GPUDevice::ReleaseIdle(RenderTexture& picture) {
    constexpr int patience = 120;
    // Goes on the 121st call in a row without a Fit in between, which sets the count back to 0.
    if (picture.texture && ++picture.idleFrames > patience) picture = {};
}

// The numbers of samplers and uniform blocks must be those that the code declares, for SDL binds
// by them. The result is null on failure, after a message.
GPUShader GPUDevice::CreateShader(std::span<const std::uint32_t> code, SDL_GPUShaderStage stage,
                                  int samplers, int uniformBlocks) {
    SDL_GPUShaderCreateInfo info{};
    info.code_size = code.size_bytes();
    info.code = reinterpret_cast<const std::uint8_t*>(code.data());
    info.entrypoint = "main";
    info.format = SDL_GPU_SHADERFORMAT_SPIRV;
    info.stage = stage;
    info.num_samplers = static_cast<std::uint32_t>(samplers);
    info.num_uniform_buffers = static_cast<std::uint32_t>(uniformBlocks);
    GPUShader shader(SDL_CreateGPUShader(device, &info), {device});
    if (!shader) {
        PrintError("SDL_CreateGPUShader failed (stage=",
                   stage == SDL_GPU_SHADERSTAGE_VERTEX ? "vertex" : "fragment",
                   ", format=SPIR-V/0x2, bytes=", code.size_bytes(), ", samplers=", samplers,
                   ", uniforms=", uniformBlocks, ", device-formats=SPIR-V/0x2): ", SDL_GetError());
    }
    return shader;
}

GPUTransferBuffer GPUDevice::CreateTransferBuffer(std::size_t size, bool download) {
    SDL_GPUTransferBufferCreateInfo info{};
    info.usage =
        download ? SDL_GPU_TRANSFERBUFFERUSAGE_DOWNLOAD : SDL_GPU_TRANSFERBUFFERUSAGE_UPLOAD;
    // SDL takes 32 bits here, so the caller must keep the size below 4 GiB, as ReadTexture does.
    info.size = static_cast<std::uint32_t>(size);
    return {SDL_CreateGPUTransferBuffer(device, &info), {device}};
}

SDL_GPUCommandBuffer* GPUDevice::BeginCommands() {
    SDL_GPUCommandBuffer* commands = device ? SDL_AcquireGPUCommandBuffer(device) : nullptr;
    if (!commands) PrintError("SDL_AcquireGPUCommandBuffer failed: ", SDL_GetError());
    return commands;
}

bool GPUDevice::ReadTexture(SDL_GPUTexture* texture, Point size, std::vector<std::uint32_t>& out) {
    // At 4 bytes a pixel this is 0xFFFFFFFC bytes, the most whole pixels that a 32-bit size can
    // hold.
    constexpr std::size_t mostPixels = 0x3FFFFFFF;
    if (size.x <= 0 || size.y <= 0 || !texture || !device) return false;
    const std::size_t count = static_cast<std::size_t>(size.x) * static_cast<std::size_t>(size.y);
    if (count > mostPixels) return SDL_SetError("GPU readback request exceeds 4 GiB");
    const GPUTransferBuffer buffer = CreateTransferBuffer(count * sizeof(std::uint32_t), true);
    // No command buffer is acquired without a transfer buffer, since one that is acquired must
    // also be submitted.
    SDL_GPUCommandBuffer* commands = buffer ? BeginCommands() : nullptr;
    if (!commands) return false;

    const auto width = static_cast<std::uint32_t>(size.x),
               height = static_cast<std::uint32_t>(size.y);
    const SDL_GPUTextureRegion from = {texture, 0, 0, 0, 0, 0, width, height, 1};
    // Rows are as long as the picture is wide, with no gaps, so that one memcpy can take them all.
    const SDL_GPUTextureTransferInfo to = {buffer.get(), 0, width, height};
    SDL_GPUCopyPass* copy = SDL_BeginGPUCopyPass(commands);
    SDL_DownloadFromGPUTexture(copy, &from, &to);
    SDL_EndGPUCopyPass(copy);
    // The pixels are there only behind a fence.
    SDL_GPUFence* fence = SDL_SubmitGPUCommandBufferAndAcquireFence(commands);
    const bool done = fence && SDL_WaitForGPUFences(device, true, &fence, 1);
    if (fence) SDL_ReleaseGPUFence(device, fence);
    const void* pixels = done ? SDL_MapGPUTransferBuffer(device, buffer.get(), false) : nullptr;
    if (!pixels) return false;
    // Touched only now, so on failure the caller's pixels are as they were.
    out.resize(count);
    std::memcpy(out.data(), pixels, count * sizeof(std::uint32_t));
    SDL_UnmapGPUTransferBuffer(device, buffer.get());
    return true;
}

// Call it only after the commands that name these textures are submitted; SDL itself then waits
// until the card is done with them.
void GPUDevice::ReleaseRetired() {
    for (SDL_GPUTexture* texture : retired) {
        SDL_ReleaseGPUTexture(device, texture);
    }
    retired.clear();
}
