/*
 * Keeps textures for bitmaps and hands out the regions to draw from. Find compares a picture with
 * its bitmap; when it is out of date, Update prepares the pixels, finds a place for them on a page
 * or alone, and lets Stage queue them in memory. Upload records the queued copies, so it has to
 * come before the drawing that samples them, and EndFrame advances the count by which pages are
 * reused. FreeStorage drops a picture but keeps its record, so the next Find can bring it back.
 */
#include "display/gpu/texture_cache.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "display/console.h"

// Refers to its bitmap without owning it, so Release has to be called before the bitmap goes away.
struct GPUTextureCache::Texture : BitmapTexture {
    explicit Texture(Bitmap& bitmap) : owner(bitmap) {}

    Bitmap& owner;
    // At most one of the two. The region has a texture as long as there is one.
    AtlasPage* page = nullptr;
    GPUTexture own;
    Point corner;  // on the page
    Point size;
    // Without a texture after FreeStorage, which makes the next Find place the picture anew.
    TextureRegion region;
    int version = 0;
    std::uint64_t lastUse = 0;  // milliseconds
};

namespace {

// Both sides must be within this. With its border such a picture takes 514 pixels, so three fit
// side by side on a page of 2048.
constexpr int widestOnPage = 512;
// Repeats the pixels at the edge, so that smooth drawing never takes a neighbour's.
constexpr int border = 1;
constexpr Point whiteSide = {4, 4};

Point WithBorder(Point size) {
    return {size.x + 2 * border, size.y + 2 * border};
}

}  // namespace

// Bitmaps can outlive the cache, so their pointers to the deleted records are cleared.
GPUTextureCache::~GPUTextureCache() {
    for (Texture* texture : textures) {
        texture->owner.texture = nullptr;
        delete texture;
    }
}

bool GPUTextureCache::Open(GPUDevice& forDevice, const DisplaySettings& settings) {
    device = &forDevice;
    prepared.undither = settings.undither;
    prepared.defringe = settings.defringe;
    mipmaps = settings.fullQualityZoom;
    mostPages = settings.mostAtlasPages;
    pageSide = std::min(device->GetMaxTextureSize(), 2048);

    whiteTexture = device->CreateTexture(whiteSide, false);
    if (!whiteTexture) return false;
    // From its middle, so that every sample is white.
    white = {whiteTexture.get(), whiteSide, 0.25f, 0.25f, 0.75f, 0.75f, false};
    // Only queued here; the white pixels reach the texture with the next Upload.
    StageWhite();
    return true;
}

void GPUTextureCache::StageWhite() {
    const std::vector<std::uint32_t> pixels(std::size_t{whiteSide.x} * std::size_t{whiteSide.y},
                                            0xFFFFFFFF);
    Stage(whiteTexture.get(), {}, whiteSide, pixels.data(), false);
}

// Pictures go before pages, because FreeStorage gives each place back to its page. The records
// stay, and without a device Find returns an empty region.
void GPUTextureCache::Close() {
    ForgetPictures();
    pages.clear();
    white = {};
    whiteTexture.reset();
    transfer.reset();
    transferSize = 0;
    device = nullptr;
}

// The queues hold plain pointers to textures, so they are emptied together with the pictures. This
// also drops white pixels that still wait, as Upload has to consider.
void GPUTextureCache::ForgetPictures() {
    for (Texture* texture : textures) {
        FreeStorage(*texture);
    }
    waiting.clear();
    uploads.clear();
    withoutMipmaps.clear();
}

const TextureRegion& GPUTextureCache::Find(Bitmap& bitmap) {
    static const TextureRegion none;
    auto* texture = static_cast<Texture*>(bitmap.texture);
    if (!texture) {
        if (!device) return none;
        texture = new Texture(bitmap);
        bitmap.texture = texture;
        textures.insert(texture);
    }
    // A change of size counts as well as a change of pixels, since the place was chosen for the
    // old size.
    const bool fresh = texture->region.texture && texture->version == bitmap.changeCount &&
                       texture->size == Point{bitmap.width, bitmap.height};
    if (!fresh && !Update(*texture)) return none;
    texture->lastUse = now;
    // Marks the page as used in this frame, which keeps ReusePage from emptying it while queued
    // quads still point to it.
    if (texture->page) texture->page->lastFrame = frame;
    return texture->region;
}

bool GPUTextureCache::Update(Texture& texture) {
    Bitmap& bitmap = texture.owner;
    const std::uint64_t start = SDL_GetTicksNS();
    const std::uint32_t* pixels = device ? prepared.Prepare(bitmap, nullptr) : nullptr;
    const Point size = {bitmap.width, bitmap.height};
    const bool small = size.x <= widestOnPage && size.y <= widestOnPage;
    // A small picture that found no room on a page looks for it again.
    const bool placed = texture.region.texture && texture.size == size && (texture.page || !small);
    // Must run before the size is changed below: FreeStorage works out the rectangle on the page
    // from the old size.
    if (!placed || !pixels) FreeStorage(texture);
    if (!pixels) return false;
    if (placed) {
        ++stats.uploaded;
    } else {
        texture.size = size;
        if (!(small && PlaceOnPage(texture)) && !PlaceAlone(texture)) return false;
    }
    Stage(texture.region.texture, texture.corner, size, pixels, texture.page != nullptr);
    if (texture.region.mipmapped) withoutMipmaps.push_back(texture.region.texture);
    texture.version = bitmap.changeCount;
    stats.prepareMs += static_cast<double>(SDL_GetTicksNS() - start) / 1e6;
    return true;
}

bool GPUTextureCache::PlaceOnPage(Texture& texture) {
    Point corner;
    AtlasPage* page = FindPage(WithBorder(texture.size), corner);
    if (!page) return false;
    texture.page = page;
    // The region leaves the border out. A 30x20 picture placed at 0, 0 gets the corner 1, 1 and,
    // on a page of 2048, runs from 1/2048 to 31/2048 across.
    texture.corner = {corner.x + border, corner.y + border};
    const auto part = [page](int pixel) {
        return static_cast<float>(pixel) / static_cast<float>(page->side);
    };
    texture.region = {page->texture.get(),
                      {page->side, page->side},
                      part(texture.corner.x),
                      part(texture.corner.y),
                      part(texture.corner.x + texture.size.x),
                      part(texture.corner.y + texture.size.y),
                      false};
    return true;
}

// Tries the pages from the newest to the oldest, then a new page while the limit allows, then a
// reused one. The corner is set only on success; on null, Update falls back to PlaceAlone.
AtlasPage* GPUTextureCache::FindPage(Point size, Point& corner) {
    const auto place = [&](AtlasPage* page) {
        const std::optional<Point> found = page ? page->Place(size) : std::nullopt;
        if (found) corner = *found;
        return found.has_value();
    };
    for (std::size_t i = pages.size(); i-- > 0;) {
        if (place(pages[i].get())) return pages[i].get();
    }
    if (pages.size() < mostPages) {
        GPUTexture made = device->CreateTexture({pageSide, pageSide}, false);
        if (!made) return nullptr;
        ++stats.created;
        pages.push_back(std::make_unique<AtlasPage>(std::move(made), pageSide));
        return place(pages.back().get()) ? pages.back().get() : nullptr;
    }
    AtlasPage* reused = ReusePage();
    return place(reused) ? reused : nullptr;
}

// Empties the page that was drawn from the longest ago, unless that is this frame.
AtlasPage* GPUTextureCache::ReusePage() {
    const auto oldest =
        std::min_element(pages.begin(), pages.end(),
                         [](const auto& a, const auto& b) { return a->lastFrame < b->lastFrame; });
    if (oldest == pages.end() || (*oldest)->lastFrame >= frame) return nullptr;
    // These pictures lose their regions before the page is cleared. Otherwise their bitmaps would
    // go on drawing from places that now hold others.
    for (Texture* texture : textures) {
        if (texture->page == oldest->get()) FreeStorage(*texture);
    }
    (*oldest)->Clear();
    return oldest->get();
}

bool GPUTextureCache::PlaceAlone(Texture& texture) {
    const auto longest = static_cast<unsigned>(std::max(texture.size.x, texture.size.y));
    // A full chain down to one pixel: for a longest side of 600 this is 10 levels, 600, 300, 150
    // and so on to 1.
    const int levels = mipmaps ? static_cast<int>(std::bit_width(longest)) : 1;
    // Mipmaps are made by drawing.
    texture.own = device->CreateTexture(texture.size, levels > 1, levels);
    if (!texture.own) {
        PrintError("GPU texture creation failed (", texture.size.x, "x", texture.size.y,
                   "): ", SDL_GetError());
        return false;
    }
    ++stats.created;
    texture.corner = {};
    texture.region = {texture.own.get(), texture.size, 0, 0, 1, 1, levels > 1};
    return true;
}

void GPUTextureCache::FreeStorage(Texture& texture) {
    if (AtlasPage* page = std::exchange(texture.page, nullptr)) {
        // Has to be the rectangle that PlaceOnPage asked for, border included: corner 1, 1 and
        // size 30x20 give back 0, 0 to 32, 22.
        const Point size = WithBorder(texture.size);
        const Point corner = {texture.corner.x - border, texture.corner.y - border};
        page->Free({corner.x, corner.y, corner.x + size.x, corner.y + size.y});
    }
    // Taken off the list before the texture goes, or Upload would make mipmaps for a freed one.
    std::erase(withoutMipmaps, texture.own.get());
    texture.own.reset();
    texture.region = {};
}

void GPUTextureCache::Release(BitmapTexture*& texture) {
    auto* gone = static_cast<Texture*>(std::exchange(texture, nullptr));
    if (!gone) return;
    FreeStorage(*gone);
    textures.erase(gone);
    delete gone;
}

void GPUTextureCache::EvictIdle(std::uint64_t timeout) {
    constexpr std::uint64_t pause = 1000;
    // A timeout of 0 turns this off; otherwise it looks through the pictures at most once a
    // second.
    if (timeout == 0 || !device || now - lastEviction < pause) return;
    lastEviction = now;
    for (Texture* texture : textures) {
        if (texture->region.texture && now - texture->lastUse >= timeout) FreeStorage(*texture);
    }
    // In frame 10, an empty page last drawn from in frame 8 goes, and one from frame 9 stays.
    std::erase_if(pages, [this](const auto& page) {
        return page->users == 0 && page->lastFrame + 1 < frame;
    });
}

// --- The way to the graphics card ---

void GPUTextureCache::Stage(SDL_GPUTexture* texture, Point corner, Point size,
                            const std::uint32_t* pixels, bool withBorder) {
    // The corner is that of the picture itself, so the copy starts one pixel up and left of it and
    // is two pixels larger each way.
    const int around = withBorder ? border : 0;
    const Copy copy = {texture,
                       {corner.x - around, corner.y - around},
                       {size.x + 2 * around, size.y + 2 * around},
                       waiting.size()};
    uploads.push_back(copy);
    waiting.resize(copy.offset +
                   static_cast<std::size_t>(copy.size.x) * static_cast<std::size_t>(copy.size.y));
    // Taken after the resize, which can move the waiting pixels.
    std::uint32_t* to = waiting.data() + copy.offset;
    const auto width = static_cast<std::size_t>(size.x);
    // With a border, y runs from -1 to size.y, and the clamp repeats the first and last rows. A
    // 30x20 picture becomes 22 rows of 32 pixels.
    for (int y = -around; y < size.y + around; ++y) {
        const std::uint32_t* row =
            pixels + static_cast<std::size_t>(std::clamp(y, 0, size.y - 1)) * width;
        if (withBorder) *to++ = row[0];
        std::memcpy(to, row, width * sizeof(std::uint32_t));
        to += width;
        if (withBorder) *to++ = row[width - 1];
    }
    stats.uploadedBytes +=
        static_cast<double>((waiting.size() - copy.offset) * sizeof(std::uint32_t));
}

bool GPUTextureCache::Upload(SDL_GPUCommandBuffer* commands) {
    if (uploads.empty()) return true;
    const std::size_t size = waiting.size() * sizeof(std::uint32_t);
    constexpr std::size_t limit = std::size_t{1} << 32;
    if (size > transferSize && size < limit) {
        // Grows in powers of two, so that slightly larger frames don't each need a new buffer.
        // Above 2 GiB the next power would be 4 GiB, which doesn't fit in SDL's 32-bit size, hence
        // the cap one pixel below.
        transferSize = std::min(std::bit_ceil(size), limit - sizeof(std::uint32_t));
        transfer = device->CreateTransferBuffer(transferSize);
    }
    // Cycling lets SDL hand out other memory if an earlier frame still reads from this buffer.
    void* mapped = transfer && size <= transferSize
                       ? SDL_MapGPUTransferBuffer(device->Get(), transfer.get(), true)
                       : nullptr;
    if (!mapped) {
        PrintError("GPU transfer buffer creation failed (", size, " bytes): ", SDL_GetError());
        // Makes the next call create a buffer again. The white texture has no record in the set,
        // so its pixels are queued again by hand.
        transferSize = 0;
        ForgetPictures();
        StageWhite();
        return false;
    }
    std::memcpy(mapped, waiting.data(), size);
    SDL_UnmapGPUTransferBuffer(device->Get(), transfer.get());

    SDL_GPUCopyPass* pass = SDL_BeginGPUCopyPass(commands);
    for (const Copy& copy : uploads) {
        const auto width = static_cast<std::uint32_t>(copy.size.x);
        const auto height = static_cast<std::uint32_t>(copy.size.y);
        const SDL_GPUTextureTransferInfo from = {
            transfer.get(), static_cast<std::uint32_t>(copy.offset * sizeof(std::uint32_t)), width,
            height};
        const SDL_GPUTextureRegion to = {copy.texture,
                                         0,
                                         0,
                                         static_cast<std::uint32_t>(copy.corner.x),
                                         static_cast<std::uint32_t>(copy.corner.y),
                                         0,
                                         width,
                                         height,
                                         1};
        // No cycling here: it would lose the other pictures on the same page.
        SDL_UploadToGPUTexture(pass, &from, &to, false);
    }
    SDL_EndGPUCopyPass(pass);
    // Made from the level just filled, and after the copy pass has ended, because SDL doesn't
    // allow this inside a pass.
    for (SDL_GPUTexture* texture : withoutMipmaps) {
        SDL_GenerateMipmapsForGPUTexture(commands, texture);
    }
    waiting.clear();
    uploads.clear();
    withoutMipmaps.clear();
    return true;
}

void GPUTextureCache::EndFrame() {
    // From here on, pages drawn from in the finished frame may be reused.
    ++frame;
    for (const auto& page : pages) {
        page->EndFrame();
    }
}
