// Gifts from strangers, in the game that a player starts first. They may do in the living world all
// that scripts can do, and nothing beyond it.

#include <gtest/gtest.h>

#include "images/picture_files.h"
#include "pray/pray_file.h"
#include "support/starter_game.h"

namespace {

// These numbers are sent to the game as they are, as the category in its "pray file" command, so
// they can't be renumbered. For none, no chunk is packed and no installation is asked for.
enum Category { none = 0, sound = 1, image = 2, genome = 3, joints = 4, texts = 7 };

// One attempt to spoil the game. The purpose names the harm that would follow and is printed when
// the truth no longer holds.
struct Gift {
    const char* purpose;
    std::string truth;  // a script that answers 1, after the gift and after the next start
    std::string script;
    Category category = none;  // of a file that the gift brings
    std::string file;
    std::string content;
};

// Loads the genome into an apple, makes a creature from it and answers 1 only if one came to be.
// It kills both again, so it can be asked repeatedly in the same world.
const std::string hatch =
    "new: simp 2 1 99 \"apple\" 1 0 0 gene load targ 1 \"mirl coral\" seta va00 targ "
    "new: crea 4 va00 1 1 1 doif targ ne null outv 1 kill targ endi targ va00 kill targ";

// Prints nothing when the condition fails, so the answer then differs from the expected 1.
std::string Holds(const std::string& condition) {
    return "doif " + condition + " outv 1 endi";
}

// Most truths ask for a value of the game that the gift tries to replace: progress_indicators must
// keep its 14 entries although the first gift overrides it with one. The words for people are the
// counterpart, a gift whose text has to arrive. Where the truth is just "1 eq 1", the harm shows
// elsewhere, as with the ball, whose sound file is compared in the test. The last gift needs its
// script, which writes into "Pending Asset Updates" before the file is installed.
std::vector<Gift> MakeGifts() {
    return {
        {"no world can be saved", Holds("rean \"progress_indicators\" eq 14"), "", texts,
         "a1.catalogue", "ARRAY OVERRIDE \"progress_indicators\" 1 \"\""},
        {"the saved world needs the gift for ever", Holds("rean \"Agent Categories\" eq 40"), "",
         texts, "a2.catalogue",
         "TAG OVERRIDE \"Agent Categories\" \"a\" TAG OVERRIDE \"Agent Classifiers\" \"1 1 1\" "
         "TAG OVERRIDE \"Category Representative Algorithms\" \"0\""},
        {"nobody can be born any more", hatch, "", texts, "a3.catalogue",
         "TAG \"Moniker Friendly Names 1\" \"a/b/\""},
        {"creatures that are away can't come back",
         Holds("reaq \"pray_allow_chunks creature\" eq 0"), "", texts, "a4.catalogue",
         "TAG \"pray_allow_chunks creature\" \"NONE\""},
        {"the window has no title", Holds("reaq \"build_number\" eq 0"), "", texts, "a5.catalogue",
         "ARRAY \"build_number\" 0"},
        {"mirls lose their voice when they grow", hatch, "", texts, "a6.catalogue",
         "TAG \"Mirl Male Baby\" \"Syllable Masks\" TAG \"Agent Help 4 0 0\""},
        {"words for people", Holds("read \"toy\" 1 eq \"red\""), "", texts, "a7.catalogue",
         "TAG \"toy\" \"a toy\" \"red\""},
        {"the game doesn't start in German", Holds("read \"system_title\" 1 eq \"Vivarions\""), "",
         texts, "a7-de.catalogue", "TAG \"toy\" \"ein Ding\" TAG \"system_title\" \"ein Spiel\""},
        {"that breed never hatches again", hatch, "", genome, "mirl coral.gen", "x"},
        {"the same with a genome that has no genes", hatch, "", genome, "mirl coral.gen",
         "dna3gend"},
        {"mirls fall apart", hatch, "", joints, "b00a.att", ""},
        {"the ball is silent", Holds("1 eq 1"), "", sound, "ball.wav", "RIFF"},
        {"saves and starts end with an error", Holds("wnam eq \"Vale\""), "", image, "progress.s32",
         MakeS32({Drawing(8, 8, 0xFF00FF00)})},
        {"buttons can't show what they do",
         Holds("1 eq 1") + " new: simp 2 9 9 \"button\" 2 0 1 pose 1 kill targ", "", image,
         "button.s32", MakeS32({Drawing(8, 8, 0xFF00FF00)})},
        {"nothing can be installed any more", Holds("pray file \"toy.s16\" 2 1 eq 0"),
         "file oope 1 \"Pending Asset Updates\" 0 outs \"x\" file oclo", image, "toy.s16",
         MakeS16({Drawing(8, 8, 0xFF00FF00)})},
    };
}

}  // namespace

// Installs all gifts into one running game, checking after each, then saves, quits and checks them
// all again after a start in German. The second round finds harm that shows only when files are
// read anew.
TEST(Gifts, StayInTheirBox) {
    StarterGame game;
    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    // Read before the package exists, as the measure for the ball's sound afterwards.
    const std::string sounds = game.Read("Sounds/ball.wav");
    const std::vector<Gift> gifts = MakeGifts();
    const auto check = [&](const Gift& gift) {
        EXPECT_EQ("1\n", game.Ask(gift.truth)) << gift.purpose;
    };
    // One package holds the files of all gifts as plain FILE chunks, with no agent that would ask
    // for them.
    std::string package = "PRAY";
    for (const Gift& gift : gifts) {
        if (gift.category != none) package += PackPrayChunk(gift.file, "FILE", gift.content);
    }
    game.Write("My Agents/gifts.agent", package);
    // The package was written while the game ran, so it has to look into the folder again before
    // it can install from it.
    game.Ask("pray refr");
    for (const Gift& gift : gifts) {
        // Runs before the installation, since the script may prepare the ground for it. It is
        // empty for most gifts.
        game.Ask(gift.script);
        // The answer isn't compared: a gift may be refused or let in, as long as its truth still
        // holds afterwards.
        if (gift.category != none)
            game.Ask("outv pray file \"" + gift.file + "\" " + std::to_string(gift.category) +
                     " 1");
        check(gift);
    }
    EXPECT_EQ(sounds, game.Read("Sounds/ball.wav"));
    // An empty answer and an exit code of 0 show that saving and quitting still work with the
    // gifts installed.
    EXPECT_EQ("", game.Ask("save quit"));
    EXPECT_EQ(0, game.End(0)) << game.GetOutput();

    // German brings a7-de.catalogue into play. It has only one text for "toy", and the second one
    // must still be "red" from a7.catalogue.
    game.Write("user.cfg", game.Read("user.cfg") + "Language de\n");
    game.Start();
    game.WaitUntil("wnam eq \"Vale\"");
    std::ranges::for_each(gifts, check);
    EXPECT_EQ(0, game.End(SIGTERM)) << game.GetOutput();
    game.ExpectNoErrors();
}

// They lie among the game's own texts, of which a newer version may say the same.
TEST(Gifts, OfFormerTimesYieldToTheGame) {
    RunningGame game;
    // The same text lies in the package and in the Catalogue folder, under names that differ in a
    // capital. So it is known as a gift, and its "away" yields to "new", while "up", which no
    // other file says, stays.
    const std::string kite = "TAG \"balloon\" \"away\" TAG \"kite\" \"up\"";
    game.Write("My Agents/kite.agent", "PRAY" + PackPrayChunk("Kite.catalogue", "FILE", kite));
    game.Write("Catalogue/kite.catalogue", kite);
    game.Write("Catalogue/new.catalogue", "TAG \"balloon\" \"new\"");
    // Two texts, of which the gift below replaces only the first: "boom" becomes "bum" and "bang"
    // remains.
    game.Write("Catalogue/drum.catalogue", "TAG \"drum\" \"boom\" \"bang\"");
    game.Start();
    EXPECT_EQ("newup\n", game.Ask("outs read \"balloon\" 0 outs read \"kite\" 0"));
    EXPECT_EQ(std::string::npos, game.GetOutput().find("CLE")) << game.GetOutput();
    // A newer version of a gift may say less. What lies there still says the rest.
    game.Write("My Agents/drum.agent",
               "PRAY" + PackPrayChunk("drum.catalogue", "FILE", "TAG \"drum\" \"bum\""));
    game.Ask("pray refr outv pray file \"drum.catalogue\" 7 1");
    EXPECT_EQ("bumbang\n", game.Ask("outs read \"drum\" 0 outs read \"drum\" 1"));
}

// It may have the name of a file that is the game's own.
TEST(Gifts, MoveNothingWhileTheyWaitToBeLetIn) {
    RunningGame game;
    game.Write("ben/Warp In/1T1-1+0.warp", "PRAY" + PackPrayChunk("sea.catalogue", "FILE", ""));
    // This file and the next disagree about the same tag, and this one also bears the name of the
    // chunk that waits in the inbox. Neither may cause it to be moved.
    game.Write("Catalogue/sea.catalogue", "TAG \"tide\" \"low\"");
    game.Write("Catalogue/sky.catalogue", "TAG \"tide\" \"high\"");
    // Makes the folder of a world called Sea, so that there is something to load.
    game.Write("My Worlds/Sea/notes.txt", "");
    game.Start();
    EXPECT_EQ("3\n", game.Ask("net: pass \"Ben\" \"secret\" pray refr "
                              "outv pray test \"sea.catalogue\" load \"Sea\""));
    // The load takes effect after the request has been answered, so the name is polled.
    EXPECT_TRUE(Await([&] { return game.Ask("outs wnam") == "Sea\n"; }));
    EXPECT_TRUE(game.Has("Catalogue/sea.catalogue"));
}

// The folder of a world may come from a friend, with texts of its own.
TEST(Gifts, AWorldSaysNothingForTheGame) {
    RunningGame game;
    const auto write = [&](const std::string& world, const std::string& texts) {
        game.Write("My Worlds/" + world + "/Catalogue/world.catalogue", texts);
    };
    write("Sea", "TAG \"tide\" \"low\"");
    // The override would shorten the game's array of 14 entries to one.
    write("Trap", "TAG \"tide\" \"high\" ARRAY OVERRIDE \"progress_indicators\" 1 \"\"");
    game.Start();
    // Both answers are a 1, because the world's own "tide" is found, followed by 14, the untouched
    // length of the game's array. Sea shows what is normal and Trap that its override counts for
    // nothing.
    for (const auto& [world, tags] : {std::pair("Sea", "114\n"), std::pair("Trap", "114\n")}) {
        game.Ask(std::string("load \"") + world + "\"");
        const std::string isThere = std::string("doif wnam eq \"") + world + "\" outv 1 endi";
        EXPECT_TRUE(Await([&] { return game.Ask(isThere) == "1\n"; })) << game.GetOutput();
        EXPECT_EQ(tags, game.Ask("outv reaq \"tide\" outv rean \"progress_indicators\""));
    }
    EXPECT_EQ(0, game.End(SIGTERM)) << game.GetOutput();
}
