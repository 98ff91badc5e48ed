#include "creature/body/body_part.h"
#include "creature/creature_test.h"
#include "creature/mirls.h"
#include "heredity/history.h"
#include "pray/pray_manager.h"
#include "pray/string_int_group.h"
#include "support/opened_archive.h"
#include "world/modules.h"

namespace {

// A world from which creatures leave, and into which they come back.
class CreatureTravel : public CreatureTest {
protected:
    CreatureTravel() {
        world.uniqueIdentifier = "home-1";
        files.extensions = {"creature", "qvcreature", "warp"};
        files.FindFolders();
    }
    ~CreatureTravel() override {
        files = {};
        engineVariables.erase("engine_clone_upon_import");
    }

    CreatureHistory& History(const std::string& moniker) {
        return world.GetHistories().GetCreatureHistory(moniker);
    }
    // The creature that came in last, or none.
    static std::string NewestMoniker() {
        const auto& creatures = AgentManager::Instance().GetCreatures();
        return creatures.empty() ? "" : creatures.back().GetCreatureAgentReference().GetMoniker();
    }
    std::vector<std::string> ListFolder(const std::string& folder) const {
        std::vector<std::string> names;
        for (const auto& file : std::filesystem::directory_iterator(game.Path(folder)))
            names.push_back(file.path().filename().string());
        std::sort(names.begin(), names.end());
        return names;
    }
    // Changes a chunk of an exported creature, as a stranger would.
    void Tamper(const std::string& file, const std::string& chunk,
                const std::function<void(std::string&)>& change) {
        const std::vector<PrayChunk> chunks = *ScanPrayFile(game.Path(file));
        std::string content;
        for (const PrayChunk& each : chunks) {
            std::string data = ReadPrayChunk(game.Path(file), each.offset, each.name);
            if (each.name == chunk) change(data);
            content += PackPrayChunk(each.name, each.type, data);
        }
        game.Write(file, "PRAY" + content);
        files.RescanFolders();
    }

    PrayManager& files = PrayManager::Instance();
};

constexpr const char* file = "My Vivarions/Spöt_001_fern.creature";

TEST_F(CreatureTravel, LeavesAndComesBackAsItself) {
    Hatch("002-other");
    Hatch("001-fern");
    const AgentHandle fern = AgentManager::Instance().GetCreatures().back();
    game.Write("Images/first.s16", MakeS16({Drawing(4, 4, 0xFF00FF00)}));
    const std::string select =
        "enum 4 0 0 doif gtos 0 eq \"001-fern\" seta va99 targ endi next "
        "targ va99 ";
    CheckScripts({
        {select + "born hist name gtos 0 \"Sp\xF6t\" hist foto gtos 0 0 \"first\"", ""},
        {select + "setv name \"Pray Extra Size\" 7 sets name \"Pray Extra Colour\" \"red\" "
                  "setv name \"Pray Extra \" 1 setv name \"Pray Extra Weight\" 2.5 "
                  "setv name \"secret\" 3",
         ""},
        {"targ pntr outv pray expo \"\"", "error 62", failed},
        {"targ null outv pray expo \"\"", "error 7", failed},
        {select + "outv pray impo gtos 0 0 1", "2"},
        {select + "outv pray expo \"\"", "0"},
        {"outv totl 4 0 0 outv pray coun \"EXPC\" outs pray next \"EXPC\" \"\"", "11001-fern"},
        {"outv hist type \"001-fern\" 1 outv pray test \"first.photo\"", "53"},
        {"outs pray agts \"001-fern\" \"Pray Extra Colour\" \"\" "
         "outs pray agts \"001-fern\" \"Creature Name\" \"\" "
         "outs pray agts \"001-fern\" \"Exported From World UID\" \"\"",
         "redSp\xF6thome-1"},
    });
    for (const auto& [tag, value] : {std::pair{"Pray Extra Size", "7"},
                                     {"Pray Extra ", "99"},
                                     {"Pray Extra Weight", "99"},
                                     {"secret", "99"},
                                     {"Gender", "1"},
                                     {"Pregnancy Status", "0"}}) {
        CheckScripts({{"outv pray agti \"001-fern\" \"" + std::string(tag) + "\" 99", value}});
    }
    EXPECT_FALSE(fern.IsLive());
    const std::string left = game.Read(file);
    ASSERT_FALSE(left.empty());
    CheckScripts({
        {"outv pray impo \"001-fern\" 0 0 outv pray impo \"nobody\" 1 0", "02"},
        {"outv pray impo \"001-fern\" 1 0 outs gtos 0 outv totl 4 0 0 mvto 300 300", "0001-fern2"},
        {"outv pray coun \"EXPC\" outv hist type \"001-fern\" 2", "06"},
        {"outs hist foto \"001-fern\" 0", "first"},
    });
    EXPECT_FALSE(game.Has(file));
    EXPECT_EQ(game.Read("My Worlds/Home/Porch/Spöt_001_fern.creature"), left);
    EXPECT_EQ(world.porchImports, std::vector<std::string>(2, "Sp\xF6t_001_fern.creature"));
    EXPECT_FALSE(world.KeepFile(Genome::FilePathFromMoniker("001-fern"))) << "it is given up";
    Tick(20);
}

// As long as it is here, a second one is somebody else.
TEST_F(CreatureTravel, NobodyIsHereTwice) {
    Hatch("001-fern");
    CheckScripts({{"rtar 4 0 0 hist name \"001-fern\" \"Sp\xF6t\" outv pray expo \"EXPC\"", "0"},
                  {"outv pray impo \"001-fern\" 1 1 outv pray impo \"001-fern\" 0 1", "01"},
                  {"rtar 4 0 0 outv pray expo \"\" outv totl 4 0 0", "11"},
                  {"outv pray impo \"001-fern\" 1 1 outv totl 4 0 0", "12"}});
    const std::string clone = NewestMoniker();
    EXPECT_NE(clone, "001-fern");
    EXPECT_EQ(game.Read("My Worlds/Home/Genetics/" + clone + ".gen").substr(0, 4), "dna3");
    EXPECT_EQ(History(clone).gender, History("001-fern").gender);
    EXPECT_EQ(game.Read("Genetics/001-fern.gen"), "dna3" + GenusGene(0) + "gend");
    engineVariables["engine_clone_upon_import"] = VEXOVar(1);
    CheckScripts({{"rtar 4 0 0 enum 4 0 0 kill targ next", ""},
                  {"outv pray impo \"001-fern\" 1 0 outv totl 4 0 0", "11"}});
    EXPECT_TRUE(game.Has("My Worlds/Home/Porch/Spöt_001_fern.creature"));
}

// Packages exist in several languages, of which one is taken.
TEST_F(CreatureTravel, NobodyHidesBehindALanguage) {
    Hatch("001-fern");
    CheckScripts({{"rtar 4 0 0 hist name \"001-fern\" \"Sp\xF6t\" outv pray expo \"\"", "0"}});
    files.language = "en";
    game.Write("My Vivarions/Spöt_001_fern-en.creature", "PRAY" + PackPrayChunk("x", "FILE", ""));
    CheckScripts({{"pray refr outv pray test \"x\" outv pray impo \"001-fern\" 1 0", "30"}});
}

TEST_F(CreatureTravel, NoLifeIsTooFullToLeave) {
    Hatch("001-fern");
    CheckScripts({
        {"inst setv va00 0 loop addv va00 1 hist evnt \"001-fern\" 100 \"002-oak\" \"\" "
         "untl va00 eq 150000",
         ""},
        {"rtar 4 0 0 outv pray expo \"\" outv pray impo \"001-fern\" 1 0", "00"},
    });
}

// However often it goes and comes, one file comes back to a world, or to a backup, without it.
TEST_F(CreatureTravel, LeavesOneFileInThePorch) {
    Hatch("001-fern");
    const auto travelTwice = [] {
        for (int i = 0; i < 2; ++i) {
            CheckScripts({{"rtar 4 0 0 outv pray expo \"\"", "0"},
                          {"outv pray impo \"001-fern\" 1 0 mvto 300 300", "0"}});
        }
    };
    travelTwice();
    EXPECT_EQ(ListFolder("My Worlds/Home/Porch").size(), 1u);
    const std::string obstacle = game.Path("My Worlds/Home/SpaceAndAllThatIsOutThere.tmp");
    std::filesystem::create_directory(obstacle);
    EXPECT_FALSE(world.Save());
    std::filesystem::remove(obstacle);
    travelTwice();
    EXPECT_EQ(ListFolder("My Worlds/Home/Porch").size(), 1u);
    ASSERT_TRUE(world.Save());
    travelTwice();
    EXPECT_EQ(ListFolder("My Worlds/Home/Porch").size(), 1u);
}

TEST_F(CreatureTravel, CarriesItsChildAndItsTypeAlong) {
    Creature& mother = Hatch("001-fern");
    game.Write("Genetics/002-child.gen", "dna3" + GenusGene(0) + "gend");
    mother.GetGenomeStore().SetSlot(1, "002-child");
    CheckScripts({{"rtar 4 0 0 outv pray expo \"A\"", "0"},
                  {"outs pray next \"AAAA\" \"\" outv pray agti \"001-fern.AAAA\" \"Pregnancy "
                   "Status\" 0 outv pray test \"002-child.AAAA.genetics\"",
                   "001-fern.AAAA13"}});
    EXPECT_EQ(History("002-child").events.back().type, LifeEvent::exported);
    CheckScripts(
        {{"outv pray impo \"001-fern.AAAA\" 1 0 outs gtos 0 outs gtos 1", "0001-fern002-child"}});
    EXPECT_EQ(History("002-child").events.back().type, LifeEvent::imported);
}

// A creature that exports itself leaves when its script ends, and only once.
TEST_F(CreatureTravel, LeavesByItself) {
    Creature& creature = Hatch("001-fern");
    InstallScript({4, 1, 1, 100},
                  "inst setv va00 pray expo \"\" setv va01 pray expo \"ABCD\" setv va02 totl 4 0 0 "
                  "setv game \"results\" va00 mulv va01 10 addv game \"results\" va01 "
                  "mulv va02 100 addv game \"results\" va02");
    creature.ExecuteOwnEvent(100);
    Tick(2);
    CheckScripts({{"outv game \"results\" outv totl 4 0 0 outv pray coun \"ABCD\"", "|110|0|0"}});
}

TEST_F(CreatureTravel, StaysWhenSomethingIsMissing) {
    Hatch("001-fern");
    const std::size_t before = History("001-fern").events.size();
    const std::string genome = game.Read("Genetics/001-fern.gen");
    std::filesystem::remove(game.Path("Genetics/001-fern.gen"));
    EXPECT_EQ(RunRequest("execute\nrtar 4 0 0 outv pray expo \"\"").code, failed);
    game.Write("Genetics/001-fern.gen", "damaged");
    EXPECT_EQ(RunRequest("execute\nrtar 4 0 0 outv pray expo \"\"").code, failed);
    game.Write("Genetics/001-fern.gen", genome);
    game.Write("My Vivarions/001_fern.creature/in the way", "");
    EXPECT_EQ(RunRequest("execute\nrtar 4 0 0 outv pray expo \"\"").code, failed);
    std::filesystem::remove_all(game.Path("My Vivarions/001_fern.creature"));
    // The import would refuse it for this.
    CheckScripts(
        {{"rtar 4 0 0 sets va00 \"some\" "
          "loop adds va00 va00 untl strl va00 eq 67108864 sets name \"long\" va00",
          ""}});
    EXPECT_EQ(RunRequest("execute\nrtar 4 0 0 outv pray expo \"\"").code, failed);
    CheckScripts({{"rtar 4 0 0 sets name \"long\" \"\"", ""}});
    std::vector<LifeEvent>& events = History("001-fern").events;
    for (int i = 0; i < 1100; ++i) {
        events.emplace_back().photo = "photo" + std::to_string(i);
        game.Write("Images/" + events.back().photo + ".s16", MakeS16({Drawing(4, 4, 0xFF00FF00)}));
    }
    EXPECT_EQ(RunRequest("execute\nrtar 4 0 0 outv pray expo \"\"").code, failed);
    events.resize(before);
    const std::string others = "PRAY" + PackPrayChunk("other", "ABCD", "somebody's");
    for (const std::string& there : {std::string(), others}) {
        const PlainCatalogue strict("TAG \"pray_allow_chunks creature\" \"GLST\"");
        if (!there.empty()) game.Write("My Vivarions/001_fern.creature", there);
        EXPECT_EQ(RunRequest("execute\nrtar 4 0 0 outv pray expo \"\"").code, failed);
        EXPECT_EQ(ListFolder("My Vivarions").size(), there.empty() ? 0u : 1u);
    }
    EXPECT_EQ(game.Read("My Vivarions/001_fern.creature"), others);
    EXPECT_EQ(History("001-fern").events.size(), before);
    CheckScripts({{"outv totl 4 0 0 rtar 4 0 0 outv pray expo \"\"", "10"}});
}

// What others send neither keeps a creature here nor comes in its place.
TEST_F(CreatureTravel, LeavesWhateverOthersSend) {
    files.FindFolders("./Users/ann/Warp In/");
    std::string forged = "PRAY";
    for (const char* ending : {".genetics", ".creature", ".glist.creature", ""})
        forged += PackPrayChunk("001-fern" + std::string(ending), "EXPC", "nonsense");
    Hatch("001-fern");
    for (const char* path : {"Users/ann/Warp In/1T1-5+0.warp", "My Agents/gift.creature",
                             "My Vivarions/gift.creature"}) {
        game.Write(path, forged);
        files.RescanFolders();
        CheckScripts({{"rtar 4 0 0 outv pray expo \"\" outv totl 4 0 0", "00"},
                      {"outv pray impo \"001-fern\" 1 0 outv totl 4 0 0", "01"}});
    }
}

// ---- Strangers ----------------------------------------------------------------------------------

std::string WriteLives(const std::vector<std::string>& monikers, const std::string& photo = "") {
    std::ostringstream stream;
    VivarionsArchive archive(stream, 0);
    archive.WriteInt(static_cast<std::int32_t>(monikers.size()));
    for (const std::string& moniker : monikers)
        archive.WriteString(moniker);
    for (const std::string& moniker : monikers) {
        CreatureHistory history;
        history.moniker = moniker;
        history.events.resize(1);
        history.events.front().photo = photo;
        history.Write(archive);
    }
    archive.Finish();
    return stream.str();
}

// The creature of another world: this one has never heard of it.
class Stranger : public CreatureTravel {
protected:
    Stranger() {
        Hatch("001-fern");
        CheckScripts({{"rtar 4 0 0 hist name \"001-fern\" \"Sp\xF6t\" outv pray expo \"\"", "0"}});
        world.GetHistories().WipeHistory("001-fern");
        std::filesystem::remove(game.Path("Genetics/001-fern.gen"));
        original = game.Read(file);
    }
    // The answer to an import of the file after it was changed.
    std::string Import(const std::string& chunk, const std::string& content) {
        game.Write(file, original);
        Tamper(file, chunk, [&](std::string& data) { data = content; });
        return RunRequest("execute\noutv pray impo \"001-fern\" 1 1").text;
    }

    std::string original;
};

TEST_F(Stranger, ComesInWithItsGenomeAndPhotographs) {
    CheckScripts({{"outv pray impo \"001-fern\" 1 0 outv hist coun \"001-fern\"", "02"}});
    EXPECT_TRUE(game.Has("My Worlds/Home/Genetics/001-fern.gen"));
}

TEST_F(Stranger, CantWriteWhereItLikes) {
    const std::string glist = "001-fern.glist.creature";
    for (const std::string moniker : {"../evil", "..\\evil", "", "c:evil", "/evil", "002-other"}) {
        EXPECT_EQ(Import(glist, WriteLives({moniker})), "4") << moniker;
        EXPECT_TRUE(game.Has(std::string(file) + ".detected_broken"));
        std::filesystem::remove(game.Path(std::string(file) + ".detected_broken"));
    }
    EXPECT_EQ(Import(glist, WriteLives({})), "4");
    EXPECT_EQ(Import(glist, WriteLives({"001-fern", "002-other"})), "4");
    EXPECT_EQ(Import(glist, "nonsense"), "4");
    EXPECT_EQ(Import("001-fern.creature", "nonsense"), "4");
    EXPECT_EQ(Import("001-fern.genetics", "nonsense"), "4");
    // To ask costs nothing.
    std::filesystem::rename(game.Path(std::string(file) + ".detected_broken"), game.Path(file));
    CheckScripts({{"pray refr outv pray impo \"001-fern\" 0 1", "4"}});
    EXPECT_TRUE(game.Has(file));
    CheckScripts({{"outv totl 4 0 0", "0"}});
    EXPECT_FALSE(game.Has("evil.gen"));
    // A photograph by the name of a picture of the game would go with the creature's history, and
    // without one that is missing the creature couldn't leave.
    for (const std::string photo : {"ball", "../evil", "missing"}) {
        EXPECT_EQ(Import(glist, WriteLives({"001-fern"}, photo)), "0");
        EXPECT_EQ(History("001-fern").events.front().photo, "");
        CheckScripts({{"enum 4 0 0 kill targ next hist wipe \"001-fern\"", ""}});
    }
}

// Not even when it has the moniker of a genome that came with the game.
TEST_F(Stranger, ReplacesNoGenome) {
    const std::string genome = "dna3" + GenusGene(0) + "gend";
    for (const std::string& installed : {genome, "dna3" + GenusGene(1) + "gend"}) {
        game.Write("Genetics/001-fern.gen", installed);
        CheckScripts({{"outv pray impo \"001-fern\" 1 1", "1"}, {"enum 4 0 0 kill targ next", ""}});
        EXPECT_EQ(game.Read("Genetics/001-fern.gen"), installed);
    }
}

// Limbs hang on limbs, and whoever reads one reads the next before he is done.
TEST_F(Stranger, HasOnlySoManyLimbs) {
    const auto write = [](Limb& limb) {
        std::ostringstream stream;
        VivarionsArchive archive(stream, 0);
        archive.WriteObject(&limb);
        archive.Finish();
        return OpenedArchive(stream.str());
    };
    const FilePath picture("ball.s16", DirectoryKind::Images);
    Limb thigh;
    thigh.ChangeGalleryAndBase(picture, 0, 12);
    OpenedArchive leg = write(thigh);
    thigh.next = std::make_unique<Limb>();
    thigh.next->ChangeGalleryAndBase(picture, 0, 12);
    const std::string two = write(thigh).values;
    // Behind what a limb says of itself stand "no next limb" and a mark at the end of each.
    constexpr std::size_t nothing = 4, mark = 8;
    leg.values.resize(leg.values.size() - nothing - mark);
    std::string shin = two.substr(leg.values.size());
    shin.resize(shin.size() - nothing - 2 * mark);
    // New objects have a number that no other has.
    constexpr std::size_t beforeStart = 12;
    for (std::size_t at = 0; (at = shin.find("OBST", at)) != shin.npos; ++at)
        shin.replace(at - beforeStart, 4, "\xFF\xFF\xFF\x7F");
    constexpr int count = 100'000;
    for (int i = 0; i < count; ++i)
        leg.values += shin;
    leg.values += two.substr(two.size() - nothing - 2 * mark, nothing);
    for (int i = 0; i <= count; ++i)
        leg.values += two.substr(two.size() - mark);
    EXPECT_EQ(Import("001-fern.creature", leg.Close()), "4");
}

// An archive inside a chunk is packed twice, and so it may be tiny and huge.
TEST_F(Stranger, CantFillTheMemory) {
    std::ostringstream stream;
    VivarionsArchive archive(stream, 0);
    archive.WriteInt(1);
    archive.WriteInt(1 << 30);
    const std::string zeros(1 << 20, '\0');
    for (int i = 0; i < 100; ++i)
        archive.WriteBytes(zeros.data(), zeros.size());
    archive.Finish();
    EXPECT_EQ(Import("001-fern.glist.creature", stream.str()), "4");
    // Each clone would copy these genes.
    const std::string genes = "dna3" + GenusGene(0);
    EXPECT_EQ(Import("001-fern.genetics", genes + zeros + zeros), "4");
    EXPECT_EQ(Import("001-fern.genetics", genes + zeros), "0");
}

}  // namespace
