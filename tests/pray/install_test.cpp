#include <sys/wait.h>
#include <unistd.h>
#include <zlib.h>

#include "creature/mirls.h"
#include "creature/skeletal_creature.h"
#include "foundation/catalogue.h"
#include "foundation/configurator.h"
#include "pray/install/newer_versions.h"
#include "pray/install/pending_updates.h"
#include "pray/install/replace_asset.h"
#include "pray/pray_manager.h"
#include "pray/string_int_group.h"
#include "script/agent_command_test.h"
#include "support/failing_calls.h"
#include "support/full_disk.h"
#include "support/own_process.h"

namespace {

// An agent that brings files along.
struct AgentText {
    std::vector<std::string> scripts;
    std::vector<std::pair<std::string, std::int32_t>> files;  // with their categories
};

class InstallTest : public AgentCommandTest {
protected:
    InstallTest() {
        pray.extensions = {"agent"};
        pray.FindFolders();
    }
    ~InstallTest() override {
        pray = {};
        Catalogue::readAgain = [] {};
    }

    void Offer(const std::string& name, const std::string& type, const std::string& data) {
        std::filesystem::remove(game.Path("My Agents/" + name + ".agent"));
        pray.RescanFolders();
        pray.AddChunkToFile(name, type, game.Path("My Agents/" + name + ".agent"), data);
        pray.RescanFolders();
    }
    void OfferAgent(
        const AgentText& agent,
        const std::function<void(StringIntGroup&)>& change = [](StringIntGroup&) {}) {
        StringIntGroup tags;
        const auto count = [](const auto& list) { return static_cast<std::int32_t>(list.size()); };
        tags.integers = {{"Agent Type", 0},
                         {"Script Count", count(agent.scripts)},
                         {"Dependency Count", count(agent.files)}};
        for (std::size_t i = 0; i < agent.scripts.size(); ++i)
            tags.strings["Script " + std::to_string(i + 1)] = agent.scripts[i];
        for (std::size_t i = 0; i < agent.files.size(); ++i) {
            tags.strings["Dependency " + std::to_string(i + 1)] = agent.files[i].first;
            tags.integers["Dependency Category " + std::to_string(i + 1)] = agent.files[i].second;
        }
        change(tags);
        Offer("Toy", "AGNT", tags.Write());
    }

    PrayManager& pray = PrayManager::Instance();
};

TEST_F(InstallTest, AgentsComeWithTheirFilesAndScripts) {
    OfferAgent({{"scrp 2 9 9 9\nsetv ov00 1\nendm\n", "new: simp 2 9 9 \"toy\" 1 0 100"},
                {{"TOY.s16", 2}, {"..\\toy.wav", 1}}});
    const std::string test = "sets va00 \"?\" outv pray injt \"Toy\" 0 va00 outs va00";
    const std::string install = "sets va00 \"?\" outv pray injt \"Toy\" 1 va00 outs va00";
    CheckScripts({{test, "-3Failed Dependency Scan"}, {"outv pray deps \"Toy\" 0", "1"}});
    Offer("TOY.s16", "FILE", MakeS16({Drawing(8, 8, 0xFF00FF00)}));
    CheckScripts({{"outv pray deps \"Toy\" 1", "2"}});
    Offer("_toy.wav", "FILE", "sound");
    CheckScripts({{test, "0?"}, {"outv totl 2 9 9 outv pray deps \"Toy\" 0", "00"}});
    EXPECT_FALSE(game.Has("Sounds/_toy.wav"));
    CheckScripts({{install, "0?"}, {"outv totl 2 9 9 outv sorq 2 9 9 9", "11"}});
    CheckScripts({{"outv pray test \"TOY.s16\"", "3"}});  // the memory has let go of it
    EXPECT_EQ(game.Read("Sounds/_toy.wav"), "sound");
    EXPECT_TRUE(game.Has("Images/toy.s16"));
}

TEST_F(InstallTest, ToldWhatIsWrongWithAnAgent) {
    const AgentText agent{{"setv va00 1", "setv va00 1"},
                          {{"ball.s16", 2}, {"ball.s16", 2}, {"none.s16", 2}}};
    const std::string report = "sets va00 \"?\" outv pray injt \"Toy\" 1 va00 outs va00";
    const std::string scan = "outv pray deps \"Toy\" 0";
    struct Row {
        const char* tag;
        std::string script;
        std::string answer;
    };
    const Row missing[] = {
        {"Agent Type", scan, "-1"},
        {"Dependency Count", scan, "-2"},
        {"Dependency 2", scan, "-4"},
        {"Dependency Category 1", scan, "-9"},
        {"", scan, "3"},
        {"", report, "-3Failed Dependency Scan"},
    };
    for (const Row& row : missing) {
        OfferAgent(agent, [&](StringIntGroup& tags) {
            tags.integers.erase(row.tag);
            tags.strings.erase(row.tag);
        });
        CheckScripts({{row.script, row.answer}});
    }
    OfferAgent(agent, [](StringIntGroup& tags) { tags.integers["Dependency Category 2"] = 8; });
    CheckScripts({{scan, "8"}});
    OfferAgent(agent, [](StringIntGroup& tags) { tags.integers["Dependency Count"] = INT32_MAX; });
    CheckScripts({{scan, "-6"}});
    OfferAgent({agent.scripts, {}}, [](StringIntGroup& tags) { tags.strings.erase("Script 2"); });
    CheckScripts({{report, "-1Script 2"}});
    OfferAgent({agent.scripts, {}},
               [](StringIntGroup& tags) { tags.integers.erase("Script Count"); });
    CheckScripts({{report, "-2?"}});
    OfferAgent({{"setv va00 1", "divv va00 0"}, {}});
    EXPECT_EQ(RunRequest("execute\n" + report).text.substr(0, 10), "-2Script 2");
    CheckScripts({{"outv pray injt \"nobody\" 1 va00",
                   "Chunk not found in PrayManager::GetChunk - nobody", failed}});
}

// Whoever shows a picture shows the new one, or goes on with the old one until the next start.
TEST_F(InstallTest, PicturesOnShowAreReplaced) {
    CheckScripts({{ball, ""}});
    const std::string old = game.Read("Images/ball.s16");
    const std::string install = "outv pray file \"ball.s16\" 2 1";
    Offer("ball.s16", "FILE", MakeS16(std::vector(12, Drawing(30, 50, 0xFF00FF00))));
    Configurator::User().Set("ReplaceUpdatedAssets", "0");
    CheckScripts({{install, "0"}, {"rtar 2 7 1 outv wdth", "40"}});
    Configurator::User().Set("ReplaceUpdatedAssets", "1");
    CheckScripts({{install, "0"}, {"rtar 2 7 1 outv wdth outv hght", "|30|50"}});
    EXPECT_NE(game.Read("Images/ball.s16"), old);
    const auto written = std::filesystem::last_write_time(game.Path("Images/ball.s16"));
    CheckScripts({{install, "0"}});
    EXPECT_EQ(std::filesystem::last_write_time(game.Path("Images/ball.s16")), written);

    // The same pictures in the other 16-bit format are no new version.
    std::string other = MakeS16(std::vector(12, Drawing(30, 50, 0xFF00FF00)));
    ConvertSpriteFile({reinterpret_cast<std::uint8_t*>(other.data()), other.size()}, false);
    Offer("ball.s16", "FILE", other);
    CheckScripts({{install, "0"}});
    EXPECT_EQ(std::filesystem::last_write_time(game.Path("Images/ball.s16")), written);

    // One that is packed has to wait, unless a newer one comes before the next start.
    Offer("ball.s16", "FILE", MakeC16(std::vector(12, Drawing(20, 20, 0xFF00FF00))));
    OfferAgent({{}, {{"ball.s16", 2}}});
    const std::string inject = "outv pray injt \"Toy\" 1 va00 outs va00";
    const std::string waits =
        "1 updated asset is in use and will be applied when the game is next restarted.";
    CheckScripts({{inject, "0" + waits}, {"rtar 2 7 1 outv wdth", "30"}});
    OfferAgent({{"setv va00 1 divv va00 0"}, {{"ball.s16", 2}}});
    Offer("ball.s16", "FILE", MakeC16(std::vector(12, Drawing(21, 21, 0xFF00FF00))));
    const std::string failure = RunRequest("execute\n" + inject).text;
    EXPECT_TRUE(failure.starts_with("-2Script 1") && failure.ends_with("\n" + waits)) << failure;
    const std::string newest = MakeS16(std::vector(12, Drawing(35, 35, 0xFF00FF00)));
    Offer("ball.s16", "FILE", newest);
    CheckScripts({{install, "0"}, {"rtar 2 7 1 outv wdth", "35"}});
    PendingAssetUpdates::ApplyAtStartup();
    EXPECT_EQ(game.Read("Images/ball.s16"), newest);

    // One with fewer images doesn't come in, neither over the old one nor before it.
    for (const std::string name : {"ball.s16", "ball.s32"}) {
        const std::vector<Drawing> one{Drawing(8, 8, 0xFF00FF00)};
        Offer(name, "FILE", name == "ball.s32" ? MakeS32(one) : MakeS16(one));
        CheckScripts({{"outv pray file \"" + name + "\" 2 1", "0"}});
    }
    EXPECT_EQ(game.Read("Images/ball.s16"), newest);
    EXPECT_FALSE(game.Has("Images/ball.s32"));
}

// A few thousand bytes that fill a gigabyte when they are drawn: rows of nothing.
std::string MakeHugePicture(std::uint16_t height) {
    constexpr std::uint16_t width = 65535;
    std::vector<std::uint8_t> file;
    AppendNumber<std::uint32_t>(file, ImagesAreRuns | PixelsAre565);
    AppendNumber<std::uint16_t>(file, 1);
    const std::uint32_t pixels = SpriteHeaderSize + ImageHeaderSize + 4 * (height - 1u);
    AppendNumber(file, pixels);
    AppendNumber(file, width);
    AppendNumber(file, height);
    for (std::uint32_t row = 1; row < height; ++row)
        AppendNumber(file, pixels + 2 * row);
    return AsString(file) + std::string(2 * (height + 1u), '\0');
}

// PNGs whose parts are whole, with nothing in them that can be unpacked.
std::string MakeHollowPictures(std::size_t count) {
    std::string file = MakeS32(std::vector(count, Drawing(8, 8, 0xFF00FF00)));
    for (std::size_t at = 0; (at = file.find("IDAT", at)) != file.npos; ++at) {
        const std::size_t end = file.find("IEND", at) - 8;  // of the content
        file[at + 4] = '!';
        const auto sum = crc32(0, reinterpret_cast<const Bytef*>(&file[at]), uInt(end - at));
        for (std::size_t i = 0; i < 4; ++i)
            file[end + i] = char(sum >> (24 - 8 * i));
    }
    return file;
}

// What strangers make may be damaged, or meant to do harm. The game stays as it was, and can start
// again.
TEST_F(InstallTest, HarmfulFilesStayOutside) {
    game.Write("Catalogue/game.catalogue",
               "TAG \"title\" \"a game\" TAG \"colours\" \"red\" \"blue\"");
    game.Write("Sounds/hop.wav", "hop");
    game.Write(
        "Shaders/glow.qvshad",
        std::string("QVSHADPK\1\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0SPV \x24\0\0\0\4\0\0\0code", 40));
    const auto list = [&] {
        std::map<std::string, std::string> files;
        for (const auto& file : std::filesystem::recursive_directory_iterator(game.Path())) {
            const std::string path = file.path().lexically_relative(game.Path());
            if (file.is_regular_file() && !path.starts_with("My Agents"))
                files[path] = game.Read(path);
        }
        return files;
    };
    const auto before = list();
    const std::string picture = MakeS16({Drawing(8, 8, 0xFF00FF00)});
    const struct {
        const char* name;
        const char* category;
        std::string content;
    } rows[] = {
        {"a\nmachine.cfg\nb.s16", "2", picture},
        {"ball.s16", "2", "no picture"},
        {"new.s16", "2", picture.substr(0, 50)},
        {"new.c16", "2", MakeHugePicture(4000)},
        {"hand.c16", "2", MakeHugePicture(1000)},
        {"ball.s32", "2", MakeHollowPictures(12)},
        {"toy.catalogue", "7", "TAG toy"},
        {"toy.catalogue", "7", std::string(2 << 20, ' ')},
        {"toy.catalogue", "1", "TAG \"toy\" \"a toy\""},
        {"toy.vxs", "1", "quit"},
        {"glow.qvshad", "12", "damaged"},
    };
    for (const auto& [name, category, content] : rows) {
        pray.AddChunkToFile(name, "FILE", game.Path("My Agents/a.agent"), content);
        pray.RescanFolders();
        std::string text = name;
        for (std::size_t end; (end = text.find('\n')) != text.npos;)
            text.replace(end, 1, "\\n");
        CheckScripts({{"outv pray file \"" + text + "\" " + category + " 1", "1"}});
        EXPECT_EQ(list(), before) << text << ": " << content.substr(0, 100);
        std::filesystem::remove(game.Path("My Agents/a.agent"));
        pray.RescanFolders();
    }
    Offer("new.s16", "FILE", picture);
    {
        const FullDisk disk;
        CheckScripts({{"outv pray file \"new.s16\" 2 1", "1"}});
    }
    EXPECT_EQ(list(), before) << "the disk stays full";
    Offer("game.catalogue", "FILE",
          "TAG \"title\" \"a toy\" TAG \"colours\" \"red\" \"blue\" \"green\"");
    CheckScripts({{"outv pray file \"game.catalogue\" 7 1", "0"}});
    EXPECT_NE(list(), before) << "texts may change";
    // Hundreds of gifts, each in several languages, leave room for more.
    for (int i = 0; i < 2000; ++i)
        game.Write("Catalogue/Gifts/" + std::to_string(i) + ".catalogue", "");
    Offer("kite.catalogue", "FILE", "TAG \"kite\" \"a kite\"");
    CheckScripts({{"outv pray file \"kite.catalogue\" 7 1", "0"}});
    game.Write("Catalogue/Gifts/others.catalogue", std::string(32 << 20, ' '));
    Offer("toy.catalogue", "FILE", "TAG \"toy\" \"a toy\"");
    CheckScripts({{"outv pray file \"toy.catalogue\" 7 1", "1"}});
}

// Whatever other players call theirs.
TEST_F(InstallTest, WhatIsInstalledHereCountsMoreThanWhatOthersSend) {
    const auto write = [&](const std::string& path, const std::string& type,
                           const std::string& maker) {
        StringIntGroup tags;
        tags.integers = {{"Agent Type", 0}, {"Script Count", 0}, {"Dependency Count", 0}};
        tags.strings = {{"Maker", maker}};
        game.Write(path, "PRAY" + PackPrayChunk("Lives", type, "") +
                             PackPrayChunk("Toy", "AGNT", tags.Write()) +
                             PackPrayChunk("hop.wav", "FILE", maker));
    };
    const std::string inbox = "Users/ann/Warp In/";
    pray.extensions = {"agent", "warp"};
    pray.FindFolders("./" + inbox);
    game.Write("Sounds/hop.wav", "old");
    write(inbox + "1T1-5+0.warp", "ABCD", "Ben");
    write("My Agents/1-6+0.warp", "ABCD", "Ann");
    pray.RescanFolders();
    const std::string maker = "outs pray agts \"Toy\" \"Maker\" \"\" outs net: from \"Toy\"";
    const std::string install = "outv pray file \"hop.wav\" 1 1";
    CheckScripts({{maker, "Ann"}, {install, "0"}});
    EXPECT_EQ(game.Read("Sounds/hop.wav"), "Ann");
    // Neither does it hide a creature that has left for the disk.
    write("My Agents/1-6+0.warp", "GLST", "Ann");
    pray.RescanFolders();
    CheckScripts({{maker, "Ann"}});
    std::filesystem::remove(game.Path("My Agents/1-6+0.warp"));
    pray.RescanFolders();
    CheckScripts({{maker, "Ben5+0"}, {install, "0"}});
    EXPECT_EQ(game.Read("Sounds/hop.wav"), "Ann") << "nobody has installed his toy";
}

// A creature changes its looks at once: here it gets the trunk of another breed, and new clothes.
TEST_F(InstallTest, CreaturesShowWhatWasInstalled) {
    AddMirls(game);
    const auto clothes = [](std::uint32_t colour) {
        return MakeC16(std::vector(16, Drawing(30, 30, colour)));
    };
    game.Write("Overlay Data/over_b00a.c16", clothes(0xFF0000FF));
    BodyPartFiles::ClearCaches();
    CheckScripts({{MirlBirth(game) + "mvft 300 400", ""}});
    Tick(60);
    const auto lookAtTrunk = [](std::size_t layer) {
        std::vector<std::uint32_t> pixels;
        std::int32_t part = 0;
        SkeletalCreature& creature =
            AgentManager::Instance().GetCreatures().back().GetSkeletalCreatureReference();
        creature.ChangeImages(-1, [&](EntityImage& image) {
            if (part++ != BodyPartNumber::body) return;
            Bitmap* shown = image.GetSprite().layers[layer].bitmap;
            if (!shown) return;
            pixels.resize(static_cast<std::size_t>(shown->width * shown->height));
            shown->GetRGBA(pixels.data());
        });
        return pixels;
    };
    const auto trunk = lookAtTrunk(0);
    Offer("b00a.c16", "FILE", game.Read("Images/b00b.c16"));
    CheckScripts({{"outv pray file \"b00a.c16\" 2 1", "0"}});
    EXPECT_FALSE(lookAtTrunk(0).empty());
    EXPECT_NE(lookAtTrunk(0), trunk);

    CheckScripts({{"rtar 4 0 0 wear 1 0 2", ""}});
    const auto dressed = lookAtTrunk(2);
    Offer("over_b00a.c16", "FILE", clothes(0xFF00FF00));
    CheckScripts({{"outv pray file \"over_b00a.c16\" 5 1", "0"}});
    EXPECT_EQ(lookAtTrunk(2).size(), dressed.size());
    EXPECT_NE(lookAtTrunk(2), dressed);
    Tick(20);
}

// Whatever fails, and whenever the game is killed, the file is the old one or the new one.
TEST_F(InstallTest, FilesAreWholeAtEveryMoment) {
    const std::string old = game.Read("Images/ball.s16");
    const std::string fresh = MakeS16(std::vector(12, Drawing(50, 50, 0xFF00FF00)));
    Offer("ball.s16", "FILE", fresh);
    for (const FailingCall::Kind kind : {FailingCall::Kind::refused, FailingCall::Kind::killed}) {
        bool wasReached = true;
        for (int call = 1; wasReached; ++call) {
            const pid_t child = fork();
            if (child == 0) {
                FailingCall::Arm(call, kind);
                RunRequest("execute\noutv pray file \"ball.s16\" 2 1");
                _exit(FailingCall::WasReached() ? 0 : 1);
            }
            int status = 0;
            waitpid(child, &status, 0);
            wasReached = status == 0;
            const std::string now = game.Read("Images/ball.s16");
            EXPECT_TRUE(now == fresh || (now == old && wasReached)) << call;
            game.Write("Images/ball.s16", old);
        }
    }
}

// An agent comes in when all that it needs is there. Otherwise nothing of it is in the world, and
// the next try finds nothing in its way.
TEST_F(InstallTest, AgentsComeWholeOrNotAtAll) {
    const std::string picture = MakeS16(std::vector(12, Drawing(30, 50, 0xFF00FF00)));
    const std::string sign = MakeBMP(Drawing(8, 8, 0xFF00FF00));
    struct File {
        const char* name;
        const char* path;
        std::int32_t category;  // 0: comes with the one before
        std::string old;        // empty: not there
        std::string fresh;
    };
    const File files[] = {
        {"ball.s16", "Images/ball.s16", 2, game.Read("Images/ball.s16"), picture},
        {"toy.s16", "Images/toy.s16", 2, "", picture},
        {"sign.bmp", "Images/sign.bmp", 2, "old", sign},
        {"sign.hed", "Images/sign.hed", 0, "old", sign},
        {"toy.wav", "Sounds/toy.wav", 1, "old", "new"},
    };
    AgentText agent{{"scrp 2 9 9 9\nsetv ov00 1\nendm\n", "new: simp 2 9 9 \"toy\" 1 0 100"}, {}};
    for (const File& file : files) {
        Offer(file.name, "FILE", file.fresh);
        if (file.category != 0) agent.files.emplace_back(file.name, file.category);
    }
    OfferAgent(agent);
    CheckScripts({{ball, ""}});  // one picture is on show

    const std::string install = "outv pray injt \"Toy\" 1 va00 ";
    const auto checkFiles = [&](bool areNew) {
        for (const File& file : files) {
            const std::string now = game.Has(file.path) ? game.Read(file.path) : "";
            EXPECT_TRUE(now == file.fresh || (!areNew && now == file.old)) << file.path;
        }
    };
    const auto startAgain = [&](bool wasInstalled) {
        PendingAssetUpdates::ApplyAtStartup();
        checkFiles(wasInstalled);
        EXPECT_EQ(game.Read("Images/sign.bmp"), game.Read("Images/sign.hed"));
        CheckScripts({{install, "0"}});
        checkFiles(true);
    };
    for (const FailingCall::Kind kind : {FailingCall::Kind::refused, FailingCall::Kind::killed}) {
        std::filesystem::remove(game.Path("all tried"));
        for (int call = 1; !game.Has("all tried"); ++call) {
            SCOPED_TRACE(call);
            for (const File& file : files) {
                game.Write(file.path, file.old);
                if (file.old.empty()) std::filesystem::remove(game.Path(file.path));
            }
            InProcessOfItsOwn([&] {
                FailingCall::Arm(call, kind);
                const std::string answer = RunRequest("execute\n" + install).text;
                FailingCall::Disarm();
                CheckScripts({{"outv totl 2 9 9 outv sorq 2 9 9 9", answer == "0" ? "11" : "00"}});
                if (!FailingCall::WasReached()) game.Write("all tried", "");
                startAgain(answer == "0");
            });
            if (kind == FailingCall::Kind::killed) InProcessOfItsOwn([&] { startAgain(false); });
        }
    }
}

// What only one file in the world holds is never replaced.
TEST_F(InstallTest, LivesAreNotReplaced) {
    world.GetHistories().GetCreatureHistory("001-Fern");
    for (const auto& [path, name, category] :
         {std::tuple{"Genetics/001-Fern.gen", "001-fern.gen", "3"},
          {"My Vivarions/fern.creature", "fern.creature", "10"}}) {
        game.Write(path, "old");
        Offer(name, "FILE", "new");
        CheckScripts({{"outv pray file \"" + std::string(name) + "\" " + category + " 1", "0"}});
        EXPECT_EQ(game.Read(path), "old");
    }
    // Nor is it hidden by a file of another name.
    const std::string fern = "PRAY" + PackPrayChunk("001-Fern.creature", "CREA", "fern");
    game.Write("My Vivarions/fern.creature", fern);
    pray.extensions = {"agent", "creature"};
    Offer("zoo.creature", "FILE", fern);
    CheckScripts({{"outv pray file \"zoo.creature\" 10 1", "0"}});
    EXPECT_FALSE(game.Has("My Vivarions/zoo.creature"));
    Offer("new.creature", "FILE", "PRAY" + PackPrayChunk("002-Moss.creature", "CREA", "moss"));
    CheckScripts({{"outv pray file \"new.creature\" 10 1", "0"}});
    EXPECT_TRUE(game.Has("My Vivarions/new.creature"));
    // All who share the game may read what comes in place of a file that they could read.
    game.Write("Genetics/breed.gen", "old");
    constexpr auto all = std::filesystem::perms(0666);
    std::filesystem::permissions(game.Path("Genetics/breed.gen"), all);
    Offer("breed.gen", "FILE", "new");
    CheckScripts({{"outv pray file \"breed.gen\" 3 1 outv pray file \"breed.gen\" 8 1", "01"}});
    EXPECT_EQ(game.Read("Genetics/breed.gen"), "new");
    EXPECT_EQ(std::filesystem::status(game.Path("Genetics/breed.gen")).permissions(), all);
}

// A gift may have the name of something that the player has made, or he may have changed the gift.
TEST_F(InstallTest, OwnWorkStaysBesideAGift) {
    const auto sign = [](std::uint32_t colour) { return MakeBMP(Drawing(8, 8, colour)); };
    const struct {
        std::string name, folder, category;
        std::vector<std::string> own, versions;
    } rows[] = {
        {"hop.wav", "Sounds/", "1", {"mine", "better"}, {"1", "2", "3", "4"}},
        {"breed.gen", "Genetics/", "3", {"mine", "better"}, {"1", "2", "3", "4"}},
        {"sign.bmp", "Images/", "2", {"unfinished", sign(9)}, {sign(1), sign(2), sign(3), sign(4)}},
    };
    Offer("sign.hed", "FILE", "8 8");
    game.Write("Images/sign.hed", "4 4");
    for (const auto& [name, folder, category, own, versions] : rows) {
        const std::string path = folder + name;
        for (std::size_t i = 0; i < versions.size(); ++i) {
            SCOPED_TRACE(name + " " + std::to_string(i));
            if (i % 2 == 0) game.Write(path, own[i / 2]);
            Offer(name, "FILE", versions[i]);
            OfferAgent({{}, {{name, std::stoi(category)}}});
            // Some gifts install their files by a script.
            CheckScripts({{i == 1 ? "outv pray deps \"Toy\" 1"
                                  : "outv pray file \"" + name + "\" " + category + " 1",
                           "0"}});
            EXPECT_EQ(game.Read(path), versions[i]);
            EXPECT_EQ(game.Read(path + "~"), own[0]);
            EXPECT_EQ(game.Has(path + "~~"), i >= 2) << "gifts themselves aren't kept";
        }
        EXPECT_EQ(game.Read(path + "~~"), own[1]);
    }
    EXPECT_EQ(game.Read("Images/sign.hed~"), "4 4");
}

TEST_F(InstallTest, TextsAreReadAtOnce) {
    static int reads = 0;
    reads = 0;
    Catalogue::readAgain = [] { ++reads; };
    AgentText agent;
    for (const char* name : {"toy.catalogue", "toys.catalogue"}) {
        Offer(name, "FILE", "TAG \"toy\" \"text\"");
        agent.files.emplace_back(name, 7);
    }
    OfferAgent(agent);
    CheckScripts({{"outv pray deps \"Toy\" 1 outv file exst 7 \"toys.catalogue\"", "01"}});
    EXPECT_EQ(reads, 1);
}

// The game can do without them, so that they may bring less than before. But what its upgrade lays
// there is its own.
TEST_F(InstallTest, GiftsYieldToTheGame) {
    const auto install = [&](std::size_t count, std::int32_t side = 8) {
        const std::string picture = MakeS16(std::vector(count, Drawing(side, side, ~0u)));
        Offer("kite.s16", "FILE", picture);
        CheckScripts({{"outv pray file \"kite.s16\" 2 1", "0"}});
        return game.Read("Images/kite.s16") == picture;
    };
    EXPECT_TRUE(install(4) && install(3));
    const std::size_t size = game.Read("newer_versions.txt").size();
    EXPECT_TRUE(install(2));
    EXPECT_EQ(game.Read("newer_versions.txt").size(), size) << "it would grow for ever";
    // They may grow from a sketch to a film, and the game may have moved meanwhile.
    std::string list = game.Read("newer_versions.txt");
    const std::string folder = DirectoryManager::GetHome(DirectoryKind::Images);
    for (std::size_t at = 0; (at = list.find(folder, at)) != list.npos; at += 12)
        list.replace(at, folder.size(), "/old/Images/");
    // Another game of the same folder may have added to it.
    game.Write("newer_versions.txt", list + "/Images/owl.s16\n/Images/owl.s16\n0\n");
    EXPECT_TRUE(install(40, 100) && install(2));
    EXPECT_NE(game.Read("newer_versions.txt").find("owl"), list.npos);
    // Another agent may have an older copy.
    const std::string newest = game.Read("Images/kite.s16");
    Offer("kite.s16", "FILE", MakeS16({Drawing(8, 8, ~0u)}));
    OfferAgent({{}, {{"kite.s16", 2}}});
    CheckScripts({{"outv pray deps \"Toy\" 1", "0"}});
    EXPECT_EQ(game.Read("Images/kite.s16"), newest);
    game.Write("Images/kite.s16", MakeS16(std::vector(4, Drawing(8, 8, ~0u))));
    EXPECT_FALSE(install(2));
    // Also one that a kill has interrupted is known again.
    for (int call = 1; !game.Has("all tried"); ++call) {
        std::filesystem::remove(game.Path("Images/kite.s16"));
        game.Write("newer_versions.txt", "");
        InProcessOfItsOwn([&] {
            FailingCall::Arm(call, FailingCall::Kind::killed);
            RunRequest("execute\noutv pray file \"kite.s16\" 2 1");
            FailingCall::Disarm();
            game.Write("all tried", "");
        });
        EXPECT_TRUE(install(3) && install(2)) << call;
    }

    Offer("kite.catalogue", "FILE", "TAG \"kite\" \"a gift\"");
    CheckScripts({{"outv pray file \"kite.catalogue\" 7 1", "0"}});
    NewerVersions::DropOutdated();
    EXPECT_TRUE(game.Has("Catalogue/Gifts/kite.catalogue"));
    game.Write("Catalogue/kite.catalogue", "TAG \"kite\" \"the game's\"");
    NewerVersions::DropOutdated();
    EXPECT_FALSE(game.Has("Catalogue/Gifts/kite.catalogue"));
}

}  // namespace
