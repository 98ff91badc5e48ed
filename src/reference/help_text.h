#pragma once

#include <string>
#include <vector>

#include "script/op_spec.h"

// Every entry of the dictionary, followed by three that explain the numbered variables: "OVxx",
// "VAxx" and "MVxx". They live as long as the program.
std::vector<const OpSpec*> GetHelpEntries();

// The kind of an entry, such as "command", and of an operand's letter, such as "integer".
const char* GetKindName(const OpSpec& entry);
const char* GetOperandName(char letter);

// Calls a function for each operand in the source, with its name and its letter. A name that is
// missing is empty.
template <class Each>
void ForEachOperand(const OpSpec& entry, Each each) {
    std::size_t start = 0;
    for (const char letter : entry.spec) {
        if (letter == '-') continue;
        const std::size_t end =
            std::min(entry.parameters.find(' ', start), entry.parameters.size());
        each(entry.parameters.substr(start, end - start), letter);
        start = std::min(end + 1, entry.parameters.size());
    }
}

// The texts mark names of the reference page: "@#NAME@" is a link to the place "@NAME@". Marks pair
// up from left to right; one that is left over stays.
std::string ReplaceMarks(const std::string& text,
                         std::string (*replace)(const std::string& name, bool isLink));

// Name, kind and operands in a line, then the help as plain text.
std::string OneLineHelp(const OpSpec& entry);
