#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class Gallery;

// Fonts in colours. A font is a sprite file whose image i is the character 32 + i; each colour of
// it is a tinted copy, which is dear to make. The cache keeps the 256 that were asked for last.
//
// A font is named by an index. The same font keeps its index, but may lose it to another while it
// isn't asked for: ask again whenever you draw.
class FontCache {
public:
    // Throws when there is no such file. The five values are those of a tint.
    static std::int32_t GetFont(const std::string& name, std::int32_t red, std::int32_t green,
                                std::int32_t blue, std::int32_t rotation, std::int32_t swap);
    // Null when the file holds no images, or for no font at all.
    static const Gallery* GetGallery(std::int32_t font);
    // For a line that no TextLayout breaks. Every character grows by the spacing. Changes nothing
    // unless enabled.
    static void MeasureText(bool enabled, std::string_view text, std::int32_t font,
                            std::int32_t& width, std::int32_t& height, std::uint8_t spacing);
    // For SharedGallery, which destroys the copies.
    static void Clear();
};
