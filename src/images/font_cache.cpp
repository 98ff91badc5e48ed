#include "images/font_cache.h"

#include <algorithm>
#include <array>
#include <vector>

#include "images/shared_gallery.h"
#include "images/tint_manager.h"

namespace {

struct Font {
    std::string name;
    std::array<std::int32_t, 5> tint{};
    Gallery* gallery = nullptr;
    std::uint64_t lastUse = 0;
};

constexpr std::size_t MostFonts = 256;

std::vector<Font> fonts;
std::uint64_t useCount = 0;

Gallery* MakeTintedCopy(const std::string& name, const std::array<std::int32_t, 5>& tint) {
    Gallery* copy = SharedGallery::CreatePrivateGallery(name, 0, 0);
    if (!copy) return nullptr;
    TintManager colours;
    colours.BuildTintTable(static_cast<std::int16_t>(tint[0]), static_cast<std::int16_t>(tint[1]),
                           static_cast<std::int16_t>(tint[2]), static_cast<std::uint8_t>(tint[3]),
                           static_cast<std::uint8_t>(tint[4]));
    copy->ApplyTint(colours);
    return copy;
}

}  // namespace

std::int32_t FontCache::GetFont(const std::string& name, std::int32_t red, std::int32_t green,
                                std::int32_t blue, std::int32_t rotation, std::int32_t swap) {
    const std::array tint{red, green, blue, rotation, swap};
    auto font = std::find_if(fonts.begin(), fonts.end(), [&](const Font& known) {
        return known.tint == tint && known.name == name;
    });
    if (font == fonts.end()) {
        Font added{name, tint, MakeTintedCopy(name, tint)};
        if (fonts.size() < MostFonts) {
            font = fonts.insert(font, std::move(added));
        } else {
            font = std::min_element(fonts.begin(), fonts.end(), [](const Font& a, const Font& b) {
                return a.lastUse < b.lastUse;
            });
            SharedGallery::Release(font->gallery);
            *font = std::move(added);
        }
    }
    font->lastUse = ++useCount;
    return static_cast<std::int32_t>(font - fonts.begin());
}

const Gallery* FontCache::GetGallery(std::int32_t font) {
    const auto index = static_cast<std::size_t>(font);
    return font >= 0 && index < fonts.size() ? fonts[index].gallery : nullptr;
}

void FontCache::MeasureText(bool enabled, std::string_view text, std::int32_t font,
                            std::int32_t& width, std::int32_t& height, std::uint8_t spacing) {
    if (!enabled) return;
    width = height = 0;
    const Gallery* gallery = GetGallery(font);
    if (!gallery) return;
    for (const char character : text) {
        const auto code = static_cast<std::uint8_t>(character);
        if (code < 32) continue;
        const std::uint32_t glyph = code - 32u;
        width += spacing;
        if (gallery->GetCount() == 0) continue;
        const Bitmap* image = gallery->GetBitmap(glyph < gallery->GetCount() ? glyph : 0);
        width += image->width;
        height = std::max(height, image->height);
    }
}

void FontCache::Clear() {
    fonts.clear();
}

void SharedGallery::RefreshTintedGalleries(const std::string& path) {
    const std::string key = NormaliseAssetPath(path);
    if (key.empty()) return;
    for (Font& font : fonts) {
        if (NormaliseAssetPath(font.name) != key) continue;
        try {
            if (Gallery* copy = MakeTintedCopy(font.name, font.tint)) {
                Release(font.gallery);
                font.gallery = copy;
            }
        } catch (const BasicException&) {
            // The old glyphs are better than none.
        }
    }
}
