#include <png.h>
#include <zlib.h>

#include <cstring>
#include <limits>
#include <new>

#include "foundation/file.h"
#include "images/bytes.h"
#include "images/image_codecs.h"
#include "images/sprite_formats.h"
#include "platform/durable_file.h"

namespace {

bool IsPictureSize(std::uint32_t width, std::uint32_t height) {
    constexpr std::uint32_t limit = LargestImageSide;
    return width >= 1 && width <= limit && height >= 1 && height <= limit;
}

}  // namespace

std::unique_ptr<std::uint32_t[]> DecodePNG(std::span<const std::uint8_t> data, std::uint32_t& width,
                                           std::uint32_t& height) {
    if (data.empty()) return nullptr;
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, data.data(), data.size())) return nullptr;
    image.format = PNG_FORMAT_RGBA;
    width = image.width;
    height = image.height;
    std::unique_ptr<std::uint32_t[]> pixels;
    if (IsPictureSize(width, height)) {
        pixels.reset(new (std::nothrow) std::uint32_t[std::size_t{width} * height]);
    }
    if (!pixels) {
        png_image_free(&image);
        return nullptr;
    }
    const auto stride = static_cast<png_int_32>(width * 4);
    if (!png_image_finish_read(&image, nullptr, pixels.get(), stride, nullptr)) return nullptr;
    return pixels;
}

bool CheckPNG(std::span<const std::uint8_t> data, std::uint32_t& width, std::uint32_t& height) {
    constexpr std::size_t signature = 8;
    constexpr std::size_t around = 12;  // a chunk's length, name and checksum
    if (data.size() < signature || png_sig_cmp(data.data(), 0, signature) != 0) return false;
    for (data = data.subspan(signature); data.size() >= around;) {
        const std::size_t size = png_get_uint_32(data.data());
        if (size > data.size() - around) return false;
        const std::uint8_t* const name = data.data() + 4;
        const std::uint8_t* const content = name + 4;
        if (crc32_z(0, name, 4 + size) != png_get_uint_32(content + size)) return false;
        if (size == 13 && std::memcmp(name, "IHDR", 4) == 0) {
            width = png_get_uint_32(content);
            height = png_get_uint_32(content + 4);
        }
        if (std::memcmp(name, "IEND", 4) == 0) return IsPictureSize(width, height);
        data = data.subspan(around + size);
    }
    return false;
}

std::vector<std::uint8_t> EncodePNG(const std::uint32_t* pixels, std::int32_t width,
                                    std::int32_t height) {
    if (!pixels || width < 1 || height < 1 || width > LargestImageSide ||
        height > LargestImageSide) {
        return {};
    }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(width);
    image.height = static_cast<png_uint_32>(height);
    image.format = PNG_FORMAT_RGBA;
    // Compressing once into the largest room that the stream can need saves a pass for its size.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::vector<std::uint8_t> stream(size);
    if (!png_image_write_to_memory(&image, stream.data(), &size, 0, pixels, 0, nullptr) ||
        size > std::numeric_limits<std::uint32_t>::max()) {
        return {};
    }
    stream.resize(size);
    stream.shrink_to_fit();
    return stream;
}

std::unique_ptr<std::uint16_t[]> ReadBMPFile(const std::string& path, std::int32_t& width,
                                             std::int32_t& height) {
    return DecodeBMP(File(path).ReadAll(), width, height);
}

bool WritePNGFile32(const std::string& path, const std::uint32_t* pixels, std::int32_t width,
                    std::int32_t height) {
    const std::vector<std::uint8_t> stream = EncodePNG(pixels, width, height);
    return !stream.empty() && ReplaceFile(path, AsText(stream));
}

std::vector<std::uint8_t> EncodeS32File(std::span<const S32Image> images) {
    if (images.empty() || images.size() > MostImagesInFile) return {};
    std::vector<std::uint8_t> headers, streams;
    AppendNumber<std::uint32_t>(headers, ImagesArePNG);
    AppendNumber(headers, static_cast<std::uint16_t>(images.size()));
    const std::uint64_t start = SpriteHeaderSize + images.size() * ImageHeaderSize;
    for (const S32Image& image : images) {
        const std::vector<std::uint8_t> stream = EncodePNG(image.pixels, image.width, image.height);
        if (stream.empty() || start + streams.size() > std::numeric_limits<std::uint32_t>::max()) {
            return {};
        }
        AppendNumber(headers, static_cast<std::uint32_t>(start + streams.size()));
        AppendNumber(headers, static_cast<std::uint16_t>(image.width));
        AppendNumber(headers, static_cast<std::uint16_t>(image.height));
        streams.insert(streams.end(), stream.begin(), stream.end());
    }
    headers.insert(headers.end(), streams.begin(), streams.end());
    return headers;
}

bool WriteS32File(const std::string& path, std::span<const S32Image> images) {
    const std::vector<std::uint8_t> file = EncodeS32File(images);
    return !file.empty() && ReplaceFile(path, AsText(file));
}
