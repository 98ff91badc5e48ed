#pragma once

#include <SDL3/SDL_gpu.h>
#include <SDL3/SDL_video.h>

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "foundation/rect.h"

class GPUDevice;

// Of all pictures but the window's.
constexpr SDL_GPUTextureFormat pictureFormat = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;

// Gives textures back at the end of the frame, for draws that were recorded may still name them.
struct GPUTextureDeleter {
    GPUDevice* device;
    void operator()(SDL_GPUTexture* texture) const;
};
using GPUTexture = std::unique_ptr<SDL_GPUTexture, GPUTextureDeleter>;

template <auto Release>
struct GPUDeleter {
    SDL_GPUDevice* device;
    template <class Object>
    void operator()(Object* object) const {
        Release(device, object);
    }
};
using GPUShader = std::unique_ptr<SDL_GPUShader, GPUDeleter<SDL_ReleaseGPUShader>>;
using GPUSampler = std::unique_ptr<SDL_GPUSampler, GPUDeleter<SDL_ReleaseGPUSampler>>;
using GPUBuffer = std::unique_ptr<SDL_GPUBuffer, GPUDeleter<SDL_ReleaseGPUBuffer>>;
using GPUTransferBuffer =
    std::unique_ptr<SDL_GPUTransferBuffer, GPUDeleter<SDL_ReleaseGPUTransferBuffer>>;
using GPUPipeline =
    std::unique_ptr<SDL_GPUGraphicsPipeline, GPUDeleter<SDL_ReleaseGPUGraphicsPipeline>>;

// A part of a texture, as quads are drawn from it.
struct TextureRegion {
    SDL_GPUTexture* texture = nullptr;
    Point size;  // of the whole texture
    float left = 0;
    float top = 0;
    float right = 1;
    float bottom = 1;
    bool mipmapped = false;
};

// A picture that is drawn into, and its size.
struct RenderTexture {
    GPUTexture texture;
    Point size;
    int idleFrames = 0;

    // The whole of it, or its top-left part.
    TextureRegion GetRegion() const { return GetRegion(size); }
    TextureRegion GetRegion(Point part) const;
};

// The graphics card and its hold on the window. All that was made with it must go before it does.
class GPUDevice {
public:
    GPUDevice() = default;
    ~GPUDevice() { Close(); }
    GPUDevice(const GPUDevice&) = delete;
    GPUDevice& operator=(const GPUDevice&) = delete;

    // False, with a word why, when there is no card that can draw into the window.
    bool Create(SDL_Window* forWindow);
    void Close();
    SDL_GPUDevice* Get() const { return device; }
    explicit operator bool() const { return device != nullptr; }

    // Whether vsync is on afterwards.
    bool SetPresentMode(bool vsync);
    int GetMaxTextureSize() const { return maxTextureSize; }
    SDL_GPUTextureFormat GetWindowFormat() const;
    // Cards are called "llvmpipe (LLVM 15.0.6, 256 bits)" and the like.
    static bool IsSoftwareName(const std::string& deviceName);
    bool IsSoftware() const { return IsSoftwareName(name); }
    const std::string& GetName() const { return name; }
    const std::string& GetDriver() const { return driver; }
    // "vulkan / llvmpipe (...), swapchain B8G8R8A8 [SOFTWARE]"
    std::string Describe() const;

    // Null when the card has no room for it.
    GPUTexture CreateTexture(Point size, bool drawable, int levels = 1);
    // Makes sure that the picture has this size. What was drawn is lost when it had another one.
    bool Fit(RenderTexture& picture, Point size);
    // Once a frame: gives up a picture that hasn't been wanted for a while.
    static void ReleaseIdle(RenderTexture& picture);
    GPUShader CreateShader(std::span<const std::uint32_t> code, SDL_GPUShaderStage stage,
                           int samplers, int uniformBlocks);
    GPUTransferBuffer CreateTransferBuffer(std::size_t size, bool download = false);
    // Null, with a word why, when the device is lost.
    SDL_GPUCommandBuffer* BeginCommands();
    // Waits for the card.
    bool ReadTexture(SDL_GPUTexture* texture, Point size, std::vector<std::uint32_t>& out);

    void Retire(SDL_GPUTexture* texture) { retired.push_back(texture); }
    // Once nothing that is recorded names them any more.
    void ReleaseRetired();

private:
    int FindMaxTextureSize();

    SDL_GPUDevice* device = nullptr;
    SDL_Window* window = nullptr;
    std::string driver;
    std::string name;
    int maxTextureSize = 0;
    std::vector<SDL_GPUTexture*> retired;
};
