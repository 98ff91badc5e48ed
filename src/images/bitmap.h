#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "foundation/rect.h"
#include "images/draw_options.h"

class TintManager;
class VivarionsArchive;

// An engine's copy of a bitmap's pixels. The bitmap holds the pointer, the engine owns the texture:
// only its ReleaseTexture ends its life.
class BitmapTexture {
public:
    virtual ~BitmapTexture() = default;
};

// Owns the textures of bitmaps: the display engine.
class TextureOwner {
public:
    // Releases the texture and all that are chained behind it, and clears the pointer.
    virtual void ReleaseTexture(BitmapTexture*& texture) = 0;
    static inline TextureOwner* instance = nullptr;  // null: there are no textures

protected:
    ~TextureOwner() = default;
};

// One image of a gallery. Its pixels are either 16 bits wide, 0 being transparent, or 32 bits wide
// with an alpha channel; images/pixel.h says how.
//
// Pixels that were attached lie in a file's bytes or another buffer, which must outlive them; the
// first change copies them. 32-bit pixels may wait as a PNG stream until they are first asked for.
// Only that decoding may happen on another thread than the main one.
class Bitmap {
public:
    Bitmap() = default;
    virtual ~Bitmap();
    Bitmap(const Bitmap&) = delete;
    Bitmap& operator=(const Bitmap&) = delete;

    // Place
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::uint32_t offset = 0;  // in its sprite file
    Point position;            // where the progress screen puts it
    Point layerOffset;

    // Pixels
    bool Is32Bit() const { return is32Bit; }
    // Null for a 32-bit image. A compressed image has no such pixels either, but runs.
    const std::uint16_t* GetPixels() const { return pixels; }
    // The same, to be changed. Call Changed afterwards.
    std::uint16_t* GetOwnPixels();
    // Null for a 16-bit image, and for ever when the PNG stream is bad or of another size.
    std::uint32_t* GetDecodedPixels();
    virtual bool IsTransparentAt(std::int32_t x, std::int32_t y);
    // Fills width x height pixels, which the caller has zeroed. False when there are none.
    virtual bool GetRGBA(std::uint32_t* out, const TintParams* tint = nullptr);

    // Taking pixels, which replaces those it had
    void SetPixels(std::unique_ptr<std::uint16_t[]> own);
    void SetDecodedPixels(std::unique_ptr<std::uint32_t[]> own);
    void AttachPixels(const std::uint16_t* theirs);
    void AttachPNG(std::span<const std::uint8_t> stream);
    virtual void CopyFrom(Bitmap& source);
    // From an archive, whose pixels are 32 bits wide or 16. These throw when it is damaged.
    void ReadSize(VivarionsArchive& archive);
    void ReadPixels(VivarionsArchive& archive, bool wide);
    // The form in which the oldest worlds hold an image.
    void Read(VivarionsArchive& archive);

    // A number that only pictures with the same pixels share.
    std::uint64_t GetLook();

    // Changing pixels
    virtual void ApplyTint(const TintManager& tint);
    virtual void ConvertPixelFormat(std::int32_t from, std::int32_t to);  // PixelFormat values
    // Makes all pixels transparent, to be drawn into.
    void Clear();
    void Changed() { ++changeCount; }

    // Output
    bool SaveAsBMP(const std::string& path, const TintParams* tint = nullptr);
    bool SaveAsPNG(const std::string& path, const TintParams* tint = nullptr);

    // What the display engine keeps with an image
    std::int32_t changeCount = 0;  // a texture with another count is stale
    BitmapTexture* texture = nullptr;
    BitmapTexture* tintedTextures = nullptr;
    bool noFilter = false;  // the program has drawn into it
    struct {
        const void* pixels = nullptr;
        std::int32_t width = 0;
        std::int32_t height = 0;
        std::int32_t verdict = -1;  // 1 dithered, 0 not, -1 not looked at
    } undither;

protected:
    bool IsInside(std::int32_t x, std::int32_t y) const {
        return x >= 0 && y >= 0 && x < width && y < height;
    }
    std::size_t Area() const {
        return static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    }

private:
    std::int32_t lookCount = -1;  // the change that the look was taken after
    std::uint64_t look = 0;

    // The picture as RGBA, or null.
    std::unique_ptr<std::uint32_t[]> MakeRGBA(const TintParams* tint);

    const std::uint16_t* pixels = nullptr;
    std::unique_ptr<std::uint16_t[]> ownPixels;  // what pixels points to, unless they are attached

    std::mutex mutex;      // guards the rest
    bool is32Bit = false;  // only the main thread changes it
    bool decodeAttempted = false;
    std::span<const std::uint8_t> png;
    std::unique_ptr<std::uint32_t[]> decodedPixels;
};

// An image whose 16-bit pixels are kept as runs, so that transparent stretches cost nothing. A row
// is a sequence of tags: 0 ends it; an odd tag t is followed by t / 2 opaque pixels of any value;
// an even one stands for t / 2 transparent pixels.
class CompressedBitmap : public Bitmap {
public:
    bool IsTransparentAt(std::int32_t x, std::int32_t y) override;
    bool GetRGBA(std::uint32_t* out, const TintParams* tint = nullptr) override;
    void ApplyTint(const TintManager& tint) override;
    void ConvertPixelFormat(std::int32_t from, std::int32_t to) override;
    void CopyFrom(Bitmap& source) override;

    // The runs of all rows. Every row begins at a word of its own in them, in any order; what is
    // attached may be damaged, and whoever walks it stops at its end.
    struct Runs {
        std::span<const std::uint16_t> words;
        std::vector<std::uint32_t> rowStarts;
    };
    void AttachRuns(Runs theirs);
    // Own runs stand row behind row, with one more 0 behind the last.
    void SetRuns(std::vector<std::uint16_t> words, std::vector<std::uint32_t> rowStarts);
    void OwnRuns();
    const Runs& GetRuns() const { return runs; }
    // The words from the row's first tag on; none when there is no such row.
    std::span<const std::uint16_t> GetRow(std::int32_t y) const;

private:
    // Calls paint(x, first, count) for every opaque stretch of a row that lies inside the image.
    template <class Paint>
    void WalkRow(std::int32_t y, Paint paint) const;
    // Replaces every opaque pixel by the function's answer.
    template <class Change>
    void ChangePixels(Change change);

    Runs runs;
    std::vector<std::uint16_t> ownWords;  // what runs.words shows, unless they are attached
};
