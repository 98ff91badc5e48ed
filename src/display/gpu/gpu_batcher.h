#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "display/gpu/gpu_pipelines.h"
#include "display/gpu/texture_cache.h"
#include "display/render_stats.h"
#include "display/transition_step.h"
#include "foundation/geometry.h"
#include "images/shader_params.h"

// Where the quads that follow go, and how they get there. Whoever draws elsewhere in between keeps
// a copy and puts it back.
struct DrawPlace {
    SDL_GPUTexture* target = nullptr;  // null: the window
    Point size;                        // of the target; the window's is known when it is drawn
    // From the drawing's coordinates to the target's pixels.
    Vector2 scale{1, 1};
    Vector2 offset;
    Rect clip;  // in pixels of the target; empty: none

    bool operator==(const DrawPlace&) const = default;
};

// A picture or a part of one, as it is to be drawn.
struct Quad {
    TextureRegion region;
    FloatRect to;
    FloatRect part{0, 0, 1, 1};  // of the region
    std::uint32_t colour = 0xFFFFFFFF;
    BlendMode blend = BlendMode::Blend;
    ScaleMethod filter = ScaleMethod::Nearest;
    bool silhouette = false;  // filled with the colour
    bool flipHorizontal = false;
    bool flipVertical = false;
    // Rotation about the middle.
    float cosine = 1;
    float sine = 0;
    // How far a shader draws outside, as parts of the size.
    float marginLeft = 0;
    float marginTop = 0;
    float marginRight = 0;
    float marginBottom = 0;
};

// Keeps a frame's draws until it is submitted, and tells the graphics card of them in as few words
// as possible: neighbours that look the same are one draw.
class GPUBatcher {
public:
    GPUBatcher(GPUPipelines& pipelines, GPUTextureCache& textures, RenderStats& stats)
        : pipelines(pipelines), textures(textures), stats(stats) {}

    bool Open(GPUDevice& forDevice);
    void Close();

    // --- How the quads that follow are drawn ---

    const DrawPlace& GetPlace() const { return place; }
    void SetPlace(const DrawPlace& wanted);
    const TintParams* GetTint() const { return tint; }
    // Null for none.
    void SetTint(const TintParams* wanted);

    struct UserShader {
        std::uint16_t pack = 0;  // 0: none
        bool forBackground = false;
        Vector2 view;
        float zoom = 1;
        ShaderParams params{};
    };
    void SetShader(const UserShader& wanted);

    // Pictures that shrink show the mean of their pixels.
    bool shrinksSmoothly = false;
    float time = 0;  // for shaders

    // --- Drawing ---

    void Clear(std::uint8_t alpha);
    void Add(const Quad& quad);
    // With one of the engine's own shaders, over a part of the target.
    using Params = std::array<float, 8>;
    void AddEffect(PipelineKind kind, BlendMode blend, const FloatRect& to, const Params& params,
                   const TextureRegion& picture = {}, bool smooth = false);
    // Lets shaders tell sprites from what is behind them, where any of them looks.
    void MarkScene(const FloatRect& area, std::uint8_t alpha);

    void ReleaseIdlePictures() { GPUDevice::ReleaseIdle(sceneCopy); }
    bool IsEmpty() const { return commands.empty(); }
    // Whether a shader wants to see what is behind its sprite. That can't be had of the window.
    bool ReadsScene() const { return readsScene; }

    // Records everything, then begins anew. Without a window, what goes into it is dropped.
    struct Window {
        SDL_GPUTexture* texture = nullptr;
        Point size;
        SDL_GPUTextureFormat format = SDL_GPU_TEXTUREFORMAT_INVALID;
        bool isReadable = false;  // a picture that stands for the window
    };
    bool Submit(SDL_GPUCommandBuffer* to, const Window& window);
    void Reset();

private:
    class Submission;
    static constexpr std::size_t tintsInBlock = 32;
    // A larger group takes several draws.
    static constexpr std::uint32_t quadsPerDraw = 16384;

    // As shaders get them; the first entry is no tint.
    struct TintBlock {
        std::array<std::array<float, 4>, tintsInBlock> shifts{};
        std::array<std::array<float, 4>, tintsInBlock> turns{};
    };

    enum class What : std::uint8_t { Quads, Clear, SceneMark };

    // Quads with the same look can be drawn at once.
    struct Look {
        What what = What::Quads;
        PipelineKind kind = PipelineKind::Sprite;
        BlendMode blend = BlendMode::Blend;
        ScaleMethod filter = ScaleMethod::Nearest;
        bool shrinksSmoothly = false;
        std::uint32_t place = 0;
        std::uint32_t tints = 0;   // a block
        std::uint32_t params = 0;  // of an effect, of a user's shader, or the colour of a clear
        SDL_GPUTexture* texture = nullptr;
        Point textureSize;

        bool operator==(const Look&) const = default;
    };
    struct Command {
        Look look;
        std::uint32_t firstVertex = 0;
        std::uint32_t quads = 0;
    };

    Look MakeLook(What what);
    std::uint8_t GetTintNumber();
    void AddVertices(const Quad& quad);
    void Append(const Look& look);
    bool FillIndexBuffer();
    bool UploadVertices(SDL_GPUCommandBuffer* to);

    GPUPipelines& pipelines;
    GPUTextureCache& textures;
    RenderStats& stats;
    GPUDevice* device = nullptr;

    DrawPlace place;
    bool placeIsListed = false;
    const TintParams* tint = nullptr;
    int tintNumber = 0;  // -1: not looked up yet
    UserShader shader;
    bool shaderIsListed = false;
    bool readsScene = false;

    // The frame
    std::vector<QuadVertex> vertices;  // the first of them; the rest waits for its turn
    std::size_t vertexCount = 0;
    std::vector<Command> commands;
    std::vector<DrawPlace> places;
    std::vector<TintBlock> tintBlocks;
    std::size_t tintsInLastBlock = 1;
    std::vector<Params> params;
    std::vector<UserShader> shaders;

    GPUBuffer vertexBuffer;
    GPUTransferBuffer vertexTransfer;
    std::size_t vertexBufferSize = 0;
    GPUBuffer indexBuffer;
    GPUSampler nearest;
    GPUSampler linear;
    RenderTexture sceneCopy;
};
