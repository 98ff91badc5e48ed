#include <gtest/gtest.h>

#include "foundation/archive.h"
#include "foundation/error_message.h"
#include "support/starter_world.h"
#include "world/world.h"

namespace {

std::string ArchiveOfVale() {
    return World::GetFolder("Vale") + World::GetWorldArchiveName();
}

// With people, and with what the vale doesn't have.
void KeepWorld(const std::filesystem::path& place) {
    const StarterWorld vale(1);
    StarterWorld::Tick(30);
    StarterWorld::Ask("enum 2 2 1 addv va00 5 setv ov00 va00 next");
    for (int i = 0; i < 3000 && AgentManager::Instance().GetCreatures().size() < 3; ++i)
        StarterWorld::Tick();
    ASSERT_EQ("", StarterWorld::Ask("new: comp 1 1 1 \"label\" 1 0 1 "
                                    "pat: butt 1 \"button\" 0 1 0 0 1 [] 0 0 "
                                    "pat: cmra 2 \"label\" 0 0 0 1 20 20 40 40"));
    ASSERT_TRUE(World::Current()->Save());
    std::filesystem::copy_file(vale.game.Path(ArchiveOfVale()), place);
}

}  // namespace

// Players live with a world for years. Of each version that they may have, one is kept here. As
// long as nobody has the newest, its file may be deleted, and is made anew.
TEST(KeptWorlds, Open) {
    const std::filesystem::path folder = SourceFolder() + "/tests/app/kept_worlds";
    const auto newest = folder / std::to_string(VivarionsArchive::currentVersion);
    if (!exists(newest)) {
        KeepWorld(newest);
        ADD_FAILURE() << "Worlds have a new version. Commit this one with it: " << newest;
    }
    for (const auto& kept : std::filesystem::directory_iterator(folder)) {
        StarterWorld vale(1);
        App::CloseWorld();
        std::filesystem::copy_file(kept, vale.game.Path(ArchiveOfVale()));
        GatheredErrors errors;
        EXPECT_TRUE(App::DoLoadWorld("Vale"))
            << "Nobody could open his worlds of version " << kept.path().filename()
            << " any more. A new member needs a new name in archive_version.h, and Since.\n"
            << errors.text;
    }
}
