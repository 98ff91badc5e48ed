#include "heredity/history.h"

#include <sstream>

#include "agents/agent_world.h"
#include "foundation/archive.h"
#include "support/game_folder.h"

namespace {

class HistoryTest : public testing::Test {
protected:
    HistoryTest() {
        here.world.SetName("Home");
        here.world.uniqueIdentifier = "home-1";
        here.Tick();  // events that another test has left
    }

    // A history with events of these types.
    CreatureHistory& Live(const std::string& moniker, std::initializer_list<std::int32_t> types) {
        CreatureHistory& history = histories.GetCreatureHistory(moniker);
        for (const std::int32_t type : types)
            history.AddEvent(type, "", "");
        return history;
    }

    const GameFolder game;
    AgentWorld here;
    HistoryStore& histories = here.world.GetHistories();
};

TEST_F(HistoryTest, RecordsAndAnnouncesEvents) {
    here.Install({2, 1, 1, 127}, "inst sets ov00 _p1_ setv ov01 _p2_ addv ov02 1");
    const AgentHandle listener = here.Add({2, 1, 1});
    here.world.SetTick(70);
    Live("fern", {100, 101});
    histories.GetCreatureHistory("fern").AddEvent(102, "a", "b", false);
    Live("", {100});
    here.Tick();
    EXPECT_EQ(listener.GetAgentReference().objectVariables[0].GetString(), "fern");
    EXPECT_EQ(Variable(listener, 1), 1) << "the number of the event";
    EXPECT_EQ(Variable(listener, 2), 2);
    EXPECT_TRUE(histories.GetCreatureHistory("").events.empty());
    const LifeEvent& event = histories.GetCreatureHistory("fern").events.back();
    EXPECT_EQ(event.worldTick, 70);
    EXPECT_EQ(event.ageInTicks, -1);
    EXPECT_GT(event.realTime, 0);
    EXPECT_EQ(event.worldName + event.worldUID + event.moniker1 + event.moniker2, "Homehome-1ab");
}

TEST_F(HistoryTest, TellsWhereSomebodyIs) {
    const struct {
        std::initializer_list<std::int32_t> events;
        bool hasEgg;
        HistoryStore::Status status;
    } rows[] = {
        {{}, false, HistoryStore::unknown},
        {{0}, false, HistoryStore::unreferenced},
        {{0}, true, HistoryStore::inSlot},
        {{0, 3, 5}, true, HistoryStore::away},
        {{0, 3, 5, 6}, false, HistoryStore::unreferenced},
        {{0, 3, 16, 17, 5}, false, HistoryStore::away},
        {{0, 3, 5, 7}, false, HistoryStore::dead},
    };
    const AgentHandle egg = here.Add({2, 2, 1});
    int number = 0;
    for (const auto& row : rows) {
        const std::string moniker = "creature " + std::to_string(number++);
        Live(moniker, row.events);
        egg.GetAgentReference().GetGenomeStore().SetSlot(1, row.hasEgg ? moniker : "");
        EXPECT_EQ(histories.GetMonikerStatus(moniker), row.status) << moniker;
    }
    EXPECT_EQ(histories.GetMonikerStatus("nobody"), HistoryStore::unknown);
    EXPECT_EQ(histories.FindHistory("nobody"), nullptr);
}

// A creature that left comes back with what it has lived through.
TEST_F(HistoryTest, JoinsTheHistoryOfATraveller) {
    EXPECT_TRUE(histories.ReconcileImportedHistory("fern", {}, true)) << "nobody has that moniker";
    histories.WipeHistory("fern");

    CreatureHistory& stored = Live("fern", {LifeEvent::engineered, LifeEvent::born});
    EXPECT_FALSE(histories.ReconcileImportedHistory("fern", stored, true)) << "it is still here";
    stored.AddEvent(LifeEvent::exported, "", "");
    CreatureHistory traveller = stored;
    traveller.name = "Fern";
    traveller.warpVeteran = true;
    traveller.AddEvent(200, "", "");
    stored.AddEvent(100, "", "");
    stored.headerUploadPending = false;

    CreatureHistory stranger = traveller;
    stranger.events[1].worldTick = 5;
    EXPECT_FALSE(histories.ReconcileImportedHistory("fern", stranger, true));
    stranger = traveller;
    stranger.variant = 3;
    EXPECT_FALSE(histories.ReconcileImportedHistory("fern", stranger, true));
    stranger = traveller;
    stranger.events.resize(2);
    EXPECT_FALSE(histories.ReconcileImportedHistory("fern", stranger, true));

    EXPECT_TRUE(histories.ReconcileImportedHistory("fern", traveller, false));
    EXPECT_EQ(stored.name, "") << "it was only a question";
    EXPECT_TRUE(histories.ReconcileImportedHistory("fern", traveller, true));
    const CreatureHistory& joined = *histories.FindHistory("fern");
    std::vector<std::int32_t> types;
    for (const LifeEvent& event : joined.events)
        types.push_back(event.type);
    EXPECT_EQ(types, (std::vector<std::int32_t>{2, 3, 5, 200, 100}));
    EXPECT_EQ(joined.name, "Fern");
    EXPECT_TRUE(joined.warpVeteran);
    EXPECT_FALSE(joined.headerUploadPending);
}

// Older engines knew less about each.
TEST_F(HistoryTest, IsSavedInEveryVersion) {
    CreatureHistory& history = Live("fern", {100});
    history.name = "Fern";
    history.warpVeteran = true;
    history.headerUploadPending = false;
    history.networkReference = "r";
    history.events[0].networkUser = "u";
    history.events[0].uploadPending = false;
    history.events[0].uploadReference = "v";
    for (const int version : {15, 16, 22, 23, 27, 28, 66}) {
        SCOPED_TRACE(version);
        std::stringstream stream;
        VivarionsArchive writer(stream, version);
        histories.Write(writer);
        writer.Finish();
        VivarionsArchive reader(stream);
        HistoryStore copies;
        copies.Read(reader);
        EXPECT_EQ(copies.NextMoniker("") + copies.NextMoniker("fern"), "fern");
        const CreatureHistory& copy = *copies.FindHistory("fern");
        EXPECT_EQ(copy.name, "Fern");
        ASSERT_EQ(copy.events.size(), 1u);
        EXPECT_TRUE(copy.events[0].IsSameAs(history.events[0]));
        EXPECT_EQ(copy.events[0].networkUser, version >= 16 ? "u" : "");
        EXPECT_EQ(copy.events[0].uploadPending, version < 23);
        EXPECT_EQ(copy.headerUploadPending, version < 23);
        EXPECT_EQ(copy.warpVeteran, version >= 23);
        EXPECT_EQ(copy.events[0].uploadReference + copy.networkReference,
                  version >= 28 ? "vr" : "");
    }
}

}  // namespace
