/*
 * Exercises entity images on small galleries written to a temporary game folder. The pictures
 * differ in width, so the width of an image tells which picture it shows, and their clear corner
 * tells how it is turned or whether its pixels survived. Tables of cases cover poses, animations,
 * overlays and clicks. The later tests pass images through an archive in memory, for several world
 * versions and dialects, and compare what comes back, including clones that carry their own
 * pixels.
 */
#include "display/entity_image.h"

#include <gtest/gtest.h>

#include <functional>
#include <sstream>

#include "display/cloned_entity_image.h"
#include "display/main_camera.h"
#include "foundation/this_game.h"
#include "images/picture_files.h"
#include "images/pixel.h"
#include "images/shared_gallery.h"
#include "images/tint_manager.h"
#include "support/game_folder.h"

namespace {

using Frames = std::vector<std::uint8_t>;

// Gives each test a game folder with the same drawings as 16-bit and 32-bit galleries, and helpers
// that save an image to a string and load it again.
class EntityImageTest : public testing::Test {
protected:
    EntityImageTest() {
        // Image i is 10 + i wide and 20 high, and solid but for its top-left quarter.
        for (std::int32_t i = 0; i < 8; ++i) {
            Drawing picture(10 + i, 20, 0xFF0000FF);
            for (std::int32_t y = 0; y < 10; ++y) {
                for (std::int32_t x = 0; x < 5; ++x)
                    picture.At(x, y) = 0;
            }
            pictures.push_back(picture);
        }
        // The tests open this file as body.c16 as well, so they also depend on names being found
        // whatever their case.
        folder.Write("Body.C16", MakeC16(pictures));
        folder.Write("body32.s32", MakeS32(pictures));
        folder.Write("hat.s16", MakeS16({pictures[0], pictures[1]}));
    }
    // The camera and the shared galleries are global and would otherwise carry over into the next
    // test.
    ~EntityImageTest() override {
        MainCamera::Destroy();
        SharedGallery::DestroyAll();
    }

    FilePath File(const std::string& name) const { return FilePath(folder.Path(name), -1); }

    template <class Image>
    static std::string Save(Image& image, int version) {
        std::stringstream stream;
        VivarionsArchive archive(stream, version);
        archive.WriteObject(&image);
        // The archive has to be finished before the text is taken from the stream.
        archive.Finish();
        return stream.str();
    }
    // The version isn't passed, as the archive finds it in the saved data. The object may be of a
    // class derived from Image, as OldWorldsHoldATintAsPixels shows. The caller owns it.
    template <class Image = EntityImage>
    static std::unique_ptr<Image> Load(const std::string& saved) {
        std::stringstream stream(saved);
        VivarionsArchive archive(stream);
        return std::unique_ptr<Image>(archive.ReadObject<Image>());
    }

    GameFolder folder;
    std::vector<Drawing> pictures;
};

// The picture shown is first + base + pose, and its width is 10 more than that: 2 + 1 + 2 gives
// 15. Standard refuses a base or pose that reaches the count or leaves the file. In the case with
// 6 and 9 the count would allow picture 8, but the file ends at 7. Village goes past the count, so
// 2 + 1 + 3 gives 16, and what lies beyond the file appears as picture 0, 10 wide.
TEST_F(EntityImageTest, PosesCountFromTheBase) {
    using enum Dialect;
    const struct {
        Dialect dialect;
        std::uint32_t first, count, base;
        std::int32_t pose;
        bool baseTaken, poseTaken;
        std::int32_t width;  // of the image that is shown in the end
    } cases[] = {
        {Standard, 2, 4, 1, 2, true, true, 15},  {Standard, 2, 4, 1, 3, true, false, 12},
        {Standard, 2, 4, 4, 0, false, true, 12}, {Standard, 2, 4, 1, -1, true, false, 12},
        {Standard, 6, 9, 1, 1, true, false, 16}, {Village, 2, 4, 1, 3, true, true, 16},
        {Village, 2, 4, 4, 5, true, true, 10},   {DirectDisplay, 9, 0, 0, 0, true, true, 10},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "case " << &c - cases);
        thisGame.dialect = c.dialect;
        EntityImage image(File("body.c16"), c.count, 5, 100, 200, c.first);
        // A new base alone doesn't change the picture. In the second case base 1 is taken but the
        // pose is refused, and the width stays 12, that of the first picture.
        EXPECT_EQ(image.SetBase(c.base), c.baseTaken);
        EXPECT_EQ(image.SetPose(c.pose), c.poseTaken);
        EXPECT_EQ(image.GetWidth(), c.width);
        if (c.poseTaken && c.baseTaken) {
            EXPECT_EQ(image.GetPose(), c.pose);
        }
    }
}

// A 255 ends the frames and makes them repeat, from the start or from the index in the byte after
// it. So {1, 2, 3, 255, 1} goes back to the frame at index 1 and runs 1, 2, 3, 2, 3. An index past
// the frames is bad, and so is pose 8 in a gallery of eight. Without a 255 the last frame stays. A
// hundred frames still run, while 101 pass the check but leave the pose alone.
TEST_F(EntityImageTest, AnimationsRunAndRepeat) {
    const struct {
        Frames frames;
        std::uint8_t rate;
        bool good;
        std::vector<std::int32_t> poses;  // after each tick
    } cases[] = {
        {{1, 2, 255}, 1, true, {1, 2, 1, 2, 1}},
        {{1, 2, 255, 0}, 1, true, {1, 2, 1, 2, 1}},
        {{1, 2, 3, 255, 1}, 1, true, {1, 2, 3, 2, 3, 2}},
        {{1, 255, 5}, 1, false, {}},
        {{3, 4}, 3, true, {0, 0, 3, 3, 3, 4, 4, 4, 4}},
        {{1, 8}, 1, false, {}},
        {{255, 1}, 1, true, {0, 0}},
        {{}, 1, true, {0, 0}},
        {Frames(101, 99), 1, true, {0, 0}},
        {Frames(100, 1), 1, true, {1, 1}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "case " << &c - cases);
        EntityImage image(File("body.c16"), 0, 5, 0, 0, 0);
        EXPECT_EQ(image.CheckAnimation(c.frames), c.good);
        image.SetFrameRate(c.rate);
        // A rate of 0 is ignored. The case with rate 3 still changes its pose on each third tick
        // only.
        image.SetFrameRate(0);
        image.SetAnimation(c.frames);
        for (const std::int32_t pose : c.poses) {
            image.StepAnimation();
            EXPECT_EQ(image.GetPose(), pose);
        }
    }
    // A base from which the running animation would leave the gallery is refused.
    EntityImage image(File("body.c16"), 0, 5, 0, 0, 0);
    // The highest pose of this animation is 2. From base 5 it reaches picture 7, the last one, and
    // from base 6 it would need picture 8.
    image.SetAnimation(Frames{1, 2, 255});
    EXPECT_TRUE(image.SetBase(5));
    EXPECT_FALSE(image.SetBase(6));
    EXPECT_EQ(image.GetBase(), 5);
}

// The picture below is number 3, 13 wide. Refused are a picture the overlay gallery lacks, a layer
// outside 0 to 3, and a gallery whose file doesn't exist.
TEST_F(EntityImageTest, OverlaysLieOnFourLayers) {
    EntityImage image(File("body.c16"), 0, 5, 0, 0, 3);
    image.SetOverlayGallery(File("hat.s16"), 7);
    image.SetOverlayGallery(File("lost.s16"), 8);
    const struct {
        std::uint32_t image;
        std::int32_t layer, id;
        bool shown;
    } cases[] = {{1, 2, 7, true},   {2, 2, 7, false}, {0, 4, 7, false},
                 {0, -1, 7, false}, {0, 1, 8, false}, {EntityImage::NoImage, 0, 7, false}};
    for (const auto& c : cases) {
        EXPECT_EQ(image.SetOverlayImage(c.image, c.layer, c.id), c.shown);
        EXPECT_EQ(image.GetWidth(), 13);
        // The first case fills layer 2, and the refused ones leave it as it is, even the second,
        // which names the same layer. NoImage clears it although it is passed with layer 0.
        EXPECT_EQ(image.GetSprite().layers[2].shown, c.image != EntityImage::NoImage);
    }
    // On the lowest layer an overlay replaces the picture.
    EXPECT_TRUE(image.SetOverlayImage(1, 0, 7));
    EXPECT_EQ(image.GetWidth(), 11);
    // Another gallery of the same id takes the first one's images along.
    image.SetOverlayGallery(File("body.c16"), 7);
    // The overlay on layer 0 came from the gallery that was replaced, so no bitmap is left there,
    // and with its last user gone the file is unloaded.
    EXPECT_FALSE(image.GetSprite().GetBitmap());
    EXPECT_FALSE(SharedGallery::IsGalleryLoaded(folder.Path("hat.s16")));
}

TEST_F(EntityImageTest, APictureIsCutIntoFrames) {
    folder.Write("sheet.bmp", MakeBMP(Drawing(100, 90, 0xFF0000FF)));
    EntityImage image(File("sheet.bmp"), 0, 5, 0, 0, 0);
    // A side of 0 cuts nothing, and the picture stays 100 wide. Frames of 40 by 40 then fit twice
    // across and twice down, and the rest of 20 by 10 is dropped.
    image.SetDefaultSize(0, 10);
    EXPECT_EQ(image.GetWidth(), 100);
    image.SetDefaultSize(40, 40);
    EXPECT_EQ(image.GetWidth(), 40);
    EXPECT_EQ(image.GetGalleryCount(), 4u);
    // Whoever shows the same file later takes over the frames.
    EntityImage other(File("sheet.bmp"), 0, 5, 0, 0, 0);
    EXPECT_TRUE(other.SetPose(3));
    EXPECT_EQ(other.GetHeight(), 40);
}

// HitTest answers true where the point meets nothing drawn and false on a solid pixel, so the
// misses are the points expected to be true. An image without a gallery gives true as well.
TEST_F(EntityImageTest, ClicksHitWhatIsDrawn) {
    // Each case starts with a fresh image, so that the changes don't add up.
    const auto make = [&] {
        return std::make_unique<EntityImage>(File("body.c16"), 0, 5, 100, 200, 0);
    };
    // The plain image covers 100 to 109 and 200 to 219, and is clear left of 105 and above 210.
    // Scaling, stretching and turning go about its middle at 105, 210: at scale 2 it spans 95 to
    // 115 and 190 to 230, with the clear part up to 105 and 210. A stretch of 0 doesn't flatten
    // the height.
    const struct {
        const char* what;
        std::function<void(EntityImage&)> change;
        Point miss, hit;
    } cases[] = {
        {"plain", [](EntityImage&) {}, {102, 202}, {107, 202}},
        {"outside", [](EntityImage&) {}, {110, 205}, {109, 219}},
        {"mirrored", [](EntityImage& i) { i.SetMirrored(true); }, {107, 202}, {102, 202}},
        {"flipped", [](EntityImage& i) { i.SetFlipped(true); }, {102, 217}, {102, 202}},
        {"scaled", [](EntityImage& i) { i.SetScale(2, true); }, {97, 192}, {112, 228}},
        {"stretched", [](EntityImage& i) { i.SetStretch(40, 0, true); }, {88, 205}, {123, 205}},
        // A quarter turn clockwise brings the clear corner to the top right.
        {"rotated", [](EntityImage& i) { i.SetRotation(90); }, {113, 206}, {97, 206}},
        {"about a pivot",
         [](EntityImage& i) {
             // Half a turn about the top-left corner moves the image to 90 to 100 and 180 to 200.
             // The clear quarter then lies at the bottom right, next to the pivot.
             i.SetPivot(0, 0);
             i.SetRotation(180);
         },
         {97, 195},
         {92, 183}},
    };
    for (const auto& c : cases) {
        const auto image = make();
        c.change(*image);
        EXPECT_TRUE(image->HitTest(c.miss.x, c.miss.y)) << c.what;
        EXPECT_FALSE(image->HitTest(c.hit.x, c.hit.y)) << c.what;
    }
    const EntityImage nothing(FilePath(), 0, 5, 0, 0, 0);
    EXPECT_TRUE(nothing.HitTest(0, 0));
}

TEST_F(EntityImageTest, ANewGalleryEndsTheTint) {
    EntityImage image(File("body.c16"), 0, 5, 0, 0, 0);
    const Gallery* gallery = image.GetGallery();
    image.SetTint(MakeTintParams(200, 128, 128, 128, 128));
    EXPECT_TRUE(image.GetSprite().tintOn);
    EXPECT_TRUE(image.UsesExtendedFeatures());
    EXPECT_TRUE(image.ChangeGallery(File("body.c16"), 2, 0, true));
    // Opening the same file again gives the same shared gallery, so the tint ends even when the
    // gallery is not a different one.
    EXPECT_EQ(image.GetGallery(), gallery);
    EXPECT_FALSE(image.IsTinted());
    EXPECT_FALSE(image.UsesExtendedFeatures());
    EXPECT_FALSE(image.ChangeGallery(File("lost.c16"), 0, 0, true));
    {
        folder.Write("sheet.bmp", MakeBMP(Drawing(100, 90, 0xFF0000FF)));
        // There is no sheet.s16, so the picture of the same name takes its place. Changing to the
        // gallery already in use must not leave a user behind, or the file would remain loaded
        // after the block.
        EntityImage sheet(File("sheet.s16"), 0, 5, 0, 0, 0);
        EXPECT_TRUE(sheet.ChangeGallery(File("sheet.s16"), 0, 0, true));
    }
    EXPECT_FALSE(SharedGallery::IsGalleryLoaded(folder.Path("sheet.bmp")));
    // The refused change to lost.c16 has left the image with the gallery and base it had. A
    // constructor has nothing to fall back on and throws.
    EXPECT_EQ(image.GetAbsoluteBase(), 2u);
    EXPECT_EQ(image.GetWidth(), 12);
    EXPECT_THROW(EntityImage(File("lost.c16"), 0, 5, 0, 0, 0), EntityImage::EntityImageException);
}

TEST_F(EntityImageTest, SavesItsGalleryInTheFormatOfTheName) {
    const struct {
        const char* from;
        const char* to;
    } cases[] = {{"Body.C16", "out.c16"},
                 {"hat.s16", "out.s16"},
                 {"hat.s16", "out2.c16"},
                 {"body32.s32", "out.s32"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.to);
        EntityImage image(File(c.from), 0, 5, 0, 0, 0);
        ASSERT_TRUE(image.SaveImagesToFile(folder.Path(c.to)));
        // The file has to read back alike both ways a gallery can be loaded. Pixel 4, 9 is the
        // last one of the clear corner, and the one to its right is solid.
        for (const bool wholeFile : {false, true}) {
            const Gallery saved(folder.Path(c.to), 0, 0, wholeFile, false);
            ASSERT_EQ(saved.GetCount(), image.GetGalleryCount());
            EXPECT_TRUE(saved.GetBitmap(1)->IsTransparentAt(4, 9));
            EXPECT_FALSE(saved.GetBitmap(1)->IsTransparentAt(5, 9));
        }
    }
}

// Every version and dialect in which worlds were ever written: what is read writes the same bytes.
TEST_F(EntityImageTest, ComesBackFromWorldsOfEveryAge) {
    for (const Dialect dialect : {Dialect::Standard, Dialect::Village, Dialect::DirectDisplay}) {
        for (const int version : {66, 56, 54, 52, 51, 50, 48, 47, 44, 42, 41, 39, 33, 25, 22, 21}) {
            SCOPED_TRACE(testing::Message()
                         << "version " << version << ", dialect " << static_cast<int>(dialect));
            thisGame.dialect = dialect;
            EntityImage image(File("Body.C16"), 6, 5, -100, 200, 1, 2);
            image.SetOverlayGallery(File("hat.s16"), 0);
            image.SetBase(1);
            image.SetPose(2);
            image.SetAnimation(Frames{1, 2, 255});
            image.SetFrameRate(4);
            // At a rate of 4 one tick isn't enough to show a frame, so pose 2 is still there, and
            // the world is saved with the animation between two frames.
            image.StepAnimation();
            image.SetCameraShy(true);
            image.SetTransparency(100, true);
            image.SetStretch(30, 40, true);
            // In older worlds a tint is saved as pixels and comes back as a clone, so it is left
            // out here.
            if (version >= 49) image.SetTint(MakeTintParams(1, 2, 3, 4, 5));
            if (version >= 51) {
                ShaderParams params{};
                params[7] = 7;
                image.SetShader("waves", &params);
            }
            const std::string saved = Save(image, version);
            const auto read = Load(saved);
            ASSERT_TRUE(read);
            EXPECT_EQ(read->GetPosition(), image.GetPosition());
            EXPECT_EQ(read->GetBase(), 1);
            EXPECT_EQ(read->GetPose(), 2);
            // First 1, base 1 and pose 2 make picture 4, which is 14 wide.
            EXPECT_EQ(read->GetWidth(), 14);
            EXPECT_EQ(read->GetAnimation().size(), 3u);
            EXPECT_TRUE(read->GetSprite().cameraShy);
            EXPECT_EQ(read->GetTint(), image.GetTint());
            // The stretch is kept from version 42 on, by the direct display from 22 on.
            // Transparency is kept after version 33, by Village in each version tested.
            const bool effects =
                version >= 42 || (version >= 22 && dialect == Dialect::DirectDisplay);
            EXPECT_EQ(read->GetSprite().Options().UseSize, effects);
            const bool transparent = version > 33 || dialect == Dialect::Village;
            EXPECT_EQ(read->GetSprite().useTransparency, transparent);
            // Where the stretch or the transparency was lost, saving again can't give the same
            // bytes. Standard at version 39, for example, has lost the stretch and is not
            // compared.
            if (effects && transparent && version > 24) {
                EXPECT_EQ(Save(*read, version), saved);
            }
        }
    }
}

TEST_F(EntityImageTest, SurvivesTheLossOfItsFile) {
    EntityImage image(File("Body.C16"), 0, 5, 0, 0, 0);
    image.SetPose(7);
    const std::string saved = Save(image, 66);
    // While the gallery is loaded, Load would get the old pictures instead of the new file. The
    // pointers are cleared because what they refer to is released here.
    SharedGallery::Release(image.GetGallery());
    image.GetSprite().gallery = nullptr;
    image.GetSprite().layers[0] = {};
    folder.Write("Body.C16", MakeC16({pictures[0]}));
    auto read = Load(saved);
    EXPECT_EQ(read->GetGalleryCount(), 1u);
    std::filesystem::remove(folder.Path("Body.C16"));
    // The image has to go before the next Load, since it keeps the gallery loaded even without the
    // file.
    read.reset();
    read = Load(saved);
    EXPECT_FALSE(read->GetGallery());
    // Without a gallery the pose and the width of 17 can only come from the saved world.
    EXPECT_EQ(read->GetPose(), 7);
    EXPECT_EQ(read->GetWidth(), 17);
    // A picture that never had a file can't have been saved.
    std::stringstream stream;
    EntityImage nothing;
    {
        VivarionsArchive archive(stream, 66);
        nothing.Write(archive);
    }
    VivarionsArchive archive(stream);
    EXPECT_THROW(nothing.Read(archive), EntityImage::EntityImageException);
}

TEST_F(EntityImageTest, OldWorldsHoldATintAsPixels) {
    EntityImage image(File("Body.C16"), 0, 5, 10, 20, 2);
    image.SetPose(3);
    image.SetTint(MakeTintParams(0, 128, 128, 128, 128));
    EXPECT_STREQ(Load(Save(image, 66))->GetClassName(), "EntityImage");
    const auto read = Load(Save(image, 39));
    ASSERT_STREQ(read->GetClassName(), "ClonedEntityImage");
    EXPECT_EQ(read->GetPose(), 3);
    EXPECT_EQ(read->GetWidth(), 15);
    EXPECT_EQ(read->GetAbsoluteBase(), 2u);
    TintManager tint;
    tint.BuildTintTable(0, 128, 128, 128, 128);
    // The clear corner is five pixels wide, so pixel 7 of the first row is solid. It was pure red,
    // 0xF800 in 565, and must now hold what the tint makes of that.
    EXPECT_EQ(read->GetSprite().GetBitmap()->GetPixels()[7], tint.GetTable()[0xF800]);
}

TEST_F(EntityImageTest, ClonesKeepPixelsOfTheirOwn) {
    for (const char* file : {"Body.C16", "body32.s32"}) {
        for (const int version : {66, 39}) {
            SCOPED_TRACE(testing::Message() << file << ", version " << version);
            // The arguments are in another order than for EntityImage: here the first picture, 3,
            // comes before the count, 2.
            ClonedEntityImage image(File(file), 5, 10, 20, 3, 2);
            EXPECT_EQ(image.GetGalleryCount(), 2u);
            EXPECT_EQ(image.GetAbsoluteBase(), 3u);
            EXPECT_EQ(image.GetWidth(), 13);
            TintManager tint;
            tint.BuildTintTable(0, 0, 0, 128, 128);
            // This darkens the clone's own pixels but not the file, so a dark pixel after loading
            // proves that the pixels were saved.
            image.GetGallery()->ApplyTint(tint);
            const auto read = Load<ClonedEntityImage>(Save(image, version));
            Bitmap* shown = read->GetSprite().GetBitmap();
            // Only body32.s32 begins with a small b. Its 32-bit pixels come back as such from
            // version 66, but as 16-bit ones from version 39.
            EXPECT_EQ(shown->Is32Bit(), version == 66 && file[0] == 'b');
            EXPECT_TRUE(shown->IsTransparentAt(4, 9));
            EXPECT_FALSE(shown->IsTransparentAt(5, 9));
            std::vector<std::uint32_t> pixels(13 * 20);
            ASSERT_TRUE(shown->GetRGBA(pixels.data()));
            // Pixel 5 is the first solid one of the top row, and the mask leaves out its alpha.
            EXPECT_LT(pixels[5] & 0xFFFFFF, 0x101010u);
        }
    }
    folder.Write("empty.s16", MakeS16({Drawing(0, 0)}));
    ClonedEntityImage empty(File("empty.s16"), 5, 10, 20, 0, 0);
    EXPECT_EQ(Load<ClonedEntityImage>(Save(empty, 66))->GetWidth(), 0);
    // Between two versions, worlds of the direct display held only the file.
    thisGame.dialect = Dialect::DirectDisplay;
    ClonedEntityImage image(File("Body.C16"), 5, 10, 20, 0, 0);
    image.SetPose(4);
    // The width of picture 4 shows that the clone came back from its file.
    EXPECT_EQ(Load<ClonedEntityImage>(Save(image, 39))->GetWidth(), 14);
}

}  // namespace
