#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "script/op_spec.h"

// The dictionary of the language as the running program uses it: the rows of dictionary/*.def,
// numbered, in the forms of the game's dialect. Compiler, machine, help commands, syntax file and
// reference pages all read it here. Built once, before the first script is compiled, and never
// changed afterwards.
class VEXODescription {
public:
    // The dictionary of this program, built at the first call for the dialect in appState.
    static const VEXODescription& Get();

    explicit VEXODescription(std::int32_t dialect);

    const std::vector<std::vector<OpSpec>>& GetTables() const { return tables; }
    const std::vector<OpSpec>& GetTable(std::int32_t table) const { return tables[table]; }

    // The entry with that name in any mix of capitals; null when there is none.
    const OpSpec* Find(std::int32_t table, std::string_view name) const;

    static const std::array<const char*, 24>& GetCategoryNames();

private:
    void Register(std::int32_t table, OpSpec entry);
    void AdjustToDialect(std::int32_t dialect);

    std::vector<std::vector<OpSpec>> tables;
    // For each table, name and position of its entries, sorted by name.
    struct Name {
        std::uint32_t letters;
        std::int32_t id;
    };
    std::vector<std::vector<Name>> names;
};
