#include "creature/monitor.h"

#include <gtest/gtest.h>

#include <sstream>

#include "foundation/game_time.h"

namespace {

std::string Events(const CreatureMonitor& monitor, std::int32_t cursor,
                   std::size_t budget = 1000000) {
    std::ostringstream text;
    monitor.WriteEvents(text, cursor, budget);
    return text.str();
}

// The last event without its number, its ticks and the script behind it.
std::string LastEvent(const CreatureMonitor& monitor) {
    const std::string text = Events(monitor, 0);
    const std::string noScript = "|-1|-1|-1|-1|0|-1|";
    const std::size_t fields = text.rfind(noScript);
    const std::size_t name = text.rfind('|', text.rfind('|', fields - 1) - 1) + 1;
    return text.substr(name, fields - name) +
           text.substr(fields + noScript.size() - 1,
                       text.find("END") - fields - noScript.size() + 1);
}

}  // namespace

TEST(CreatureMonitor, KeepsTheLatestEvents) {
    CreatureMonitor monitor;
    const std::string session = std::to_string(monitor.GetSession());
    const std::string ticks = "|0|" + std::to_string(gameTime.tickCount) + '|';
    for (int i = 1; i <= 5000; ++i)
        monitor.Record(AgeingEvent{i, i + 1});

    const std::string head = "MONEVT1|" + session + "|905|5001" + ticks;
    EXPECT_TRUE(
        Events(monitor, 0)
            .starts_with(head + "905" + ticks + "AGED|8|-1|-1|-1|-1|0|-1|905|906|906" + ticks));
    EXPECT_TRUE(Events(monitor, 0).ends_with("|5000|5001|END|4096|5000|"));
    const std::string last = "5000" + ticks + "AGED|8|-1|-1|-1|-1|0|-1|5000|5001|";
    EXPECT_EQ(Events(monitor, 4999), head + last + "END|1|5000|");
    for (const std::int32_t beyond : {5000, 5001, INT32_MAX})
        EXPECT_EQ(Events(monitor, beyond), head + "END|0|5000|");
    // What doesn't fit is left for the next time.
    const std::size_t room = head.size() + last.size() + 26;
    EXPECT_EQ(Events(monitor, 4999, room), head + last + "END|1|5000|");
    EXPECT_EQ(Events(monitor, 4999, room - 1), head + "END|0|4999|");
}

TEST(CreatureMonitor, WritesAllFieldsOfAnEvent) {
    InstinctReport instinct;
    instinct.inputs = {{{"n|u ", 3, 4}, {"verb", 5, 6}, {"****", 0, -1}}};
    instinct.decision = 7;
    instinct.rewarded = true;
    ReinforcementReport reward;
    reward.rate = 0.5f;
    reward.listed = 1;
    reward.changes[0] = {1, 2, 3, 0.25f, 0, 1};
    DecisionEvent decision;
    decision.forced = true;
    decision.itId = 4000000000u;
    decision.neuronCount = 2;
    decision.neurons[1] = 0.1f;
    StimulusEvent stimulus;
    stimulus.chemicals[3] = {35, 0.5f, 0.25f, 5, 6, 7, 8};

    const struct {
        CreatureMonitor::Event event;
        std::string text;
    } rows[] = {
        {stimulus,
         "STIM|50|-1|0|0|0|0|-1|-1|0|-1|0|0|1|0|0|0|0|0|0|0|0|-1|-1|-1|0|0|0|0|-1|-1|-1|"
         "0|0|0|0|-1|-1|-1|35|0.5|0.25|5|6|7|8|"},
        {decision, "DECN|17|-1|-1|0|1|4000000000|-1|0|-1|2|0|0.100000001|"},
        {AttentionEvent{1, 2, 3, 4, {5, 6, 7}, false, true}, "ATTN|15|1|2|3|4|5|6|7|0|1|"},
        {InvoluntaryActionEvent{1, 0.5f, true}, "INVL|9|1|0.5|1|"},
        {LifeStateEvent{1, 2, 3}, "LIFE|9|1|2|3|"},
        {instinct, "INST|21|n?u?|3|4|verb|5|6|****|0|-1|7|0|0|1|-1|0|"},
        {KnowledgeEvent{1, 2, 3, 1e-9f}, "KNOW|10|1|2|3|9.99999972e-10|"},
        {ChemicalEvent{35, 2, 0.5f}, "CHEM|9|35|2|0.5|"},
        {DriveEvent{1, 149, 0.5f, 0.25f, {5, 1, -1, -1}}, "DRIV|14|1|149|0.5|0.25|5|1|-1|-1|"},
        {reward, "RWRD|21|0|0|0|0|0|0.5|0|0|1|1|2|3|0.25|0|1|"},
    };
    CreatureMonitor monitor;
    for (const auto& row : rows) {
        monitor.Record(row.event);
        EXPECT_EQ(LastEvent(monitor), row.text);
    }
}

TEST(CreatureMonitor, AddsUpTheChangesOfAChemicalBySource) {
    CreatureMonitor monitor;
    const auto add = [&](const ChemicalChangeSource& source, std::int32_t chemical, float change) {
        const CreatureMonitor::SourceScope scope(&monitor, source);
        monitor.AddChemicalChange(chemical, change);
    };
    add({ChemicalChangeSource::reaction, {2, 1}}, 9, 0.5f);
    add({ChemicalChangeSource::reaction, {1, 3}}, 9, 0.25f);
    add({ChemicalChangeSource::reaction, {1, 3}}, 9, -0.5f);
    add({ChemicalChangeSource::decay}, 9, 0);
    monitor.AddChemicalChange(8, 1);
    monitor.RecordChemicalChange(10, 1);

    const std::string tick = std::to_string(gameTime.tickCount) + '|';
    const std::string head = "MONCHEM1|" + std::to_string(monitor.GetSession()) + "|0|" + tick;
    const std::string nine = "9|5|1|3|0|0|-0.25|2|" + tick + "9|5|2|1|0|0|0.5|1|" + tick;
    std::ostringstream one, all;
    monitor.WriteChemicalTotals(one, 9);
    EXPECT_EQ(one.str(), head + "2|" + nine);
    monitor.WriteChemicalTotals(all, -1);
    EXPECT_EQ(all.str(), head + "4|8|0|0|0|0|0|1|1|" + tick + nine + "10|12|0|0|0|0|1|1|" + tick);
}
