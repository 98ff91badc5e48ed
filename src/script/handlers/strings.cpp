#include <algorithm>
#include <istream>
#include <optional>
#include <tuple>

#include "foundation/catalogue.h"
#include "foundation/numbers.h"
#include "foundation/player_settings.h"
#include "foundation/strings.h"
#include "script/handlers/handlers.h"
#include "script/lexer.h"
#include "script/operands.h"
#include "script/operations.h"
#include "script/value_text.h"

namespace {

std::string FetchNumberText(VEXOMachine& machine) {
    std::int32_t integer = 0;
    float real = 0;
    return machine.FetchNumber(integer, real) ? std::to_string(integer) : FixedFloatText(real);
}

// The one-character string of a code, or nothing for codes that aren't characters.
void SetCharacter(std::string& result, std::int32_t code) {
    if (code >= 1 && code <= 255) result.assign(1, static_cast<char>(code));
}

std::size_t RequireCharacter(const std::string& text, std::int32_t index) {
    if (index < 1 || static_cast<std::size_t>(index) > text.size())
        VEXOMachine::ThrowRunError(RunError::NoCharacter);
    return static_cast<std::size_t>(index) - 1;
}

// A text to look at, with so many numbers behind it. Scripts go through long texts character by
// character: a variable's text is copied only where one of the numbers may come from a script that
// changes it.
class TextOperand {
public:
    TextOperand(VEXOMachine& machine, int numbersBehind) {
        const Cell::Kind kind = machine.PeekOperand()->kind;
        if (kind != Cell::Local && kind != Cell::Variable) {
            copy = machine.FetchString();
            return;
        }
        const VEXOVar& variable = machine.FetchVariableReference();
        if (variable.GetKind() != VEXOVar::Kind::String)
            VEXOMachine::ThrowRunError(RunError::NotString);
        text = &variable.GetString();
        const Cell* const behind = machine.PeekOperand();
        const bool isSafe = std::all_of(behind, behind + numbersBehind, [](const Cell& cell) {
            return cell.kind == Cell::Integer || cell.kind == Cell::Local;
        });
        if (!isSafe) text = &(copy = *text);
    }
    TextOperand(const TextOperand&) = delete;
    TextOperand& operator=(const TextOperand&) = delete;
    const std::string& Get() const { return *text; }

private:
    std::string copy;
    const std::string* text = &copy;
};

std::istream& RequireInput(VEXOMachine& machine) {
    if (!machine.GetInput()) VEXOMachine::ThrowRunError(RunError::NoInput);
    return *machine.GetInput();
}

using ClassNumbers = std::tuple<std::int32_t, std::int32_t, std::int32_t>;

ClassNumbers FetchClass(VEXOMachine& machine) {
    const std::int32_t family = machine.FetchInteger();
    const std::int32_t genus = machine.FetchInteger();
    const std::int32_t species = machine.FetchInteger();
    return {family, genus, species};
}

// Three numbers with nothing else around them but blanks.
std::optional<ClassNumbers> ParseClass(std::string_view text) {
    std::int32_t numbers[3];
    for (std::int32_t& number : numbers) {
        while (!text.empty() && IsWhiteSpace(text.front()))
            text.remove_prefix(1);
        std::size_t end = !text.empty() && (text[0] == '-' || text[0] == '+') ? 1 : 0;
        const std::size_t digits = end;
        while (end < text.size() && IsDigit(text[end]))
            ++end;
        if (end == digits) return std::nullopt;
        number = ToInt32(text.substr(0, end));
        text.remove_prefix(end);
    }
    while (!text.empty() && IsWhiteSpace(text.front()))
        text.remove_prefix(1);
    if (!text.empty()) return std::nullopt;
    return ClassNumbers(numbers[0], numbers[1], numbers[2]);
}

}  // namespace

HELP(GeneralHandlers, StringRV_VTOS) =
    "Converts an integer or float to a string in decimal.  A float gets six decimals.";
void GeneralHandlers::StringRV_VTOS(VEXOMachine& machine, std::string& result) {
    result = FetchNumberText(machine).substr(0, 63);
}

HELP(GeneralHandlers, IntegerRV_STRL) = "Returns the length of a string.";
std::int32_t GeneralHandlers::IntegerRV_STRL(VEXOMachine& machine) {
    return static_cast<std::int32_t>(TextOperand(machine, 0).Get().size());
}

HELP(GeneralHandlers,
     IntegerRV_CHAR) = "Returns a character from a string.  String indicies begin at 1.";
std::int32_t GeneralHandlers::IntegerRV_CHAR(VEXOMachine& machine) {
    const TextOperand text(machine, 1);
    const std::int32_t index = machine.FetchInteger();
    return static_cast<signed char>(text.Get()[RequireCharacter(text.Get(), index)]);
}

HELP(GeneralHandlers, Command_CHAR) = "Sets a character in a string.  String indices begin at 1.";
void GeneralHandlers::Command_CHAR(VEXOMachine& machine) {
    const HeldVariable variable(machine);
    const std::int32_t index = machine.FetchInteger();
    const std::int32_t code = machine.FetchInteger();
    if (variable.Get().GetKind() != VEXOVar::Kind::String)
        VEXOMachine::ThrowRunError(RunError::NotString);
    std::string& text = variable.Get().GetString();
    const std::size_t place = RequireCharacter(text, index);
    if (code < 0 || code > 255) VEXOMachine::ThrowRunError(RunError::BadCharacter);
    text[place] = static_cast<char>(code);
}

HELP(GeneralHandlers, StringRV_SUBS) =
    "Slices up a string, returning the substring starting at position start, with length count.  "
    "String indices begin at 1.  It is an error when the string has fewer characters; a count of "
    "-1 takes all that are left.";
void GeneralHandlers::StringRV_SUBS(VEXOMachine& machine, std::string& result) {
    const TextOperand operand(machine, 2);
    const std::int32_t start = machine.FetchInteger();
    const std::int32_t count = machine.FetchInteger();
    const std::string& text = operand.Get();
    const auto length = static_cast<std::int64_t>(text.size());
    // Scripts ask for all that is left by a negative count, or by one so large that the sum wraps.
    const std::int32_t end = Subtracting()(Adding()(start, count), 1);
    if (start < 1 || end > length) VEXOMachine::ThrowRunError(RunError::TextTooShort);
    if (start > length + 1) throw VEXOMachineRunError("invalid string position");
    result = text.substr(static_cast<std::size_t>(start) - 1, static_cast<std::size_t>(count));
}

HELP(GeneralHandlers, StringRV_TRAN) =
    "Returns the character with the given code, 1 to 255, as a string.  Use it on the key_code "
    "that the script @#Raw Translated Char@ gets in @#_P1_@.  Other codes give an empty string.";
void GeneralHandlers::StringRV_TRAN(VEXOMachine& machine, std::string& result) {
    SetCharacter(result, machine.FetchInteger());
}

HELP(GeneralHandlers, StringRV_BUTY) = "X";
void GeneralHandlers::StringRV_BUTY(VEXOMachine&, std::string& result) {
    result = "Look, it just IS, okay!";
}

HELP(GeneralHandlers, IntegerRV_DOWN) =
    "Returns the direction constant for down, 3.  See also @#LEFT@, @#RGHT@ and @#_UP_@.";
std::int32_t GeneralHandlers::IntegerRV_DOWN(VEXOMachine&) {
    return 3;
}

HELP(GeneralHandlers, StringRV_READ) =
    "Returns a string from the catalogue, in the player's language.  offset counts the strings of "
    "the tag from 0.  A missing tag or string is an error; see @#REAQ@ and @#REAN@.";
void GeneralHandlers::StringRV_READ(VEXOMachine& machine, std::string& result) {
    const std::string tag = machine.FetchString();
    const std::int32_t index = machine.FetchInteger();
    result = Catalogue::Instance().Get(tag, index);
}

HELP(GeneralHandlers, Command_REAF) =
    "Reads all catalogue files again, those of the current world included.  An agent that brings a "
    "catalogue file of its own needs this before it can @#READ@ from it.  When a file has an "
    "error, that is shown and the texts stay as they were.";
void GeneralHandlers::Command_REAF(VEXOMachine&) {
    Catalogue::readAgain();
}

HELP(GeneralHandlers, StringRV_LANG) =
    "Returns the code of the player's language, for example \"en\" or \"de\".  Texts in that "
    "language come from the catalogue: see @#READ@.";
void GeneralHandlers::StringRV_LANG(VEXOMachine&, std::string& result) {
    result = ReadLanguage();
}

HELP(GeneralHandlers, IntegerRV_REAN) =
    "Returns the number of strings that the catalogue holds under a tag.  A missing tag is an "
    "error; see @#REAQ@.";
std::int32_t GeneralHandlers::IntegerRV_REAN(VEXOMachine& machine) {
    return Catalogue::Instance().GetCount(machine.FetchString());
}

HELP(GeneralHandlers, IntegerRV_REAQ) =
    "Returns 1 if the catalogue holds the tag, or 0 if it doesn't.  See also @#READ@.";
std::int32_t GeneralHandlers::IntegerRV_REAQ(VEXOMachine& machine) {
    return Catalogue::Instance().FindTag(machine.FetchString()).has_value();
}

HELP(GeneralHandlers, StringRV_WILD) =
    "Returns a string about a class of agents from the catalogue.  The tag is tag_stub with "
    "family, genus and species behind it, such as \"Agent Help 2 21 31\".  When it is missing, the "
    "tag with species 0 is taken, then the one with genus and species 0, and last the one with "
    "three zeros.  offset counts the strings of the tag from 0.";
void GeneralHandlers::StringRV_WILD(VEXOMachine& machine, std::string& result) {
    const auto [family, genus, species] = FetchClass(machine);
    const std::string stub = machine.FetchString();
    const std::int32_t index = machine.FetchInteger();
    const Catalogue& catalogue = Catalogue::Instance();
    std::string tag = catalogue.FindClassifierTag(stub, family, genus, species);
    if (tag.empty()) tag = stub + " 0 0 0";
    result = catalogue.Get(tag, index);
}

HELP(GeneralHandlers, StringRV_WILC) =
    "Returns a string about a class of agents from the catalogue, like @#WILD@, but a 0 for "
    "family, genus or species stands for any number.  Of several tags that match, the one with the "
    "lowest numbers is taken.  Returns an empty string when none does.";
void GeneralHandlers::StringRV_WILC(VEXOMachine& machine, std::string& result) {
    const auto [family, genus, species] = FetchClass(machine);
    const std::string prefix = machine.FetchString() + ' ';
    const std::int32_t index = machine.FetchInteger();
    const auto fits = [](std::int32_t wanted, std::int32_t found) {
        return wanted == 0 || wanted == found;
    };
    const auto& tags = Catalogue::Instance().GetTags();
    std::optional<ClassNumbers> best;
    std::string bestTag;
    for (auto tag = tags.lower_bound(prefix); tag != tags.end(); ++tag) {
        if (tag->first.compare(0, prefix.size(), prefix) != 0) break;
        const auto found = ParseClass(std::string_view(tag->first).substr(prefix.size()));
        if (!found || !fits(family, std::get<0>(*found)) || !fits(genus, std::get<1>(*found)) ||
            !fits(species, std::get<2>(*found)) || (best && *best <= *found)) {
            continue;
        }
        best = found;
        bestTag = tag->first;
    }
    if (best) result = Catalogue::Instance().Get(bestTag, index);
}

HELP(GeneralHandlers, Command_OUTS) =
    "Sends a string to the output stream: the answer to a tool that runs the script, a file opened "
    "with @#FILE OOPE@, or the result of @#VEXO@.";
void GeneralHandlers::Command_OUTS(VEXOMachine& machine) {
    const std::string text = machine.FetchString();
    if (machine.GetOutput()) *machine.GetOutput() << text;
}

HELP(GeneralHandlers, Command_OUTX) =
    "Sends a string to the output stream in quotes, with special characters written as escapes "
    "such as \\n, so that a script can hold it as a string constant.";
void GeneralHandlers::Command_OUTX(VEXOMachine& machine) {
    const std::string text = machine.FetchString();
    if (!machine.GetOutput()) return;
    std::string quoted;
    AppendQuoted(quoted, text, true);
    *machine.GetOutput() << quoted;
}

HELP(GeneralHandlers, Command_OUTV) =
    "Sends an integer or float to the output stream in decimal.  A float gets six decimals.";
void GeneralHandlers::Command_OUTV(VEXOMachine& machine) {
    const std::string text = FetchNumberText(machine);
    if (machine.GetOutput()) *machine.GetOutput() << text.substr(0, 31);
}

HELP(GeneralHandlers, Command_OUTM) =
    "Sends a value of any kind to the output stream, to be read by people.  Agents show as their "
    "@#UNID@, lists in braces; long lists are cut.  @#LTOS@ writes lists that can be read back.";
void GeneralHandlers::Command_OUTM(VEXOMachine& machine) {
    VEXOVar value;
    machine.FetchVariable(value);
    if (!machine.GetOutput()) return;
    std::string text;
    AppendValueText(text, value);
    *machine.GetOutput() << text;
}

HELP(GeneralHandlers, IntegerRV_INNI) =
    "Returns the next integer from the input stream, as delimited by white space, or 0 when there "
    "is none.  See @#FILE IOPE@ and @#INOK@.";
std::int32_t GeneralHandlers::IntegerRV_INNI(VEXOMachine& machine) {
    std::int32_t value = 0;
    RequireInput(machine) >> value;
    return value;
}

HELP(GeneralHandlers, FloatRV_INNF) =
    "Returns the next float from the input stream, as delimited by white space, or 0 when there is "
    "none.  See @#FILE IOPE@ and @#INOK@.";
float GeneralHandlers::FloatRV_INNF(VEXOMachine& machine) {
    float value = 0;
    RequireInput(machine) >> value;
    return value;
}

HELP(GeneralHandlers, StringRV_INNL) =
    "Returns the rest of the current line from the input stream.  See @#FILE IOPE@ and @#INOK@.";
void GeneralHandlers::StringRV_INNL(VEXOMachine& machine, std::string& result) {
    std::getline(RequireInput(machine), result);
    if (!result.empty() && result.back() == '\r') result.pop_back();
}

HELP(GeneralHandlers, IntegerRV_INOK) =
    "Returns 1 while the input stream is good, or 0 once its end was reached or something couldn't "
    "be read.  See @#FILE IOPE@.";
std::int32_t GeneralHandlers::IntegerRV_INOK(VEXOMachine& machine) {
    return RequireInput(machine).good();
}
