#include "script/list_text.h"

#include <cmath>
#include <cstdio>
#include <limits>

#include "foundation/numbers.h"
#include "foundation/strings.h"
#include "script/lexer.h"
#include "script/vexo_machine.h"

namespace {

void WriteFloat(float value, std::string& text) {
    if (!std::isfinite(value)) {
        VEXOMachine::ThrowRunError(RunError::NotForListText, "an infinite or undefined float");
    }
    // The shortest text with a point that reads back as the same number.
    char digits[256];
    for (int precision = 1; precision < 150; ++precision) {
        std::snprintf(digits, sizeof digits, "%.*f", precision, static_cast<double>(value));
        if (ToFloat(digits) == value) break;
    }
    text += digits;
}

}  // namespace

void WriteListText(const VEXOVar& list, std::string& text) {
    text += '{';
    bool first = true;
    for (const VEXOVar& element : list.GetList()) {
        if (!first) text += ' ';
        first = false;
        switch (element.GetKind()) {
            case VEXOVar::Kind::Float:
                WriteFloat(element.GetFloat(), text);
                break;
            case VEXOVar::Kind::String:
                AppendQuoted(text, element.GetString(), false);
                break;
            case VEXOVar::Kind::List:
                WriteListText(element, text);
                break;
            case VEXOVar::Kind::Agent:
                VEXOMachine::ThrowRunError(RunError::NotForListText, "an agent");
            case VEXOVar::Kind::Blob:
                VEXOMachine::ThrowRunError(RunError::NotForListText, "a blob");
            default:
                text += std::to_string(element.GetInteger());
        }
    }
    text += '}';
}

VEXOVar::Sequence ListTextParser::Parse(int maxDepth) {
    SkipBlanks();
    if (AtEnd() || text[position] != '{') Fail(position, "the text must start with '{'");
    VEXOVar::Sequence list = ParseList(maxDepth);
    SkipBlanks();
    if (!AtEnd()) Fail(position, "unexpected text after the final '}'");
    return list;
}

// The position is that of the "{".
VEXOVar::Sequence ListTextParser::ParseList(int maxDepth) {
    if (maxDepth < 1) VEXOMachine::ThrowRunError(RunError::ListTooDeep);
    const std::size_t start = position++;
    VEXOVar::Sequence list;
    for (;;) {
        SkipBlanks();
        if (AtEnd()) Fail(start, "this '{' has no matching '}'");
        if (text[position] == '}') break;
        if (list.size() == VEXOVar::maxListSize) VEXOMachine::ThrowRunError(RunError::ListTooLong);
        list.push_back(ParseElement(maxDepth));
    }
    ++position;
    return list;
}

VEXOVar ListTextParser::ParseElement(int maxDepth) {
    const char c = text[position];
    switch (c) {
        case '"':
            return VEXOVar(ParseString());
        case '%':
            return ParseBinary();
        case '\'':
            return ParseCharacter();
        case '{':
            return VEXOVar(ParseList(maxDepth - 1));
        default:
            if (!IsDigit(c) && c != '-' && c != '.') {
                Fail(position, "expected a number, a string or '{'");
            }
            return ParseNumber();
    }
}

std::string ListTextParser::ParseString() {
    const std::size_t start = position++;
    std::string value;
    for (;;) {
        if (AtEnd()) Fail(start, "this string has no closing quote");
        const char c = text[position++];
        if (c == '"') return value;
        value += c == '\\' ? ParseEscape() : c;
    }
}

// The position is that behind the backslash.
char ListTextParser::ParseEscape() {
    char c = AtEnd() ? ' ' : text[position];
    if (!Unescape(c)) Fail(position - 1, "unknown escape sequence");
    ++position;
    return c;
}

VEXOVar ListTextParser::ParseBinary() {
    const std::size_t start = position++;
    const std::size_t end = std::min(text.find_first_not_of("01", position), text.size());
    if (end == position) Fail(start, "expected binary digits after '%'");
    if (end - position > 31) Fail(start, "binary number is too long");
    std::int32_t value = 0;
    for (; position < end; ++position)
        value = value << 1 | (text[position] - '0');
    return VEXOVar(value);
}

VEXOVar ListTextParser::ParseCharacter() {
    const std::size_t start = position++;
    if (AtEnd() || text[position] == '\'') Fail(start, "bad character constant");
    char c = text[position++];
    if (c == '\\') c = ParseEscape();
    if (AtEnd() || text[position] != '\'') Fail(start, "bad character constant");
    ++position;
    return VEXOVar(static_cast<std::int32_t>(static_cast<signed char>(c)));
}

VEXOVar ListTextParser::ParseNumber() {
    const std::size_t start = position;
    if (text[position] == '-') ++position;
    bool point = false;
    bool digit = false;
    std::int64_t magnitude = 0;
    for (; !AtEnd() && (IsDigit(text[position]) || text[position] == '.'); ++position) {
        if (text[position] == '.') {
            if (point) Fail(position, "a number has a second '.'");
            point = true;
        } else {
            digit = true;
            if (magnitude <= INT32_MAX) magnitude = magnitude * 10 + (text[position] - '0');
        }
    }
    if (!digit) Fail(start, "expected a number");
    const std::string_view number = text.substr(start, position - start);
    if (point) {
        const double value = ToDouble(number);
        if (std::fabs(value) > std::numeric_limits<float>::max()) {
            Fail(start, "number is too large for a float");
        }
        return VEXOVar(static_cast<float>(value));
    }
    const std::int64_t value = number[0] == '-' ? -magnitude : magnitude;
    if (value != ToInt32(value)) Fail(start, "number is too large for an integer");
    return VEXOVar(static_cast<std::int32_t>(value));
}

void ListTextParser::SkipBlanks() {
    for (; !AtEnd(); ++position) {
        if (text[position] == '*') {
            position = std::min(text.find('\n', position), text.size());
            if (AtEnd()) return;
        } else if (!IsWhiteSpace(text[position])) {
            return;
        }
    }
}

void ListTextParser::Fail(std::size_t where, const char* reason) const {
    VEXOMachine::ThrowRunError(RunError::BadListText, where + 1, reason);
}
