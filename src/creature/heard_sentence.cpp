#include "creature/heard_sentence.h"

#include <algorithm>
#include <array>

#include "agents/agent_manager.h"
#include "creature/creature_faculty_interface.h"
#include "creature/linguistic_faculty.h"
#include "foundation/numbers.h"
#include "foundation/strings.h"

namespace {

std::size_t CodeOf(char letter) {
    return static_cast<unsigned char>(letter);
}

}  // namespace

HeardSentence::HeardSentence(std::string_view spoken) {
    for (const char letter : spoken) {
        if (letter != ' ') {
            text += ToLowerCase(letter);
        } else if (!text.empty() && text.back() != ' ') {
            text += ' ';
        }
    }
    if (!text.empty() && text.back() != ' ') text += ' ';
    for (std::size_t i = 0; i < text.size(); ++i) {
        firstLetters.set(CodeOf(text[i]));
        if (text[i] == ' ') lastLetters.set(CodeOf(text[i - 1]));
    }
    FindLesson();
}

bool HeardSentence::MayHold(const std::string& word) const {
    return !word.empty() && lastLetters[CodeOf(word.back())] &&
           firstLetters[CodeOf(word.front())] && text.find(word) != std::string::npos;
}

void HeardSentence::FindLesson() {
    constexpr std::array<std::string_view, LinguisticFaculty::wordClassCount> classNames{
        "verb", "noun", "drive", "special", "qualifier", "personal", "nice_drive"};
    std::string_view rest = text;
    const auto takeWord = [&rest] {
        const std::string_view word = rest.substr(0, rest.find(' '));
        rest.remove_prefix(std::min(word.size() + 1, rest.size()));
        return word;
    };
    const std::string_view order = takeWord();
    if (order != "learn" && order != "perfect") return;
    const auto name = std::ranges::find(classNames, takeWord());
    const std::string_view entry = takeWord();
    if (name == classNames.end() || entry.empty() || rest.empty() ||
        entry.find_first_not_of("0123456789") != std::string_view::npos) {
        return;
    }
    lesson = {static_cast<std::size_t>(name - classNames.begin()),
              static_cast<std::size_t>(ToInt32(entry)),
              std::string(rest.substr(0, rest.size() - 1)), order == "perfect"};
}

const std::vector<HeardSentence::Name>& HeardSentence::GetNames() {
    if (names) return *names;
    names.emplace();
    for (const AgentHandle& creature : AgentManager::Instance().GetCreatures()) {
        if (!creature.IsLive()) continue;
        const LinguisticFaculty& language = creature.GetCreatureReference().GetLinguisticFaculty();
        const VocabularyWord& name = language.GetName();
        if (name.IsKnown() && (MayHold(name.word) || MayHold(name.learnedWord)) &&
            language.HasName())
            names->push_back({creature, name.word, name.learnedWord});
    }
    return *names;
}
