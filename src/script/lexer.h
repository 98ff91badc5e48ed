#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

enum class TokenKind {
    Error,
    End,
    Word,
    Integer,  // decimal, binary or a character constant
    Float,
    String,
    Comparison,  // integer value: 1 =, 2 <>, 3 >, 4 <, 5 >=, 6 <=
    Logic,       // integer value: 1 and, 2 or
    OpenBracket,
    CloseBracket,
    OpenBrace,
    CloseBrace
};

// What a character behind a backslash stands for, in source and in list texts. False for one that
// means nothing there.
bool Unescape(char& c);
// Writes a text as a string constant. Single quotes may stay as they are there.
void AppendQuoted(std::string& result, std::string_view text, bool escapeSingleQuotes);

// Cuts script source into tokens. Reads in place: the source ends with a zero and outlives the
// lexer's use of it. No token is longer than maxLength characters.
class Lexer {
public:
    static constexpr std::size_t maxLength = 511;

    void Start(const char* text) { source = cursor = token = text; }

    TokenKind Next() { return kind = Read(); }
    // Gives the last token back, to be read again.
    void Return() { cursor = token; }

    // Of the last token. The text of a string ends at its first zero byte.
    TokenKind GetKind() const { return kind; }
    std::string_view GetText() const { return text; }
    std::int32_t GetInteger() const { return integer; }
    float GetFloat() const { return real; }
    // The source from the last token on
    std::string_view GetRest() const { return token; }
    std::int32_t GetOffset() const { return static_cast<std::int32_t>(token - source); }
    std::int32_t GetEndOffset() const { return static_cast<std::int32_t>(cursor - source); }

private:
    TokenKind Read();
    TokenKind ReadNumber();
    TokenKind ReadBinary();
    TokenKind ReadCharacter();
    TokenKind ReadString();
    TokenKind ReadWord();
    TokenKind ReadComparison();

    const char* source = "";
    const char* cursor = source;
    const char* token = source;  // where the last token begins
    TokenKind kind = TokenKind::End;
    std::string_view text;
    std::int32_t integer = 0;
    float real = 0;
    std::array<char, maxLength> escaped;  // the text of a string that holds escapes
};
