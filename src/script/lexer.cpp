#include "script/lexer.h"

#include <algorithm>
#include <cstring>

#include "foundation/numbers.h"
#include "foundation/strings.h"

namespace {

constexpr std::string_view escapeLetters = "\"'\\0nrt";
constexpr std::string_view escapedCharacters("\"'\\\0\n\r\t", escapeLetters.size());

bool IsControl(char c) {
    const auto byte = static_cast<unsigned char>(c);  // a char has a sign on some machines only
    return byte < ' ' || byte == 127;
}

bool EndsWord(char c) {
    return IsWhiteSpace(c) || c == 0 || (c >= '<' && c <= '>') || c == '{' || c == '}';
}

// The words that compare and connect, as their codes; 0 for any other.
struct Operator {
    TokenKind kind;
    std::int32_t code;
};
Operator FindOperator(std::string_view word) {
    constexpr std::string_view comparisons = "eqnegtltgele";
    if (word.size() == 2) {
        const char lower[] = {ToLowerCase(word[0]), ToLowerCase(word[1])};
        if (lower[0] == 'o' && lower[1] == 'r') return {TokenKind::Logic, 2};
        for (std::size_t i = 0; i < comparisons.size(); i += 2) {
            if (comparisons[i] == lower[0] && comparisons[i + 1] == lower[1]) {
                return {TokenKind::Comparison, static_cast<std::int32_t>(i / 2 + 1)};
            }
        }
    } else if (word.size() == 3 && EqualsIgnoringCase(word, "and")) {
        return {TokenKind::Logic, 1};
    }
    return {TokenKind::Word, 0};
}

}  // namespace

bool Unescape(char& c) {
    const std::size_t index = escapeLetters.find(c);
    if (index == std::string_view::npos) return false;
    c = escapedCharacters[index];
    return true;
}

void AppendQuoted(std::string& result, std::string_view text, bool escapeSingleQuotes) {
    result += '"';
    for (const char c : text) {
        const std::size_t index = escapedCharacters.find(c);
        if (index == std::string_view::npos || (c == '\'' && !escapeSingleQuotes)) {
            result += c;
        } else {
            result += '\\';
            result += escapeLetters[index];
        }
    }
    result += '"';
}

TokenKind Lexer::Read() {
    text = {};
    integer = 0;
    // A star where a token could start makes the rest of the line a comment.
    for (; IsWhiteSpace(*cursor) || *cursor == '*'; ++cursor) {
        if (*cursor != '*') continue;
        cursor += std::strcspn(cursor, "\n");
        if (*cursor == 0) break;
    }
    token = cursor;
    switch (*cursor) {
        case 0:
            return TokenKind::End;
        case '"':
            return ReadString();
        case '%':
            return ReadBinary();
        case '\'':
            return ReadCharacter();
        case '<':
        case '=':
        case '>':
            return ReadComparison();
        case '[':
            ++cursor;
            return TokenKind::OpenBracket;
        case ']':
            ++cursor;
            return TokenKind::CloseBracket;
        case '{':
            ++cursor;
            return TokenKind::OpenBrace;
        case '}':
            ++cursor;
            return TokenKind::CloseBrace;
        case '-':
        case '.':
            return ReadNumber();
        default:
            return IsDigit(*cursor) ? ReadNumber() : ReadWord();
    }
}

TokenKind Lexer::ReadNumber() {
    if (*cursor == '-') ++cursor;
    bool point = false;
    std::int64_t value = 0;
    for (; IsDigit(*cursor) || *cursor == '.'; ++cursor) {
        if (*cursor == '.') {
            if (point) return TokenKind::Error;
            point = true;
        } else if (value <= INT32_MAX) {
            value = value * 10 + (*cursor - '0');
        }
    }
    text = {token, static_cast<std::size_t>(cursor - token)};
    if (text.size() > maxLength) return TokenKind::Error;
    if (point) {
        real = ToFloat(text);
        return TokenKind::Float;
    }
    integer = ToInt32(*token == '-' ? -value : value);
    return TokenKind::Integer;
}

TokenKind Lexer::ReadBinary() {
    int digits = 0;
    for (++cursor; *cursor == '0' || *cursor == '1'; ++cursor) {
        if (++digits > 31) return TokenKind::Error;
        integer = integer << 1 | (*cursor - '0');
    }
    text = {token, static_cast<std::size_t>(cursor - token)};
    return TokenKind::Integer;
}

TokenKind Lexer::ReadCharacter() {
    char c = *++cursor;
    if (c == '\'' || IsControl(c)) return TokenKind::Error;
    ++cursor;
    if (c == '\\') {
        c = *cursor;
        if (!Unescape(c)) return TokenKind::Error;
        ++cursor;
    }
    if (*cursor != '\'') return TokenKind::Error;
    ++cursor;
    integer = static_cast<signed char>(c);
    text = {token, static_cast<std::size_t>(cursor - token)};
    return TokenKind::Integer;
}

TokenKind Lexer::ReadString() {
    const char* start = ++cursor;
    while (*cursor != '"' && *cursor != '\\' && !IsControl(*cursor))
        ++cursor;
    std::size_t length = cursor - start;
    if (length > maxLength) return TokenKind::Error;
    if (*cursor == '"') {
        ++cursor;
        text = {start, length};
        return TokenKind::String;
    }
    std::copy(start, cursor, escaped.begin());
    while (*cursor != '"') {
        char c = *cursor;
        if (IsControl(c) || length == maxLength) return TokenKind::Error;
        ++cursor;
        if (c == '\\') {
            c = *cursor;
            if (!Unescape(c)) return TokenKind::Error;
            ++cursor;
        }
        escaped[length++] = c;
    }
    ++cursor;
    text = {escaped.data(), std::min(length, std::string_view(escaped.data(), length).find('\0'))};
    return TokenKind::String;
}

TokenKind Lexer::ReadComparison() {
    const char first = *cursor++;
    if (first == '=') {
        integer = 1;
    } else if (*cursor == '=') {
        integer = first == '<' ? 6 : 5;
        ++cursor;
    } else if (first == '<' && *cursor == '>') {
        integer = 2;
        ++cursor;
    } else {
        integer = first == '<' ? 4 : 3;
    }
    text = {token, static_cast<std::size_t>(cursor - token)};
    return TokenKind::Comparison;
}

TokenKind Lexer::ReadWord() {
    while (!EndsWord(*cursor))
        ++cursor;
    text = {token, static_cast<std::size_t>(cursor - token)};
    if (text.size() > maxLength) return TokenKind::Error;
    const Operator found = FindOperator(text);
    integer = found.code;
    return found.kind;
}
