/*
 * Makes the shaders and pipelines that quads are drawn with, and keeps them for reuse. Create
 * loads the built-in shaders, makes the sprite pipelines at once and queues the others, of which
 * MakeNext makes one a call. Get is the way to them all: it makes what is missing and keeps it
 * under a key of kind, blend mode, pack and target format. Shaders of game content are known by a
 * number from Register, counted from 1, with 0 for none. These numbers outlast Release, and the
 * next Create loads their shaders again.
 */
#include "display/gpu/gpu_pipelines.h"

#include <cstddef>
#include <cstring>

#include "display/console.h"
#include "display/gpu/shader_check.h"
#include "display/shader_pack.h"

// Compiled when building.
#include "shaders/crt_frag.h"
#include "shaders/quad_vert.h"
#include "shaders/roundworld_frag.h"
#include "shaders/scaled_frag.h"
#include "shaders/sprite_frag.h"
#include "shaders/stripes_frag.h"
#include "shaders/unpremult_frag.h"

namespace {

// The counts must match what the shader's code declares. The blend modes are those that Create
// queues; Get would make others when asked. The table is indexed by PipelineKind and needs a row
// for each entry of fragmentShaders.
struct BuiltinShader {
    const char* name;
    std::span<const std::uint32_t> code;
    int samplers;
    int uniformBlocks;
    std::vector<BlendMode> blends;
};

// In the order of PipelineKind.
const BuiltinShader builtinShaders[] = {
    {"sprite",
     sprite_frag,
     1,
     1,
     {BlendMode::Blend, BlendMode::Add, BlendMode::Modulate, BlendMode::Opaque, BlendMode::Max,
      BlendMode::AlphaOnly}},
    {"pixelart", scaled_frag, 1, 1, {BlendMode::Blend, BlendMode::Add, BlendMode::Opaque}},
    {"crt", crt_frag, 0, 1, {BlendMode::Modulate}},
    {"roundworld", roundworld_frag, 1, 1, {BlendMode::Opaque}},
    {"stripes", stripes_frag, 0, 1, {BlendMode::Blend}},
    {"unpremult", unpremult_frag, 1, 0, {BlendMode::Opaque}},
};

// In the order of BlendMode.
const char* const blendNames[] = {"blend", "add", "mod", "opaque", "max", "alpha-only"};

// Blend weighs colour by the source's alpha but adds alpha in full: white at half alpha over an
// empty target leaves 0.5 in colour and alpha alike, and over an opaque one the alpha stays 0.5 +
// 1 * 0.5 = 1. Add and Modulate leave the target's alpha as it was.
SDL_GPUColorTargetBlendState DescribeBlend(BlendMode blend) {
    const auto state = [](SDL_GPUBlendFactor source, SDL_GPUBlendFactor target,
                          SDL_GPUBlendFactor sourceAlpha, SDL_GPUBlendFactor targetAlpha,
                          SDL_GPUBlendOp operation) {
        SDL_GPUColorTargetBlendState s{};
        s.src_color_blendfactor = source;
        s.dst_color_blendfactor = target;
        s.src_alpha_blendfactor = sourceAlpha;
        s.dst_alpha_blendfactor = targetAlpha;
        s.color_blend_op = s.alpha_blend_op = operation;
        s.enable_blend = true;
        return s;
    };
    constexpr auto zero = SDL_GPU_BLENDFACTOR_ZERO, one = SDL_GPU_BLENDFACTOR_ONE;
    constexpr auto add = SDL_GPU_BLENDOP_ADD;
    SDL_GPUColorTargetBlendState plain{};
    switch (blend) {
        case BlendMode::Blend:
            return state(SDL_GPU_BLENDFACTOR_SRC_ALPHA, SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA,
                         one, SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, add);
        case BlendMode::Add:
            return state(SDL_GPU_BLENDFACTOR_SRC_ALPHA, one, zero, one, add);
        case BlendMode::Modulate:
            return state(SDL_GPU_BLENDFACTOR_DST_COLOR, zero, zero, one, add);
        case BlendMode::Max:
            // The factors don't count here, as the maximum is taken of the plain values.
            return state(one, one, one, one, SDL_GPU_BLENDOP_MAX);
        case BlendMode::AlphaOnly:
            // Without this flag SDL ignores the mask and writes the colour too. Blending stays
            // off, so the source's alpha replaces the target's.
            plain.enable_color_write_mask = true;
            plain.color_write_mask = SDL_GPU_COLORCOMPONENT_A;
            return plain;
        case BlendMode::Opaque:
            break;
    }
    // For Opaque, all zero: no blending, and the source overwrites colour and alpha.
    return plain;
}

}  // namespace

// Needs a device that has claimed its window, for the window's format is asked here. False only if
// sprites can't be drawn to the window or to pictures; other shaders may fail without changing the
// result.
bool GPUPipelines::Create(GPUDevice& forDevice) {
    device = &forDevice;
    vertexShader = device->CreateShader(quad_vert, SDL_GPU_SHADERSTAGE_VERTEX, 0, 1);
    for (std::size_t kind = 0; kind < fragmentShaders.size(); ++kind) {
        const BuiltinShader& shader = builtinShaders[kind];
        fragmentShaders[kind] = device->CreateShader(shader.code, SDL_GPU_SHADERSTAGE_FRAGMENT,
                                                     shader.samplers, shader.uniformBlocks);
    }
    bool canDrawSprites = true;
    for (const auto target : {device->GetWindowFormat(), pictureFormat}) {
        if (!Get(PipelineKind::Sprite, BlendMode::Blend, target)) canDrawSprites = false;
        // Sprites with Blend are queued again, and so is everything twice if both formats are the
        // same. That costs nothing, as Get finds what is already made.
        for (std::size_t kind = 0; kind < fragmentShaders.size(); ++kind) {
            for (const BlendMode blend : builtinShaders[kind].blends)
                notMade.push_back({static_cast<PipelineKind>(kind), blend, target});
        }
    }
    // Packs that were registered without a device have no shader yet, and those from before a
    // Release have lost theirs.
    for (Pack& pack : packs) {
        LoadShader(pack);
    }
    return canDrawSprites;
}

// One a call spreads the work out. The result can be dropped, because Get keeps the pipeline.
void GPUPipelines::MakeNext() {
    if (notMade.empty()) return;
    const Builtin next = notMade.back();
    notMade.pop_back();
    Get(next.kind, next.blend, next.target);
}

// Must run while the device still exists, as the deleters hand their objects back to it. The packs
// keep their names and places, so numbers given out before stay valid.
void GPUPipelines::Release() {
    made.clear();
    notMade.clear();
    for (Pack& pack : packs) {
        pack.shader.reset();
    }
    for (GPUShader& shader : fragmentShaders) {
        shader.reset();
    }
    vertexShader.reset();
    device = nullptr;
}

GPUPipeline GPUPipelines::Make(SDL_GPUShader* fragment, BlendMode blend,
                               SDL_GPUTextureFormat target) const {
    const SDL_GPUVertexBufferDescription buffer = {0, sizeof(QuadVertex),
                                                   SDL_GPU_VERTEXINPUTRATE_VERTEX, 0};
    // The locations must match the inputs of the vertex shader. Each entry reads several values
    // from the named member on, so the members after it in QuadVertex must keep their order.
    // Colour bytes arrive as 0 to 1, with 255 as 1.0, while the bytes from silhouette on arrive as
    // whole numbers.
    const SDL_GPUVertexAttribute attributes[] = {
        {0, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT2, offsetof(QuadVertex, x)},
        {1, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT2, offsetof(QuadVertex, u)},
        {2, 0, SDL_GPU_VERTEXELEMENTFORMAT_UBYTE4_NORM, offsetof(QuadVertex, colour)},
        {3, 0, SDL_GPU_VERTEXELEMENTFORMAT_UBYTE4, offsetof(QuadVertex, silhouette)},
        {4, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, offsetof(QuadVertex, left)}};
    // SDL is given pointers to these local descriptions, so they must last until the pipeline is
    // created.
    const SDL_GPUColorTargetDescription colours = {target, DescribeBlend(blend)};
    SDL_GPUGraphicsPipelineCreateInfo info{};
    info.vertex_shader = vertexShader.get();
    info.fragment_shader = fragment;
    info.vertex_input_state = {&buffer, 1, attributes, std::size(attributes)};
    info.primitive_type = SDL_GPU_PRIMITIVETYPE_TRIANGLELIST;
    info.target_info.color_target_descriptions = &colours;
    info.target_info.num_color_targets = 1;
    return {SDL_CreateGPUGraphicsPipeline(device->Get(), &info), {device->Get()}};
}

// Null when there is no shader or the pipeline can't be made. The pipeline still belongs to this
// class, and the pointer is good until Release or a Reload of its pack.
SDL_GPUGraphicsPipeline* GPUPipelines::Get(PipelineKind kind, BlendMode blend,
                                           SDL_GPUTextureFormat target, std::uint16_t pack) {
    const bool custom = kind == PipelineKind::Custom;
    SDL_GPUShader* fragment = custom ? (pack != 0 ? packs[pack - 1].shader.get() : nullptr)
                                     : fragmentShaders[static_cast<std::size_t>(kind)].get();
    // Leaves before anything is stored, so a shader that is loaded later gets its chance.
    if (!fragment || !vertexShader) return nullptr;
    // Kind takes bits 0 to 7, blend 8 to 15, pack 16 to 31 and the format those from 32 on. Pack 3
    // adds 3 << 16 = 196608. Reload picks the pack out of these bits, so both must change
    // together.
    const std::uint64_t key = static_cast<std::uint64_t>(kind) |
                              static_cast<std::uint64_t>(blend) << 8 | std::uint64_t{pack} << 16 |
                              static_cast<std::uint64_t>(target) << 32;
    // A failure stays in the map as null: it is reported once and not tried again for each draw.
    const auto [found, isNew] = made.try_emplace(key);
    if (isNew) {
        found->second = Make(fragment, blend, target);
        if (!found->second) {
            PrintError("SDL_CreateGPUGraphicsPipeline failed (pipe=",
                       custom ? "custom, shader='" + packs[pack - 1].name + "'"
                              : builtinShaders[static_cast<int>(kind)].name,
                       ", blend=", blendNames[static_cast<int>(blend)], ", driver='",
                       device->GetDriver(), "', device='", device->GetName(),
                       "'): ", SDL_GetError());
        }
    }
    return found->second.get();
}

// --- Shaders of game content ---

std::uint16_t GPUPipelines::Register(const std::string& name) {
    // Numbers have 16 bits and 0 means none, which leaves 65535.
    constexpr std::size_t most = 65535;
    if (name.empty()) return 0;
    // Names that differ only in case share a number.
    const std::string lower = LowerCased(name);
    if (const auto known = numbers.find(lower); known != numbers.end()) return known->second;
    if (packs.size() >= most) {
        PrintError("User shaders: too many distinct packs (", packs.size(), "); '", lower,
                   "' draws plain");
        return 0;
    }
    // A pack gets its number even if its shader can't be loaded; Get then returns null for it. The
    // number is the count after adding, so the first pack is 1 and stands at index 0.
    LoadShader(packs.emplace_back(Pack{lower, {}, false}));
    return numbers[lower] = static_cast<std::uint16_t>(packs.size());
}

// Begins by emptying the pack, so that on any failure it is left without a shader and not with the
// old one.
void GPUPipelines::LoadShader(Pack& pack) {
    pack.shader.reset();
    pack.readsScene = false;
    const ShaderPack* file =
        device && ShaderPack::UserShadersEnabled() ? ShaderPack::Load(pack.name) : nullptr;
    if (!file) return;
    pack.readsScene = file->readsScene;
    // Bytes become whole words, and a remainder is cut off: 10 bytes give 2 words.
    std::vector<std::uint32_t> code(file->spirv.size() / sizeof(std::uint32_t));
    std::memcpy(code.data(), file->spirv.data(), code.size() * sizeof(std::uint32_t));
    // Drivers trust what they are given: a damaged shader can end the process.
    const std::string fault = code.empty() ? "No usable shader format (device formats 0x2)"
                                           : FindShaderFault(code, file->readsScene);
    if (fault.empty()) {
        // One sampler is for the sprite, and a second is there only for shaders that read the
        // scene.
        pack.shader =
            device->CreateShader(code, SDL_GPU_SHADERSTAGE_FRAGMENT, file->readsScene ? 2 : 1, 1);
    } else {
        PrintError("User shader '", pack.name, "': ", fault);
    }
    if (!pack.shader) PrintError("User shader '", pack.name, "': GPU shader creation failed");
}

// Really makes the pipeline, since a shader that loads can still be refused there. The work isn't
// lost, for Get keeps it.
bool GPUPipelines::IsUsable(std::uint16_t pack) {
    return pack != 0 && Get(PipelineKind::Custom, BlendMode::Blend, pictureFormat, pack);
}

// The number must come from Register and not be 0, as it is used as an index less one. Pipelines
// made with the old shader have to go first, or Get would go on finding them.
void GPUPipelines::Reload(std::uint16_t pack) {
    std::erase_if(made, [pack](const auto& entry) { return (entry.first >> 16 & 0xFFFF) == pack; });
    ShaderPack::Forget(packs[pack - 1].name);
    LoadShader(packs[pack - 1]);
}

void GPUPipelines::ReloadAll() {
    ShaderPack::FreeAll();
    // Counts in size_t because 16 bits would wrap from 65535 to 0 and never end with a full list.
    for (std::size_t pack = 1; pack <= packs.size(); ++pack) {
        Reload(static_cast<std::uint16_t>(pack));
    }
}

// Makes up to 8 pipelines ahead, four blend modes for two formats, so that the first draw needn't
// wait for them. Max and AlphaOnly are left to Get. Needs a device unless the pack is 0.
void GPUPipelines::Prepare(std::uint16_t pack) {
    if (pack == 0) return;
    for (const auto target : {device->GetWindowFormat(), pictureFormat}) {
        for (const BlendMode blend :
             {BlendMode::Blend, BlendMode::Add, BlendMode::Modulate, BlendMode::Opaque}) {
            Get(PipelineKind::Custom, blend, target, pack);
        }
    }
}
