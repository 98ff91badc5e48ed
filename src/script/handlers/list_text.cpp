#include "script/list_text.h"

#include <cerrno>
#include <cstdlib>

#include "foundation/numbers.h"
#include "script/handlers/handlers.h"
#include "script/operands.h"

HELP(GeneralHandlers, Command_STOL) =
    "Turns text into a list: the opposite of @#LTOS@.  The text is written like a list literal, "
    "such as <tt>{25 3 {8 \"eight\" 2.5}}</tt>, with numbers, strings and lists as elements.  When "
    "the text holds a mistake, a run error tells the character where it stands, and the variable "
    "keeps its old value.  Lists nest at most 100 levels and hold at most 1000000 elements.";
void GeneralHandlers::Command_STOL(VEXOMachine& machine) {
    const HeldVariable variable(machine);
    const std::string text = machine.FetchString();
    VEXOVar& destination = variable.Get();
    destination.SetList(ListTextParser(text).Parse(VEXOVar::maxListDepth - variable.GetDepth()));
}

HELP(GeneralHandlers, StringRV_LTOS) =
    "Returns a list as text, such as <tt>{25 3 {8 \"eight\" 2.5}}</tt>, which @#STOL@ reads back "
    "into an equal list.  It is a run error if the variable holds no list, or if the list holds an "
    "agent, a blob, or an infinite or undefined float.";
void GeneralHandlers::StringRV_LTOS(VEXOMachine& machine, std::string& result) {
    const VEXOVar& list = machine.FetchVariableReference();
    if (list.GetKind() != VEXOVar::Kind::List) VEXOMachine::ThrowRunError(RunError::NotList);
    WriteListText(list, result);
}

namespace {

// A word of a text as the number that it looks like, or as it stands.
VEXOVar CoerceToken(std::string token) {
    const char* end = token.c_str() + token.size();
    char* stop = nullptr;
    errno = 0;
    const long long integer = std::strtoll(token.c_str(), &stop, 10);
    if (stop == end && errno == 0 && integer == ToInt32(integer)) {
        return VEXOVar(static_cast<std::int32_t>(integer));
    }
    if (token.find_first_not_of("0123456789.+-eE") == std::string::npos) {
        errno = 0;
        const float real = std::strtof(token.c_str(), &stop);
        if (stop == end && errno == 0) return VEXOVar(real);
    }
    return VEXOVar(std::move(token));
}

}  // namespace

HELP(GeneralHandlers, Command_TOLT) =
    "Splits a string at its spaces and stores the pieces as a list.  Several spaces in a row count "
    "as one; tabs and line breaks don't split.  With coerce 0 every piece stays a string, with "
    "any other value those that look like a number become integers and floats: <tt>\"3 1.5 "
    "cheese\"</tt> gives <tt>{3 1.5 \"cheese\"}</tt>.";
void GeneralHandlers::Command_TOLT(VEXOMachine& machine) {
    const HeldVariable variable(machine);
    const std::string text = machine.FetchString();
    const bool coerce = machine.FetchInteger() != 0;
    VEXOVar& destination = variable.Get();
    if (variable.GetDepth() >= VEXOVar::maxListDepth)
        VEXOMachine::ThrowRunError(RunError::ListTooDeep);

    VEXOVar::Sequence list;
    for (std::size_t start = 0;
         (start = text.find_first_not_of(' ', start)) != std::string::npos;) {
        const std::size_t end = std::min(text.find(' ', start), text.size());
        std::string token = text.substr(start, end - start);
        if (list.size() == VEXOVar::maxListSize) VEXOMachine::ThrowRunError(RunError::ListTooLong);
        list.push_back(coerce ? CoerceToken(std::move(token)) : VEXOVar(std::move(token)));
        start = end;
    }
    destination.SetList(std::move(list));
}
