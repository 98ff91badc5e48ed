#pragma once

#include <bitset>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/agent_handle.h"

// A sentence on its way to those who hear it. What all of them need to know of it is found out
// once.
class HeardSentence {
public:
    explicit HeardSentence(std::string_view spoken);

    // In lower case, with one space behind each word. Empty when there are no words.
    const std::string& GetText() const { return text; }
    // False for most words that aren't in it.
    bool MayHold(const std::string& word) const;

    // "learn noun 24 ball" teaches creatures a word, and "perfect" makes them know it at once.
    struct Lesson {
        std::size_t wordClass;
        std::size_t entry;
        std::string word;
        bool isPerfect;
    };
    const std::optional<Lesson>& GetLesson() const { return lesson; }

    // The creatures whose names may be in it, as they are called and as they call themselves.
    struct Name {
        AgentHandle creature;
        std::string word;
        std::string learnedWord;
    };
    const std::vector<Name>& GetNames();
    void ForgetNames() { names.reset(); }  // after one has changed

private:
    void FindLesson();

    std::string text;
    std::bitset<256> firstLetters;  // all letters, since creatures hear words in words as well
    std::bitset<256> lastLetters;   // of its words
    std::optional<Lesson> lesson;
    std::optional<std::vector<Name>> names;
};
