#include "agents/voice.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cstring>

#include "foundation/archive.h"
#include "foundation/catalogue.h"
#include "foundation/record.h"
#include "foundation/strings.h"
#include "heredity/genome.h"

namespace {

constexpr int letterCount = 27;  // the last one is the gap before, after and between words
constexpr int gap = 26;
constexpr int syllableCount = 32;

using Masks = std::array<std::uint32_t, letterCount>;

// The syllables of one place in a word: a run of the 32.
struct Group {
    int first;
    int count;
    constexpr std::uint32_t Mask() const { return ((1ull << count) - 1) << first; }
};
constexpr Group pauses{0, 4};
constexpr Group wordStarts{4, 7};
constexpr Group wordEnds{11, 7};
constexpr Group insides{18, 14};

// What a voice says, and to which letters. It stands in archives as it does here.
struct Sounds {
    // Which syllables go with the letter before, the letter itself and the one behind it.
    std::array<Masks, 3> masks{};
    struct Syllable {
        std::uint32_t token = 0;
        std::int32_t delay = 1;
    };
    std::array<Syllable, syllableCount> syllables;
};

int LetterIndex(char c) {
    return IsLowerCase(c) ? c - 'a' : gap;
}

template <class Number>
void Parse(const std::string& text, int base, Number& value) {
    const char* begin = text.c_str();
    while (IsWhiteSpace(*begin))
        ++begin;
    if (base == 16 && begin[0] == '0' && (begin[1] == 'x' || begin[1] == 'X')) begin += 2;
    std::from_chars(begin, text.c_str() + text.size(), value, base);
}

}  // namespace

struct Voice::Tables : Sounds {
    std::string name;
};

const std::shared_ptr<const Voice::Tables>& Voice::Silence() {
    static const std::shared_ptr<const Tables> silence = std::make_shared<Tables>();
    return silence;
}

const std::string& Voice::GetName() const {
    return GetTables().name;
}

bool Voice::LoadVoice(const std::string& name) {
    const Catalogue& catalogue = Catalogue::Instance();
    // Gifts bring voices. One that isn't complete counts as none, so that creatures are born all
    // the same.
    if (catalogue.FindTag(name).value_or(0) < 1 + 2 * syllableCount) return false;
    const std::string maskTag = catalogue.Get(name, 0);
    if (catalogue.FindTag(maskTag).value_or(0) < 3 * letterCount) return false;

    auto loaded = std::make_shared<Tables>(GetTables());
    loaded->name = name;
    int entry = 0;
    for (Masks& letters : loaded->masks) {
        for (std::uint32_t& mask : letters)
            Parse(catalogue.Get(maskTag, entry++), 16, mask);
    }
    entry = 1;
    for (Sounds::Syllable& syllable : loaded->syllables) {
        const std::string& token = catalogue.Get(name, entry++);
        syllable.token = 0;
        for (std::size_t k = 0; k < std::min<std::size_t>(4, token.size()); ++k) {
            syllable.token |= static_cast<std::uint32_t>(static_cast<unsigned char>(token[k]))
                              << (8 * k);
        }
        Parse(catalogue.Get(name, entry++), 10, syllable.delay);
    }
    tables = std::move(loaded);
    return true;
}

bool Voice::TryCreatureVoice(std::int32_t genus, std::int32_t variant, std::int32_t sex,
                             std::int32_t lifeStage) {
    static const char* const speciesWords[] = {"Mirl", "Vorrick", "Taggot", "Ambly"};
    static const char* const stageWords[] = {"Embryo", "Baby",  "Child", "Adolescent",
                                             "Youth",  "Adult", "Old",   "Senile"};
    const std::string variantWord = variant == 0 ? "" : std::to_string(variant) + ' ';
    const char* const ownSex = sex == Sex::female ? "Female" : "Male";
    const char* const otherSex = sex == Sex::female ? "Male" : "Female";
    for (int species = std::min(genus, 4); species >= 1; --species) {
        for (const char* sexWord : {ownSex, otherSex}) {
            for (int stage = std::min(lifeStage, 7); stage >= 0; --stage) {
                if (LoadVoice(std::string(speciesWords[species - 1]) + ' ' + variantWord + sexWord +
                              ' ' + stageWords[stage])) {
                    return true;
                }
            }
        }
    }
    return false;
}

bool Voice::SetCreatureVoice(std::int32_t genus, std::int32_t sex, std::int32_t lifeStage) {
    return TryCreatureVoice(genus, 0, sex, lifeStage) || LoadVoice("DefaultVoice");
}

bool Voice::BeginSentence(std::string_view text) {
    if (!IsLoaded()) return false;
    sentence = '.';
    for (const char c : text) {
        const char letter = ToLowerCase(c);
        if (IsLowerCase(letter) || (letter == ' ' && IsLowerCase(sentence.back()))) {
            sentence += letter;
        }
    }
    sentence += '.';
    position = 1;
    elapsed = 0;
    return sentence.size() > 2;
}

bool Voice::NextSyllable(std::uint32_t& token, std::int32_t& timeOffset) {
    token = 0;
    timeOffset = 0;
    const Tables& voice = GetTables();
    while (position + 1 < sentence.size()) {
        const int previous = LetterIndex(sentence[position - 1]);
        const int current = LetterIndex(sentence[position]);
        const int next = LetterIndex(sentence[position + 1]);

        std::uint32_t mask = voice.masks[0][static_cast<std::size_t>(previous)] &
                             voice.masks[1][static_cast<std::size_t>(current)] &
                             voice.masks[2][static_cast<std::size_t>(next)];
        const bool atGap = previous == gap || current == gap || next == gap;
        if (current == gap) mask &= pauses.Mask();
        if (previous == gap) mask &= wordStarts.Mask();
        if (next == gap) mask &= wordEnds.Mask();
        if (!atGap) mask &= insides.Mask();

        int number = 0;
        if (mask != 0) {
            for (int skip = (previous + current + next) % std::popcount(mask); skip > 0; --skip)
                mask &= mask - 1;
            number = std::countr_zero(mask);
        } else {
            // No syllable fits the letters: any one of the place will do.
            const Group& group = current == gap    ? pauses
                                 : previous == gap ? wordStarts
                                 : next == gap     ? wordEnds
                                                   : insides;
            number = group.first + (previous + current + next) % group.count;
        }
        const Sounds::Syllable& syllable = voice.syllables[static_cast<std::size_t>(number)];
        token = syllable.token;
        timeOffset = elapsed;
        elapsed = static_cast<std::int32_t>(static_cast<std::uint32_t>(elapsed) +
                                            static_cast<std::uint32_t>(syllable.delay));

        // Inside a word one syllable stands for two letters.
        const bool inWord = position + 2 < sentence.size() && current != gap && next != gap &&
                            LetterIndex(sentence[position + 2]) != gap;
        position += inWord ? 2 : 1;
        if (token != 0) return true;
    }
    return false;
}

template <class Record>
void Voice::Describe(Record& r) {
    Sounds sounds = GetTables();
    r.Raw(sounds);
    if (!r.Reading()) return;
    tables = nullptr;
    // A large world has many thousands of agents, most of them silent.
    static const Sounds silence;
    if (std::memcmp(&sounds, &silence, sizeof sounds) == 0) return;
    // A restored voice pauses between words without a sound.
    for (int i = 0; i < pauses.count; ++i)
        sounds.syllables[static_cast<std::size_t>(pauses.first + i)].token = 0;
    // Its name in the catalogue isn't saved.
    tables = std::make_shared<const Tables>(Tables{sounds, "Lozenged"});
}
PERSISTENT_RECORD(Voice)
