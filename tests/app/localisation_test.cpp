#include <gtest/gtest.h>

#include "app/app.h"
#include "foundation/catalogue.h"
#include "support/game_folder.h"
#include "support/places.h"

// Also when one of the game's files can't be read, nothing stays of what was read before.
TEST(Localisation, TakesTheTextsOfTheWorldThatIsOpen) {
    const GameFolder game;
    for (const auto& file :
         std::filesystem::directory_iterator(SourceFolder() + "/content/starter/Catalogue")) {
        std::filesystem::copy(file, game.Path("Catalogue/"));
    }
    game.Write("Catalogue/words.catalogue", "TAG \"greeting\" \"Hello\"");
    game.Write("My Worlds/Vale/Catalogue/words.catalogue", "TAG \"greeting\" \"Hello, vale\"");
    for (const char* content : {"", "nonsense"}) {
        game.Write("Catalogue/other.catalogue", content);
        for (const auto& [world, greeting] : {std::pair{"Vale", "Hello, vale"}, {"Sea", "Hello"}}) {
            DirectoryManager::SetCurrentWorld(world);
            EXPECT_TRUE(App::InitLocalisation(true));
            EXPECT_EQ(greeting, Catalogue::Instance().Get("greeting", 0)) << content;
        }
    }
}
