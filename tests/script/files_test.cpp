#include "app/app.h"
#include "foundation/catalogue.h"
#include "script/request_table.h"
#include "support/game_folder.h"
#include "support/places.h"
#include "world/world.h"

TEST(Files, AreWrittenAndReadInTheJournals) {
    const GameFolder game;
    DirectoryManager::SetCurrentWorld("Vale");
    CheckScripts({
        {"file oope 0 \"../x?.txt\" 0 outs \"one\" file oope 1 \"Y.txt\" 0 outs \"two\" file oclo",
         ""},
        {"file oope 0 \"_x_.txt\" 1 outs \"1\\ntwo 3 4.5\" file oclo file iope 0 \"_X_.TXT\" "
         "outs innl",
         ""},
        {"file oope 1 \"y.txt\" 2 outs \"new\" file oflu", ""},
        {"file oope 1 \"y.txt\" 0 outs \"longer\" file oope 1 \"y.txt\" 0 outs \"last\" file oclo "
         "outs \"x\"",
         ""},
        {"file oflu file oclo file oflu", "There is nowhere to write to", failed},
    });
    EXPECT_EQ(game.Read("My Worlds/Vale/Journal/_x_.txt"), "one1\ntwo 3 4.5");
    EXPECT_EQ(game.Read("Journal/Y.txt"), "last");
    CheckScripts({
        {"file iope 0 \"_x_.txt\" outv inok outs innl outs innl file iclo outs innl",
         "There is nothing to read from", failed},
        {"file iope 0 \"_x_.txt\" outv inok outs innl outs innl", "1one1two 3 4.5"},
        {"file iope 0 \"none\" outv inok file iope 1 \"..\" outv inok", "00"},
        {"file jdel 1 \"y.txt\" file jdel 1 \"none\" file jdel 0 \"\" file exec 0 \"rm\"", ""},
    });
    EXPECT_FALSE(game.Has("Journal/Y.txt"));
    EXPECT_TRUE(game.Has("My Worlds/Vale/Journal"));
}

TEST(Files, OfAnotherWorldAreReadByItsName) {
    const GameFolder game;
    World world;
    world.SetName("Here");
    game.Write("My Worlds/There/Journal/x", "there");
    world.GetGameVar("engine_other_world") = VEXOVar("There");
    CheckScripts({{"file iope 2 \"x\" outs innl", "there"}});
    world.GetGameVar("engine_other_world") = VEXOVar("../My Worlds/There");
    game.Write("x", "of the game itself");
    CheckScripts({{"file iope 2 \"x\" outv inok file oope 2 \"x\" 0 outs \"no\" file oclo", "0"}});
    EXPECT_EQ(game.Read("x"), "of the game itself");
}

TEST(Files, AreListedAndFound) {
    const GameFolder game;
    game.Write("Journal/b.txt", "");
    game.Write("Journal/A.txt", "");
    game.Write("Journal/sub/c.txt", "");
    game.Write("Sounds/moo.wav", "");
    game.Write("Shaders/glow.qvshad", "");
    CheckScripts({
        {"file glob 1 \"*.TXT\" outv inni outs innl outs innl outs innl",
         "2.\\Journal\\A.txt.\\Journal\\b.txt"},
        {"file glob 1 \"sub\\\\*.txt\" outv inni outs innl outs innl", "1.\\Journal\\sub\\c.txt"},
        {"file glob 1 \"..\\\\*\" outs innl", "0"},
        {"file glob 1 \"none\" outs innl", "0"},
        {"outv file exst 1 \"MOO.wav\" outv file exst 1 \"none\" outv file exst 8 \"moo.wav\"",
         "100"},
        {"outv file exst 12 \"glow.qvshad\" outv file exst 1 \"../Shaders/glow.qvshad\"", "10"},
    });
}

TEST(Files, OfACatalogueAreReadAgain) {
    const GameFolder game;
    for (const auto& file :
         std::filesystem::directory_iterator(SourceFolder() + "/content/starter/Catalogue")) {
        std::filesystem::copy(file, game.Path("Catalogue/"));
    }
    Catalogue::readAgain = [] { App::InitLocalisation(); };
    game.Write("Catalogue/new.catalogue", "TAG \"new\" \"fresh\"");
    CheckScripts({{"outv reaq \"new\" reaf outs read \"new\" 0", "0fresh"}});
    game.Write("Catalogue/bad.catalogue", "nonsense");
    CheckScripts({{"reaf outs read \"new\" 0", "fresh\nCatalogue Error: CLE0008", failed}});
    std::filesystem::remove(game.Path("Catalogue/bad.catalogue"));
    std::filesystem::remove(game.Path("Catalogue/new.catalogue"));
    CheckScripts({{"reaf outv reaq \"new\"", "0"}});
    Catalogue::readAgain = [] {};
}
