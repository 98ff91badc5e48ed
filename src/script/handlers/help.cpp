#include "reference/help_text.h"

#include <algorithm>
#include <ostream>

#include "foundation/strings.h"
#include "platform/memory_info.h"
#include "reference/html_page.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"

namespace {

std::vector<const OpSpec*> GetSortedEntries() {
    std::vector<const OpSpec*> entries = GetHelpEntries();
    std::sort(entries.begin(), entries.end(),
              [](const OpSpec* a, const OpSpec* b) { return OpSpec::LessByDisplayName(*a, *b); });
    return entries;
}

}  // namespace

HELP(DebugHandlers, Command_MANN) = "Outputs help on the given command to the output stream.";
void DebugHandlers::Command_MANN(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    std::string help;
    for (const OpSpec* entry : GetHelpEntries()) {
        if (!EqualsIgnoringCase(entry->GetDisplayName(), name)) continue;
        if (!help.empty()) help += "\n\n";
        help += OneLineHelp(*entry);
    }
    machine.RequireOutput() << help;
}

HELP(DebugHandlers, Command_HELP) =
    "Lists the names of all commands, functions and variables on the output stream.  @#MANN@ "
    "explains one of them, @#APRO@ searches all explanations.";
void DebugHandlers::Command_HELP(VEXOMachine& machine) {
    std::ostream& output = machine.RequireOutput();
    output << "VEXO commands are: ";
    std::string last;
    for (const OpSpec* entry : GetSortedEntries()) {
        std::string name = entry->GetDisplayName();
        if (name == last) continue;
        output << name << ' ';
        last = std::move(name);
    }
    output << "\nUse MANN \"command\" and APRO \"search string\" for more information.";
}

HELP(DebugHandlers, Command_APRO) = "Lists all command names whose help contains the text.";
void DebugHandlers::Command_APRO(VEXOMachine& machine) {
    const std::string text = LowerCased(machine.FetchString());
    std::ostream& output = machine.RequireOutput();
    for (const OpSpec* entry : GetSortedEntries()) {
        if (LowerCased(OneLineHelp(*entry)).find(text) != std::string::npos) {
            output << entry->GetDisplayName() << ' ';
        }
    }
}

HELP(DebugHandlers, Command_MEMX) =
    "Writes seven numbers about the computer's memory to the output stream, with commas between "
    "them: how much of it is in use in percent, then in bytes the whole memory and what is free of "
    "it, the same for memory and swap space together, and the same for the addresses that this "
    "program may use.";
void DebugHandlers::Command_MEMX(VEXOMachine& machine) {
    std::ostream& output = machine.RequireOutput();
    const MemoryFigures memory = GetMemoryFigures();
    output << memory.GetLoadPercent() << ',' << memory.total << ',' << memory.available << ','
           << memory.totalWithSwap << ',' << memory.availableWithSwap << ',' << memory.addresses
           << ',' << memory.freeAddresses;
}

HELP(DebugHandlers, Command_DBG_HTML) =
    "Sends VEXO documentation to the output stream.  Sort order is 0 for alphabetical, 1 for "
    "categorical.";
void DebugHandlers::Command_DBG_HTML(VEXOMachine& machine) {
    const bool alphabetical = machine.FetchInteger() == 0;
    WriteHTMLDocumentation(machine.RequireOutput(), alphabetical);
}
