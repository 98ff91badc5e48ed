#include "images/creature_gallery.h"

#include <gtest/gtest.h>

#include "images/picture_files.h"
#include "images/shared_gallery.h"
#include "images/tint_manager.h"
#include "support/temporary_folder.h"

namespace {

constexpr int32_t Id = 4711;

class CreatureGalleryTest : public testing::Test {
protected:
    ~CreatureGalleryTest() override { SharedGallery::DestroyAll(); }

    // Part p has p % 3 + 1 pictures, each of its own size.
    static std::vector<Drawing> DrawPart(int32_t p) {
        std::vector<Drawing> pictures;
        for (int32_t i = 0; i <= p % 3; ++i) {
            Drawing picture(20 + p, 15 + i);
            picture.FillCircle(10 + i, 7, 6, 0xFF0000F8 | static_cast<uint32_t>(p) << 19);
            pictures.push_back(picture);
        }
        return pictures;
    }
    // All parts, those of the set as 32-bit files.
    void LoadParts(CreatureGallery& gallery, std::initializer_list<int32_t> wide = {}) {
        for (int32_t p = 0; p < 17; ++p) {
            Gallery& part = gallery.parts[static_cast<size_t>(p)];
            const std::string path = folder.Path("part" + std::to_string(p));
            if (std::find(wide.begin(), wide.end(), p) != wide.end()) {
                folder.Write("part" + std::to_string(p) + ".s32", MakeS32(DrawPart(p)));
                ASSERT_TRUE(part.OpenS32(path + ".s32"));
            } else {
                folder.Write("part" + std::to_string(p) + ".c16", MakeC16(DrawPart(p)));
                ASSERT_TRUE(part.OpenC16(path + ".c16"));
            }
        }
    }
    void ExpectAllParts(const Gallery& joined, const CreatureGallery::FirstImages& firstImages) {
        uint32_t image = 0;
        for (int32_t p = 0; p < 17; ++p) {
            EXPECT_EQ(firstImages[static_cast<size_t>(p)], image);
            for (const Drawing& picture : DrawPart(p)) {
                Bitmap* shown = joined.GetBitmap(image++);
                ASSERT_EQ(shown->width, picture.width);
                std::vector<uint32_t> pixels(picture.pixels.size());
                ASSERT_TRUE(shown->GetRGBA(pixels.data()));
                for (size_t i = 0; i < pixels.size(); ++i) {
                    ASSERT_EQ(RGBATo565(pixels[i]), RGBATo565(picture.pixels[i]));
                }
            }
        }
        EXPECT_EQ(joined.GetCount(), image);
    }

    TemporaryFolder folder;
    CreatureGallery::FirstImages firstImages{};
};

TEST_F(CreatureGalleryTest, JoinsThePartsStepByStep) {
    const std::string name = folder.Path("abc1.c16");
    {
        CreatureGallery gallery(folder.Path(), 2, "abc1");
        EXPECT_EQ(std::filesystem::file_size(folder.Path("abc1.creaturegallery")), 2u << 20);
        LoadParts(gallery);
        int steps = 1;
        while (!SharedGallery::CreateGallery(gallery, name, Id, firstImages, &gallery, false)) {
            ASSERT_LT(++steps, 100);
        }
        EXPECT_GT(steps, 17);
        EXPECT_TRUE(gallery.IsDone());
        EXPECT_FALSE(SharedGallery::CreateGallery(gallery, name, Id, firstImages, &gallery, true));
        // Body parts find it by a name for which there is no file.
        Gallery* joined = SharedGallery::GetGallery(name);
        EXPECT_EQ(joined->builderValue, Id);
        ExpectAllParts(*joined, firstImages);
        SharedGallery::Release(joined);
        EXPECT_EQ(SharedGallery::GetGallery(name), joined);
        const std::string file = folder.Read("abc1.creaturegallery");
        EXPECT_EQ(ReadNumber<int32_t>(AsBytes(file), 0), Id);
        EXPECT_EQ(ReadNumber<uint32_t>(AsBytes(file), 4), 2u << 20);
        EXPECT_EQ(ReadNumber<uint32_t>(AsBytes(file), 8), 3u);
    }
    EXPECT_THROW(SharedGallery::GetGallery(name), BasicException);
    EXPECT_FALSE(folder.Has("abc1.creaturegallery"));
}

TEST_F(CreatureGalleryTest, OnePartOf32BitsMakesAllOfThemSo) {
    CreatureGallery gallery(folder.Path(), 0, "../../abc");
    EXPECT_EQ(std::filesystem::file_size(folder.Path("_.._abc.creaturegallery")), 6u << 20);
    LoadParts(gallery, {0, 9});
    const std::string name = folder.Path("abc.c16");
    ASSERT_TRUE(SharedGallery::CreateGallery(gallery, name, Id, firstImages, &gallery, false));
    const Gallery* joined = SharedGallery::GetGallery(name);
    EXPECT_TRUE(joined->GetBitmap(firstImages[5])->Is32Bit());
    ExpectAllParts(*joined, firstImages);
}

TEST_F(CreatureGalleryTest, GrowsWithItsPictures) {
    CreatureGallery gallery(folder.Path(), 1, "abc");
    LoadParts(gallery);
    Drawing noise(1000, 700);
    for (size_t i = 0; i < noise.pixels.size(); ++i) {
        noise.pixels[i] = 0xFF080808 | static_cast<uint32_t>(i * 2654435761u);
    }
    folder.Write("big.c16", MakeC16({noise}));
    ASSERT_TRUE(gallery.parts[3].OpenC16(folder.Path("big.c16")));
    ASSERT_TRUE(SharedGallery::CreateGallery(gallery, folder.Path("abc.c16"), Id, firstImages,
                                             &gallery, true));
    EXPECT_EQ(std::filesystem::file_size(folder.Path("abc.creaturegallery")), 2u << 20);
    const Gallery* joined = SharedGallery::GetGallery(folder.Path("abc.c16"));
    EXPECT_EQ(joined->GetBitmap(firstImages[3])->width, 1000);

    CreatureGallery other(folder.Path(), 1, "broken");
    LoadParts(other);
    other.parts[5].broken = true;
    EXPECT_FALSE(SharedGallery::CreateGallery(other, "b", Id, firstImages, &other, true));
    EXPECT_TRUE(other.HasFailed());
}

// Overlays come from the same files, and are tinted image by image.
TEST_F(CreatureGalleryTest, PartsOfAGalleryAreTintedAnew) {
    for (const bool wide : {false, true}) {
        const std::vector<Drawing> pictures(20, Drawing(4, 4, 0xFF0000F8));
        folder.Write("a.c16", wide ? MakeS32(pictures) : MakeC16(pictures));
        Gallery gallery;
        ASSERT_TRUE(wide ? gallery.OpenS32(folder.Path("a.c16"))
                         : gallery.OpenC16(folder.Path("a.c16")));
        TintManager tint;
        tint.BuildTintTable(0, 128, 128, 128, 128);
        for (int times = 0; times < 2; ++times) {
            EXPECT_TRUE(Gallery::DecodeById({{3, &gallery}}, 3, 16, 31, tint));
        }
        EXPECT_FALSE(Gallery::DecodeById({{3, &gallery}}, 3, 20, 31, tint));
        EXPECT_FALSE(Gallery::DecodeById({{3, &gallery}}, 4, 0, 15, tint));
        for (const uint32_t i : {15u, 16u, 19u}) {
            uint32_t pixels[16] = {};
            ASSERT_TRUE(gallery.GetBitmap(i)->GetRGBA(pixels));
            // Taken off once, not once for each time.
            const uint32_t expected = i == 15 ? 0xF8 : 0x75;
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
