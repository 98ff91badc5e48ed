#pragma once

#include <array>
#include <string>
#include <vector>

// A table of the reference pages: values that authors and players deal with. Cells are HTML, in
// which "@NAME@" makes an anchor and "@#NAME@" a link to one, to a word of the language or to a
// table. The tables are constant and only printed, but for the names in "Script Numbers".
struct DocTable {
    using Row = std::vector<const char*>;

    const char* title;  // also the anchor of links to the table
    Row headings;
    std::vector<Row> rows;  // an empty one repeats the headings between two groups
};

const DocTable& AttributeFlagsTable();
const DocTable& CreaturePermissionsTable();
const DocTable& DebugKeysTable();
const DocTable& EmitterLociTable();
const DocTable& GameVariablesTable();
const DocTable& MachineConfigurationTable();
const DocTable& MessageNumbersTable();
const DocTable& ReceptorLociTable();
const DocTable& ScriptNumbersTable();
const DocTable& StimulusNumbersTable();
const DocTable& UserConfigurationTable();
const DocTable& ZidaVariablesTable();

// All of them, in the order of their titles.
const std::vector<const DocTable*>& GetDocTables();

// The names of event scripts by number; empty where a number has none.
const std::array<std::string, 256>& GetScriptNames();
