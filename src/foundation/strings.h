#pragma once

#include <iosfwd>
#include <string>
#include <string_view>

// Byte strings in the engine's single-byte characters. Only ASCII letters have a case; the C
// library's functions are undefined for bytes above 127 and depend on the locale.

inline bool IsWhiteSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}
inline bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}
inline bool IsUpperCase(char c) {
    return c >= 'A' && c <= 'Z';
}
inline bool IsLowerCase(char c) {
    return c >= 'a' && c <= 'z';
}
inline char ToLowerCase(char c) {
    return IsUpperCase(c) ? static_cast<char>(c - 'A' + 'a') : c;
}
inline char ToUpperCase(char c) {
    return IsLowerCase(c) ? static_cast<char>(c - 'a' + 'A') : c;
}

void LowerCase(std::string& text);
std::string LowerCased(std::string text);
bool EqualsIgnoringCase(std::string_view a, std::string_view b);

// Reads the next line that holds more than white space, without the white space before it and the
// line's end. Empty at the end of the stream. Returns how many line ends it has passed.
int ReadLine(std::istream& stream, std::string& line);

// What follows the last "." of the whole name, folders included.
std::string GetFileExtension(std::string_view fileName);

// Makes a text usable as one file name. It may come out empty.
void MakeSafeFileName(std::string& text);
