/*
 * Gathers pointers to the dictionary's entries, puts their kinds and operand letters into words,
 * and turns an entry's help into plain text. The help carries two layers of notation: names
 * between @ signs, and HTML tags and entities. ReplaceMarks resolves the first layer and leaves
 * the form of a name to its caller, so that the same walk serves plain text and links. OneLineHelp
 * then takes out the second layer in one pass over the result. The order matters, since an entity
 * may stand for an @ that must not be taken for a mark.
 */
#include "reference/help_text.h"

#include <string_view>
#include <utility>

#include "script/description.h"

namespace {

// The table set here is what GetKindName later turns into a word, and the category decides under
// which heading the entry comes when the page is arranged by category.
OpSpec MakeVariable(const char* name, const char* help) {
    OpSpec entry;
    entry.name = name;
    entry.help = help;
    entry.category = Category::Variables;
    entry.table = VariableTable;
    return entry;
}

// What stands for a character that the reference page can't hold as it is; 0 for anything else.
char FindEntity(std::string_view text, std::size_t& length) {
    constexpr std::pair<std::string_view, char> entities[] = {
        {"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}, {"&nbsp;", ' '}, {"&#64;", '@'}};
    // A match has to start at the first character of text, so the caller passes what is left from
    // its current position. On a match length is set; otherwise it keeps its value.
    for (const auto& [name, character] : entities) {
        if (!text.starts_with(name)) continue;
        length = name.size();
        return character;
    }
    return 0;
}

}  // namespace

std::vector<const OpSpec*> GetHelpEntries() {
    // Static, because the result holds pointers to these entries after the function has returned.
    static const OpSpec numbered[] = {
        MakeVariable("OVxx",
                     "OV00 to OV99 are variables specific to an agent.  They are read from "
                     "@#TARG@, the target agent.  You can also access these same variables via "
                     "owner using @#MVxx@."),
        MakeVariable("VAxx",
                     "VA00 to VA99 are local variables, whose values are lost when the current "
                     "script ends."),
        MakeVariable("MVxx",
                     "MV00 to MV99 are variables specific to an agent. They are read from "
                     "@#OWNR@, the owner agent of the current script.  These are the exact same "
                     "variables as @#OVxx@, except read from owner not targ.  If owner and targ "
                     "are the same, then OV23 is MV23, for example.")};
    std::vector<const OpSpec*> entries;
    // Bound by reference: the address of an entry in a copied table would dangle once the loop
    // moved on.
    for (const std::vector<OpSpec>& table : VEXODescription::Instance().GetTables()) {
        for (const OpSpec& entry : table)
            entries.push_back(&entry);
    }
    for (const OpSpec& entry : numbered)
        entries.push_back(&entry);
    return entries;
}

const char* GetKindName(const OpSpec& entry) {
    // An entry from a sub-table takes the kind of its parent table, so one whose parentTable is
    // CommandTable is a "command" too.
    switch (entry.table < FirstSubTable ? entry.table : entry.parentTable) {
        case CommandTable:
            return "command";
        case IntegerTable:
            return "integer";
        case VariableTable:
            return "variable";
        case FloatTable:
            return "float";
        case StringTable:
            return "string";
        case AgentTable:
            return "agent";
        default:
            return "unknown";
    }
}

// ForEachOperand skips the letter '-' before it calls, so that one doesn't arrive here as
// "unknown" from there.
const char* GetOperandName(char letter) {
    switch (letter) {
        case 'i':
            return "integer";
        case 'f':
            return "float";
        case 'd':
            return "decimal";
        case 's':
            return "string";
        case 'a':
            return "agent";
        case 'v':
            return "variable";
        case 'm':
            return "anything";
        case 'b':
            return "byte-string";
        case 'c':
            return "condition";
        case '#':
            return "label";
        case '*':
            return "subcommand";
        default:
            return "unknown";
    }
}

std::string ReplaceMarks(const std::string& text,
                         std::string (*replace)(const std::string& name, bool isLink)) {
    std::string result;
    std::size_t done = 0;
    for (;;) {
        const std::size_t start = text.find('@', done);
        const std::size_t end = start == std::string::npos ? start : text.find('@', start + 1);
        // Without a second @ there is nothing left to pair. The rest is copied as it is, a lone @
        // included, and this is the loop's one way out.
        if (end == std::string::npos) return result.append(text, done);
        result.append(text, done, start - done);
        const bool isLink = text[start + 1] == '#';
        // isLink counts as 1 here and steps over the #. In "See @#OVxx@." start is 4 and end is
        // 10, so the name begins at 6 and is the 4 characters "OVxx"; the search goes on at 11.
        const std::size_t name = start + 1 + isLink;
        result += replace(text.substr(name, end - name), isLink);
        done = end + 1;
    }
}

std::string OneLineHelp(const OpSpec& entry) {
    std::string text = entry.GetDisplayName() + " (" + GetKindName(entry) + ") ";
    ForEachOperand(entry, [&](const std::string& name, char letter) {
        text += name + " (" + GetOperandName(letter) + ") ";
    });
    text += '\n';
    const std::string help =
        ReplaceMarks(entry.help, [](const std::string& name, bool) { return name; });
    for (std::size_t i = 0; i < help.size(); ++i) {
        if (help[i] == '<') {
            // Without a closing > the tag reaches to the end of the text, and the rest is dropped
            // with it. Tags other than the two below leave nothing behind.
            const std::size_t end = std::min(help.find('>', i), help.size());
            const std::string_view tag = std::string_view(help).substr(i + 1, end - i - 1);
            if (tag == "p") text += "\n\n";
            if (tag == "br") text += '\n';
            i = end;
        } else if (std::size_t length = 0;
                   const char entity = FindEntity(std::string_view(help).substr(i), length)) {
            // The character goes straight into the result and isn't read again, so a decoded <
            // can't start a tag.
            text += entity;
            // The loop adds 1 itself: the entity for < has 4 characters, so i moves on by 3 here
            // and by 1 there.
            i += length - 1;
        } else {
            text += help[i];
        }
    }
    return text;
}
