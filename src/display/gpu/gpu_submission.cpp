/*
 * Replays a frame's recorded commands into an SDL command buffer. Submit uploads the textures and
 * vertices, and a Submission then draws the commands in order: each one finds its target, opens or
 * continues a pass there, and binds only what differs from the draw before. Bindings are forgotten
 * with their pass, while pushed uniform data outlives it. For shaders that look at the scene, the
 * target is copied between two passes, and a rectangle of changes tells which part of that copy is
 * out of date.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "display/console.h"
#include "display/gpu/gpu_batcher.h"

// Turns a frame into passes and draws, and says nothing twice: what the graphics card was told last
// is remembered.
class GPUBatcher::Submission {
public:
    Submission(GPUBatcher& batcher, SDL_GPUCommandBuffer* commands, const Window& window)
        : batcher(batcher), commands(commands), window(window) {}
    // Also ends the pass after a run that stopped half-way, since a command buffer can't be
    // submitted while one is open.
    ~Submission() { ClosePass(); }
    Submission(const Submission&) = delete;
    Submission& operator=(const Submission&) = delete;

    // The targets must be known before the first draw, because Draw decides by them whether a
    // scene mark is drawn. The first command that returns false ends the run.
    bool Run() {
        FindLookedAtTargets();
        return std::all_of(batcher.commands.begin(), batcher.commands.end(),
                           [this](const Command& command) { return Draw(command); });
    }

private:
    // The format picks the pipeline, and isReadable tells whether the texture can be copied from.
    struct Target {
        SDL_GPUTexture* texture;
        Point size;
        SDL_GPUTextureFormat format;
        bool isReadable;
    };

    // Blocks of numbers as shaders have them.
    struct SpriteBlock {
        float texelSize[4];
        TintBlock tints;
        float drawing[4];
    };
    struct UserBlock {
        SpriteBlock sprite;
        float transform[4];
        float view[4];
        ShaderParams params;
    };
    // 16 bytes of texel size, 1024 of tints and 16 of drawing make 1056; two more vectors and 256
    // bytes of parameters make 1344. The shader check has the same 1344 as its limit for a uniform
    // block, so both must change together.
    static_assert(sizeof(SpriteBlock) == 1056 && sizeof(UserBlock) == 1344);

    const DrawPlace& PlaceOf(const Command& command) const {
        return batcher.places[command.look.place];
    }

    Target FindTarget(const Command& command) const {
        const DrawPlace& place = PlaceOf(command);
        // A place without a target means the window, whose texture may be null; Draw then skips
        // the command.
        if (place.target) return {place.target, place.size, pictureFormat, true};
        return {window.texture, window.size, window.format, window.isReadable};
    }

    // The shader of a quad that looks at the scene, or null.
    const UserShader* FindOnlooker(const Command& command) const {
        // look.params is an index into batcher.shaders for custom quads only, so the kind has to
        // be checked before it is used.
        if (command.look.kind != PipelineKind::Custom) return nullptr;
        const UserShader& shader = batcher.shaders[command.look.params];
        return batcher.pipelines.ReadsScene(shader.pack) ? &shader : nullptr;
    }

    void FindLookedAtTargets() {
        if (!batcher.readsScene) return;
        for (const Command& command : batcher.commands) {
            const UserShader* shader = FindOnlooker(command);
            // Background shaders are left out. A texture may be listed several times, which
            // doesn't matter as the list is only searched.
            if (shader && !shader->forBackground) lookedAt.push_back(FindTarget(command).texture);
        }
    }

    // False only when a pass can't be begun. A command that can't be drawn for another reason is
    // skipped with true, so that the rest of the frame still appears.
    bool Draw(const Command& command) {
        const Target target = FindTarget(command);
        if (!target.texture) return true;
        if (command.look.what == What::Clear) {
            // A clear touches every pixel, so the next copy of this target has to take all of it.
            if (scene.target == target.texture)
                scene.changed = {0, 0, target.size.x, target.size.y};
            return OpenPass(target, &command);
        }
        // A mark in a target that no foreground shader looks at is dropped here; the others are
        // drawn like ordinary quads.
        if (command.look.what == What::SceneMark &&
            std::find(lookedAt.begin(), lookedAt.end(), target.texture) == lookedAt.end()) {
            return true;
        }
        const UserShader* onlooker = FindOnlooker(command);
        // This comes before OpenPass because copying closes the current pass. Quads that don't
        // look at the scene never get as far as the copy.
        const bool seesScene = onlooker && CopyScene(target, onlooker->forBackground);
        if (!OpenPass(target, nullptr)) return false;

        PipelineKind kind = command.look.kind;
        const std::uint16_t pack = kind == PipelineKind::Custom
                                       ? batcher.shaders[command.look.params].pack
                                       : std::uint16_t{0};
        // Without a copy there is nothing to bind as the shader's second picture, so its pipeline
        // isn't even asked for.
        SDL_GPUGraphicsPipeline* wanted =
            onlooker && !seesScene
                ? nullptr
                : batcher.pipelines.Get(kind, command.look.blend, target.format, pack);
        // The quad is then drawn as a plain sprite. The changed kind also reaches SetUniforms and
        // BindPictures, so that block and pictures fit the pipeline that is really bound.
        if (!wanted && kind == PipelineKind::Custom) {
            kind = PipelineKind::ScaledSprite;
            wanted = batcher.pipelines.Get(kind, command.look.blend, target.format);
        }
        if (!wanted) return true;
        if (std::exchange(pipeline, wanted) != wanted) SDL_BindGPUGraphicsPipeline(pass, wanted);
        SetPlace(command, target);
        SetUniforms(command.look, kind);
        BindPictures(command.look, kind == PipelineKind::Custom && seesScene);
        DrawQuads(command);
        // Changes to other targets needn't be noted: a copy of a target other than the last one is
        // taken whole.
        if (scene.target == target.texture) NoteChange(command, target.size);
        return true;
    }

    // --- Passes ---

    // With a command, the pass begins with what it clears to.
    bool OpenPass(const Target& target, const Command* clear) {
        // A clear can't join an open pass, since clearing happens only as a pass begins.
        if (pass && passTarget == target.texture && !clear) return true;
        ClosePass();
        SDL_GPUColorTargetInfo info{};
        info.texture = target.texture;
        // Loading keeps what earlier passes drew, which is needed when a frame returns to a target
        // after a copy or after drawing elsewhere.
        info.load_op = clear ? SDL_GPU_LOADOP_CLEAR : SDL_GPU_LOADOP_LOAD;
        info.store_op = SDL_GPU_STOREOP_STORE;
        // The colour stays black from the zeroed struct; only alpha is given, so 255 becomes 1 and
        // 51 becomes 0.2.
        if (clear) info.clear_color.a = static_cast<float>(clear->look.params) / 255;
        pass = SDL_BeginGPURenderPass(commands, &info, 1, nullptr);
        if (!pass) {
            PrintError("SDL_BeginGPURenderPass failed: ", SDL_GetError());
            return false;
        }
        passTarget = target.texture;
        ++batcher.stats.passes;
        // A frame of nothing but clears has no vertices, and then no buffers are bound.
        if (batcher.vertexCount == 0) return true;
        const SDL_GPUBufferBinding corners = {batcher.vertexBuffer.get(), 0};
        const SDL_GPUBufferBinding indices = {batcher.indexBuffer.get(), 0};
        SDL_BindGPUVertexBuffers(pass, 0, &corners, 1);
        SDL_BindGPUIndexBuffer(pass, &indices, SDL_GPU_INDEXELEMENTSIZE_32BIT);
        return true;
    }

    // A new pass starts with nothing bound, so whatever is remembered about bindings must go too,
    // or Draw would leave out a bind that is needed. Does no harm when no pass is open.
    void ClosePass() {
        if (pass) SDL_EndGPURenderPass(std::exchange(pass, nullptr));
        pipeline = nullptr;
        picture = nullptr;
        sampler = nullptr;
        clippedPlace = none;
    }

    // --- What a draw needs ---

    void SetPlace(const Command& command, const Target& target) {
        const DrawPlace& place = PlaceOf(command);
        // The scissor belongs to the pass and the numbers below to the command buffer, so each has
        // its own memory of the last place.
        if (std::exchange(clippedPlace, command.look.place) != command.look.place) {
            const Rect& clip = place.clip;
            // An empty clip means the whole target. Otherwise the edges are limited to it: on a
            // target 800 wide, a clip from -20 to 300 gives left 0 and width 300, and one from 900
            // to 1000 gives left 800 and width 0.
            const bool clips = !clip.IsEmpty();
            const auto limit = [](int edge, int length) { return std::clamp(edge, 0, length); };
            const int left = clips ? limit(clip.left, target.size.x) : 0;
            const int top = clips ? limit(clip.top, target.size.y) : 0;
            const SDL_Rect area = {
                left, top, (clips ? limit(clip.right, target.size.x) : target.size.x) - left,
                (clips ? limit(clip.bottom, target.size.y) : target.size.y) - top};
            SDL_SetGPUScissor(pass, &area);
        }
        // These stay with the commands when a pass ends.
        if (std::exchange(pushedPlace, command.look.place) == command.look.place) return;
        const float numbers[] = {place.scale.x,
                                 place.scale.y,
                                 place.offset.x,
                                 place.offset.y,
                                 static_cast<float>(target.size.x),
                                 static_cast<float>(target.size.y),
                                 0,
                                 0};
        SDL_PushGPUVertexUniformData(commands, 0, numbers, sizeof numbers);
    }

    // Works on its own copy of the look and blanks the fields that don't affect the block. Two
    // looks that are equal after that need the same numbers, and the second push is saved.
    void SetUniforms(Look look, PipelineKind kind) {
        look.kind = kind;
        // What the numbers don't depend on.
        look.what = What::Quads;
        look.blend = BlendMode::Blend;
        // The texture's size stays in the comparison, so two textures of one size can share a
        // block.
        look.texture = nullptr;
        // Only the block of custom shaders contains the scale and offset of the place.
        if (kind != PipelineKind::Custom) look.place = 0;
        const bool isSprite = kind == PipelineKind::Sprite || kind == PipelineKind::ScaledSprite;
        if (isSprite) look.params = 0;
        if (pushed && *pushed == look) return;
        pushed = look;
        if (isSprite) {
            const SpriteBlock block = MakeSpriteBlock(look);
            SDL_PushGPUFragmentUniformData(commands, 0, &block, sizeof block);
        } else if (kind == PipelineKind::Custom) {
            const UserShader& shader = batcher.shaders[look.params];
            const DrawPlace& place = batcher.places[look.place];
            const UserBlock block = {MakeSpriteBlock(look),
                                     {place.scale.x, place.scale.y, place.offset.x, place.offset.y},
                                     {shader.view.x, shader.view.y, shader.zoom, 0},
                                     shader.params};
            SDL_PushGPUFragmentUniformData(commands, 0, &block, sizeof block);
        } else if (kind != PipelineKind::Unpremultiply) {
            // Here look.params is an index into batcher.params. Unpremultiply gets no block, yet
            // it is remembered above, so a sprite after it pushes its own again.
            const Params& block = batcher.params[look.params];
            SDL_PushGPUFragmentUniformData(commands, 0, &block, sizeof block);
        }
    }

    SpriteBlock MakeSpriteBlock(const Look& look) const {
        const auto width = static_cast<float>(look.textureSize.x);
        const auto height = static_cast<float>(look.textureSize.y);
        // A texture of 64 by 32 gives 1/64, 1/32, 64 and 32. The two choices at the end go to the
        // shader as 0 or 1.
        return {{1 / width, 1 / height, width, height},
                batcher.tintBlocks[look.tints],
                {batcher.time, 1, look.filter == ScaleMethod::PixelArt ? 1.0f : 0.0f,
                 look.shrinksSmoothly ? 1.0f : 0.0f}};
    }

    void BindPictures(const Look& look, bool withScene) {
        if (!look.texture) return;
        // Pixel art gets the linear sampler as well; its shader is told by the flag in the sprite
        // block.
        SDL_GPUSampler* const wanted =
            look.filter == ScaleMethod::Nearest ? batcher.nearest.get() : batcher.linear.get();
        const SDL_GPUTextureSamplerBinding bindings[] = {
            {look.texture, wanted}, {batcher.sceneCopy.texture.get(), batcher.linear.get()}};
        if (withScene) {
            SDL_BindGPUFragmentSamplers(pass, 0, bindings, 2);
            // The memory describes single bindings only, so the next quad in this pass binds its
            // picture again.
            picture = nullptr;
            return;
        }
        if (picture == look.texture && sampler == wanted) return;
        SDL_BindGPUFragmentSamplers(pass, 0, bindings, 1);
        picture = look.texture;
        sampler = wanted;
    }

    void DrawQuads(const Command& command) {
        ++batcher.stats.batches;
        // The index buffer is read from its start each time and the vertex offset moves on
        // instead, so it needs indices for no more than quadsPerDraw quads. If that were 1000,
        // 2500 quads would make draws of 1000, 1000 and 500, beginning 0, 4000 and 8000 vertices
        // after the first.
        for (std::uint32_t drawn = 0; drawn < command.quads; drawn += quadsPerDraw) {
            const std::uint32_t count = std::min(command.quads - drawn, quadsPerDraw);
            SDL_DrawGPUIndexedPrimitives(pass, count * 6, 1, 0,
                                         static_cast<std::int32_t>(command.firstVertex + drawn * 4),
                                         0);
            ++batcher.stats.draws;
        }
    }

    // --- The scene behind a sprite ---

    // Makes a copy of the target for shaders to look at: only of what was drawn since the last one.
    // The background is seen as it was before any of it was shaded.
    bool CopyScene(const Target& target, bool forBackground) {
        if (!target.isReadable) return false;
        const bool isSame = scene.target == target.texture;
        // A background copy stays valid whatever has been drawn since; a foreground copy only
        // while nothing has changed. Going from one sort to the other leads on to the code below,
        // which brings the copy up to date.
        if (isSame && scene.forBackground == forBackground &&
            (forBackground || scene.changed.IsEmpty())) {
            return true;
        }
        if (!batcher.device->Fit(batcher.sceneCopy, target.size)) return false;
        // Outside the changed part, the copy of the same target still matches it.
        const Rect part = isSame ? scene.changed : Rect{0, 0, target.size.x, target.size.y};
        if (!part.IsEmpty()) {
            // SDL allows no copy pass while a render pass is open. The next OpenPass loads the
            // target again.
            ClosePass();
            const auto x = static_cast<std::uint32_t>(part.left),
                       y = static_cast<std::uint32_t>(part.top);
            // Both locations have the same corner, so each pixel of the copy lies where it does in
            // the target.
            const SDL_GPUTextureLocation from = {target.texture, 0, 0, x, y, 0};
            const SDL_GPUTextureLocation to = {batcher.sceneCopy.texture.get(), 0, 0, x, y, 0};
            SDL_GPUCopyPass* copy = SDL_BeginGPUCopyPass(commands);
            SDL_CopyGPUTextureToTexture(copy, &from, &to, static_cast<std::uint32_t>(part.Width()),
                                        static_cast<std::uint32_t>(part.Height()), 1, false);
            SDL_EndGPUCopyPass(copy);
        }
        scene = {target.texture, forBackground, {}};
        return true;
    }

    // Widens the changed part by the box around the command's quads. The clip is not considered,
    // so the box may be larger than what was drawn, which costs some copying but misses nothing.
    void NoteChange(const Command& command, Point size) {
        const DrawPlace& place = PlaceOf(command);
        Vector2 low = {static_cast<float>(size.x), static_cast<float>(size.y)}, high;
        for (std::uint32_t i = 0; i < command.quads * 4; ++i) {
            const QuadVertex& corner = batcher.vertices[command.firstVertex + i];
            const float x = corner.x * place.scale.x + place.offset.x;
            const float y = corner.y * place.scale.y + place.offset.y;
            low = {std::min(low.x, x), std::min(low.y, y)};
            high = {std::max(high.x, x), std::max(high.y, y)};
        }
        // Rounded outwards, so that partly covered pixels count: corners from 10.2 to 20.5 give 10
        // to 21.
        const Rect drawn = {static_cast<int>(std::max(low.x, 0.0f)),
                            static_cast<int>(std::max(low.y, 0.0f)),
                            std::min(static_cast<int>(std::ceil(high.x)), size.x),
                            std::min(static_cast<int>(std::ceil(high.y)), size.y)};
        Rect& all = scene.changed;
        if (drawn.IsEmpty()) return;
        // One rectangle holds all changes: 0 to 10 and 90 to 100 in both directions become 0 to
        // 100.
        all = all.IsEmpty()
                  ? drawn
                  : Rect{std::min(all.left, drawn.left), std::min(all.top, drawn.top),
                         std::max(all.right, drawn.right), std::max(all.bottom, drawn.bottom)};
    }

    // Stands for no place at all, so the first draw of a pass sets its scissor.
    static constexpr std::uint32_t none = UINT32_MAX;

    GPUBatcher& batcher;
    SDL_GPUCommandBuffer* commands;
    const Window& window;
    std::vector<SDL_GPUTexture*> lookedAt;

    SDL_GPURenderPass* pass = nullptr;
    SDL_GPUTexture* passTarget = nullptr;
    SDL_GPUGraphicsPipeline* pipeline = nullptr;
    SDL_GPUTexture* picture = nullptr;
    SDL_GPUSampler* sampler = nullptr;
    std::uint32_t clippedPlace = none;
    std::uint32_t pushedPlace = none;
    // As blanked by SetUniforms, not as the command had it.
    std::optional<Look> pushed;

    struct {
        SDL_GPUTexture* target = nullptr;  // of the last copy
        bool forBackground = false;
        Rect changed;  // since then
    } scene;
};

// The uploads come first because the draws read what they bring. The batcher is reset even after a
// failure, so a frame that failed isn't carried into the next one.
bool GPUBatcher::Submit(SDL_GPUCommandBuffer* to, const Window& window) {
    const bool done =
        textures.Upload(to) &&
        (commands.empty() || (UploadVertices(to) && Submission(*this, to, window).Run()));
    Reset();
    return done;
}
