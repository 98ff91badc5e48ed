#include <gtest/gtest.h>

#include "pray/pray_manager.h"
#include "pray/string_int_group.h"
#include "script/request_table.h"
#include "support/game_folder.h"
#include "world/world.h"

namespace {

// A game that finds its PRAY files as the engine does.
class PrayCommands : public testing::Test {
protected:
    PrayCommands() {
        files.extensions = {"agent", "creature"};
        files.FindFolders();
    }
    ~PrayCommands() override { files = {}; }

    void WriteJournal(const std::string& name, const std::string& text) {
        game.Write("Journal/" + name, text);
    }
    // The last line of the report that isn't empty, behind the answer.
    static std::string Make(const std::string& journalName, const std::string& prayName) {
        const std::string answer = RunRequest("execute\noutv pray make 1 \"" + journalName +
                                              "\" 0 \"" + prayName + "\" va00 outs va00 pray refr")
                                       .text;
        const std::size_t end = answer.find_last_not_of('\n') + 1;
        const std::size_t begin = answer.rfind('\n', end - 1) + 1;
        return answer[0] + (" " + answer.substr(begin, end - begin));
    }

    GameFolder game;
    World world;
    PrayManager& files = PrayManager::Instance();
};

constexpr const char* source =
    "(- who reads this? \xE9 \"\n -) \"en\"\n"
    "group AGNT \"Red ball\" # a comment\n"
    "\"Agent Type\" 0 \"Script Count\" 1\n"
    "\"Script 1\" @ \"data/ball.vxs\"\n"
    "\"Colour\" \"red\" \"Colour\" \"\\\"red\\\"\"\n"
    "(- \n -)\n"
    "inline FILE \"ball.s16\" \"ball.s16\"\n"
    "group AGNT \"Ball\" \"Agent Type\" 5\n";

TEST_F(PrayCommands, AuthorsMakeFiles) {
    WriteJournal("ball.txt", source);
    WriteJournal("data_ball.vxs", "outs \"hop\"");
    WriteJournal("ball.s16", std::string("\1\0\2", 3));
    EXPECT_EQ(Make("../ball.txt", "x"), "1 Oh dear, couldn't open input file ./Journal/_ball.txt");
    ASSERT_EQ(Make("ball.txt", "ball.agent"), "0 ***END***");
    CheckScripts({
        {"outv pray coun \"AGNT\" outv pray coun \"AGN\" outv pray coun \"AGNTX\"", "200"},
        {"outs pray next \"AGNT\" \"\" outs pray next \"AGNT\" \"Red ball\"", "BallBall"},
        {"outs pray prev \"AGNT\" \"?\" outs pray prev \"AGNT\" \"Ball\"", "Red ballRed ball"},
        {"outs pray fore \"AGNT\" \"Ball\" outs pray fore \"AGNT\" \"Red ball\"", "Red ball"},
        {"outs pray back \"AGNT\" \"Ball\" outs pray back \"AGNT\" \"Red ball\"", "Ball"},
        {"outs pray next \"FILE\" \"ball.s16\" outs pray fore \"FILE\" \"ball.s16\"", "ball.s16"},
        {"outs pray next \"NONE\" \"\"", ""},
        {"outv pray test \"Ball\" outv pray agti \"Ball\" \"Agent Type\" 9 outv pray test \"Ball\" "
         "outv pray agti \"Ball\" \"Colour\" 9 pray garb 0 outv pray test \"Ball\"",
         "35193"},
        {"outs pray agts \"Red ball\" \"Colour\" \"\" outs pray agts \"Red ball\" \"Size\" \"big\"",
         "\"red\"big"},
        {"outs pray agts \"Red ball\" \"Script 1\" \"\"", "outs \"hop\""},
        {"outv pray size \"ball.s16\"", "3"},
        {"outv pray size \"Nobody\"", "Chunk not found in PrayManager::GetChunk - Nobody", failed},
        {"outv pray kill \"Nobody\" outv pray kill \"Ball\" outv pray test \"Red ball\"", "010"},
    });
}

TEST_F(PrayCommands, AuthorsAreToldOfMistakes) {
    const std::pair<const char*, const char*> rows[] = {
        {"5 \"en\"", "Error on line 0. Expecting Quoted String, got Numerical Value (5)"},
        {"\"en\"\ngroup LARGE \"a\"", "Offending token was LARGE on line 1"},
        {"\"en\" group ABCD name",
         "Error on line 0. Expecting Quoted String, got Symbol or "
         "keyword (name)"},
        {"\"en\" (- group", "Unexpected end of file processing comment :("},
        {"\"en\" group ABCD \"a\" \"b\" ? 5",
         "The only valid symbol in this context is \"@\". Error on line 0"},
        {"\"en\" group ABCD \"a\" \"b\"", "Expecting number,symbol or string. Error on line 0"},
        {"\"en\" group ABCD \"a\" 5",
         "Error on line 0. Expecting Quoted String, got Numerical Value (5)"},
        {"\"en\" inline ABCD \"a\" \"none\"", "Oh dear, couldn't open the file none :("},
        {"\"en\" something", "Expecting group or inline, got something on line 0"},
        {"\"en\" \xE9", "Expecting group or inline, got  on line 0"},
    };
    for (const auto& [text, mistake] : rows) {
        WriteJournal("a.txt", text);
        EXPECT_EQ(Make("a.txt", "a.agent"), std::string("1 ") + mistake) << text;
    }
    EXPECT_EQ(files.ListChunksOfType("ABCD").size(), 0u);
    WriteJournal("a.txt", "\"en\" group ABCD \"a\" \"b\" 1 \"b\" 2");
    EXPECT_EQ(Make("a.txt", "a.agent"), "0 ***END***");
    CheckScripts(
        {{"outv pray make 1 \"a.txt\" 1 \"b.creature\" va00 sets va01 \"b from 1 to 2\" "
          "doif sins va00 1 va01 ne -1 outs \" warned\" endi",
          "0 warned"}});
    EXPECT_TRUE(game.Has("My Vivarions/b.creature"));
}

}  // namespace
