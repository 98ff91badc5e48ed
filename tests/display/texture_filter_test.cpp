#include "display/texture_filter.h"

#include <gtest/gtest.h>

#include "images/pixel.h"

namespace {

using Pixels = std::vector<std::uint32_t>;
using Dithering = TextureFilter::Dithering;

Pixels Checkerboard(int width, int height, std::uint32_t colour) {
    Pixels pixels;
    for (int i = 0; i < width * height; ++i) {
        pixels.push_back((i / width + i % width) % 2 == 0 ? colour : 0);
    }
    return pixels;
}

void CopyInto(Pixels& pixels, int width, int left, int top, const Pixels& part, int partWidth) {
    for (std::size_t i = 0; i < part.size(); ++i) {
        const int x = left + static_cast<int>(i) % partWidth;
        const int y = top + static_cast<int>(i) / partWidth;
        pixels[static_cast<std::size_t>(y * width + x)] = part[i];
    }
}

}  // namespace

TEST(TextureFilter, TurnsCheckerboardsIntoHalfTransparency) {
    TextureFilter filter;
    // Wide enough for the neighbours in the next word of bits.
    Pixels pixels = Checkerboard(130, 4, PackRGBA({64, 128, 200}));
    const Pixels before = pixels;
    EXPECT_TRUE(filter.Undither(pixels, 130, 4, Dithering::Unknown));
    const std::uint32_t half = PackRGBA({89, 185, 255}, 0x80);
    EXPECT_EQ(pixels[0], before[0]) << "corners have too few neighbours";
    EXPECT_EQ(pixels[129], before[129]);
    for (std::size_t i = 1; i < 129; ++i) {
        EXPECT_EQ(pixels[i], half) << i;
        EXPECT_EQ(pixels[130 + i], half) << i;
    }
}

TEST(TextureFilter, LeavesPlainFiguresAlone) {
    TextureFilter filter;
    const std::uint32_t colour = PackRGBA({200, 100, 50});
    const Pixels block = Checkerboard(32, 32, colour);
    Pixels pixels(1024 * 1024);
    CopyInto(pixels, 1024, 64, 64, block, 32);
    EXPECT_FALSE(filter.Undither(pixels, 1024, 1024, Dithering::Unknown)) << "one block";
    CopyInto(pixels, 1024, 512, 320, block, 32);
    EXPECT_TRUE(filter.Undither(pixels, 1024, 1024, Dithering::Unknown)) << "two blocks";

    Pixels narrow = Checkerboard(2, 100, colour);
    EXPECT_FALSE(filter.Undither(narrow, 2, 100, Dithering::Unknown));
    Pixels solid(40 * 40);
    CopyInto(solid, 40, 5, 5, Pixels(20 * 20, colour), 20);
    EXPECT_FALSE(filter.Undither(solid, 40, 40, Dithering::Unknown));
}

TEST(TextureFilter, LightensDarkOutlines) {
    // Background, a dark edge, and the colour inside.
    constexpr int width = 5;
    Pixels pixels;
    for (int y = 0; y < 5; ++y) {
        pixels.insert(pixels.end(), {0, PackRGBA({40, 20, 10}), PackRGBA({200, 100, 50}),
                                     PackRGBA({200, 100, 50}), PackRGBA({200, 100, 50})});
    }
    TextureFilter filter;
    filter.Defringe(pixels, width, 5);
    EXPECT_EQ(pixels[2 * width + 1], PackRGBA({200, 100, 50}, 51));
    EXPECT_EQ(pixels[2 * width + 2], PackRGBA({200, 100, 50}));

    // A hole is no background.
    Pixels ring(9, PackRGBA({40, 20, 10}));
    ring[4] = 0;
    const Pixels before = ring;
    filter.Defringe(ring, 3, 3);
    EXPECT_EQ(ring, before);
}

TEST(TextureFilter, SpreadsColoursIntoTransparentPixels) {
    // Beyond the word of bits that the colours stand in.
    constexpr int width = 70;
    const std::uint32_t solid = PackRGBA({200, 100, 50}), faint = PackRGBA({0, 100, 250}, 51);
    Pixels pixels(width * 3);
    pixels[width + 63] = solid;
    pixels[width + 65] = faint;
    const Pixels before = pixels;
    TextureFilter filter;
    filter.SpreadColours(pixels, width, 3);
    EXPECT_EQ(pixels[62], PackRGBA({200, 100, 50}, 0));
    EXPECT_EQ(pixels[width + 64], PackRGBA({167, 100, 83}, 0));  // five parts to one
    EXPECT_EQ(pixels[2 * width + 66], PackRGBA({0, 100, 250}, 0));
    for (const std::size_t alone : {std::size_t{61}, std::size_t{width + 63}, std::size_t{67}}) {
        EXPECT_EQ(pixels[alone], before[alone]);
    }
}
