/*
 * Checks which file a request leads to, how users share a loaded gallery and give it back, and how
 * files with 15-bit colours are rewritten for a 565 display. The tests write files into a folder
 * of their own, ask SharedGallery for them and compare the gallery or the file that is left.
 * Loaded galleries are state that outlives a test, so the fixture destroys them at its end. The
 * last tests disturb the conversion and expect a whole file, old or new, each time.
 */
#include "images/shared_gallery.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "foundation/app_requests.h"
#include "images/image_conversion.h"
#include "images/picture_files.h"
#include "support/temporary_folder.h"

namespace {

class SharedGalleryTest : public testing::Test {
protected:
    // The body runs before the members are destroyed, so the galleries go while the folder object
    // is still there.
    ~SharedGalleryTest() override { SharedGallery::DestroyAll(); }

    Drawing Dot(std::uint32_t colour = 0xFF0000FF) const { return Drawing(3, 2, colour); }
    // The file that a request leads to, or the last line of the error.
    std::string Ask(const std::string& name) {
        try {
            Gallery* gallery = SharedGallery::GetGallery(folder.Path(name));
            // The name is copied before the release, as the gallery may be gone after it.
            const std::string file = gallery->name.substr(folder.Path().size());
            SharedGallery::Release(gallery);
            return file;
        } catch (const BasicException& error) {
            const std::string text = error.what();
            // Without a newline rfind gives npos, and npos + 1 is 0, so the whole text is
            // returned.
            return text.substr(text.rfind('\n') + 1);
        }
    }

    TemporaryFolder folder;
};

// Files are added from the least wanted to the best: BMP, S16, C16, S32. A request for S16 or C16
// goes to the best one there, while a request for the BMP gets just that. Ask gives its gallery
// back, so an earlier answer doesn't stay loaded and decide the next one.
TEST_F(SharedGalleryTest, PrefersTheBetterFile) {
    EXPECT_EQ(Ask("a.s16"), "There is no picture file \"" + folder.Path("a.s16") + "\"");
    EXPECT_NE(Ask("a").find("There is no picture file"), std::string::npos);
    folder.Write("a.bmp", MakeBMP(Dot()));
    EXPECT_EQ(Ask("a.s16"), "a.bmp");
    EXPECT_EQ(Ask("a.c16"), "a.bmp");
    folder.Write("a.s16", MakeS16({Dot()}));
    EXPECT_EQ(Ask("a.s16"), "a.s16");
    folder.Write("a.c16", MakeC16({Dot()}));
    EXPECT_EQ(Ask("a.s16"), "a.c16");
    folder.Write("a.s32", MakeS32({Dot()}));
    EXPECT_EQ(Ask("a.s16"), "a.s32");
    EXPECT_EQ(Ask("a.c16"), "a.s32");
    EXPECT_EQ(Ask("a.bmp"), "a.bmp");
}

TEST_F(SharedGalleryTest, LoadsAFileOnceForAllItsUsers) {
    folder.Write("Images/a.s16", MakeS16({Dot()}));
    folder.Write("a.bmp", MakeBMP(Dot()));
    const std::string path = folder.Path("Images/a.s16");
    Gallery* gallery = SharedGallery::GetGallery(path);
    EXPECT_EQ(SharedGallery::GetGallery(path), gallery);
    EXPECT_EQ(gallery->refCount, 2);
    SharedGallery::Release(gallery);
    EXPECT_TRUE(SharedGallery::IsGalleryLoaded(folder.Path("Images/a")));
    // Case, the kind of slash and the ending don't matter. A bare name matches a loaded file in
    // any folder, but a name with a folder must match that too, so the a.s16 beside Images is not
    // in use.
    const struct {
        std::string path;
        bool inUse;
    } cases[] = {{folder.Path("IMAGES\\A.C16"), true},
                 {"a.blk", true},
                 {folder.Path("a.s16"), false},
                 {"b.s16", false}};
    for (const auto& c : cases)
        EXPECT_EQ(SharedGallery::IsFileInUse(c.path), c.inUse) << c.path;

    // A private gallery is a separate object even when its path is loaded already, so it needs a
    // release of its own besides the one for the shared gallery.
    Gallery* copy = SharedGallery::CreatePrivateGallery(path, 0, 0);
    EXPECT_NE(copy, gallery);
    SharedGallery::Release(copy);
    SharedGallery::Release(gallery);
    EXPECT_FALSE(SharedGallery::IsGalleryLoaded(path));
    // Whoever gives back what is gone does no harm.
    SharedGallery::Release(gallery);
    SharedGallery::Release(nullptr);

    // The same picture as a sprite and as a background is loaded twice.
    Gallery* sprite = SharedGallery::GetGallery(folder.Path("a.bmp"));
    Gallery* background = SharedGallery::GetGallery(folder.Path("a.bmp"), true);
    EXPECT_EQ(sprite->kind, Gallery::Sprites);
    EXPECT_EQ(background->kind, Gallery::Background);
    SharedGallery::Release(background);
    // Both galleries came from the same file, so giving back the background must leave the sprites
    // to be found under that name.
    EXPECT_EQ(SharedGallery::FindLoaded(sprite->name), sprite);
}

// The same file with pixels of the other format.
std::string To555(std::string file, bool isBackground = false) {
    // The bytes are changed in place in a copy, so the caller's file stays as it was and the
    // length can't change.
    ConvertSpriteFile({reinterpret_cast<std::uint8_t*>(file.data()), file.size()}, isBackground);
    return file;
}

// Authors save their pictures while the game runs.
TEST_F(SharedGalleryTest, KeepsItsPicturesWhenTheFileChanges) {
    for (const char* name : {"a.s16", "a.c16", "a.s32", "a.blk"}) {
        // The size of one tile, so that the same drawing also makes a whole background.
        const Drawing dot(128, 128, 0xFF0000FF);
        const bool isBackground = std::string(name) == "a.blk";
        folder.Write(name, isBackground                   ? MakeBLK(dot)
                           : std::string(name) == "a.c16" ? MakeC16({dot})
                           : std::string(name) == "a.s32" ? MakeS32({dot})
                                                          : MakeS16({dot}));
        Gallery* gallery = SharedGallery::GetGallery(folder.Path(name), isBackground);
        // The gallery must no longer need the file. Were its pixels still read through a mapping,
        // touching pages past the new end would end the process with a signal.
        folder.Write(name, "");
        std::vector<std::uint32_t> pixels(128 * 128);
        ASSERT_TRUE(gallery->GetBitmap(0)->GetRGBA(pixels.data())) << name;
        EXPECT_EQ(pixels.back(), 0xFF0000FF) << name;
        SharedGallery::Release(gallery);
        std::filesystem::remove(folder.Path(name));
    }
}

TEST_F(SharedGalleryTest, BringsFilesToTheDisplaysFormat) {
    Drawing picture(20, 12);
    picture.FillCircle(9, 6, 5, 0xFF102030);
    // Green 0xFC is 63 in six bits, 31 in five, and 63 again when the lowest bit is made up from
    // the highest.
    picture.FillCircle(4, 6, 2, 0xFFF8FCF8);
    Drawing tile(128, 128, 0xFF0000FF);
    const struct {
        const char* name;
        std::string wanted;
    } cases[] = {{"a.s16", MakeS16({picture, Dot()})},
                 {"a.c16", MakeC16({picture, Dot()})},
                 {"a.blk", MakeBLK(tile)},
                 {"b.blk32", MakeBLK(tile)}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The third letter of the name, 'b', marks the backgrounds.
        const std::string old = To555(c.wanted, c.name[2] == 'b');
        EXPECT_NE(old, c.wanted);
        folder.Write(c.name, old);
        Gallery* gallery = SharedGallery::GetGallery(folder.Path(c.name));
        // The lowest bit of green is lost in 15 bits, and made up from the highest.
        EXPECT_EQ(To555(folder.Read(c.name), c.name[2] == 'b'), old);
        EXPECT_EQ(gallery->flags & PixelsAre565, 1u);
        // One file for each case so far: a temporary file left behind would make the count too
        // high.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}),
                  &c - cases + 1);
    }
    // Nothing else of a file is touched.
    for (const std::string& file : {MakeS16({Dot()}), MakeS32({Dot()})}) {
        // The S32 file is stored under the name of an S16, and must also stay the same to the
        // byte.
        folder.Write("b.s16", file);
        Ask("b.s16");
        EXPECT_EQ(folder.Read("b.s16"), file);
    }
}

// Images may stand in any order, with gaps, and share their runs.
TEST_F(SharedGalleryTest, ConvertsSharedRunsOnce) {
    const auto make = [](int flags, int red, int green) {
        std::vector<std::uint8_t> file;
        // The header and three image entries take 6 + 3 * 8 = 30 bytes. The 77 at 30 belongs to no
        // image and must survive. The runs at 32 hold the red pixel of the third image, those at
        // 40 the green one that the first two share. A run word of 3 means one opaque pixel: 1 * 2
        // + 1.
        for (const int word : {flags, 0, 3, 40, 0, 1,   1, 40, 0, 1,     1, 32,
                               0,     1, 1, 77, 3, red, 0, 0,  3, green, 0, 0}) {
            AppendNumber(file, static_cast<std::uint16_t>(word));
        }
        return AsString(file);
    };
    folder.Write("a.c16", make(2, 0x7C00, 0x03E0));
    SharedGallery::ConvertGallery(folder.Path("a.c16"), RGB565);
    // The flags gain the 1 for 565. Converted a second time, 0x07E0 would be read as red 1 and
    // green 31 and end as 0x0FE0.
    EXPECT_EQ(folder.Read("a.c16"), make(3, 0xF800, 0x07E0));
}

// A file that can't be replaced stays as it was, and shows its colours all the same.
TEST_F(SharedGalleryTest, KeepsAFileThatCannotBeReplaced) {
    const std::string old = To555(MakeS16({Dot()}));
    folder.Write("a.s16", old);
    // The temporary file can't be made where there is a folder of its name.
    std::filesystem::create_directories(folder.Path("a.s16.tmp.s16/x"));
    EXPECT_EQ(Ask("a.s16"), "a.s16");
    EXPECT_EQ(folder.Read("a.s16"), old);
    folder.Write("damaged.s16", "damaged");
    EXPECT_NE(Ask("damaged.s16").find('"' + folder.Path("damaged.s16") + '"'), std::string::npos);
    for (const auto& [name, file] :
         {std::pair("b.s16", MakeS16({Dot()})), std::pair("b.c16", MakeC16({Dot()})),
          std::pair("b.blk", MakeBLK(Drawing(128, 128, 0xFF0000FF)))}) {
        const bool isBackground = name[2] == 'b';
        folder.Write(name, To555(file, isBackground));
        // This gallery is built without SharedGallery, and the file still holds 555 pixels. Red is
        // 0x7C00 there; read as 565 it would be red 15 and green 32.
        const Gallery gallery(folder.Path(name), 0, 0, false, isBackground);
        std::vector<std::uint32_t> pixels(128 * 128);
        ASSERT_TRUE(gallery.GetBitmap(0)->GetRGBA(pixels.data())) << name;
        EXPECT_EQ(pixels[0], 0xFF0000FF) << name;
    }
    // Only a.s16 is reported: neither the damaged file nor the galleries built directly add a
    // failure.
    ASSERT_EQ(appRequests.imageConversionFailures.size(), 1u);
    const std::string failure = appRequests.imageConversionFailures[0];
    EXPECT_TRUE(failure.starts_with("Failed to copy '")) << failure;
    EXPECT_TRUE(failure.ends_with("  System error (21): Is a directory")) << failure;
    // The list is global, so it is emptied for the tests that follow.
    appRequests.imageConversionFailures.clear();
}

// The disk may also fill up, or the game be killed, at any moment of the conversion.
TEST_F(SharedGalleryTest, AnInterruptedConversionLeavesAWholeFile) {
    // Pure red loses nothing in 15 bits, so a finished conversion gives exactly the wanted bytes.
    // With 600 * 600 * 2 = 720000 bytes of pixels the file is far above the limit of 100000 set
    // below.
    const std::string wanted = MakeS16({Drawing(600, 600, 0xFF0000FF)}), old = To555(wanted);
    const std::string path = folder.Path("a.s16");
    for (int round = 0; round < 30; ++round) {
        folder.Write("a.s16", old);
        const bool fullDisk = round == 0;
        const pid_t child = fork();
        if (child == 0) {
            if (fullDisk) {
                // Writing past the limit raises SIGXFSZ, which would end the child. When it is
                // ignored the write fails instead, and the conversion has to deal with that as
                // with a full disk.
                signal(SIGXFSZ, SIG_IGN);
                const rlimit limit{100000, 100000};
                setrlimit(RLIMIT_FSIZE, &limit);
            }
            // Ends the child at once, without destructors or exit handlers; otherwise it would go
            // on with the test and clean up the folder that the parent still uses.
            _exit(ConvertImageFile(path, path + ".tmp.s16", RGB565) ? 0 : 1);
        }
        if (!fullDisk) {
            // Rounds 1 to 29 wait 0.5 to 14.5 milliseconds, so that the kill falls on different
            // moments of the work.
            usleep(static_cast<useconds_t>(round * 500));
            // A child that has finished already keeps its process number until waitpid, so the
            // signal can't hit another process.
            kill(child, SIGKILL);
        }
        int status = 0;
        waitpid(child, &status, 0);
        const std::string left = folder.Read("a.s16");
        EXPECT_TRUE(left == old || left == wanted) << "round " << round;
        // Only this round can demand that the temporary file is gone: a killed child has no chance
        // to remove it.
        if (fullDisk) {
            EXPECT_EQ(WEXITSTATUS(status), 1);
            EXPECT_EQ(left, old);
            EXPECT_FALSE(folder.Has("a.s16.tmp.s16"));
        }
    }
}

}  // namespace
