#include "reference/doc_table.h"
#include "foundation/player_settings.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

const std::vector<const DocTable*>& GetDocTables() {
    static const std::vector<const DocTable*> tables = [] {
        std::vector<const DocTable*> list = {
            &AttributeFlagsTable(),  &CreaturePermissionsTable(), &DebugKeysTable(),
            &EmitterLociTable(),     &GameVariablesTable(),       &MachineConfigurationTable(),
            &MessageNumbersTable(),  &ReceptorLociTable(),        &ScriptNumbersTable(),
            &StimulusNumbersTable(), &UserConfigurationTable(),   &ZidaVariablesTable()};
        std::sort(list.begin(), list.end(), [](const DocTable* a, const DocTable* b) {
            return std::string_view(a->title) < b->title;
        });
        return list;
    }();
    return tables;
}

const DocTable& UserConfigurationTable() {
    static const DocTable table = [] {
        DocTable made{
            "User Configuration (user.cfg)", {"Option", "Type", "Default", "Description"}, {}};
        for (const PlayerSetting& setting : GetPlayerSettings())
            made.rows.push_back({setting.name, setting.type, setting.standard, setting.help});
        return made;
    }();
    return table;
}

const std::array<std::string, 256>& GetScriptNames() {
    static const std::array<std::string, 256> names = [] {
        std::array<std::string, 256> list;
        for (const DocTable::Row& row : ScriptNumbersTable().rows) {
            if (row.empty()) continue;
            std::string& name = list.at(static_cast<std::size_t>(std::atoi(row[0])));
            name = row[1];
            std::erase(name, '@');
        }
        return list;
    }();
    return names;
}
