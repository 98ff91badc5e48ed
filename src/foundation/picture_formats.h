#pragma once

#include <string>
#include <string_view>

enum class PictureCodec {
    Pixels,  // of 16 bits
    Runs,    // of such pixels
    PNGs,
    BMP  // one picture, which is cut into frames or tiles
};

// A format of the game's picture files. A new one needs a row in the table, and its codec in
// images/.
struct PictureFormat {
    enum Use { Sprites, Backgrounds, Both };

    const char* ending;
    Use use;
    PictureCodec codec;

    // These stand in for the plain ones that everybody asks for. Bodies and clothes have no others.
    constexpr bool HoldsPackedSprites() const {
        return use == Sprites && codec != PictureCodec::Pixels;
    }
};

// The best comes first: of a picture that is there in several formats, that one is shown.
inline constexpr PictureFormat pictureFormats[] = {
    {"s32", PictureFormat::Sprites, PictureCodec::PNGs},
    {"c16", PictureFormat::Sprites, PictureCodec::Runs},
    {"s16", PictureFormat::Sprites, PictureCodec::Pixels},
    {"blk32", PictureFormat::Backgrounds, PictureCodec::PNGs},
    {"blk", PictureFormat::Backgrounds, PictureCodec::Pixels},
    {"bmp", PictureFormat::Both, PictureCodec::BMP},
};

// By the ending of the name. Null when the game shows no such files.
const PictureFormat* FindPictureFormat(std::string_view fileName);
bool HasPictureCodec(std::string_view fileName, PictureCodec codec);

const char* GetSpriteEnding(PictureCodec codec);
std::string MakeSpriteFileName(const std::string& name, PictureCodec codec);
