#pragma once

#include <string_view>

// Cuts a music script into words, numbers and signs. A comment runs from "//" to a carriage return
// with its line feed; a line feed alone doesn't end it.
class MusicTokenizer {
public:
    enum class Kind {
        Name,
        QualifiedName,  // two names with "_" between them
        Number,
        Sign,  // one of ( ) { } , =
        End,
        Error,
    };

    explicit MusicTokenizer(std::string_view script) : source(script) { Next(); }
    void Next();

    Kind kind = Kind::End;
    std::string_view text;  // of the current token
    float value = 0;        // of a number
    int GetLine() const;

private:
    char Peek(std::size_t ahead = 0) const;
    void SkipBlanks();
    Kind TakeName();
    Kind TakeNumber();

    std::string_view source;
    std::size_t position = 0;
};
