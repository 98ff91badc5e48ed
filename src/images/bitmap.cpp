#include "images/bitmap.h"

#include <algorithm>
#include <new>
#include <utility>
#include <vector>

#include "foundation/archive.h"
#include "foundation/numbers.h"
#include "images/bytes.h"
#include "images/image_codecs.h"
#include "images/pixel.h"
#include "images/tint_manager.h"
#include "platform/durable_file.h"

namespace {

std::uint16_t (*FindConversion(std::int32_t from, std::int32_t to))(std::uint16_t) {
    if (from == RGB565 && to == RGB555) return [](std::uint16_t p) { return Convert565To555(p); };
    if (from == RGB555 && to == RGB565) return [](std::uint16_t p) { return Convert555To565(p); };
    return nullptr;
}

constexpr std::int32_t LongestStoredSide = 65535;

// Memory that is never touched costs nothing, so a damaged size fails at the end of the archive.
template <class Pixel>
std::unique_ptr<Pixel[]> ReadArray(VivarionsArchive& archive, std::size_t count) {
    std::unique_ptr<Pixel[]> pixels(new (std::nothrow) Pixel[count]);
    if (!pixels) throw VivarionsArchive::Exception("Image in archive is too large");
    archive.ReadBytes(pixels.get(), count * sizeof(Pixel));
    return pixels;
}

std::uint32_t ToRGBA(std::uint16_t pixel, const TintParams* tint) {
    const Colour c = Unpack565(pixel);
    return PackRGBA(tint ? TintColour(*tint, c) : c);
}

// A neutral tint changes nothing, though its weights alone would darken colours a little.
const TintParams* OrNone(const TintParams* tint) {
    return tint && !tint->IsNeutral() ? tint : nullptr;
}

}  // namespace

Bitmap::~Bitmap() {
    if (texture) TextureOwner::instance->ReleaseTexture(texture);
    if (tintedTextures) TextureOwner::instance->ReleaseTexture(tintedTextures);
}

std::uint16_t* Bitmap::GetOwnPixels() {
    if (pixels && !ownPixels) {
        ownPixels = std::make_unique_for_overwrite<std::uint16_t[]>(Area());
        std::copy_n(pixels, Area(), ownPixels.get());
        pixels = ownPixels.get();
    }
    return ownPixels.get();
}

std::uint32_t* Bitmap::GetDecodedPixels() {
    const std::lock_guard lock(mutex);
    if (!decodedPixels && is32Bit && !decodeAttempted) {
        decodeAttempted = true;
        std::uint32_t pngWidth = 0, pngHeight = 0;
        auto decoded = DecodePNG(png, pngWidth, pngHeight);
        if (decoded && std::int64_t{pngWidth} == width && std::int64_t{pngHeight} == height) {
            decodedPixels = std::move(decoded);
        }
    }
    return decodedPixels.get();
}

bool Bitmap::IsTransparentAt(std::int32_t x, std::int32_t y) {
    if (!IsInside(x, y)) return true;
    const std::size_t at =
        static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x);
    if (is32Bit) {
        const std::uint32_t* decoded = GetDecodedPixels();
        return !decoded || decoded[at] >> 24 == 0;
    }
    return !pixels || pixels[at] == 0;
}

std::uint64_t Bitmap::GetLook() {
    if (std::exchange(lookCount, changeCount) == changeCount) return look;
    std::vector<std::uint32_t> shown(Area());
    GetRGBA(shown.data());
    look = MixIn(static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height));
    for (const std::uint32_t pixel : shown)
        look = MixIn(look, pixel);
    return look;
}

bool Bitmap::GetRGBA(std::uint32_t* out, const TintParams* tint) {
    tint = OrNone(tint);
    if (is32Bit) {
        const std::uint32_t* decoded = GetDecodedPixels();
        if (!decoded) return false;
        if (!tint) {
            std::copy_n(decoded, Area(), out);
            return true;
        }
        for (std::size_t i = 0; i < Area(); ++i) {
            if (decoded[i] >> 24 != 0) out[i] = TintRGBA(*tint, decoded[i]);
        }
        return true;
    }
    if (!pixels) return false;
    for (std::size_t i = 0; i < Area(); ++i) {
        if (pixels[i] != 0) out[i] = ToRGBA(pixels[i], tint);
    }
    return true;
}

void Bitmap::SetPixels(std::unique_ptr<std::uint16_t[]> own) {
    SetDecodedPixels(nullptr);
    ownPixels = std::move(own);
    pixels = ownPixels.get();
}

void Bitmap::SetDecodedPixels(std::unique_ptr<std::uint32_t[]> own) {
    pixels = nullptr;
    ownPixels.reset();
    const std::lock_guard lock(mutex);
    decodedPixels = std::move(own);
    is32Bit = decodedPixels != nullptr;
    decodeAttempted = true;
    png = {};
    Changed();
}

void Bitmap::AttachPixels(const std::uint16_t* theirs) {
    SetDecodedPixels(nullptr);
    pixels = theirs;
}

void Bitmap::AttachPNG(std::span<const std::uint8_t> stream) {
    SetDecodedPixels(nullptr);
    const std::lock_guard lock(mutex);
    is32Bit = true;
    decodeAttempted = false;
    png = stream;
}

void Bitmap::CopyFrom(Bitmap& source) {
    if (&source == this) return;
    width = source.width;
    height = source.height;
    offset = source.offset;
    position = source.position;
    layerOffset = source.layerOffset;
    if (const std::uint32_t* theirs = source.GetDecodedPixels()) {
        auto copy = std::make_unique_for_overwrite<std::uint32_t[]>(Area());
        std::copy_n(theirs, Area(), copy.get());
        SetDecodedPixels(std::move(copy));
    } else if (source.pixels) {
        auto copy = std::make_unique_for_overwrite<std::uint16_t[]>(Area());
        std::copy_n(source.pixels, Area(), copy.get());
        SetPixels(std::move(copy));
    } else {
        SetPixels(nullptr);
    }
}

void Bitmap::Read(VivarionsArchive& archive) {
    archive.ReadString();
    ReadSize(archive);
    archive.ReadInt();  // whether the pixels were its own
    offset = static_cast<std::uint32_t>(archive.ReadInt());
    archive.ReadInt();
    archive.ReadInt();
    position.x = archive.ReadInt();
    position.y = archive.ReadInt();
    ReadPixels(archive, false);
}

void Bitmap::ReadSize(VivarionsArchive& archive) {
    width = archive.ReadCount(LongestStoredSide);
    height = archive.ReadCount(LongestStoredSide);
}

void Bitmap::ReadPixels(VivarionsArchive& archive, bool wide) {
    if (wide) {
        SetDecodedPixels(ReadArray<std::uint32_t>(archive, Area()));
    } else {
        SetPixels(ReadArray<std::uint16_t>(archive, Area()));
    }
}

void Bitmap::ApplyTint(const TintManager& tint) {
    if (is32Bit) {
        if (tint.IsNeutral()) return;
        std::uint32_t* decoded = GetDecodedPixels();
        if (!decoded) return;
        std::transform(decoded, decoded + Area(), decoded,
                       [&](std::uint32_t p) { return TintRGBA(tint.GetParams(), p); });
    } else if (const auto& table = tint.GetTable(); !table.empty()) {
        if (std::uint16_t* own = GetOwnPixels()) {
            std::transform(own, own + Area(), own, [&](std::uint16_t p) { return table[p]; });
        }
    }
    Changed();
}

void Bitmap::ConvertPixelFormat(std::int32_t from, std::int32_t to) {
    const auto convert = FindConversion(from, to);
    if (!convert || !pixels) return;
    std::uint16_t* own = GetOwnPixels();
    std::transform(own, own + Area(), own, convert);
    Changed();
}

void Bitmap::Clear() {
    if (std::uint32_t* decoded = GetDecodedPixels()) {
        std::fill_n(decoded, Area(), 0u);
    } else if (std::uint16_t* own = GetOwnPixels()) {
        std::fill_n(own, Area(), std::uint16_t{0});
    }
    noFilter = true;
    Changed();
}

std::unique_ptr<std::uint32_t[]> Bitmap::MakeRGBA(const TintParams* tint) {
    if (width < 1 || height < 1 || width > LargestImageSide || height > LargestImageSide) {
        return nullptr;
    }
    auto picture = std::make_unique<std::uint32_t[]>(Area());
    if (!GetRGBA(picture.get(), tint)) return nullptr;
    return picture;
}

bool Bitmap::SaveAsBMP(const std::string& path, const TintParams* tint) {
    const auto picture = MakeRGBA(tint);
    return picture && ReplaceFile(path, AsText(EncodeBMP(picture.get(), width, height)));
}

bool Bitmap::SaveAsPNG(const std::string& path, const TintParams* tint) {
    const auto picture = MakeRGBA(tint);
    return picture && WritePNGFile32(path, picture.get(), width, height);
}
