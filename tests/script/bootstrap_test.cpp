#include "script/request_table.h"
#include "script/scriptorium.h"
#include "support/game_folder.h"
#include "support/own_process.h"
#include "world/world.h"

TEST(Bootstrap, InstallsTheChosenFoldersInOrder) {
    const GameFolder game;
    const World world;
    for (const std::string folder : {"1", "2", "4"}) {
        game.Write("Bootstrap/Subboot 3/" + folder + "/a.vxs",
                   "file oope 1 \"log\" 1 outs \"" + folder + "\"");
    }
    CheckScripts({{"boot 3 5 0", ""}});
    EXPECT_EQ(game.Read("Journal/log"), "14");
    CheckScripts({{"boot 3 -1 0 boot 9 1 0 boot 3 2147483647 0", ""}});
    EXPECT_EQ(game.Read("Journal/log"), "14124");
}

TEST(Bootstrap, InjectsPartsOfAFile) {
    const GameFolder game;
    World world;
    game.Write("Bootstrap/002/Toy.vxs", "outs \"second\"");
    game.Write("Bootstrap/001/TOY.VXS",
               "outs \"install \"\nscrp 2 21 5 9\nouts \"event\"\nendm\nrscr\nouts \"remove \"");
    game.Write("Bootstrap/loose.vxs", "outs \"loose\"");
    const Classifier event(2, 21, 5, 9);
    CheckScripts({{"ject \"toy.vxs\" 4", "install "},
                  {"ject \"loose.vxs\" 7 outs \"on\"",
                   "on\nNo folder of the Bootstrap directory has a file \"loose.vxs\"\n", failed},
                  {"file oope 1 \"log\" 0 ject \"none.vxs\" 7", "No folder", failed}});
    EXPECT_EQ(game.Read("Journal/log"), "");
    EXPECT_FALSE(Scriptorium::Current()->FindScript(event));
    CheckScripts({{"ject \"toy.vxs\" 7", "remove install "}});
    EXPECT_TRUE(Scriptorium::Current()->FindScript(event));
    game.Write("Bootstrap/003/bad.vxs", "outs \"begun \" divv va00 0");
    CheckScripts(
        {{"ject \"bad.vxs\" 7 outs \"on\"",
          "begun ./Bootstrap/003/bad.vxs\nDivision by zero [outs \"begun \" {@}divv va00 0 "
          "]\nLine 1\non",
          failed}});
}

TEST(Bootstrap, CountsTheFramesOfASprite) {
    const GameFolder game;
    using namespace std::string_literals;
    // Two frames of one pixel each.
    game.Write("Images/two.s16",
               "\1\0\0\0\2\0\x16\0\0\0\1\0\1\0\x18\0\0\0\1\0\1\0\xff\xff\xff\xff"s);
    game.Write("Images/bad.s16", "x");
    CheckScripts(
        {{"outv fmct \"two\" outv fmct \"none\" outv fmct \"bad\" outv fmct \"../two\"", "2000"}});
}

// The program remembers for a few seconds that it has opened one.
TEST(Bootstrap, WritesWebAddressesSafely) {
    InProcessOfItsOwn([] {
        testing::internal::CaptureStderr();
        CheckScripts({{"webb \"a b|c\\\\d\" webb \"another\"", ""}});
        const std::string opened = testing::internal::GetCapturedStderr();
        EXPECT_NE(opened.find("http://a%20b%7cc/d\n"), std::string::npos);
        EXPECT_EQ(opened.find("another"), std::string::npos);
    });
}
