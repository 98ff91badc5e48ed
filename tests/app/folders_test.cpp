// The same journeys in games whose folders aren't like those on their author's machine.

#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <map>

#include "pray/pray_file.h"
#include "pray/string_int_group.h"
#include "service/stand_in_service.h"
#include "support/frozen_stamps.h"
#include "support/online_game.h"
#include "support/places.h"

namespace {

namespace fs = std::filesystem;

// With apart and readOnly the player's files go to a data folder of their own, by a setting or
// because the game's folder can't be written. With frozenStamps they stay in the game's folder.
enum class Kind { apart, readOnly, frozenStamps };

// Rights don't stop an administrator, who may run these tests.
void GiveUpPrivileges() {
    // Dropping a right from the bounding set takes effect at the next exec, so this has to run
    // before the engine's program is started. For an ordinary user the calls fail and change
    // nothing, as he hasn't these rights anyway.
    for (const int right : {CAP_DAC_OVERRIDE, CAP_DAC_READ_SEARCH, CAP_FOWNER})
        prctl(PR_CAPBSET_DROP, right, 0, 0, 0);
}

class Installation : public OnlineGame {
public:
    // Prepares the whole folder without starting the game, because the rights and the process
    // settings must be in place before the first start.
    Installation(const StandInService& service, Kind itsKind)
        : OnlineGame(service.GetPort(), "", false), kind(itsKind) {
        // The copy keeps the start script, which the next line empties. It then goes into 010
        // Room.
        fs::copy_file(Path("Bootstrap/000 Switcher/start.vxs"), Path("room.vxs"));
        Write("Bootstrap/000 Switcher/start.vxs", "");
        Write("Bootstrap/010 Room/start.vxs", Read("room.vxs"));
        Write("Catalogue/words.catalogue", "TAG \"greeting\" \"old\"\n");
        fs::copy_file(SourceFolder() + "/docs/first-toy/drum.bmp", Path("Images/drum.bmp"));
        WriteGift();
        if (kind == Kind::apart) Write("user.cfg", Read("user.cfg") + "SplitDirectory 1\n");
        // The running test program itself takes the engine's place here, told by the variable set
        // below how to behave.
        if (kind == Kind::frozenStamps) program = fs::read_symlink("/proc/self/exe");
        prepareProcess = [this] {
            if (kind == Kind::readOnly) GiveUpPrivileges();
            if (kind == Kind::frozenStamps) setenv(FrozenStamps::variable, "1", 1);
        };
        // What the first start makes of any game
        for (const char* folder : {"Sounds", "Overlay Data", "Backgrounds", "Shaders"})
            fs::create_directories(Path(folder));
        // Comes last, since everything above still writes into the folder.
        Protect(true);
    }
    // Gives the rights back before the base class is destroyed, so its folder can be cleared away.
    ~Installation() { Protect(false); }

    // Does nothing for the other kinds. Only folders change their rights: nothing can be added,
    // renamed or deleted in them, while the files keep the rights they had.
    void Protect(bool isProtected) const {
        if (kind != Kind::readOnly) return;
        const auto rights = isProtected ? fs::perms(0555) : fs::perms(0755);
        fs::permissions(Path(), rights);
        for (const auto& entry : fs::recursive_directory_iterator(Path()))
            if (entry.is_directory()) fs::permissions(entry, rights);
    }

    // Where the player's own files are.
    std::string Own(const std::string& file) const {
        return kind == Kind::frozenStamps ? Path(file)
                                          : home.Path("data/Vivarions/" + name + "/" + file);
    }

    // The load isn't done when Ask returns, so the world's name is polled until it is the wanted
    // one. The comparison then reports whatever name came last.
    void Enter(const std::string& world) {
        Ask("load \"" + world + "\"");
        EXPECT_EQ(Await("outs wnam", world + "\n"), world + "\n") << GetOutput();
    }
    // Demands an orderly end before the new start, then returns to Mine, whose agents the callers
    // count.
    void StartAgain() {
        Ask("quit");
        EXPECT_EQ(End(0), 0) << GetOutput();
        Start();
        Enter("Mine");
    }

    // All files of the game itself, and what is in them
    std::map<std::string, std::string> ReadAll() const {
        // Folders are entered with an empty text, so comparing two of these maps also finds a
        // folder that was added or removed, not just changed files.
        std::map<std::string, std::string> files;
        for (const auto& entry : fs::recursive_directory_iterator(Path()))
            files[entry.path()] =
                entry.is_directory() ? "" : Read(fs::relative(entry, Path()).string());
        return files;
    }

private:
    // An agent with texts and a picture, of which the game has older versions, and clothes.
    void WriteGift() const {
        // Dependency Count must equal the number of entries in the loop below, which numbers its
        // tags from 1. Each tag names a chunk of the same name that follows in the package.
        StringIntGroup tags;
        tags.integers = {{"Agent Type", 0}, {"Script Count", 1}, {"Dependency Count", 3}};
        tags.strings["Script 1"] = "new: simp 2 45 7 \"ball\" 1 0 1 mvto 500 300";
        std::string chunks;
        int number = 0;
        // The pictures are borrowed from others of the game: balloon.s32 brings the bytes of
        // basket.s32, by which the new balloon is recognised later.
        for (const auto& [file, category, content] :
             {std::tuple("words.catalogue", 7, std::string("TAG \"greeting\" \"new\"\n")),
              std::tuple("balloon.s32", 2, Read("Images/basket.s32")),
              std::tuple("over_a00a.s32", 5, Read("Images/bed.s32"))}) {
            const std::string ending = std::to_string(++number);
            tags.strings["Dependency " + ending] = file;
            tags.integers["Dependency Category " + ending] = category;
            chunks += PackPrayChunk(file, "FILE", content);
        }
        Write("My Agents/gift.agent",
              "PRAY" + PackPrayChunk("Gift", "AGNT", tags.Write()) + chunks);
    }

    const Kind kind;
};

// Ann installs the gift, changes worlds and starts again, then sends a creature to Ben through the
// service. The service is declared first, so it outlives both games.
void SaveInstallAndSend(Kind kind) {
    StandInService service;
    Installation ann(service, kind), ben(service, kind);
    // Taken before the first start, so changes made by starting count too.
    const auto before = ann.ReadAll();
    const std::string newPicture = ann.Read("Images/basket.s32");
    // Something that lay in Ben's inbox before his files were kept apart. It has to turn up in the
    // new place.
    if (kind == Kind::apart) ben.Write("ben/Warp In/early.tmp", "from before");
    for (Installation* game : {&ann, &ben}) {
        game->Start();
        game->Ask("wrld \"Mine\"");
        game->Enter("Mine");
    }

    // The answer is made of four parts: "old" before the gift, 0 from the installation, "new" from
    // the replaced text, and 1 for the ball that its script made. The balloon is created first so
    // that its picture is in use while it is replaced.
    EXPECT_EQ(ann.Ask("outs read \"greeting\" 0 new: simp 2 45 8 \"balloon\" 1 0 1 "
                      "uisc 2 new: simp 2 45 9 \"drum\" 1 0 1 outv pray injt \"Gift\" 1 va00 outs "
                      "read \"greeting\" 0 outv totl 2 45 7"),
              "old0new1\n");
    EXPECT_TRUE(fs::exists(ann.Own("Overlay Data/over_a00a.s32")));
    ann.Ask("save");
    ann.Enter("Startup");
    ann.Enter("Mine");
    EXPECT_EQ(ann.Ask("outs read \"greeting\" 0 outv totl 2 45 7"), "new1\n");
    // The picture was on show.
    ann.StartAgain();
    // Again "new" and 1, then 2.000000, the value given to uisc before the restart.
    EXPECT_EQ(ann.Ask("outs read \"greeting\" 0 outv totl 2 45 7 outv uisc"), "new12.000000\n");
    std::ifstream picture(ann.Own("Images/balloon.s32"), std::ios::binary);
    EXPECT_TRUE(std::string(std::istreambuf_iterator<char>(picture), {}) == newPicture);

    // The service numbers its users as they come.
    for (Installation* game : {&ben, &ann}) {
        game->Ask("net: pass \"" + std::string(game == &ben ? "ben" : "ann") +
                  "\" \"secret\" net: line 1");
        EXPECT_EQ(game->Await("outv net: line", "1\n"), "1\n");
    }
    EXPECT_EQ(ann.Ask("gene load pntr 1 \"mirl coral\" new: crea 4 pntr 1 1 1 attr 192 born "
                      "mvft 300 400 outv net: expo \"WARP\" \"1+0\""),
              "0\n");
    // The creature needs a while to arrive, so Ben looks again until one WARP chunk is counted.
    // The import then answers 0, and 1 creature is there.
    EXPECT_EQ(ben.Await("pray refr outv pray coun \"WARP\"", "1\n"), "1\n");
    EXPECT_EQ(ben.Ask("outv pray impo pray fore \"WARP\" \"\" 1 0 outv totl 4 0 0"), "01\n");

    EXPECT_TRUE(kind != Kind::apart || fs::exists(ben.Own("ben/Warp In/early.tmp")));
    // Here the player's files lie in the game's folder, which has therefore rightly changed.
    if (kind == Kind::frozenStamps) return;
    EXPECT_TRUE(ann.ReadAll() == before) << "The game itself has changed";
    EXPECT_TRUE(fs::exists(ann.Own("vivarions_engine_logfile.txt")));
    // An upgrade of the game goes before what was newer once.
    ann.Protect(false);
    // Ann's own folder still holds the gift's "new", which the text written here must beat after
    // the restart.
    ann.Write("Catalogue/words.catalogue", "TAG \"greeting\" \"newest\"\n");
    ann.Protect(true);
    ann.StartAgain();
    EXPECT_EQ(ann.Ask("outs read \"greeting\" 0"), "newest\n");
}

}  // namespace

// The game's folder stays writable here, so only the comparison of its files would show a stray
// write.
TEST(Folders, MayBeApartFromTheGame) {
    SaveInstallAndSend(Kind::apart);
}

TEST(Folders, MayBeReadOnly) {
    SaveInstallAndSend(Kind::readOnly);
}

TEST(Folders, MayHideThatTheyHaveChanged) {
    SaveInstallAndSend(Kind::frozenStamps);
}

// The player has said that his worlds are to stay there.
TEST(Folders, MayBeReadOnlyButForTheWorlds) {
    RunningGame game;
    game.Write("user.cfg", game.Read("user.cfg") + "SplitDirectory 0\n");
    // Must exist before the folder above it is locked. Its own rights aren't touched, so worlds
    // can still be saved inside it.
    fs::create_directory(game.Path("My Worlds"));
    fs::permissions(game.Path(), fs::perms(0555));
    game.prepareProcess = GiveUpPrivileges;
    game.Start();
    EXPECT_EQ(game.Ask("outs wnam save quit"), "Startup\n");
    EXPECT_EQ(game.End(0), 0) << game.GetOutput();
    // Restored before the checks, so the folder can be cleared away whatever they find.
    fs::permissions(game.Path(), fs::perms(0755));
    EXPECT_TRUE(game.Has("My Worlds/Startup/SpaceAndAllThatIsOutThere"));
    EXPECT_FALSE(game.Has("Overlay Data"));
}
