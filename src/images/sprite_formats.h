#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "images/bitmap.h"

// Sprite and background files, as bytes.
//
// All begin with a word of flags. S16, C16 and S32 go on with a 16-bit count and the header of each
// image: its place in the file, width and height, and in C16 also the place of every row but the
// first. Backgrounds have their size in tiles before the count. Then come the pixels, runs or PNG
// streams.

enum SpriteFileFlag : std::uint32_t {
    PixelsAre565 = 1,   // clear: RGB555
    ImagesAreRuns = 2,  // C16
    ImagesArePNG = 4    // S32, and backgrounds of PNG tiles
};

constexpr std::size_t SpriteHeaderSize = 6;
constexpr std::size_t BackgroundHeaderSize = 10;
constexpr std::size_t ImageHeaderSize = 8;
constexpr std::uint32_t MostImagesInFile = 65535;
constexpr std::int32_t TileSize = 128;

// Reads the place and size of an image whose header lies in the file.
void ReadImageHeader(std::span<const std::uint8_t> file, std::size_t at, Bitmap& image);

// Reads an image header of a C16 file, checks where its rows lie, and attaches the image to them.
// Answers where the next header stands. Throws a MemoryMappedFileException.
std::size_t ReadC16Header(std::span<const std::uint8_t> file, std::size_t at,
                          CompressedBitmap& image);
// Gives an image its own copy of its runs, after checking all of them. Throws likewise.
void LoadC16Runs(std::span<const std::uint8_t> file, CompressedBitmap& image);
// Turns the runs at the image's offset into plain pixels. Throws a FileException.
void DecodeC16(std::span<const std::uint8_t> file, Bitmap& image);
// Turns plain pixels into runs.
void EncodeC16(const Bitmap& image, CompressedBitmap& runs);

// The stream of a PNG image: from its offset to the next image's, or to the end of the file. Empty
// when these make no sense.
std::span<const std::uint8_t> FindPNGStream(std::span<const std::uint8_t> file,
                                            std::uint32_t offset, std::size_t nextOffset);

// Gives an image the part of a 16-bit picture that lies under it. What reaches past the picture is
// transparent.
void CutFrame(const std::uint16_t* picture, std::int32_t pictureWidth, std::int32_t pictureHeight,
              Point corner, std::int32_t width, std::int32_t height, Bitmap& frame);

// The frames of a BMP, as a ".hed" file beside it tells.
struct SheetInfo {
    std::uint32_t frameWidth = 0;
    std::uint32_t frameHeight = 0;
    std::uint32_t frameCount = 0;  // 0: as many as it holds
};
bool ReadSheetInfo(const std::string& picture, SheetInfo& info);

// The bytes of a sprite file with these images: runs, if the flags say so, or plain pixels. Empty
// when an image has none, or when they don't fit the format.
std::vector<std::uint8_t> EncodeSpriteFile(std::uint32_t flags, std::span<Bitmap* const> images);

// Changes all 16-bit pixels of a file to the other format, each once, and leaves the rest as it is.
// The file is one that a gallery has read.
void ConvertSpriteFile(std::span<std::uint8_t> file, bool isBackground);
