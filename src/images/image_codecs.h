#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// PNG and BMP, between files and pixels. Pictures are rows from top to bottom without gaps; 32-bit
// pixels are red, green, blue, alpha in memory. Nothing here keeps state, so any thread may call
// it.

constexpr std::int32_t LargestImageSide = 16384;

// Null when it isn't a picture of 1 to LargestImageSide pixels each way. Only then are the width
// and height of no use.
std::unique_ptr<std::uint32_t[]> DecodePNG(std::span<const std::uint8_t> data, std::uint32_t& width,
                                           std::uint32_t& height);
// Whether a PNG stream is whole, by its checksums, and the picture's size if so. That takes a
// small part of the time that decoding does.
bool CheckPNG(std::span<const std::uint8_t> data, std::uint32_t& width, std::uint32_t& height);
// Empty when it fails.
std::vector<std::uint8_t> EncodePNG(const std::uint32_t* pixels, std::int32_t width,
                                    std::int32_t height);

// Pixels of RGB565 in which nothing tells transparent from black. Null when it isn't a BMP that
// this reads; a picture that is cut off is black from there on.
std::unique_ptr<std::uint16_t[]> DecodeBMP(std::span<const std::uint8_t> file, std::int32_t& width,
                                           std::int32_t& height);
// A file of 24 bits for each pixel, which has no alpha.
std::vector<std::uint8_t> EncodeBMP(const std::uint32_t* pixels, std::int32_t width,
                                    std::int32_t height);

// Between files and pixels. A file is written as a whole or not at all.
std::unique_ptr<std::uint16_t[]> ReadBMPFile(const std::string& path, std::int32_t& width,
                                             std::int32_t& height);

bool WritePNGFile32(const std::string& path, const std::uint32_t* pixels, std::int32_t width,
                    std::int32_t height);

struct S32Image {
    const std::uint32_t* pixels = nullptr;
    std::int32_t width = 0;
    std::int32_t height = 0;
};
// A sprite file of PNG streams; empty when an image can't be encoded.
std::vector<std::uint8_t> EncodeS32File(std::span<const S32Image> images);
bool WriteS32File(const std::string& path, std::span<const S32Image> images);
