/*
 * Checks that tinted fonts made from one picture file keep their handles while in use, measure
 * text and take up a replaced file. The first test fills the cache step by step, so its order
 * counts: which handle is given later depends on what was asked for before. The second checks the
 * key by which asset paths are compared.
 */
#include "images/font_cache.h"

#include <gtest/gtest.h>

#include "images/picture_files.h"
#include "images/shared_gallery.h"
#include "support/temporary_folder.h"

namespace {

TEST(FontCache, KeepsTheFontsThatAreInUse) {
    const TemporaryFolder folder;
    // A blank, and the characters "!" and """.
    const Drawing blank(5, 9), wide(7, 9, 0xFF0000FF), high(6, 10, 0xFF0000FF);
    folder.Write("Chars.S16", MakeS16({blank, wide, high}));
    const std::string name = folder.Path("Chars.S16");
    const auto ask = [&](std::int32_t red) {
        return FontCache::GetFont(name, red, 128, 128, 128, 128);
    };
    const std::int32_t font = ask(0);
    EXPECT_EQ(ask(0), font);
    const std::int32_t other = ask(1);
    EXPECT_NE(other, font);

    // Spacing follows the last character too: 7 + 1 + 6 + 1 = 15, and the higher of the two sets
    // the height. Tab and newline add nothing, and "x", which has no picture, counts as the blank.
    const struct {
        const char* text;
        std::uint8_t spacing;
        std::int32_t width, height;
    } cases[] = {{"!\"", 1, 15, 10}, {"!\t\n", 0, 7, 9}, {"", 1, 0, 0}, {"x", 0, 5, 9}};
    for (const auto& c : cases) {
        std::int32_t width = 0, height = 0;
        FontCache::MeasureText(true, c.text, font, width, height, c.spacing);
        EXPECT_EQ(width, c.width) << c.text;
        EXPECT_EQ(height, c.height) << c.text;
    }

    // The one that was asked for longest ago makes room.
    for (std::int32_t red = 2; red < 256; ++red)
        ask(red);
    // Reds 0 to 255 make 256 fonts and fill the cache. Asking for red 0 renews it, so red 1 is now
    // the oldest and red 256 takes over its handle.
    EXPECT_EQ(ask(0), font);
    EXPECT_EQ(ask(256), other);

    // An install replaced the file.
    const Gallery* old = FontCache::GetGallery(font);
    // Full red is 31 in 0xF800; tint 0 lowers it to 15, and 15 << 11 is 0x7800.
    EXPECT_EQ(old->GetBitmap(1)->GetPixels()[0], 0x7800);
    folder.Write("Chars.S16", MakeS16({blank, high}));
    SharedGallery::RefreshTintedGalleries("Images\\CHARS.c16");
    EXPECT_EQ(ask(0), font);
    EXPECT_EQ(FontCache::GetGallery(font)->GetCount(), 2u);
    std::filesystem::remove(folder.Path("Chars.S16"));
    // With no file to read, the refresh keeps the two pictures that the font had.
    SharedGallery::RefreshTintedGalleries("chars");
    EXPECT_EQ(FontCache::GetGallery(font)->GetCount(), 2u);
    EXPECT_THROW(FontCache::GetFont("lost.s16", 0, 0, 0, 0, 0), BasicException);
    SharedGallery::DestroyAll();
}

TEST(AssetNames, AreMatchedWithoutFoldersAndEndings) {
    // A dot in a folder's name starts no ending, and of two endings only the last goes.
    const struct {
        const char* path;
        const char* key;
    } cases[] = {{"Images\\Fonts\\Chars.C16", "chars"},
                 {"dir/sub.dir/file", "file"},
                 {"a.b.c16", "a.b"},
                 {"x/.c16", ""},
                 {"", ""}};
    for (const auto& c : cases)
        EXPECT_EQ(NormaliseAssetPath(c.path), c.key);
}

}  // namespace
