// What the player does to the creatures of the starter game, with the mouse and the keyboard.

#include <gtest/gtest.h>

#include <sstream>

#include "agents/agent.h"
#include "display/entity_image.h"
#include "display/input_event_queue.h"
#include "script/request.h"
#include "support/own_process.h"
#include "support/starter_world.h"

namespace {

using Queue = InputEventQueue;

constexpr int second = 20;

class Player : public StarterWorld {
public:
    // The first child hatches when the player clicks on the board, and stays the only mirl.
    Player() : StarterWorld(1) {
        Ask("enum 2 2 1 doif ov03 gt 0 kill targ endi next");
        Wait(second);
        // Without a window all that floats lies in the middle, and this above the meadow.
        Ask("rtar 2 1 12 flto 0 -500 enum 2 1 11 flto 0 -500 next");
        Point(Find("rtar 2 1 10", .5f, .5f));
        Click(Queue::left);
        EXPECT_TRUE(WaitUntil("totl 4 1 0 eq 1", 20 * second));
        Ask("enum 2 2 1 kill targ next");
    }

    static void Wait(int ticks) {
        for (; ticks > 0; --ticks) {
            Tick();
            inputEventQueue.EndTick();
        }
    }
    static bool WaitUntil(const std::string& condition, int ticks,
                          const std::string& target = "rtar 4 1 0 ") {
        for (; ticks > 0; --ticks) {
            if (Ask(target + "doif " + condition + " outv 1 endi") == "1") return true;
            Wait(1);
        }
        return false;
    }
    // Mirls have a will of their own: a player tries again.
    template <class Action>
    static bool Persuade(Action action, const std::string& condition,
                         const std::string& target = "rtar 4 1 0 ") {
        for (int i = 0; i < 20; ++i) {
            action();
            if (WaitUntil(condition, 3 * second, target)) return true;
        }
        return false;
    }
    // A spot in the box around an agent, as the view has it.
    static Vector2 Find(const std::string& target, float right, float down) {
        std::istringstream box(Ask(target +
                                   " setv va00 wndw divv va00 -2 addv va00 cmrx setv va01 wndh "
                                   "divv va01 -2 addv va01 cmry outv posl outs \" \" outv post "
                                   "outs \" \" outv wdth outs \" \" outv hght outs \" \" outv va00 "
                                   "outs \" \" outv va01"));
        float x = 0, y = 0, width = 0, height = 0, left = 0, top = 0;
        box >> x >> y >> width >> height >> left >> top;
        EXPECT_TRUE(box) << target;
        return {x + right * width - left, y + down * height - top};
    }
    static void Point(Vector2 place) {
        inputEventQueue.SetMousePosition(place);
        Wait(4);
    }
    static void Click(Queue::Button button) {
        const Vector2 place = inputEventQueue.GetMousePosition();
        inputEventQueue.Add({Queue::buttonDown, int(place.x), int(place.y), button});
        Wait(2);
    }
    static void PointAtMirl(float down) { Point(Find("rtar 4 1 0", .5f, down)); }
    static void Type(const std::string& text) {
        for (const char c : text)
            inputEventQueue.Add({Queue::character, c});
        Wait(1);
    }
    static void Write(const std::string& text) { Type(text + "\r"); }
    static void PressEscape() {
        Queue::Event escape{Queue::keyDown, 27};
        escape.isPressed = true;
        inputEventQueue.Add(escape);
        Wait(3);
    }
};

}  // namespace

TEST(Player, StrokesSlapsAndLeadsAMirl) {
    InProcessOfItsOwn([] {
        Player player;
        const auto pointAnew = [&] {
            player.Point({});
            player.PointAtMirl(.5f);
        };
        EXPECT_TRUE(player.Persuade(pointAnew, "iitt eq pntr")) << "it looks back";
        RunRequest("scrp 4 1 0 1\naddv game \"nudges\" 1");
        // Each feeling that rises from it has its image.
        for (const auto& [down, feeling] : {std::pair{.1f, "0"}, {.5f, "0"}, {.85f, "1"}}) {
            player.Wait(2 * second);
            const auto click = [&] {
                player.PointAtMirl(down);
                player.Click(Queue::left);
            };
            EXPECT_TRUE(player.Persuade(click, "pose eq " + std::string(feeling),
                                        "rtar 2 1 17 doif targ eq null stop endi "))
                << down;
        }
        EXPECT_TRUE(player.WaitUntil("driv 0 gt 0.3", 2 * second)) << "that hurt";
        EXPECT_EQ("0", player.Ask("outv game \"nudges\"")) << "a stroke is no nudge";

        player.PointAtMirl(.5f);
        player.Click(Queue::right);
        const int before = std::stoi(player.Ask("rtar 4 1 0 outv ftoi posx"));
        player.Point(inputEventQueue.GetMousePosition() + Vector2{-300, 0});
        player.Ask("setv game \"mirls clicked\" 100");
        player.Wait(2 * second);
        EXPECT_EQ("Right click: let go", player.Ask("rtar 2 1 15 outs ov03"))
            << "also to a player who knows the clicks: he may see neither the mirl nor his hand";
        EXPECT_GT(before - 100, std::stoi(player.Ask("rtar 4 1 0 outv ftoi posx")));
        player.Click(Queue::right);
        EXPECT_EQ("1", player.Ask("doif hhld eq null outv 1 endi"));

        player.Ask("rtar 4 1 0 aslp 1");
        player.PointAtMirl(.5f);
        player.Click(Queue::right);
        EXPECT_EQ("It sleeps. A slap on its legs wakes it, or its name",
                  player.Ask("rtar 2 1 15 outs ov07"));
        player.Ask("rtar 4 1 0 dead enum 2 1 17 kill targ next");
        player.PointAtMirl(.5f);
        player.Click(Queue::left);
        EXPECT_EQ("0", player.Ask("outv totl 2 1 17")) << "the dead feel nothing";
        EXPECT_EQ("", player.game.Read("vivarions_engine_logfile.txt"));
    });
}

TEST(Player, NamesAMirlAndTalksToIt) {
    InProcessOfItsOwn([] {
        Player player;
        const std::string bubble = "rtar 2 1 13 doif targ eq null stop endi part 1 ";
        player.PointAtMirl(.5f);
        ASSERT_TRUE(player.WaitUntil("show eq 1", second, "rtar 2 1 14 "));
        // The strip goes along with the mirl.
        for (int i = 0; i < 20 && player.Ask("targ hots outv spcs") != "14"; ++i)
            player.Point(player.Find("rtar 2 1 14", .5f, .5f));
        player.Click(Queue::left);
        player.Write("Molly ");
        EXPECT_EQ("Molly", player.Ask("rtar 4 1 0 outs hist name gtos 0"));
        EXPECT_TRUE(player.WaitUntil("ptxt eq \"molly\"", 5 * second, bubble));

        // Now the keyboard is for talking again, also when somebody clicks where the strip was.
        player.Point(player.Find("rtar 2 1 14", .5f, .5f));
        player.Click(Queue::left);
        EXPECT_EQ("0", player.Ask("rtar 2 1 14 outv ov02"));
        EXPECT_TRUE(player.Persuade([&] { player.Write("come"); }, "ptxt eq \"coco\"", bubble));
        for (const std::string words : {"Molly, come!", "come please"}) {
            const auto call = [&] {
                player.Point(player.Find("rtar 4 1 0", 3, .5f));
                player.Write(words);
            };
            EXPECT_TRUE(player.Persuade(call, "relx pntr targ lt 60 and relx targ pntr lt 60"))
                << words;
            player.Wait(5 * second);
        }
        // Whoever is behind the seam of the ring hears it, too.
        player.Ask("cmrp 5100 700 0 rtar 2 40 1 mvsf 150 800");
        const std::string leftBush =
            "enum 2 21 2 doif posx gt 2560 seta va09 targ endi next targ va09 ";
        const auto nameTheBall = [&] {
            player.Ask("rtar 4 1 0 mvsf 100 800 urge writ targ 24 2 -1 0");
            player.Wait(second);
            player.Point(player.Find(leftBush, .5f, .5f));
            player.Write("ball");
        };
        EXPECT_TRUE(player.Persuade(nameTheBall, "ptxt eq \"baba\"", bubble));

        player.PointAtMirl(.5f);
        player.Ask("rtar 4 1 0 aslp 1");
        player.Write("Molly");
        EXPECT_EQ("0", player.Ask("rtar 4 1 0 outv aslp"));
        EXPECT_EQ("", player.game.Read("vivarions_engine_logfile.txt"));
    });
}

// A tap may be over before the tick. A window that closes looks the same, but nobody presses a key.
TEST(Player, EndsWithEscapeWhatIsInTheWayAndThenTheGame) {
    InProcessOfItsOwn([] {
        Player player;
        const auto write = [&](const std::string& place) {
            player.Point(player.Find(place, .5f, .5f));
            player.Click(Queue::left);
            player.Type("Mol");
        };
        player.PointAtMirl(.5f);
        ASSERT_TRUE(player.WaitUntil("show eq 1", second, "rtar 2 1 14 "));
        for (int i = 0; i < 20 && player.Ask("targ hots outv spcs") != "14"; ++i)
            player.Point(player.Find("rtar 2 1 14", .5f, .5f));
        write("rtar 2 1 14");
        EXPECT_EQ("1", player.Ask("rtar 2 1 14 outv ov02"));
        player.PressEscape();
        EXPECT_EQ("0",
                  player.Ask("rtar 2 1 14 outv ov02 rtar 4 1 0 "
                             "sets va00 hist name gtos 0 doif va00 eq \"Mol\" outs va00 endi"));

        write("rtar 2 60 1");
        player.PressEscape();
        player.Type("come");
        EXPECT_EQ("Mol come", player.Ask("rtar 2 60 1 part 1 outs ptxt outs \" \" "
                                         "rtar 2 1 12 part 1 outs ptxt"));
        player.PressEscape();
        EXPECT_EQ("", player.Ask("rtar 2 1 12 part 1 outs ptxt"));

        player.Ask("enum 2 1 10 mesg writ targ 1001 next");
        Player::Wait(2);
        EXPECT_EQ("1", player.Ask("rtar 2 1 10 outv show"));
        player.PressEscape();
        EXPECT_EQ("0", player.Ask("rtar 2 1 10 outv show"));
        EXPECT_FALSE(appRequests.quit);
        player.PressEscape();
        EXPECT_TRUE(appRequests.quit);
    });
}

// Authors add places beside the vale, where the player may be when his window changes.
TEST(Player, StaysWhereHeIsInAWindowOfAnotherSize) {
    InProcessOfItsOwn([] {
        const StarterWorld world(1);
        world.Ask("mapd 8192 2176 setv va00 addm 6000 0 2048 1152 \"vale\" meta va00 6500 100 0");
        world.Tick(2);
        const std::string place = world.Ask("outv meta outs \" \" outv cmrx outs \" \" outv cmry");
        world.Ask("setv game \"window width\" 1");
        world.Tick(2);
        EXPECT_EQ(place, world.Ask("outv meta outs \" \" outv cmrx outs \" \" outv cmry"));
    });
}

// Worlds keep the line round what the hand is over, and each start makes anew who draws it.
TEST(Player, FindsNoLineRoundAThingThatHeHasLeft) {
    InProcessOfItsOwn([] {
        Player player;
        std::vector<AgentHandle> bells;
        AgentManager::Instance().FindByClassifier({2, 42, 1, 0}, bells);
        ASSERT_EQ(1u, bells.size());
        const EntityImage* bell = bells[0].GetAgentReference().GetMainImage();
        player.Point(player.Find("rtar 2 42 1", .7f, .4f));
        EXPECT_TRUE(bell->GetSprite().Options().UseGlow);
        player.Ask("ject \"90 player.vxs\" 7");
        EXPECT_FALSE(bell->GetSprite().Options().UseGlow);
    });
}

TEST(Player, TakesThingsUpAndLaysThemDownAgain) {
    InProcessOfItsOwn([] {
        Player player;
        player.Ask("enum 4 1 0 kill targ next");
        for (const std::string thing : {"apple", "ball", "doll"}) {
            player.Ask("new: simp 2 99 1 \"" + thing +
                       "\" 1 0 9000 mvto 900 800 attr 199 elas 0 seta game \"thing\" targ");
            player.Wait(3 * second);
            player.Point(player.Find("targ game \"thing\"", .5f, .5f));
            player.Click(Queue::right);
            player.Wait(second);
            EXPECT_EQ("4", player.Ask("targ game \"thing\" outv movs")) << thing;
            player.Click(Queue::right);
            player.Wait(second);
            EXPECT_EQ("0", player.Ask("targ game \"thing\" outv movs kill targ")) << thing;
            EXPECT_EQ("", player.Ask("rtar 2 1 15 doif type ov07 eq 2 outs ov07 endi")) << thing;
            // The hints look every three ticks, and are to be right at each of them.
            player.Wait(1);
        }
    });
}

TEST(Player, GivesAMirlAnApple) {
    InProcessOfItsOwn([] {
        Player player;
        const auto give = [&] {
            player.Ask(
                "enum 2 12 1 kill targ next new: simp 2 12 1 \"apple\" 1 0 400 mvto 960 700");
            player.Wait(second);
            player.Point(player.Find("rtar 2 12 1", .5f, .5f));
            player.Click(Queue::right);
            player.Point(player.Find("rtar 4 1 0", 1.5f, .5f));
            player.Click(Queue::right);
        };
        EXPECT_TRUE(player.Persuade(give, "totl 2 12 1 eq 0"));
    });
}

// A mirl that was put into the basket is behind its front, where a click lets both ride. Without
// that it gets out by itself, for it would starve there.
TEST(Player, SendsAMirlDownTheWell) {
    InProcessOfItsOwn([] {
        Player player;
        const std::string putIn = "rtar 4 1 0 seta va00 targ rtar 3 1 1 spas targ va00";
        player.Ask("cmrp 2360 800 0 " + putIn);
        player.Wait(second);
        EXPECT_EQ("3", player.Ask("rtar 4 1 0 outv movs"));
        player.PointAtMirl(.7f);
        player.Click(Queue::left);
        EXPECT_TRUE(player.WaitUntil("posy gt 1600 and movs ne 3", 30 * second));
        // It has no will now, or it might push the basket and ride.
        player.Ask(putIn + " targ va00 zomb 1");
        player.Wait(20 * second);
        EXPECT_EQ("3", player.Ask("rtar 4 1 0 outv movs"));
        EXPECT_TRUE(player.WaitUntil("movs ne 3", 15 * second));
        EXPECT_EQ("", player.game.Read("vivarions_engine_logfile.txt"));
    });
}

// The hand does nothing else until the wire is joined, or let go.
TEST(Player, HearsHowToGetRidOfAWire) {
    InProcessOfItsOwn([] {
        Player player;
        player.Ask("cmrp 2636 1743 0");
        player.Point(player.Find("rtar 3 3 2", .88f, .81f));
        player.Click(Queue::left);
        player.Point(player.Find("rtar 2 44 1", .5f, .3f));
        player.Click(Queue::left);
        player.Wait(second / 2);
        EXPECT_EQ("Click on the other socket. Right click: let go of the wire",
                  player.Ask("rtar 2 1 15 outs ov03"));
    });
}

// Also when they are long, and come while he still reads others.
TEST(Player, ReadsAllNews) {
    InProcessOfItsOwn([] {
        Player player;
        const std::string tell = "rtar 2 1 15 mesg wrt+ targ 1000 ";
        const std::string shown = "rtar 2 1 15 doif part 1 eq 0 stop endi part 1 ";
        std::string name = "Charlotte-Wilhelmine";
        for (const std::string child : {"Ottokar", "Mia", "Lila"}) {
            name += ", die Schwester von " + child;
            player.Ask(tell + "\"" + name + "\" 1 " + (child == "Ottokar" ? "0" : "1"));
        }
        name = "Charlotte-Wilhelmine";
        for (const std::string child : {"Ottokar", "Mia", "Lila"}) {
            name += ", die Schwester von " + child;
            EXPECT_TRUE(
                player.WaitUntil("ptxt eq \"" + name + "\" and npgs eq 1", 8 * second, shown))
                << name;
            player.Wait(2 * second);
            EXPECT_EQ("1", player.Ask(shown + "doif ptxt eq \"" + name + "\" outv 1 endi"));
        }
        // What answers a click goes with the next one, but news stay.
        player.Click(Queue::left);
        player.Ask(tell + "\"Mia has hatched\" 1 0 " + tell + "\"So it is\" 0 0");
        EXPECT_TRUE(player.WaitUntil("ptxt eq \"So it is\"", second, shown));
        player.Click(Queue::left);
        player.Wait(second / 2);
        EXPECT_EQ("1", player.Ask(shown + "doif ptxt eq \"So it is\" outv 1 endi"))
            << "it answers a double click, too";
        player.Click(Queue::left);
        EXPECT_TRUE(player.WaitUntil("ptxt eq \"Mia has hatched\"", second, shown));
    });
}

TEST(Player, IsHeardAgainAfterWritingOnTheBoard) {
    InProcessOfItsOwn([] {
        Player player;
        // A click on its frame does as well as one on the paper.
        for (const auto& [down, text] : {std::pair{.04f, "Hel"}, {.5f, "lo"}}) {
            player.Point(player.Find("rtar 2 60 1", .5f, down));
            player.Click(Queue::left);
            player.Type(text);
        }
        player.Write("!");
        player.PointAtMirl(.5f);
        player.Click(Queue::left);
        EXPECT_TRUE(player.Persuade([&] { player.Write("come"); }, "ptxt eq \"coco\"",
                                    "rtar 2 1 13 doif targ eq null stop endi part 1 "));
        EXPECT_EQ(0u, player.Ask("rtar 2 60 1 part 1 outs ptxt").find("Hello"));
        EXPECT_EQ("", player.game.Read("vivarions_engine_logfile.txt"));
    });
}

TEST(Player, ScrollsByLettersUntilHeWantsToWrite) {
    InProcessOfItsOwn([] {
        Player player;
        player.Ask("setv zida \"engine_wasd_scrolling\" 1");
        const Vector2 line = player.Find("rtar 2 1 12", .5f, .5f);
        for (const auto& [place, written] : {std::pair{Vector2{}, ""}, {line, "was"}}) {
            player.Point(place);
            player.Click(Queue::left);
            player.Type("was");
            EXPECT_EQ(written, player.Ask("rtar 2 1 12 part 1 outs ptxt"));
        }
    });
}
