#include "images/creature_gallery.h"

#include <gtest/gtest.h>

#include <cstring>

#include "foundation/error_message.h"
#include "images/picture_files.h"
#include "images/shared_gallery.h"
#include "images/tint_manager.h"
#include "support/temporary_folder.h"

namespace {

constexpr std::int32_t Id = 4711;

class CreatureGalleryTest : public testing::Test {
protected:
    ~CreatureGalleryTest() override { SharedGallery::DestroyAll(); }

    // Part p has p % 3 + 1 pictures, each of its own size.
    static std::vector<Drawing> DrawPart(std::int32_t p) {
        std::vector<Drawing> pictures;
        for (std::int32_t i = 0; i <= p % 3; ++i) {
            Drawing picture(20 + p, 15 + i);
            picture.FillCircle(10 + i, 7, 6, 0xFF0000F8 | static_cast<std::uint32_t>(p) << 19);
            pictures.push_back(picture);
        }
        return pictures;
    }
    // All parts, those of the set as 32-bit files.
    void LoadParts(CreatureGallery& gallery, std::initializer_list<std::int32_t> wide = {}) {
        for (std::int32_t p = 0; p < 17; ++p) {
            const bool isWide = std::find(wide.begin(), wide.end(), p) != wide.end();
            const std::string name = "part" + std::to_string(p) + (isWide ? ".s32" : ".c16");
            folder.Write(name, isWide ? MakeS32(DrawPart(p)) : MakeC16(DrawPart(p)));
            gallery.TakePart(static_cast<std::size_t>(p), folder.Path(name), TintParams());
        }
    }
    void ExpectAllParts(const CreatureGallery& gallery) {
        const Gallery& joined = *gallery.GetComposite();
        const CreatureGallery::FirstImages& firstImages = gallery.GetFirstImages();
        std::uint32_t image = 0;
        for (std::int32_t p = 0; p < 17; ++p) {
            EXPECT_EQ(firstImages[static_cast<std::size_t>(p)], image);
            for (const Drawing& picture : DrawPart(p)) {
                Bitmap* shown = joined.GetBitmap(image++);
                ASSERT_EQ(shown->width, picture.width);
                std::vector<std::uint32_t> pixels(picture.pixels.size());
                ASSERT_TRUE(shown->GetRGBA(pixels.data()));
                for (std::size_t i = 0; i < pixels.size(); ++i) {
                    ASSERT_EQ(RGBATo565(pixels[i]), RGBATo565(picture.pixels[i]));
                }
            }
        }
        EXPECT_EQ(joined.GetCount(), image);
    }

    TemporaryFolder folder;
};

TEST_F(CreatureGalleryTest, JoinsThePartsStepByStep) {
    const std::string name = folder.Path("abc1.c16");
    {
        CreatureGallery gallery(folder.Path(), 2, "abc1");
        EXPECT_EQ(std::filesystem::file_size(folder.Path("abc1.creaturegallery")), 2u << 20);
        LoadParts(gallery);
        int steps = 1;
        while (!SharedGallery::CreateGallery(gallery, name, Id, false)) {
            ASSERT_LT(++steps, 100);
        }
        EXPECT_GT(steps, 17);
        EXPECT_TRUE(gallery.IsDone());
        EXPECT_FALSE(SharedGallery::CreateGallery(gallery, name, Id, true));
        // Body parts find it by a name for which there is no file.
        Gallery* joined = SharedGallery::GetGallery(name);
        EXPECT_EQ(joined->builderValue, Id);
        const std::string before = folder.Read("abc1.creaturegallery");
        ExpectAllParts(gallery);
        // A picture gets its pixels when it is first asked for.
        EXPECT_NE(folder.Read("abc1.creaturegallery"), before);
        SharedGallery::Release(joined);
        EXPECT_EQ(SharedGallery::GetGallery(name), joined);
        const std::string file = folder.Read("abc1.creaturegallery");
        EXPECT_EQ(ReadNumber<std::int32_t>(AsBytes(file), 0), Id);
        EXPECT_EQ(ReadNumber<std::uint32_t>(AsBytes(file), 4), 2u << 20);
        EXPECT_EQ(ReadNumber<std::uint32_t>(AsBytes(file), 8), 3u);
    }
    EXPECT_THROW(SharedGallery::GetGallery(name), BasicException);
    EXPECT_FALSE(folder.Has("abc1.creaturegallery"));
}

TEST_F(CreatureGalleryTest, OnePartOf32BitsMakesAllOfThemSo) {
    CreatureGallery gallery(folder.Path(), 0, "../../abc");
    EXPECT_EQ(std::filesystem::file_size(folder.Path("_.._abc.creaturegallery")), 6u << 20);
    LoadParts(gallery, {0, 9});
    const std::string name = folder.Path("abc.c16");
    ASSERT_TRUE(SharedGallery::CreateGallery(gallery, name, Id, false));
    EXPECT_TRUE(gallery.GetComposite()->GetBitmap(gallery.GetFirstImages()[5])->Is32Bit());
    ExpectAllParts(gallery);
}

// The disk may be full, or can't be written.
TEST_F(CreatureGalleryTest, NeedsNoDisk) {
    CreatureGallery gallery(folder.Path("missing/"), 1, "abc");
    LoadParts(gallery);
    ASSERT_TRUE(SharedGallery::CreateGallery(gallery, folder.Path("abc.c16"), Id, true));
    ExpectAllParts(gallery);
}

TEST_F(CreatureGalleryTest, GrowsWithItsPictures) {
    CreatureGallery gallery(folder.Path(), 1, "abc");
    LoadParts(gallery);
    Drawing noise(1000, 700);
    for (std::size_t i = 0; i < noise.pixels.size(); ++i) {
        noise.pixels[i] = 0xFF080808 | static_cast<std::uint32_t>(i * 2654435761u);
    }
    folder.Write("big.c16", MakeC16({noise}));
    gallery.TakePart(3, folder.Path("big.c16"), TintParams());
    ASSERT_TRUE(SharedGallery::CreateGallery(gallery, folder.Path("abc.c16"), Id, true));
    EXPECT_EQ(std::filesystem::file_size(folder.Path("abc.creaturegallery")), 2u << 20);
    const Gallery& joined = *gallery.GetComposite();
    Bitmap* big = joined.GetBitmap(gallery.GetFirstImages()[3]);
    std::vector<std::uint32_t> pixels(noise.pixels.size());
    ASSERT_TRUE(big->GetRGBA(pixels.data()));
    EXPECT_EQ(RGBATo565(pixels.back()), RGBATo565(noise.pixels.back()));

    folder.Write("empty.c16", MakeC16({}));
    for (const char* bad : {"none.c16", "empty.c16"}) {
        CreatureGallery other(folder.Path(), 1, "broken");
        LoadParts(other);
        other.TakePart(5, folder.Path(bad), TintParams());
        EXPECT_FALSE(SharedGallery::CreateGallery(other, "b", Id, true)) << bad;
        EXPECT_TRUE(other.HasFailed()) << bad;
    }
}

// Each creature has colours of its own, and the files of the parts stay as they are.
TEST_F(CreatureGalleryTest, PartsAreTinted) {
    CreatureGallery plain(folder.Path(), 1, "plain"), tinted(folder.Path(), 1, "tinted");
    LoadParts(plain);
    LoadParts(tinted);
    const TintParams green = MakeTintParams(0, 255, 128, 128, 128);
    tinted.TakePart(4, folder.Path("part4.c16"), green);
    ASSERT_TRUE(SharedGallery::CreateGallery(tinted, "tinted", Id, true));
    ASSERT_TRUE(SharedGallery::CreateGallery(plain, "plain", Id, true));
    const auto pixelOf = [](const CreatureGallery& gallery, std::size_t part) {
        Bitmap* image = gallery.GetComposite()->GetBitmap(gallery.GetFirstImages()[part]);
        std::vector<std::uint32_t> pixels(static_cast<std::size_t>(image->width * image->height));
        EXPECT_TRUE(image->GetRGBA(pixels.data()));
        return RGBATo565(pixels[static_cast<std::size_t>(7 * image->width + 10)]);
    };
    EXPECT_EQ(pixelOf(tinted, 4), TintPixel565(green, pixelOf(plain, 4)));
    EXPECT_NE(pixelOf(tinted, 4), pixelOf(plain, 4));
    EXPECT_EQ(pixelOf(tinted, 3), pixelOf(plain, 3));
}

// A damaged file of 32 bits has a sound one beside it. What is damaged inside ends with its file.
TEST_F(CreatureGalleryTest, TakesDamagedFilesAsFarAsTheyGo) {
    CreatureGallery gallery(folder.Path(), 1, "abc");
    LoadParts(gallery);
    folder.Write("part2.s32", "damaged");
    gallery.TakePart(2, folder.Path("part2.s32"), TintParams());
    // It may come when the other is already in use.
    folder.Write("part3.s32", "damaged");
    gallery.TakePart(3, folder.Path("part3.c16"), TintParams());
    std::string cut = MakeC16({Drawing(60, 60, 0xFF0000F8)});
    cut.resize(cut.size() - 60);
    folder.Write("cut.c16", cut);
    gallery.TakePart(16, folder.Path("cut.c16"), TintParams());
    ASSERT_TRUE(SharedGallery::CreateGallery(gallery, "abc", Id, true));
    const Gallery& joined = *gallery.GetComposite();
    for (std::uint32_t i = 0; i < joined.GetCount(); ++i) {
        const Bitmap* image = joined.GetBitmap(i);
        std::vector<std::uint32_t> pixels(static_cast<std::size_t>(image->width * image->height));
        joined.GetBitmap(i)->GetRGBA(pixels.data());
    }
    EXPECT_EQ(joined.GetBitmap(gallery.GetFirstImages()[2])->width, 22);
}

TEST_F(CreatureGalleryTest, NamesAFileOfTheOldFormat) {
    CreatureGallery gallery(folder.Path(), 1, "abc");
    LoadParts(gallery);
    folder.Write("old.c16", MakeS16(DrawPart(2)));
    const GatheredErrors errors;
    gallery.TakePart(2, folder.Path("old.c16"), TintParams());
    EXPECT_TRUE(gallery.HasFailed());
    EXPECT_NE(errors.text.find(folder.Path("old.c16")), std::string::npos) << errors.text;
}

// Other programs leave room between the headers and the pixels.
TEST_F(CreatureGalleryTest, TakesPixelsFromFarBehindTheirHeaders) {
    constexpr std::uint32_t gap = 100000;
    const Drawing line(8, 1, 0xFF0000F8);
    std::string file = MakeC16({line});
    const std::uint32_t offset = SpriteHeaderSize + ImageHeaderSize + gap;
    std::memcpy(&file[SpriteHeaderSize], &offset, sizeof offset);
    file.insert(SpriteHeaderSize + ImageHeaderSize, gap, '\0');
    folder.Write("gap.c16", file);

    CreatureGallery gallery(folder.Path(), 1, "abc");
    LoadParts(gallery);
    gallery.TakePart(0, folder.Path("gap.c16"), TintParams());
    ASSERT_TRUE(SharedGallery::CreateGallery(gallery, "abc", Id, true));
    std::vector<std::uint32_t> pixels(line.pixels.size());
    ASSERT_TRUE(gallery.GetComposite()->GetBitmap(0)->GetRGBA(pixels.data()));
    EXPECT_EQ(RGBATo565(pixels.back()), RGBATo565(line.pixels.back()));
}

// Overlays come from the same files, and are tinted image by image.
TEST_F(CreatureGalleryTest, PartsOfAGalleryAreTintedAnew) {
    for (const bool wide : {false, true}) {
        const std::vector<Drawing> pictures(20, Drawing(4, 4, 0xFF0000F8));
        folder.Write("a.c16", wide ? MakeS32(pictures) : MakeC16(pictures));
        Gallery gallery(folder.Path("a.c16"), 0, 0, false, false);
        TintManager tint;
        tint.BuildTintTable(0, 128, 128, 128, 128);
        for (int times = 0; times < 2; ++times) {
            EXPECT_TRUE(Gallery::DecodeById({{3, &gallery}}, 3, 16, 31, tint));
        }
        EXPECT_FALSE(Gallery::DecodeById({{3, &gallery}}, 3, 20, 31, tint));
        EXPECT_FALSE(Gallery::DecodeById({{3, &gallery}}, 4, 0, 15, tint));
        for (const std::uint32_t i : {15u, 16u, 19u}) {
            std::uint32_t pixels[16] = {};
            ASSERT_TRUE(gallery.GetBitmap(i)->GetRGBA(pixels));
            // Taken off once, not once for each time.
            const std::uint32_t expected = i == 15 ? 0xF8 : 0x75;
            EXPECT_NEAR(pixels[5] & 0xFF, expected, 8) << i;
        }
    }
}

TEST_F(CreatureGalleryTest, OldCacheFilesAreSwept) {
    folder.Write("a.creaturegallery", "x");
    folder.Write("b.c16", "x");
    SharedGallery::creatureGalleryDirectory = folder.Path();
    CreatureGallery::DeleteCacheFiles();
    EXPECT_FALSE(folder.Has("a.creaturegallery"));
    EXPECT_TRUE(folder.Has("b.c16"));
}

}  // namespace
