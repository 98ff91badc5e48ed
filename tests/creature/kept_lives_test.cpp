// What might cost a creature its life, its genome, or its years.

#include "creature/life_faculty.h"
#include "creature/mirls.h"
#include "creature/skeletal_creature.h"
#include "display/input_event_queue.h"
#include "heredity/genome.h"
#include "script/agent_command_test.h"
#include "script/install_script.h"
#include "world/world_message.h"

namespace {

class KeptLives : public AgentCommandTest {
protected:
    KeptLives() {
        world.SetName("Home");
        AddMirls(game);
    }

    // What a script writes, or its error.
    static std::string Ask(const std::string& script) {
        return RunRequest("execute\n" + script).text;
    }
    // One that does nothing of its own will.
    SkeletalCreature& Add(const std::string& script = "") {
        CheckScripts({{MirlBirth(game) + "mvft 300 400 motr 0 " + script, ""}});
        return AgentManager::Instance().GetCreatures().back().GetSkeletalCreatureReference();
    }
    // Keeps it in a variable of the game. Returns the moniker of its child.
    std::string LayEgg() {
        MirlBirth(game);
        return Ask(ball + "seta game \"egg\" targ gene move targ 1 pntr 1 outs gtos 1");
    }
    // Those of all bodies, at any age.
    void HidePictures(bool hidden) const {
        std::filesystem::create_directory(game.Path("Away"));
        const std::filesystem::path from = game.Path(hidden ? "Images" : "Away");
        const std::filesystem::path to = game.Path(hidden ? "Away" : "Images");
        std::vector<std::filesystem::path> names;
        for (const auto& file : std::filesystem::directory_iterator(from))
            names.push_back(file.path().filename());
        for (const auto& name : names) {
            if (name.string().starts_with("b0")) std::filesystem::rename(from / name, to / name);
        }
        BodyPartFiles::ClearCaches();
    }
    int CountGalleries() const {
        int count = 0;
        for (const auto& file : std::filesystem::recursive_directory_iterator(game.Path("")))
            count += file.path().extension() == ".creaturegallery";
        return count;
    }
};

}  // namespace

// While it is a blob, its genome belongs to nobody, and the world puts the file away in the end.
TEST_F(KeptLives, AnEggHatchesAfterALongTimeAsABlob) {
    const std::string child = LayEgg();
    CheckScripts({{"tobl game \"blob\" game \"egg\" kill game \"egg\"", ""}});
    const std::string kept = World::GetAtticDirectory() + child + ".gen";
    std::filesystem::rename(Genome::FileNameFromMoniker(child), kept);
    const std::string hatch = "seta va00 frbl game \"blob\" new: crea 4 va00 1 1 1 outv totl 4 0 0";
    CheckScripts({{hatch, "1"}});
    std::filesystem::remove(kept);
    CheckScripts({{hatch, "error 91", failed}});
}

// However a birth ends before its time, the egg keeps its child, and nothing is left of the rest.
TEST_F(KeptLives, ABirthThatIsBrokenOffLeavesTheEggAsItWas) {
    const std::string child = LayEgg();
    const std::string begin = "new: simp 2 8 1 \"ball\" 1 0 100 mesg writ targ 100";
    InstallScript({2, 8, 1, 100}, "newc 4 game \"egg\" 1 1 1 setv mv00 1");
    const std::int32_t before = HandledAgent::GetObjectCount();
    for (const std::string end : {"stpt", "kill targ", "the pictures are gone"}) {
        HidePictures(end[0] == 't');
        CheckScripts({{begin, ""}});
        Tick(6);
        if (end[0] != 't') {
            EXPECT_EQ(CountGalleries(), 1);
            CheckScripts({{"rtar 2 8 1 " + end, ""}});
        }
        EXPECT_EQ(Ask("targ game \"egg\" outs gtos 1"), child) << end;
        EXPECT_EQ(CountGalleries(), 0) << end;
        CheckScripts({{"enum 2 8 1 kill targ next", ""}});
        Tick();
        EXPECT_EQ(HandledAgent::GetObjectCount(), before) << end;
    }
    HidePictures(false);
    CheckScripts({{begin, ""}});
    Tick(60);
    CheckScripts({{"rtar 2 8 1 outv ov00 outv totl 4 0 0 targ game \"egg\" outs gtos 1", "11"}});
}

// The world was saved meanwhile. The script goes on in the middle of its loop.
TEST_F(KeptLives, ABirthGoesOnOrIsUndoneInALoadedWorld) {
    const std::string child = LayEgg();
    InstallScript({2, 8, 1, 100},
                  "enum 2 7 1 newc 4 targ 1 1 1 next enum 2 7 1 setv ov01 1 next setv mv00 1");
    CheckScripts({{"setv game \"egg\" 0", ""}});
    const std::int32_t before = HandledAgent::GetObjectCount();
    for (const bool hidden : {true, false}) {
        CheckScripts({{"new: simp 2 8 1 \"ball\" 1 0 100 mesg writ targ 100", ""}});
        Tick(6);
        HidePictures(hidden);
        SaveAndLoad();
        Tick(60);
        HidePictures(false);
        EXPECT_EQ(Ask("rtar 2 8 1 outv ov00 outv totl 4 0 0 rtar 2 7 1 outv ov01 outs gtos 1"),
                  hidden ? "101" + child : "111");
        CheckScripts({{"enum 2 8 1 kill targ next", ""}});
        Tick();
        EXPECT_EQ(HandledAgent::GetObjectCount(), before + !hidden);
    }
}

TEST_F(KeptLives, WhoDiesLetsGoOfTheHand) {
    SkeletalCreature& creature = Add();
    Tick(60);
    inputEventQueue.SetMousePosition({700, 400});
    World::Current()->WriteMessage(PointerAgentHandle, &creature, WorldMessage::startHoldingHands,
                                   {}, {}, 0);
    Tick(30);
    EXPECT_TRUE(creature.IsHoldingHands());
    creature.GetLifeFaculty().Die();
    const float place = creature.GetDownFootPosition().x;
    Tick(30);
    EXPECT_EQ(creature.GetLifeFaculty().GetState(), LifeFaculty::dead);
    EXPECT_NEAR(creature.GetDownFootPosition().x, place, 30);
    EXPECT_FALSE(creature.IsHoldingHands());
    inputEventQueue.SetMousePosition({});
}

// Two with one name would share a life.
TEST_F(KeptLives, NobodyHasATwinWithoutAGenome) {
    std::filesystem::remove(Genome::FileNameFromMoniker(Add().GetMoniker()));
    EXPECT_EQ(RunRequest("execute\nseta va00 twin mtoc \"\" 1").code, failed);
    EXPECT_EQ(RunRequest("execute\nrtar 4 0 0 seta va00 twin targ 1").code, failed);
    CheckScripts({{"outv totl 4 0 0", "1"}});
}

// The body of the next age takes a while.
TEST_F(KeptLives, AgeingsThatWaitAreSaved) {
    Add("ages 3");
    SaveAndLoad();
    Tick(300);
    CheckScripts({{"rtar 4 0 0 outv cage", "3"}});
}

TEST_F(KeptLives, SmellsAreThereBeforeAnybodyMoves) {
    constexpr int ca = 5;
    CheckScripts({{ball + "rate 0 5 1.0 1.0 0.95 emit 5 0.5", ""}});
    Tick(2);
    const Map& map = *Map::Current();
    const float before = map.GetRoomCASlot(0, ca).value;
    EXPECT_GT(before, 0);
    SaveAndLoad();
    EXPECT_EQ(map.GetRoomCASlot(0, ca).value, before);
    Tick(2);
    EXPECT_EQ(map.GetRoomCASlot(0, ca).value, before);
}

// Only coming down is worth telling, not that it rides on.
TEST_F(KeptLives, WhoStandsInAMovingCabinHitsItsFloorOnce) {
    InstallScript({4, 1, 1, 6}, "inst addv ov00 1");
    Add();
    Tick(60);
    CheckScripts(
        {{"new: vhcl 3 1 1 \"ball\" 1 0 100 cabn 0 0 250 150 mvto 200 200 "
          "spas targ ncls null 4 0 0",
          ""}});
    Tick(40);
    CheckScripts({{"rtar 3 1 1 velo 0 -2 rtar 4 0 0 setv ov00 0", ""}});
    Tick(40);
    CheckScripts({{"rtar 3 1 1 outv post rtar 4 0 0 outv ov00 outv movs", "120.00000003"},
                  {"rtar 4 0 0 mvby 0 -40", ""}});
    Tick(40);
    CheckScripts({{"rtar 4 0 0 outv ov00", "1"}});
}
