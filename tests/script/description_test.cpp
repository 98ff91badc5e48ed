#include "script/description.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// What compiled scripts and outside tools rely on.
TEST(Dictionary, KeepsItsNumbers) {
    const struct {
        std::int32_t table;
        const char* name;
        std::int32_t id;
    } fixed[] = {
        {CommandTable, "DOIF", 0},    {CommandTable, "goto", 16},   {CommandTable, "STOP", 17},
        {CommandTable, "JECT", 283},  {CommandTable, "NET:", 301},  {VariableTable, "va00", 0},
        {VariableTable, "OV99", 199}, {VariableTable, "MV00", 200}, {VariableTable, "ZIDA", 310},
        {IntegerTable, "FMCT", 173},  {IntegerTable, "PRAY", 175},  {StringTable, "PRAY", 49},
        {AgentTable, "PRT:", 24}};
    const VEXODescription description(Dialect::Standard);
    for (const auto& row : fixed) {
        const OpSpec* entry = description.Find(row.table, row.name);
        ASSERT_TRUE(entry) << row.name;
        EXPECT_EQ(row.id, entry->id) << row.name;
    }
    EXPECT_EQ("ELST NEXT", description.GetTable(CommandTable)[134].name);
    const OpSpec& pray = *description.Find(StringTable, "PRAY");
    EXPECT_EQ(21, pray.subTable);
    EXPECT_EQ("PRAY AGTS", description.Find(pray.subTable, "agts")->GetDisplayName());
    EXPECT_EQ(nullptr, description.Find(CommandTable, "ELST NEXT"));
    EXPECT_EQ(nullptr, description.Find(StringTable, "DOIF"));
}

// A row with a slip in it would compile to code that its handler misreads.
TEST(Dictionary, RowsAreSound) {
    for (const Dialect dialect : {Dialect::Standard, Dialect::Village, Dialect::DirectDisplay}) {
        const VEXODescription description(dialect);
        for (const auto& table : description.GetTables()) {
            for (const OpSpec& entry : table) {
                SCOPED_TRACE(entry.GetDisplayName());
                EXPECT_EQ(std::string::npos, entry.spec.find_first_not_of("ifdsavmbc#*-"));
                EXPECT_EQ(std::string::npos, entry.spec.find('-', 1));
                auto operands =
                    entry.spec.size() - std::count(entry.spec.begin(), entry.spec.end(), '-');
                auto words = entry.parameters.empty() ? 0
                                                      : 1 + std::count(entry.parameters.begin(),
                                                                       entry.parameters.end(), ' ');
                EXPECT_EQ(static_cast<std::ptrdiff_t>(operands), words);
                EXPECT_EQ(0, std::count(entry.help.begin(), entry.help.end(), '@') % 2);
            }
        }
    }
}

}  // namespace
