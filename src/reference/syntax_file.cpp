#include <ostream>

#include "foundation/archive.h"
#include "foundation/strings.h"
#include "foundation/this_game.h"
#include "reference/doc_table.h"
#include "script/description.h"

// What script editors know about the language comes from these two files.

void VEXODescription::SaveSyntax(std::ostream& file) const {
    constexpr std::int32_t format = 6;
    VivarionsArchive archive(file, VivarionsArchive::compatibleVersion);
    archive.WriteInt(format);
    archive.WriteString(thisGame.languageVersion);
    auto writeNames = [&](const auto& names) {
        archive.WriteInt(static_cast<std::int32_t>(names.size()));
        for (const auto& name : names)
            archive.WriteString(name);
    };
    writeNames(GetCategoryNames());
    writeNames(GetScriptNames());
    archive.WriteInt(static_cast<std::int32_t>(tables.size()));
    for (const std::vector<OpSpec>& table : tables) {
        archive.WriteInt(static_cast<std::int32_t>(table.size()));
        for (const OpSpec& entry : table) {
            archive.WriteInt(entry.id);
            archive.WriteString(entry.name);
            archive.WriteString(entry.spec);
            archive.WriteInt(static_cast<std::int32_t>(entry.flow));
            archive.WriteInt(entry.subTable);
            archive.WriteString(entry.parameters);
            archive.WriteInt(static_cast<std::int32_t>(entry.category));
            archive.WriteString(entry.help);
            archive.WriteInt(entry.table);
        }
    }
    archive.Finish();
}

// A line for each entry that only this edition has: "cmd ", the letter of its kind and its name.
void VEXODescription::SaveQVOnlyCommands(std::ostream& file) const {
    file << "# QV companion data for vexo.syntax.  Record format: see\n"
            "# VEXODescription::SaveQVOnlyCommands in the engine source.\n"
            "version 3\n";
    for (const std::vector<OpSpec>& table : tables) {
        for (const OpSpec& entry : table) {
            if (!entry.qvOnly) continue;
            const std::int32_t kind = entry.table < FirstSubTable ? entry.table : entry.parentTable;
            const char letter = kind == CommandTable ? 'C' : kind == StringTable ? 'S' : 'V';
            file << "cmd " << letter << ' ' << LowerCased(entry.GetDisplayName()) << '\n';
        }
    }
    file << "syn listliteral\nsyn longsoundname\n";
}
