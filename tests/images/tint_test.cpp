/*
 * Checks the table by which a tint maps 16-bit colours, its use on images, and its way through an
 * archive. BuildTintTable turns five values into the table, and ApplyTint looks pixels up in it.
 * An archive holds the values and no table, though older layouts with one are still read.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "foundation/archive.h"
#include "images/picture_files.h"
#include "images/tint_manager.h"

namespace {

TEST(Tint, ChangesColours) {
    // 128 is neutral for all five values. Red 255 adds 127, which is 15 in five bits, so blue
    // 0x001F gains 15 << 11 and becomes 0x781F. Without any light 0x0821 ends as 1 and not 0,
    // because 0 means transparent; 0 itself stays 0.
    const struct {
        std::int16_t red, green, blue;
        std::uint8_t rotation, swap;
        std::uint16_t from, to;
    } cases[] = {
        {128, 128, 128, 129, 128, 0xFFFF, 0xFFFF},
        {255, 128, 128, 128, 128, 0x001F, 0x781F},
        {0, 0, 0, 128, 128, 0x0821, 1},
        {0, 0, 0, 128, 128, 0, 0},
        {128, 128, 128, 255, 128, 0xF800, 0x001F},
        {128, 128, 128, 128, 255, 0xF800, 0x001F},
        // 0 acts as 1: the colours turn the other way.
        {128, 128, 128, 0, 128, 0xF800, 0x07E0},
        {128, 128, 128, 1, 128, 0xF800, 0x07E0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "case " << &c - cases);
        TintManager tint;
        tint.BuildTintTable(c.red, c.green, c.blue, c.rotation, c.swap);
        ASSERT_EQ(tint.GetTable().size(), 65536u);
        EXPECT_EQ(tint.GetTable()[c.from], c.to);
    }
    TintManager tint;
    tint.BuildTintTable(128, 128, 128, 128, 128);
    // A neutral tint makes no table at first, but replaces one that exists with a table that maps
    // each colour to itself.
    EXPECT_TRUE(tint.GetTable().empty());
    tint.BuildTintTable(0, 0, 0, 128, 128);
    tint.BuildTintTable(128, 128, 128, 128, 128);
    EXPECT_EQ(tint.GetTable()[0x1234], 0x1234);
}

// One image in each way of keeping pixels, tinted alike.
TEST(Tint, IsTheSameForEveryKindOfImage) {
    Drawing picture(40, 30);
    picture.FillCircle(20, 15, 12, 0xFF4080C0);
    const std::vector<std::uint16_t> pixels = To565(picture);
    Bitmap plain, decoded;
    CutFrame(pixels.data(), 40, 30, {0, 0}, 40, 30, plain);
    CompressedBitmap runs;
    EncodeC16(plain, runs);
    Bitmap attached;
    attached.width = 40;
    attached.height = 30;
    // The image only points to these pixels and learns nothing of their size, which is why width
    // and height are set by hand. Tinting must not write to them, as the last line of the test
    // checks.
    attached.AttachPixels(pixels.data());
    TintManager tint;
    tint.BuildTintTable(200, 100, 128, 160, 90);
    const std::uint16_t expected = tint.GetTable()[pixels[15 * 40 + 20]];
    for (Bitmap* image : {&plain, &attached, static_cast<Bitmap*>(&runs)}) {
        const std::int32_t changes = image->changeCount;
        image->ApplyTint(tint);
        EXPECT_GT(image->changeCount, changes);
        std::vector<std::uint32_t> shown(1200);
        ASSERT_TRUE(image->GetRGBA(shown.data()));
        EXPECT_EQ(RGBATo565(shown[15 * 40 + 20]), expected);
        EXPECT_EQ(shown[0], 0u);
    }
    EXPECT_EQ(pixels[15 * 40 + 20], 0xC408);
}

TEST(Tint, IsSavedAsItsFiveValues) {
    TintManager tint;
    tint.BuildTintTable(200, 300, 128, 7, 128);
    std::stringstream stream;
    {
        VivarionsArchive archive(stream, 66);
        tint.Write(archive);
        // The layout of older worlds, with a table.
        archive.WriteInt(2);
        archive.WriteString("table");
        archive.WriteBytes("\1\2\3\4\5", 5);
        archive.WriteInt(3);
    }
    VivarionsArchive archive(stream);
    TintManager read;
    ASSERT_TRUE(read.Read(archive));
    // Each value is saved as one byte, so 300 comes back as 300 - 256 = 44.
    EXPECT_EQ(read.GetParams(), MakeTintParams(200, 44, 128, 7, 128));
    ASSERT_TRUE(read.Read(archive));
    EXPECT_EQ(read.GetParams(), MakeTintParams(1, 2, 3, 4, 5));
    // The 3 written last is the number of no known layout.
    EXPECT_THROW(read.Read(archive), VivarionsArchive::Exception);
}

}  // namespace
