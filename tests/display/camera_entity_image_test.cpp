#include "display/camera_entity_image.h"

#include <sstream>

#include "display/display_fixture.h"
#include "display/remote_camera.h"
#include "images/bytes.h"
#include "images/shared_gallery.h"
#include "images/sprite_formats.h"

// A camera part sees a red agent far away. It stays where it is, however it is moved or saved.
TEST_F(DisplayTest, ACameraPartShowsItsViewWhereItIs) {
    const auto dot = MakeBitmap(10, 10, red565);
    folder.Write("Images/dot.s16",
                 AsText(EncodeSpriteFile(PixelsAre565, std::vector<Bitmap*>{dot.get()})));
    {
        EntityImage far(FilePath("dot.s16", DirectoryKind::Images), 0, 9, 3010, 2010, 0);
        auto part = std::make_unique<EntityImageWithEmbeddedCamera>(FilePath(), 20, 3000, 2000, 0,
                                                                    100, 100, 100, 100);
        part->SetPosition(200, 300);
        part->SetPlane(50);
        EXPECT_EQ(Sketch(RenderWindow(), {208, 310, 222, 311}), "..rrrrrrrrrr..\n");

        std::stringstream world;
        {
            VivarionsArchive archive(world, 66);
            archive.WriteObject(part.get());
        }
        part.reset();
        EXPECT_TRUE(Camera().remoteCameras.empty());
        EXPECT_EQ(Sketch(RenderWindow(), {208, 310, 222, 311}), "..............\n");
        VivarionsArchive archive(world);
        part.reset(archive.ReadObject<EntityImageWithEmbeddedCamera>());
        ASSERT_TRUE(part && part->GetCamera());
        EXPECT_EQ(part->GetPosition(), (Point{200, 300}));
        EXPECT_EQ(Sketch(RenderWindow(), {208, 310, 222, 311}), "..rrrrrrrrrr..\n");
    }
    SharedGallery::DestroyAll();
}

// Both would delete it.
TEST_F(DisplayTest, TwoPicturesOfADamagedArchiveDoNotOwnOneCamera) {
    struct Thief : EntityImageWithEmbeddedCamera {
        RemoteCamera* stolen = nullptr;
        bool Write(VivarionsArchive& archive) override {
            EntityImage::Write(archive);
            archive.WriteObject(stolen);
            return true;
        }
    };
    std::stringstream stream;
    {
        EntityImageWithEmbeddedCamera part(FilePath(), 20, 0, 0, 0, 100, 100, 100, 100);
        Thief thief;
        thief.stolen = part.GetCamera();
        VivarionsArchive archive(stream, 66);
        archive.WriteObject(&part);
        archive.WriteObject(&thief);
    }
    VivarionsArchive archive(stream);
    const auto part = archive.ReadOwnObject<EntityImageWithEmbeddedCamera>();
    EXPECT_THROW(archive.ReadOwnObject<EntityImageWithEmbeddedCamera>(),
                 VivarionsArchive::Exception);
    for (PersistentObject* object : archive.TakeOwnerlessObjects())
        delete object;
    EXPECT_EQ(Camera().remoteCameras, std::vector{part->GetCamera()});
}
