#include "script/description.h"

#include <algorithm>
#include <cstring>

#include "foundation/this_game.h"

namespace {

// All words of the language have four characters, so a name is one number.
std::uint32_t Letters(std::string_view name) {
    std::uint32_t letters = 0;
    for (char c : name) {
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
        letters = letters << 8 | static_cast<unsigned char>(c);
    }
    return letters;
}

}  // namespace

const VEXODescription& VEXODescription::Instance() {
    static const VEXODescription description(thisGame.dialect);
    return description;
}

VEXODescription::VEXODescription(Dialect dialect) : tables(FirstSubTable), words(1u << wordBits) {
    const DictionaryRow* nameSpace = nullptr;
    for (const DictionaryRow& row : GetDictionaryRows()) {
        OpSpec entry;
        entry.name = row.name;
        entry.spec = row.spec;
        entry.flow = row.flow;
        entry.parameters = row.parameters;
        entry.category = row.category;
        entry.help = row.help;
        entry.handlers = row.handlers;
        entry.qvOnly = row.edition == DictionaryRow::QVOnly;
        switch (row.kind) {
            case DictionaryRow::Entry:
                if (nameSpace) {
                    entry.nameSpace = nameSpace->name;
                    entry.parentTable = nameSpace->table;
                }
                Register(nameSpace ? static_cast<std::int32_t>(tables.size()) - 1 : row.table,
                         std::move(entry));
                break;
            case DictionaryRow::Numbered:
                for (char tens = '0'; tens <= '9'; ++tens) {
                    for (char ones = '0'; ones <= '9'; ++ones) {
                        entry.name = std::string(row.name) + tens + ones;
                        Register(row.table, entry);
                    }
                }
                break;
            case DictionaryRow::Namespace:
                nameSpace = *row.name ? &row : nullptr;
                if (!nameSpace) break;
                entry.subTable = static_cast<std::int32_t>(tables.size());
                Register(row.table, std::move(entry));
                tables.emplace_back();
                break;
        }
    }
    AdjustToDialect(dialect);

    gotoId = Find(CommandTable, "GOTO")->id;
    stopId = Find(CommandTable, "STOP")->id;
    for (const OpSpec& entry : tables[CommandTable]) {
        if (entry.name == "ELST NEXT") elstNextId = entry.id;
    }
}

void VEXODescription::Register(std::int32_t table, OpSpec entry) {
    entry.id = static_cast<std::int32_t>(tables[table].size());
    entry.table = table;
    if (table < FirstSubTable && entry.name.size() == 4) {
        Word& word = words[Slot(Letters(entry.name))];
        word.letters = Letters(entry.name);
        // Of two entries with one name, the first is found.
        if (word.ids[table] < 0) word.ids[table] = static_cast<std::int16_t>(entry.id);
    }
    tables[table].push_back(std::move(entry));
}

// A few words take other operands in games of another dialect.
void VEXODescription::AdjustToDialect(Dialect dialect) {
    auto adjust = [](std::vector<OpSpec>& table, const char* name, const char* spec,
                     const char* parameters, const char* help = nullptr) {
        auto entry = std::find_if(table.begin(), table.end(),
                                  [&](const OpSpec& candidate) { return candidate.name == name; });
        entry->spec = spec;
        entry->parameters = parameters;
        if (help) entry->help = help;
    };
    if (dialect == Dialect::Village) {
        adjust(tables[CommandTable], "SCLE", "if", "pose scaleBy");
        adjust(tables[CommandTable], "VOLM", "ii", "volume module",
               "Set the overall volume of the MIDI player and the sound effects.  Send 0 as the "
               "second parameter to affect just the MIDI, 1 to affect just the sound effects and "
               "anything else to affect both modules.  The MIDI volume runs from 0 (silent, which "
               "also mutes the player) to 100 (loudest); the sound effects volume runs from -10000 "
               "(silent) to 0 (loudest).");
        adjust(tables[IntegerTable], "VOLM", "i", "module",
               "Returns the volume the @#VOLM@ command last set for the MIDI player (module 0) or "
               "the sound effects (module 1).");
    }
    if (dialect == Dialect::DirectDisplay) {
        adjust(tables[CommandTable], "OUTL", "iiii", "onOroff red green blue");
        auto parts = std::find_if(tables[CommandTable].begin(), tables[CommandTable].end(),
                                  [](const OpSpec& entry) { return entry.name == "PAT:"; });
        adjust(tables[parts->subTable], "DULL", "isiddii",
               "part_id sprite_file first_image rel_x rel_y rel_plane number_of_images");
    }
}

std::size_t VEXODescription::Slot(std::uint32_t letters) const {
    std::size_t slot = letters * 0x9e3779b1u >> (32 - wordBits);
    while (words[slot].letters != 0 && words[slot].letters != letters) {
        slot = (slot + 1) % words.size();
    }
    return slot;
}

const VEXODescription::Word& VEXODescription::FindWord(std::string_view name) const {
    static constexpr Word none;
    return name.size() == 4 ? words[Slot(Letters(name))] : none;
}

const OpSpec* VEXODescription::Find(std::int32_t table, std::string_view name) const {
    if (table < FirstSubTable) {
        const std::int32_t id = FindWord(name).ids[table];
        return id < 0 ? nullptr : &tables[table][id];
    }
    for (const OpSpec& entry : tables[table]) {
        if (name.size() == 4 && Letters(entry.name) == Letters(name)) return &entry;
    }
    return nullptr;
}

const std::array<const char*, 24>& VEXODescription::GetCategoryNames() {
    static constexpr std::array<const char*, 24> names = {"No Need to Document",
                                                          "Agents",
                                                          "Brain",
                                                          "Camera",
                                                          "CD Player",
                                                          "Compounds",
                                                          "Vivarions",
                                                          "Debug",
                                                          "Files",
                                                          "Flow",
                                                          "Genetics",
                                                          "History",
                                                          "Input",
                                                          "Map",
                                                          "Motion",
                                                          "Net",
                                                          "Ports",
                                                          "Resources",
                                                          "Scripts",
                                                          "Sounds",
                                                          "Time",
                                                          "Variables",
                                                          "Vehicles",
                                                          "World"};
    return names;
}
