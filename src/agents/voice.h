#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/record.h"

// Turns a line of text into short sounds, chosen by its letters. A voice without tables is silent.
//
//     if (voice.BeginSentence(text)) {
//         while (voice.NextSyllable(token, delay)) ...
//     }
class Voice : public PersistentObject {
public:
    // Loads a voice by its name in the catalogue. False, and the old voice stays, when it or its
    // tables are missing.
    bool LoadVoice(const std::string& name);
    // The nearest voice that there is for a creature: of a lower species, the other sex or an
    // earlier stage of life if need be. Variant 0 stands for none.
    bool TryCreatureVoice(std::int32_t genus, std::int32_t variant, std::int32_t sex,
                          std::int32_t lifeStage);
    bool SetCreatureVoice(std::int32_t genus, std::int32_t sex, std::int32_t lifeStage);
    bool IsLoaded() const { return !GetName().empty(); }
    const std::string& GetName() const;

    // False when there is nothing to say, or no voice to say it with.
    bool BeginSentence(std::string_view text);
    // The token names the sound in up to four characters, from the lowest byte on. The offset is
    // the time in ticks since the beginning of the sentence.
    bool NextSyllable(std::uint32_t& token, std::int32_t& timeOffset);

    PERSISTENT_MEMBERS(Voice)

private:
    struct Tables;
    static const std::shared_ptr<const Tables>& Silence();
    const Tables& GetTables() const { return tables ? *tables : *Silence(); }

    // Shared by all agents that speak with the voice.
    std::shared_ptr<const Tables> tables;
    std::string sentence;
    std::uint32_t position = 1;
    std::int32_t elapsed = 0;
};
