#pragma once

#include <array>
#include <cstdint>
#include <iosfwd>
#include <span>
#include <string_view>
#include <vector>

#include "foundation/this_game.h"
#include "script/op_spec.h"

// One row of dictionary/*.def, with its handler and help text.
struct DictionaryRow {
    enum Kind { Entry, Numbered, Namespace } kind;
    OpTable table;
    const char* name;
    const char* spec;
    FlowKind flow;
    const char* parameters;
    Category category;
    enum Edition { Common, QVOnly } edition;
    OpHandlers handlers;
    const char* help;
};
// In their order. handlers/ defines it, since it has the handlers.
std::span<const DictionaryRow> GetDictionaryRows();

// The dictionary of the language as the running program uses it: the rows of dictionary/*.def,
// numbered, in the forms of the game's dialect. Compiler, machine, help commands, syntax file and
// reference pages all read it here. Built once, before the first script is compiled, and never
// changed afterwards.
class VEXODescription {
public:
    // The dictionary of this program, built at the first call for the dialect that is played.
    static const VEXODescription& Instance();

    explicit VEXODescription(Dialect dialect);

    const std::vector<std::vector<OpSpec>>& GetTables() const { return tables; }
    const std::vector<OpSpec>& GetTable(std::int32_t table) const { return tables[table]; }

    // The entry with that name in any mix of capitals; null when there is none.
    const OpSpec* Find(std::int32_t table, std::string_view name) const;

    // Where a word stands in each of the six tables; -1 where it doesn't.
    struct Word {
        std::uint32_t letters = 0;
        std::array<std::int16_t, FirstSubTable> ids = {-1, -1, -1, -1, -1, -1};
    };
    const Word& FindWord(std::string_view name) const;

    // Commands that the compiler writes without a word for them in the source.
    std::int32_t gotoId = 0;
    std::int32_t stopId = 0;
    std::int32_t elstNextId = 0;

    static const std::array<const char*, 24>& GetCategoryNames();

    // Both describe the language to outside script editors.
    void SaveSyntax(std::ostream& file) const;
    void SaveQVOnlyCommands(std::ostream& file) const;

private:
    void Register(std::int32_t table, OpSpec entry);
    std::size_t Slot(std::uint32_t letters) const;
    void AdjustToDialect(Dialect dialect);

    std::vector<std::vector<OpSpec>> tables;
    // All words by their letters, in an open hash table that is never more than half full.
    static constexpr int wordBits = 11;
    std::vector<Word> words;
};
