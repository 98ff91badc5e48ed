/*
 * Checks the sprite and background formats from both sides: the bytes that the helpers in
 * picture_files.h write, and what Gallery shows when it reads them. Files are read with wholeFile
 * off and on, since the two ways find different faults in a damaged file. ExpectShows compares an
 * image with its drawing pixel by pixel, and LoadError reduces a failed load to one line of text.
 * Further tests cover tiles decoded by a second thread and sheets cut into frames, also after the
 * file was replaced.
 */
#include <gtest/gtest.h>

#include "foundation/mapped_file.h"
#include "images/picture_files.h"
#include "images/shared_gallery.h"
#include "support/temporary_folder.h"

namespace {

// Two pictures with transparent, opaque and black pixels, whose colours 16 bits can hold.
std::vector<Drawing> DrawPictures() {
    Drawing first(70, 40);
    first.FillCircle(20, 20, 15, 0xFF0000FF);
    // Nearly black, but not 0, which stands for transparent in 16 bits. Red 8 becomes 1 and green
    // 16 becomes 4, and both come back unchanged.
    first.FillCircle(45, 20, 10, 0xFF081008);
    Drawing second(33, 9, 0xFF00FF00);
    second.FillCircle(16, 4, 3, 0);
    return {first, second};
}

void ExpectShows(Bitmap* image, const Drawing& picture) {
    ASSERT_TRUE(image);
    ASSERT_EQ(image->width, picture.width);
    ASSERT_EQ(image->height, picture.height);
    // GetRGBA is given no length, so the sizes are compared before it fills this buffer.
    std::vector<std::uint32_t> shown(picture.pixels.size());
    ASSERT_TRUE(image->GetRGBA(shown.data()));
    EXPECT_EQ(shown, picture.pixels);
    // Goes one pixel beyond each edge, where an image must count as transparent.
    for (std::int32_t y = -1; y <= picture.height; ++y) {
        for (std::int32_t x = -1; x <= picture.width; ++x) {
            const bool inside = x >= 0 && y >= 0 && x < picture.width && y < picture.height;
            // The test for inside must come first, or the index would leave the vector in the
            // margin.
            const bool clear =
                !inside ||
                picture.pixels[static_cast<std::size_t>(y * picture.width + x)] >> 24 == 0;
            ASSERT_EQ(image->IsTransparentAt(x, y), clear) << x << ", " << y;
        }
    }
}

// The text of the exception that loading ends in, or "loaded".
std::string LoadError(const std::string& path, bool wholeFile = false, std::uint32_t first = 0) {
    try {
        const Gallery gallery(path, first, 0, wholeFile, false);
        return "loaded";
    } catch (const BasicException& error) {
        const std::string text = error.what();
        // The error may have several lines, and the last names the fault. If there is only one,
        // npos + 1 is 0 and all of it is returned.
        return text.substr(text.rfind('\n') + 1);
    }
}

std::string Words(std::initializer_list<int> words) {
    std::string bytes;
    for (const int word : words) {
        // The low byte comes first: 18 becomes 12 00 in hex. A 32-bit number is given as two
        // words, the lower half first.
        bytes += static_cast<char>(word & 0xFF);
        bytes += static_cast<char>(word >> 8);
    }
    return bytes;
}

TEST(SpriteFormats, HaveTheirBytes) {
    Drawing dot(3, 2);
    dot.At(1, 0) = 0xFFFFFFFF;
    // Flags, count, offset and size, then six pixels row by row. The offset is 6 bytes of file
    // header + 8 for the one image = 14.
    EXPECT_EQ(MakeS16({dot}), Words({1, 0, 1, 14, 0, 3, 2, 0, 0xFFFF, 0, 0, 0, 0}));
    // The place of the second row stands in the header; what follows the last pixel needs no run.
    EXPECT_EQ(MakeC16({dot}), Words({3, 0, 1, 18, 0, 3, 2, 26, 0, 2, 3, 0xFFFF, 0, 0, 0}));
    const std::string s32 = MakeS32({dot, dot});
    // Equal pictures give streams of equal length, so half of what follows the 6 + 2 * 8 = 22
    // bytes of headers is one stream.
    const int size = static_cast<int>((s32.size() - 22) / 2);
    EXPECT_EQ(s32.substr(0, 22), Words({4, 0, 2, 22, 0, 3, 2, 22 + size, 0, 3, 2}));
    EXPECT_EQ(s32.substr(22, 4), "\x89PNG");
}

TEST(SpriteFormats, ShowTheirPicturesHoweverTheyAreRead) {
    const TemporaryFolder folder;
    const std::vector<Drawing> pictures = DrawPictures();
    folder.Write("a.s16", MakeS16(pictures));
    folder.Write("a.c16", MakeC16(pictures));
    folder.Write("a.s32", MakeS32(pictures));
    for (const char* name : {"a.s16", "a.c16", "a.s32"}) {
        for (const bool wholeFile : {false, true}) {
            SCOPED_TRACE(name);
            const Gallery gallery(folder.Path(name), 0, 0, wholeFile, false);
            ASSERT_EQ(gallery.GetCount(), 2u);
            ExpectShows(gallery.GetBitmap(0), pictures[0]);
            ExpectShows(gallery.GetBitmap(1), pictures[1]);
        }
        // Five pictures are wanted from the second on, but the file has only one left, so the
        // count is cut to 1.
        const Gallery last(folder.Path(name), 1, 5, true, false);
        ASSERT_EQ(last.GetCount(), 1u);
        ExpectShows(last.GetBitmap(0), pictures[1]);
    }
}

TEST(SpriteFormats, BackgroundsAreTiledColumnByColumn) {
    const TemporaryFolder folder;
    Drawing picture(256, 384, 0xFF0000FF);
    for (std::int32_t i = 0; i < 6; ++i) {
        // The radius grows from 5 to 55 and stays within the tile, so tiles in a wrong order can't
        // pass for each other.
        picture.FillCircle(i / 3 * 128 + 64, i % 3 * 128 + 64, 10 * i + 5, 0xFF00FF00);
    }
    folder.Write("a.blk", MakeBLK(picture));
    folder.Write("b.blk", MakeBLK(picture, true));
    folder.Write("c.bmp", MakeBMP(picture));
    Drawing narrow(300, 200, 0xFFFFFFFF);
    folder.Write("d.bmp", MakeBMP(narrow));
    for (const char* name : {"a.blk", "b.blk", "c.bmp"}) {
        SCOPED_TRACE(name);
        const Gallery gallery(folder.Path(name), 0, 0, false, true);
        EXPECT_EQ(gallery.widthInTiles, 2u);
        EXPECT_EQ(gallery.heightInTiles, 3u);
        ASSERT_EQ(gallery.GetCount(), 6u);
        for (std::uint32_t i = 0; i < 6; ++i) {
            Drawing tile(128, 128, 0xFF0000FF);
            tile.FillCircle(64, 64, static_cast<std::int32_t>(10 * i + 5), 0xFF00FF00);
            ExpectShows(gallery.GetBitmap(i), tile);
        }
    }
    // 300 x 200 pixels need 3 columns and 2 rows. The last column holds 300 - 256 = 44 pixels
    // across, so in tile 4 x = 43 is the last one filled; the lower row holds 200 - 128 = 72, so
    // in tile 5 y = 72 is the first one empty.
    const Gallery gallery(folder.Path("d.bmp"), 0, 0, false, true);
    ASSERT_EQ(gallery.GetCount(), 6u);
    EXPECT_FALSE(gallery.GetBitmap(4)->IsTransparentAt(43, 127));
    EXPECT_TRUE(gallery.GetBitmap(4)->IsTransparentAt(44, 127));
    EXPECT_TRUE(gallery.GetBitmap(5)->IsTransparentAt(0, 72));
}

TEST(SpriteFormats, DamagedFilesGiveTheirErrors) {
    const TemporaryFolder folder;
    // A C16 file with one image of the given size, and runs at 14 or, with two rows, at 18.
    const auto c16 = [](int width, int height, const std::string& runs, int row1 = 20) {
        // A file with one row has no row table. With two, the second row is by default at 20,
        // right after the single end word of the first.
        std::string file = Words({3, 0, 1, height == 2 ? 18 : 14, 0, width, height});
        if (height == 2) file += Words({row1, 0});
        return file + runs;
    };
    std::string changedS32 = MakeS32({Drawing(3, 2)});
    // One bit within the PNG stream is wrong, while the headers and the length stay right.
    changedS32[changedS32.size() - 20] ^= 1;
    const struct {
        const char* name;
        // In a row of width 3 the run words 5 and 4 give two opaque and two clear pixels, one too
        // many. Row offset 21 is odd, and 24 is the end of the file: 18 bytes and three words.
        std::string file;
        // Part of the error with wholeFile off. The row table of a C16 is checked then, but faults
        // in the runs don't stop the load.
        const char* mapped;
        // Part of the error with wholeFile on. The runs are read through then, while a bad row
        // offset goes unnoticed.
        const char* copied;
    } cases[] = {
        {"a.c16", c16(3, 1, Words({5, 9, 9, 4, 0, 0})), "loaded", "C16 run exceeds row width"},
        {"a.c16", c16(3, 1, Words({5, 9, 9, 0, 7})), "loaded", "Missing C16 image terminator"},
        {"a.c16", c16(3, 1, Words({5, 9, 9, 0})), "loaded", "Truncated C16 data"},
        {"a.c16", c16(3, 1, Words({5, 9, 9})), "loaded", "Truncated C16 data"},
        {"a.c16", c16(3, 1, Words({5, 9})), "loaded", "Truncated C16 pixels"},
        {"a.c16", c16(3, 2, Words({0, 0, 0}), 21), "Invalid C16 scanline offset", "loaded"},
        {"a.c16", c16(3, 2, Words({0, 0, 0}), 24), "Invalid C16 scanline offset", "loaded"},
        {"a.c16", c16(0, 1, Words({0, 0})), "Invalid C16 scanline table", "loaded"},
        {"a.c16", Words({3, 0, 1, 14, 0, 3, 9, 0}), "Invalid C16 scanline table",
         "Truncated C16 data"},
        {"a.c16", Words({3, 0, 1, 14}), "Truncated C16 header", "The pictures of"},
        {"a.s16", Words({1, 0, 1, 14, 0, 2, 2, 1, 1, 1}), "The pictures of",
         "Truncated S16 pixels"},
        {"a.s16", Words({1, 0, 2, 14, 0, 2, 2, 1, 1, 1}), "The pictures of", "The pictures of"},
        {"a.s16", Words({1, 0}), "The pictures of", "The pictures of"},
        {"a.s32", Words({4, 0, 0}), "The pictures of", "The pictures of"},
        {"a.s32", Words({4, 0, 1, 14, 0, 1, 1, 0}), "The pictures of", "The pictures of"},
        {"a.s32", changedS32, "The pictures of", "The pictures of"},
        {"a.blk", Words({4, 0, 1, 1, 1, 18, 0, 128, 128}), "The pictures of", ""},
        {"a.blk", Words({1, 0, 1, 1, 1, 18, 0, 128, 128, 5}), "The pictures of", ""},
        {"a.blk", Words({1, 0, 1}), "The pictures of", ""},
        {"a.bmp", "BM", "The pictures of", "The pictures of"},
        {"a.png", "x", " is not a picture file", " is not a picture file"},
    };
    for (const auto& c : cases) {
        folder.Write(c.name, c.file);
        const std::string path = folder.Path(c.name);
        // Many cases share a file name, so the number tells them apart.
        SCOPED_TRACE(testing::Message() << "case " << &c - cases);
        EXPECT_NE(LoadError(path).find(c.mapped), std::string::npos) << LoadError(path);
        EXPECT_NE(LoadError(path, true).find(c.copied), std::string::npos) << LoadError(path, true);
    }
}

// Tiles are decoded by a thread of their own, also while they are shown, read again or given up.
TEST(SpriteFormats, TilesAreDecodedAheadOfNeed) {
    const TemporaryFolder folder;
    Drawing picture(1024, 1024, 0xFF0000FF);
    picture.FillCircle(512, 512, 400, 0xFF00FF00);
    folder.Write("a.blk", MakeBLK(picture, true));
    for (std::uint32_t round = 0; round < 20; ++round) {
        Gallery gallery(folder.Path("a.blk"), 0, 0, false, true);
        // The 1024 x 1024 picture has 64 tiles. They are asked for from the last one backwards,
        // none in round 0 and 57 in round 19, so the gallery is given up at different stages of
        // the decoding. Both colours are opaque, so a transparent pixel means a tile that wasn't
        // ready.
        for (std::uint32_t i = 0; i < round * 3; ++i) {
            EXPECT_FALSE(gallery.GetBitmap(63 - i)->IsTransparentAt(64, 64));
        }
        // Even rounds destroy the gallery right after use. Odd ones close and read it again first,
        // and rounds 3, 9 and 15 also make the images anew while tiles may still be in work.
        if (round % 2 == 0) continue;
        gallery.Close();
        ASSERT_TRUE(gallery.Reopen());
        EXPECT_FALSE(gallery.GetBitmap(round)->IsTransparentAt(64, 64));
        if (round % 3 == 0) gallery.MakeImages(0);
    }
}

TEST(SpriteFormats, SheetsAreCutIntoFrames) {
    const TemporaryFolder folder;
    // Frames of 40 x 40 fit twice across and twice down; the 20 columns and 10 rows left over are
    // dropped. Frames count row by row, so the green dot at (60, 20) is the middle of frame 1 and
    // the blue one at (20, 60) that of frame 2.
    Drawing sheet(100, 90, 0xFF0000FF);
    sheet.FillCircle(60, 20, 5, 0xFF00FF00);
    sheet.FillCircle(20, 60, 5, 0xFFFF0000);
    folder.Write("a.bmp", MakeBMP(sheet));
    const std::string path = folder.Path("a.bmp");
    {
        Gallery gallery(path, 0, 0, false, false);
        EXPECT_TRUE(gallery.singlePicture);
        // A frame wider than the sheet is refused, and the picture can still be cut afterwards.
        EXPECT_FALSE(gallery.CutSinglePicture(101, 10));
        EXPECT_TRUE(gallery.CutSinglePicture(40, 40));
        ASSERT_EQ(gallery.GetCount(), 4u);
        EXPECT_EQ(gallery.GetBitmap(1)->GetPixels()[20 * 40 + 20], 0x07E0);
        EXPECT_EQ(gallery.GetBitmap(2)->GetPixels()[20 * 40 + 20], 0x001F);
        // A replaced file is cut in the same way.
        gallery.Close();
        sheet.FillCircle(20, 20, 5, 0xFFFFFFFF);
        folder.Write("a.bmp", MakeBMP(sheet));
        EXPECT_TRUE(gallery.Reopen());
        ASSERT_EQ(gallery.GetCount(), 4u);
        EXPECT_EQ(gallery.GetBitmap(0)->GetPixels()[20 * 40 + 20], 0xFFFF);
        // One that can't be read leaves none.
        folder.Write("a.bmp", "damaged");
        EXPECT_FALSE(gallery.Reopen());
        EXPECT_EQ(gallery.GetCount(), 0u);
        std::filesystem::remove(path);
        EXPECT_FALSE(gallery.Reopen());
        // The cases below need a readable sheet again.
        folder.Write("a.bmp", MakeBMP(sheet));
    }
    // The .hed file beside the sheet gives the size and number of its frames. Number 0 means all
    // four, and 9 is cut to the four there are. With 3 frames and the first skipped, two are left.
    // A height of 91 on a sheet of 90, or a width of 0, leaves the picture uncut.
    const struct {
        int width, height, count;
        bool wholeFile;
        std::uint32_t first, frames;
    } cases[] = {{40, 40, 0, false, 0, 4}, {40, 40, 3, false, 0, 3}, {40, 40, 9, false, 0, 4},
                 {40, 40, 3, true, 1, 2},  {40, 91, 0, false, 0, 1}, {0, 40, 0, true, 0, 1}};
    for (const auto& c : cases) {
        folder.Write("a.hed", Words({c.width, 0, c.height, 0, c.count, 0}));
        const Gallery gallery(path, c.first, 0, c.wholeFile, false);
        EXPECT_EQ(gallery.GetCount(), c.frames);
        EXPECT_EQ(gallery.singlePicture, c.frames == 1);
    }
}

}  // namespace
