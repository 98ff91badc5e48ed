#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "display/gpu/gpu_device.h"
#include "foundation/strings.h"

// What a quad is drawn with.
enum class PipelineKind : std::uint8_t {
    Sprite,
    ScaledSprite,
    CRT,
    RoundWorld,
    Stripes,
    Unpremultiply,
    Custom
};

// How it is laid over what is there. AlphaOnly leaves the colours alone.
enum class BlendMode : std::uint8_t { Blend, Add, Modulate, Opaque, Max, AlphaOnly };

struct QuadVertex {
    float x, y;
    float u, v;
    std::uint32_t colour;  // red in the lowest byte
    std::uint8_t silhouette;
    std::uint8_t tint;
    std::uint8_t unused[2];
    float left, top, right, bottom;  // of the sprite in its texture
};
static_assert(sizeof(QuadVertex) == 40);

// The shaders and the pipelines made of them: the engine's own, and those of game content, which
// are told apart by the numbers that their packs get.
class GPUPipelines {
public:
    // False when not even sprites can be drawn.
    bool Create(GPUDevice& forDevice);
    // After each frame. All at once would hold up the first one, and those that are made only when
    // they are needed a later one.
    void MakeNext();
    // Keeps the packs' numbers: their shaders come back with the next device.
    void Release();

    // Null when it can't be made. The reason is told once.
    SDL_GPUGraphicsPipeline* Get(PipelineKind kind, BlendMode blend, SDL_GPUTextureFormat target,
                                 std::uint16_t pack = 0);

    // --- Shaders of game content ---

    // Whether its file has been read, be it good or bad.
    bool IsRegistered(const std::string& name) const { return numbers.contains(LowerCased(name)); }
    // 0 when there are too many, and for an empty name.
    std::uint16_t Register(const std::string& name);
    // Whether it can be drawn with.
    bool IsUsable(std::uint16_t pack);
    bool ReadsScene(std::uint16_t pack) const { return pack != 0 && packs[pack - 1].readsScene; }
    // Reads the pack's file anew.
    void Reload(std::uint16_t pack);
    void ReloadAll();
    // So that nothing waits for it when it is first drawn.
    void Prepare(std::uint16_t pack);

private:
    struct Pack {
        std::string name;
        GPUShader shader;
        bool readsScene = false;
    };

    struct Builtin {
        PipelineKind kind;
        BlendMode blend;
        SDL_GPUTextureFormat target;
    };

    GPUPipeline Make(SDL_GPUShader* fragment, BlendMode blend, SDL_GPUTextureFormat target) const;
    void LoadShader(Pack& pack);

    GPUDevice* device = nullptr;
    GPUShader vertexShader;
    std::array<GPUShader, 6> fragmentShaders;
    std::unordered_map<std::uint64_t, GPUPipeline> made;  // null where that failed
    std::vector<Builtin> notMade;
    std::vector<Pack> packs;
    std::unordered_map<std::string, std::uint16_t> numbers;
};
