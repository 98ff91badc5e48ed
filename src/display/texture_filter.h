#pragma once

#include <cstdint>
#include <vector>

// Repairs what old 16-bit images can't say: they know only opaque and transparent pixels. Works on
// the 32-bit pixels that are about to become a texture, and keeps its memory from call to call.
class TextureFilter {
public:
    enum class Dithering { Unknown, Found };

    // Replaces checkerboards of opaque and transparent pixels, which stand for half transparency,
    // by half-transparent ones. Unless there are known to be some, it looks for them first. False
    // when nothing was changed.
    bool Undither(std::vector<std::uint32_t>& pixels, int width, int height, Dithering dithering);
    // Makes dark pixels on the outline transparent copies of the colour inside.
    void Defringe(std::vector<std::uint32_t>& pixels, int width, int height);
    // Gives transparent pixels the colour of their neighbours: smooth drawing mixes it in.
    void SpreadColours(std::vector<std::uint32_t>& pixels, int width, int height);

private:
    void FindOpaque(const std::vector<std::uint32_t>& pixels, int width, int height);
    void FindDithering(const std::vector<std::uint32_t>& pixels, int width, int height);
    bool IsDithered(int width, int height) const;
    void MarkOutside(int width, int height);

    std::vector<std::uint32_t> original;
    // One bit for each pixel, rows padded to whole words.
    std::vector<std::uint64_t> opaque;  // or partly so
    std::vector<std::uint64_t> dithered;
    std::vector<std::uint8_t> outside;
    std::vector<int> queue;
};
