#pragma once

#include <cstdint>
#include <string>

// What a creature calls something. It learns a word by hearing it again and again: at first it
// babbles ("baba" for ball), then it comes near ("dat" for that), and at last it says it right.
struct VocabularyWord {
    // Older creatures begin nearer to the word. Instantly: it is known at once.
    void Set(const std::string& text, std::int32_t lifeStage, bool instantly);
    // The creature hears a word for this. One that it hears often enough drives out another.
    void Reinforce(const std::string& heard);
    bool IsKnown() const { return strength > 0; }

    std::string word;
    std::string learnedWord;  // as the creature says it
    float strength = 0;       // how well it is learnt, 0 to 1

private:
    void ApplyConversionChunks();
    void MakeBabble();
};
