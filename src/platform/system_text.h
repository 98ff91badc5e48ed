#pragma once

#include <string>
#include <string_view>

// The texts of the engine have the 256 characters of Latin-1, a byte for each. Those of the system
// are in UTF-8: what is typed, copied, or shown in titles and dialogs. Files may hold either.

// Whether it is the same text in both.
bool IsAscii(std::string_view text);

// Reads a text that somebody wrote elsewhere: a file, an argument, what is pasted. It is in UTF-8
// when a mark at its beginning says so, or when all of it can be; else its bytes stay what they
// are. Characters that the engine doesn't have become the nearest that it has, or "?".
std::string DecodeText(std::string_view text);
// Without the mark that some editors put before a text in UTF-8.
std::string_view WithoutMark(std::string_view text);
// What is typed: characters that the engine doesn't have are left out.
std::string FromUtf8(std::string_view text);
// The name of a file or a game, which has to lead there again: with characters that the engine
// doesn't have it stays as it is. So does one in no UTF-8 at all.
std::string FromUtf8IfWhole(const std::string& text);
// What is in UTF-8 already stays: the names of files come so.
std::string ToUtf8(std::string_view text);

// Whether the user's terminal is one of the few that show another kind of text.
bool IsTerminalInLatin1();
