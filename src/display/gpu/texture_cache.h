#pragma once

#include <cstdint>
#include <memory>
#include <unordered_set>
#include <vector>

#include "display/display_settings.h"
#include "display/gpu/atlas_page.h"
#include "display/gpu/gpu_device.h"
#include "display/render_stats.h"
#include "display/texture_pixels.h"
#include "images/bitmap.h"

// The pictures of bitmaps on the graphics card: small ones on pages that they share, large ones in
// textures of their own. New pixels wait in memory until the frame is submitted, and then all go up
// at once.
class GPUTextureCache {
public:
    explicit GPUTextureCache(RenderStats& stats) : stats(stats) {}
    ~GPUTextureCache();
    GPUTextureCache(const GPUTextureCache&) = delete;
    GPUTextureCache& operator=(const GPUTextureCache&) = delete;

    bool Open(GPUDevice& forDevice, const DisplaySettings& settings);
    // The bitmaps keep their places here, and their pictures come back as they are drawn.
    void Close();

    // Brings the bitmap's picture up to date. A region without a texture when it can't be drawn.
    const TextureRegion& Find(Bitmap& bitmap);
    const TextureRegion& GetWhite() const { return white; }
    void Release(BitmapTexture*& texture);
    // Once in a while: gives up what was not drawn for so long. Milliseconds.
    void EvictIdle(std::uint64_t timeout);

    // Records the copies. False when there was no memory for them: all pictures go up anew.
    bool Upload(SDL_GPUCommandBuffer* commands);
    void EndFrame();

    std::uint64_t now = 0;  // milliseconds

private:
    struct Texture;
    struct Copy {
        SDL_GPUTexture* texture;
        Point corner;
        Point size;
        std::size_t offset;  // in the waiting pixels
    };

    bool Update(Texture& texture);
    bool PlaceOnPage(Texture& texture);
    bool PlaceAlone(Texture& texture);
    AtlasPage* FindPage(Point size, Point& corner);
    AtlasPage* ReusePage();
    void FreeStorage(Texture& texture);
    void Stage(SDL_GPUTexture* texture, Point corner, Point size, const std::uint32_t* pixels,
               bool withBorder);
    void StageWhite();
    void ForgetPictures();

    RenderStats& stats;
    GPUDevice* device = nullptr;
    TexturePixels prepared;
    bool mipmaps = false;
    std::size_t mostPages = 16;
    int pageSide = 2048;

    std::unordered_set<Texture*> textures;
    std::vector<std::unique_ptr<AtlasPage>> pages;
    GPUTexture whiteTexture;
    TextureRegion white;
    std::uint64_t frame = 1;
    std::uint64_t lastEviction = 0;

    std::vector<std::uint32_t> waiting;
    std::vector<Copy> uploads;
    std::vector<SDL_GPUTexture*> withoutMipmaps;
    GPUTransferBuffer transfer;
    std::size_t transferSize = 0;
};
