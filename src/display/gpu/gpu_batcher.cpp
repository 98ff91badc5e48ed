/*
 * Records drawing as a growing list of vertices and a list of commands that refer to it, and
 * uploads the vertices for a submission. Place, tint and shader are current settings that each new
 * quad picks up; they enter their lists only when something is drawn with them. Neighbouring quads
 * with an equal Look share one command, which keeps the number of draws low without changing their
 * order. Open has to come first, and Reset drops the recording but keeps the current settings.
 */
#include "display/gpu/gpu_batcher.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

GPUSampler CreateSampler(GPUDevice& device, bool smooth) {
    SDL_GPUSamplerCreateInfo info{};
    info.min_filter = info.mag_filter = smooth ? SDL_GPU_FILTER_LINEAR : SDL_GPU_FILTER_NEAREST;
    info.mipmap_mode =
        smooth ? SDL_GPU_SAMPLERMIPMAPMODE_LINEAR : SDL_GPU_SAMPLERMIPMAPMODE_NEAREST;
    info.address_mode_u = info.address_mode_v = info.address_mode_w =
        SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
    // The smooth sampler may use all the smaller mipmap levels, while the other one stays at the
    // full-size level.
    info.max_lod = smooth ? 1000 : 0;
    return {SDL_CreateGPUSampler(device.Get(), &info), {device.Get()}};
}

GPUBuffer CreateBuffer(GPUDevice& device, SDL_GPUBufferUsageFlags usage, std::size_t size) {
    const SDL_GPUBufferCreateInfo info = {usage, static_cast<std::uint32_t>(size), 0};
    return {SDL_CreateGPUBuffer(device.Get(), &info), {device.Get()}};
}

// Through a transfer buffer that is large enough.
bool FillBuffer(GPUDevice& device, SDL_GPUCommandBuffer* commands, SDL_GPUTransferBuffer* transfer,
                SDL_GPUBuffer* buffer, const void* data, std::size_t size) {
    // The last argument lets SDL switch to fresh memory if an earlier submission still reads the
    // old, so that its data isn't overwritten. The upload below does the same for the buffer.
    void* mapped = SDL_MapGPUTransferBuffer(device.Get(), transfer, true);
    if (!mapped) return false;
    std::memcpy(mapped, data, size);
    SDL_UnmapGPUTransferBuffer(device.Get(), transfer);
    const SDL_GPUTransferBufferLocation from = {transfer, 0};
    const SDL_GPUBufferRegion to = {buffer, 0, static_cast<std::uint32_t>(size)};
    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
    SDL_UploadToGPUBuffer(pass, &from, &to, true);
    SDL_EndGPUCopyPass(pass);
    return true;
}

}  // namespace

bool GPUBatcher::Open(GPUDevice& forDevice) {
    device = &forDevice;
    nearest = CreateSampler(*device, false);
    linear = CreateSampler(*device, true);
    Reset();
    return nearest && linear && FillIndexBuffer();
}

// Every quad is two triangles over its four corners, so one list of them serves all.
bool GPUBatcher::FillIndexBuffer() {
    std::vector<std::uint32_t> indices;
    indices.reserve(quadsPerDraw * 6);
    for (std::uint32_t quad = 0; quad < quadsPerDraw; ++quad) {
        // Corners are numbered in the order in which AddVertices puts them: top left, top right,
        // bottom left, bottom right. Quad 1 therefore gets 4, 5, 6, 6, 5, 7.
        for (const std::uint32_t corner : {0, 1, 2, 2, 1, 3}) {
            indices.push_back(4 * quad + corner);
        }
    }
    const std::size_t size = indices.size() * sizeof(std::uint32_t);
    indexBuffer = CreateBuffer(*device, SDL_GPU_BUFFERUSAGE_INDEX, size);
    const GPUTransferBuffer transfer = device->CreateTransferBuffer(size);
    // Commands are begun only when both buffers exist, so that a failure before this leaves no
    // open command buffer.
    SDL_GPUCommandBuffer* to = indexBuffer && transfer ? device->BeginCommands() : nullptr;
    return to && FillBuffer(*device, to, transfer.get(), indexBuffer.get(), indices.data(), size) &&
           SDL_SubmitGPUCommandBuffer(to);
}

void GPUBatcher::Close() {
    // Samplers and buffers are released through the device, so it has to be alive until this
    // method is done.
    Reset();
    sceneCopy = {};
    vertexBuffer.reset();
    vertexTransfer.reset();
    vertexBufferSize = 0;
    indexBuffer.reset();
    nearest.reset();
    linear.reset();
    device = nullptr;
}

void GPUBatcher::Reset() {
    // The vertices keep their memory and only the count goes back, so that the next frame needn't
    // allocate again.
    vertexCount = 0;
    commands.clear();
    places.clear();
    params.clear();
    shaders.clear();
    // There is always one block, and its entry 0 belongs to quads without a tint. Own tints start
    // at 1.
    tintBlocks.assign(1, {});
    tintsInLastBlock = 1;
    placeIsListed = shaderIsListed = readsScene = false;
    // The blocks are gone, so a tint that is still set has to be entered again by the next quad.
    tintNumber = tint ? -1 : 0;
}

// --- How quads are drawn ---

void GPUBatcher::SetPlace(const DrawPlace& wanted) {
    if (place == wanted) return;
    place = wanted;
    placeIsListed = false;
}

void GPUBatcher::SetTint(const TintParams* wanted) {
    // Only the pointer is kept and it is read when the next quad is added, so the parameters must
    // live until another tint is set. Changes made to them after that are not noticed without a
    // new call.
    tint = wanted && !wanted->IsNeutral() ? wanted : nullptr;
    tintNumber = tint ? -1 : 0;
}

void GPUBatcher::SetShader(const UserShader& wanted) {
    shader = wanted;
    // Happens even for an equal shader, so each call starts a new entry and, with it, a new draw.
    shaderIsListed = false;
}

std::uint8_t GPUBatcher::GetTintNumber() {
    if (tintNumber >= 0) return static_cast<std::uint8_t>(tintNumber);
    const std::array<float, 4> shift = {
        static_cast<float>(tint->redOffset), static_cast<float>(tint->greenOffset),
        static_cast<float>(tint->blueOffset), tint->rotation < 128 ? 1.0f : 0.0f};
    const std::array<float, 4> turn = {
        static_cast<float>(tint->rotationAmount), static_cast<float>(tint->rotationRest),
        static_cast<float>(tint->swapAmount), static_cast<float>(tint->swapRest)};
    // Only the last block is searched, as a command can refer to just one. A tint from an earlier
    // block is simply entered again.
    std::size_t number = 1;
    while (number < tintsInLastBlock &&
           (tintBlocks.back().shifts[number] != shift || tintBlocks.back().turns[number] != turn)) {
        ++number;
    }
    // The last block is full and the tint isn't in it. Commands name their block, so quads from
    // here on can't join those before.
    if (number == tintsInBlock) {
        tintBlocks.emplace_back();
        number = tintsInLastBlock = 1;
    }
    if (number == tintsInLastBlock) {
        tintBlocks.back().shifts[number] = shift;
        tintBlocks.back().turns[number] = turn;
        ++tintsInLastBlock;
    }
    tintNumber = static_cast<int>(number);
    return static_cast<std::uint8_t>(number);
}

// --- Recording ---

GPUBatcher::Look GPUBatcher::MakeLook(What what) {
    if (!placeIsListed) {
        // Only the last entry is compared: a place that was changed and put back before anything
        // was drawn is used again, while one that returns later is listed twice.
        if (places.empty() || places.back() != place) places.push_back(place);
        placeIsListed = true;
    }
    Look look;
    look.what = what;
    look.place = static_cast<std::uint32_t>(places.size() - 1);
    return look;
}

void GPUBatcher::Clear(std::uint8_t alpha) {
    Look look = MakeLook(What::Clear);
    // A clear has no quads, so this field carries its alpha. As its Look differs from that of
    // quads, the ones after it can't join those before it.
    look.params = alpha;
    commands.push_back({look, static_cast<std::uint32_t>(vertexCount), 0});
}

void GPUBatcher::AddVertices(const Quad& quad) {
    const TextureRegion& r = quad.region;
    const float width = r.right - r.left, height = r.bottom - r.top;
    // The part is given in fractions of the region. With a region from 0 to 0.5, a part at 0.5
    // with width 0.5 covers 0.25 to 0.5.
    const float left = r.left + quad.part.x * width, top = r.top + quad.part.y * height;
    const float right = left + quad.part.width * width, bottom = top + quad.part.height * height;

    float nearU = left, farU = right, nearV = top, farV = bottom;
    if (quad.flipHorizontal) std::swap(nearU, farU);
    if (quad.flipVertical) std::swap(nearV, farV);
    // For a flipped quad the span is negative, so the same formulas still widen outwards. From 0.6
    // to 0.2 with margins of 0.25 it becomes 0.7 to 0.1. Margins therefore belong to the sides on
    // the screen, not to those of the image.
    const float spanU = farU - nearU, spanV = farV - nearV;
    nearU -= quad.marginLeft * spanU;
    farU += quad.marginRight * spanU;
    nearV -= quad.marginTop * spanV;
    farV += quad.marginBottom * spanV;

    const FloatRect& to = quad.to;
    const float x1 = to.x - quad.marginLeft * to.width, y1 = to.y - quad.marginTop * to.height;
    const float x2 = to.x + to.width + quad.marginRight * to.width;
    const float y2 = to.y + to.height + quad.marginBottom * to.height;

    const std::uint8_t silhouette = quad.silhouette ? 1 : 0, tintOfQuad = GetTintNumber();
    // Vertices come in fours and the sizes are multiples of four, so comparing for equality is
    // enough and the four writes below always fit.
    if (vertexCount == vertices.size())
        vertices.resize(std::max<std::size_t>(vertexCount * 2, 4096));
    QuadVertex* corner = &vertices[vertexCount];
    vertexCount += 4;
    // Each corner also carries the bounds of the part without its margins, since the coordinates
    // may now reach beyond them.
    const auto put = [&](float x, float y, float u, float v) {
        *corner++ = {x,          y,      u,    v,   quad.colour, silhouette,
                     tintOfQuad, {0, 0}, left, top, right,       bottom};
    };
    if (quad.sine == 0 && quad.cosine == 1) {
        put(x1, y1, nearU, nearV);
        put(x2, y1, farU, nearV);
        put(x1, y2, nearU, farV);
        put(x2, y2, farU, farV);
        return;
    }
    // The turn is around the middle of the quad without margins, so that uneven margins don't
    // shift the image. As y grows downwards, a positive sine turns it clockwise.
    const float middleX = to.x + to.width / 2, middleY = to.y + to.height / 2;
    const auto putTurned = [&](float x, float y, float u, float v) {
        const float fromX = x - middleX, fromY = y - middleY;
        put(middleX + fromX * quad.cosine - fromY * quad.sine,
            middleY + fromX * quad.sine + fromY * quad.cosine, u, v);
    };
    putTurned(x1, y1, nearU, nearV);
    putTurned(x2, y1, farU, nearV);
    putTurned(x1, y2, nearU, farV);
    putTurned(x2, y2, farU, farV);
}

void GPUBatcher::Append(const Look& look) {
    // A shader that looks at the scene has to see the quad before it.
    const bool alone = look.kind == PipelineKind::Custom && !shader.forBackground &&
                       pipelines.ReadsScene(shader.pack);
    // Only the last command can take the quad: its vertices directly follow, and joining an
    // earlier one would change what covers what. The vertices must be added before this is called.
    if (!alone && !commands.empty() && commands.back().look == look) {
        ++commands.back().quads;
        return;
    }
    commands.push_back({look, static_cast<std::uint32_t>(vertexCount - 4), 1});
}

void GPUBatcher::Add(const Quad& quad) {
    // Checked before any vertex is added, as vertices without a command would be counted into the
    // next quads.
    if (!quad.region.texture) return;
    AddVertices(quad);
    Look look = MakeLook(What::Quads);
    look.blend = quad.blend;
    look.filter = quad.filter;
    look.shrinksSmoothly = shrinksSmoothly;
    if (look.filter == ScaleMethod::PixelArt || look.shrinksSmoothly) {
        look.kind = PipelineKind::ScaledSprite;
    }
    // Read after AddVertices, which may have opened a new block for this quad's tint.
    look.tints = static_cast<std::uint32_t>(tintBlocks.size() - 1);
    look.texture = quad.region.texture;
    look.textureSize = quad.region.size;
    if (shader.pack != 0) {
        if (!shaderIsListed) shaders.push_back(shader);
        shaderIsListed = true;
        // Replaces the choice made above, so a sprite with its own shader doesn't use the scaling
        // pipeline.
        look.kind = PipelineKind::Custom;
        look.params = static_cast<std::uint32_t>(shaders.size() - 1);
        // Stays true until Reset; SubmitFrame asks for it to decide whether the frame needs the
        // scene texture.
        readsScene = readsScene || pipelines.ReadsScene(shader.pack);
    }
    Append(look);
}

void GPUBatcher::AddEffect(PipelineKind kind, BlendMode blend, const FloatRect& to,
                           const Params& with, const TextureRegion& picture, bool smooth) {
    Quad quad;
    quad.region = picture;
    quad.to = to;
    AddVertices(quad);
    Look look = MakeLook(What::Quads);
    look.kind = kind;
    look.blend = blend;
    look.filter = smooth ? ScaleMethod::Linear : ScaleMethod::Nearest;
    look.texture = picture.texture;
    look.textureSize = picture.size;
    look.params = static_cast<std::uint32_t>(params.size());
    params.push_back(with);
    // Doesn't go through Append, because each effect has parameters of its own and could never be
    // joined. A picture without a texture is accepted here, unlike in Add.
    commands.push_back({look, static_cast<std::uint32_t>(vertexCount - 4), 1});
}

void GPUBatcher::MarkScene(const FloatRect& area, std::uint8_t alpha) {
    Quad quad;
    quad.region = textures.GetWhite();
    quad.to = area;
    // Widened before the shift, since 255 moved by 24 bits doesn't fit into an int. The colour is
    // otherwise zero, and the blend mode is the one for alpha alone.
    quad.colour = std::uint32_t{alpha} << 24;
    AddVertices(quad);
    Look look = MakeLook(What::SceneMark);
    look.blend = BlendMode::AlphaOnly;
    look.texture = quad.region.texture;
    look.textureSize = quad.region.size;
    commands.push_back({look, static_cast<std::uint32_t>(vertexCount - 4), 1});
}

bool GPUBatcher::UploadVertices(SDL_GPUCommandBuffer* to) {
    constexpr std::size_t least = 65536, limit = std::size_t{1} << 32;
    const std::size_t size = vertexCount * sizeof(QuadVertex);
    if (size == 0) return true;
    // SDL_SetError returns false, so this both reports the reason and fails. SDL takes buffer
    // sizes in 32 bits.
    if (size >= limit) return SDL_SetError("GPU vertex buffer request exceeds 4 GiB");
    if (size > vertexBufferSize) {
        // Rounding up to a power of two means that slowly growing frames rarely need new buffers:
        // 100000 bytes get 131072. Above 2 GiB the next power would no longer fit into 32 bits,
        // hence the upper bound.
        vertexBufferSize = std::clamp(std::bit_ceil(size), least, limit - sizeof(QuadVertex));
        vertexBuffer = CreateBuffer(*device, SDL_GPU_BUFFERUSAGE_VERTEX, vertexBufferSize);
        vertexTransfer = device->CreateTransferBuffer(vertexBufferSize);
    }
    if (vertexBuffer && vertexTransfer &&
        FillBuffer(*device, to, vertexTransfer.get(), vertexBuffer.get(), vertices.data(), size)) {
        return true;
    }
    // Forgets the size, so that the next upload makes both buffers anew instead of relying on ones
    // that may be missing.
    vertexBufferSize = 0;
    return false;
}
