#pragma once

#include <cstdint>
#include <istream>
#include <string>

// Splits a text into the tokens of the engine's declarative formats: catalogues, and the sources
// from which chunked archives are built. It knows no grammar: whoever asks for the next token
// decides what it means.
class Tokeniser {
public:
    enum Kind {
        End = 0,
        Error = 1,   // a bad escape, a string that doesn't end on its line, an unreadable stream
        String = 2,  // without its quotes, escapes decoded
        Number = 3,  // decimal digits, as written
        Symbol = 4   // printable characters up to the next blank; empty at any other character
    };

    explicit Tokeniser(std::istream& stream, std::int32_t line = 0) : line(line), stream(stream) {}

    // After an Error the rest of the stream has no meaning.
    Kind Next(std::string& text);

    std::int32_t line;  // line breaks read so far

private:
    bool SkipBlanks();
    Kind NextString(std::string& text);

    std::istream& stream;
};
