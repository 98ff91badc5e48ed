#include "creature/vocabulary_word.h"

#include <algorithm>

#include "creature/creature_tables.h"

namespace {

constexpr float saysItAlmost = 0.31f;
constexpr float saysItRight = 0.8f;

}  // namespace

void VocabularyWord::Set(const std::string& text, std::int32_t lifeStage, bool instantly) {
    word = text;
    if (instantly) {
        strength = 1;
        learnedWord = text;
        return;
    }
    strength = lifeStage == 0 ? 0.0f : lifeStage == 1 ? 0.17f : 0.66f;
    if (strength >= saysItAlmost) {
        ApplyConversionChunks();
    } else if (strength > 0) {
        MakeBabble();
    }
}

void VocabularyWord::Reinforce(const std::string& heard) {
    constexpr float gain = 0.14f;
    constexpr float loss = 0.1f;
    if (heard == word) {
        strength = std::min(1.0f, strength + gain);
        if (strength >= saysItRight) {
            learnedWord = word;
        } else if (strength >= saysItAlmost) {
            ApplyConversionChunks();
        }
        return;
    }
    strength = std::max(0.0f, strength - loss);
    if (strength > 0) return;
    word = heard;
    MakeBabble();
    strength = gain;
}

// Children soften one sound of a word, the first that they have trouble with.
void VocabularyWord::ApplyConversionChunks() {
    learnedWord = word;
    for (const auto& [from, to] : CreatureTables::Instance().babyTalk) {
        const std::size_t place = learnedWord.find(from);
        if (place == std::string::npos) continue;
        learnedWord.replace(place, from.size(), to);
        return;
    }
}

// The beginning of the word up to its first vowel, or to the first consonant behind one; said twice
// when it is short.
void VocabularyWord::MakeBabble() {
    const CreatureTables& tables = CreatureTables::Instance();
    std::size_t last = word.find_first_of(tables.vowels);
    if (last == 0) last = word.find_first_of(tables.consonants);
    learnedWord = last == std::string::npos ? word : word.substr(0, last + 1);
    const std::size_t size = learnedWord.size();
    if (word.size() < 6 ? size <= 2 : size < 5)
        learnedWord = (learnedWord + word).substr(0, 2 * size);
}
