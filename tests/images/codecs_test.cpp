#include <gtest/gtest.h>

#include "images/picture_files.h"
#include "support/temporary_folder.h"

namespace {

struct BMP {
    std::int32_t width = 2, height = 1;
    std::uint16_t bits = 24;
    std::uint32_t compression = 0;
    std::vector<std::uint32_t> masksOrPalette;
    std::vector<std::uint8_t> data;

    std::vector<std::uint8_t> Encode() const {
        std::vector<std::uint8_t> file{'B', 'M'};
        for (const std::uint32_t field : {0u, 0u, 0u, 40u})
            AppendNumber(file, field);
        AppendNumber(file, width);
        AppendNumber(file, height);
        AppendNumber<std::uint16_t>(file, 1);
        AppendNumber(file, bits);
        const auto colours = static_cast<std::uint32_t>(bits <= 8 ? masksOrPalette.size() : 0);
        for (const std::uint32_t field : {compression, 0u, 0u, 0u, colours, 0u}) {
            AppendNumber(file, field);
        }
        for (const std::uint32_t entry : masksOrPalette)
            AppendNumber(file, entry);
        file.insert(file.end(), data.begin(), data.end());
        return file;
    }
};

TEST(BMPFiles, AreReadInAllTheirKinds) {
    constexpr std::uint16_t red = 0xF800, green = 0x07E0, white = 0xFFFF;
    const std::vector<std::uint32_t> palette{0, 0xFFFFFF, 0xFF0000, 0x00FF00};
    const struct {
        BMP file;
        std::vector<std::uint16_t> pixels;  // none: it isn't read
    } cases[] = {
        {{2, 1, 24, 0, {}, {0, 0, 255, 0, 255, 0, 0, 0}}, {red, green}},
        // Rows are stored from the bottom up, or with a negative height from the top down.
        {{1, 2, 24, 0, {}, {0, 0, 255, 0, 0, 255, 0, 0}}, {green, red}},
        {{1, -2, 24, 0, {}, {0, 0, 255, 0, 0, 255, 0, 0}}, {red, green}},
        // What is cut off stays black.
        {{1, 2, 24, 0, {}, {0, 0, 255, 0, 0, 255}}, {0, red}},
        {{2, 1, 16, 0, {}, {0xFF, 0x7F, 0, 0x7C}}, {white, red}},
        {{2, 1, 16, 3, {0xF800, 0x7E0, 0x1F}, {0, 0xF8, 0xE0, 7}}, {red, green}},
        {{1, 1, 32, 0, {}, {0, 255, 0, 9}}, {green}},
        {{1, 1, 32, 3, {0xFF000000, 0, 0xFFFFFFFF}, {0, 0, 0, 255}}, {0xF81F}},
        {{2, 1, 1, 0, {0, 0xFFFFFF}, {0x40, 0, 0, 0}}, {0, white}},
        {{3, 1, 4, 0, palette, {0x12, 0x30, 0, 0}}, {white, red, green}},
        {{2, 1, 8, 0, palette, {3, 200, 0, 0}}, {green, 0}},
        // Runs end at the right edge; the rest of the row is skipped.
        {{3, 2, 8, 1, palette, {1, 1, 9, 2, 4, 3, 0, 0, 0, 2, 1, 0, 1, 3, 0, 1}},
         {0, green, 0, white, red, red}},
        {{3, 1, 8, 1, palette, {0, 3, 1, 2, 3, 0, 0, 1}}, {white, red, green}},
        {{3, 1, 8, 1, palette, {0, 9, 1, 2, 3, 0}}, {0, 0, 0}},
        {{3, 1, 4, 2, palette, {3, 0x12}}, {white, red, white}},
        {{3, 1, 4, 2, palette, {0, 3, 0x12, 0x30}}, {white, red, green}},
        {{2, 1, 2, 0, palette, {0, 0, 0, 0}}, {}},
        {{2, 1, 24, 3, {1, 2, 3}, {0, 0, 0, 0}}, {}},
        {{2, 1, 4, 1, palette, {0, 0, 0, 0}}, {}},
        {{16385, 1, 24, 0, {}, {0, 0, 0, 0}}, {}},
        {{1, INT32_MIN, 24, 0, {}, {0, 0, 0, 0}}, {}},
        {{0, 1, 24, 0, {}, {0, 0, 0, 0}}, {}},
        {{1, 1, 24, 0, {}, {}}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "case " << &c - cases);
        std::int32_t width = 0, height = 0;
        const auto pixels = DecodeBMP(c.file.Encode(), width, height);
        ASSERT_EQ(pixels != nullptr, !c.pixels.empty());
        if (!pixels) continue;
        EXPECT_EQ(width, c.file.width);
        EXPECT_EQ(height, std::abs(c.file.height));
        EXPECT_EQ(std::vector(pixels.get(), pixels.get() + width * height), c.pixels);
    }
}

TEST(BMPFiles, ImagesAreSavedWithPaddedRows) {
    const TemporaryFolder folder;
    Bitmap image;
    image.width = 3;
    image.height = 2;
    image.SetPixels(
        std::unique_ptr<std::uint16_t[]>(new std::uint16_t[6]{0xF800, 0, 0x7E0, 1, 2, 3}));
    ASSERT_TRUE(image.SaveAsBMP(folder.Path("a.bmp")));
    const std::string file = folder.Read("a.bmp");
    ASSERT_EQ(file.size(), 54u + 2 * 12);
    EXPECT_EQ(file.substr(66), std::string("\0\0\xFF\0\0\0\0\xFF\0\0\0\0", 12));
    image.width = 16385;
    EXPECT_FALSE(image.SaveAsBMP(folder.Path("b.bmp")));
    EXPECT_FALSE(folder.Has("b.bmp"));
}

TEST(PNGFiles, KeepTheirPixels) {
    const TemporaryFolder folder;
    Drawing picture(31, 17, 0x80FF4020);
    picture.FillCircle(10, 8, 6, 0x00123456);
    const std::string path = folder.Path("a.png");
    ASSERT_TRUE(WritePNGFile32(path, picture.pixels.data(), picture.width, picture.height));
    const std::string file = folder.Read("a.png");
    std::uint32_t width = 0, height = 0;
    const auto pixels = DecodePNG(AsBytes(file), width, height);
    ASSERT_TRUE(pixels);
    ASSERT_EQ(width, 31u);
    ASSERT_EQ(height, 17u);
    EXPECT_EQ(std::vector(pixels.get(), pixels.get() + 31 * 17), picture.pixels);

    EXPECT_FALSE(DecodePNG(AsBytes(file).first(file.size() / 2), width, height));
    EXPECT_FALSE(DecodePNG({}, width, height));
    const std::vector<std::uint32_t> wide(16385);
    EXPECT_TRUE(EncodePNG(wide.data(), 16385, 1).empty());
    EXPECT_TRUE(EncodePNG(wide.data(), -1, 1).empty());
    const S32Image images[] = {{wide.data(), 5, 5}, {nullptr, 5, 5}};
    EXPECT_FALSE(WriteS32File(folder.Path("a.s32"), images));
    EXPECT_FALSE(folder.Has("a.s32"));
    // A folder that isn't there stands for a disk that is full.
    EXPECT_FALSE(WriteS32File(folder.Path("no/a.s32"), {images, 1}));
}

}  // namespace
