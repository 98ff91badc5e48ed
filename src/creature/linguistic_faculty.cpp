#include "creature/linguistic_faculty.h"

#include "agents/agent_categories.h"
#include "agents/agent_faculty_interface.h"
#include "agents/pointer_agent.h"
#include "creature/brain/brain.h"
#include "creature/creature_tables.h"
#include "creature/life_faculty.h"
#include "creature/motor_faculty.h"
#include "creature/sensory_faculty.h"
#include "foundation/catalogue.h"
#include "foundation/random.h"
#include "foundation/strings.h"
#include "heredity/genome.h"

LinguisticFaculty::LinguisticFaculty() {
    const std::size_t sizes[] = {CreatureTables::decisions,
                                 AgentCategories::Instance().categories.size(),
                                 CreatureFacultyInterface::driveCount,
                                 12,
                                 5,
                                 1,
                                 CreatureFacultyInterface::driveCount};
    for (std::size_t i = 0; i < wordClassCount; ++i)
        vocabulary[i].resize(sizes[i]);
}

// ---- Words --------------------------------------------------------------------------------------

void LinguisticFaculty::Init() {
    for (std::size_t i = 0; i < wordClassCount; ++i) {
        for (VocabularyWord& word : vocabulary[i])
            word = MakeBabble(i);
    }
}

VocabularyWord LinguisticFaculty::MakeBabble(std::size_t wordClass) const {
    const std::size_t choice = RandomGenerator::Next() >> 30;
    const std::string& text = Catalogue::Instance().Get(
        GetBabbleTag(), static_cast<std::int32_t>(wordClass + wordClassCount * choice));
    return {text, text, 0};
}

std::string LinguisticFaculty::GetBabbleTag() const {
    switch (agent->GetGenus()) {
        case Genera::mirl:
            return "Default Mirl Speak";
        case Genera::vorrick:
            return "Default Vorrick Speak";
        case Genera::taggot:
            return "Default Taggot Speak";
        case Genera::ambly:
            return "Default Ambly Speak";
        default:
            return "Default Speak";
    }
}

void LinguisticFaculty::FitCategories() {
    std::vector<VocabularyWord>& words = vocabulary[nouns];
    const std::size_t known = words.size();
    words.resize(AgentCategories::Instance().categories.size());
    for (std::size_t i = known; i < words.size(); ++i)
        words[i] = MakeBabble(nouns);
}

bool LinguisticFaculty::HasName() const {
    return GetName().word != Catalogue::Instance().Get("Learnt Personals", 0);
}

void LinguisticFaculty::SetVocabularyWord(WordClass wordClass, std::size_t entry,
                                          const std::string& text, bool instantly) {
    vocabulary[wordClass][entry].Set(LowerCased(text), creature->GetLifeFaculty().GetStage(),
                                     instantly);
}

void LinguisticFaculty::LearnAllWords() {
    constexpr std::pair<WordClass, const char*> tags[] = {
        {verbs, "Creature Actions"},   {drives, "Creature Drives"},
        {specials, "Learnt Specials"}, {qualifiers, "Learnt Qualifiers"},
        {names, "Learnt Personals"},   {niceDrives, "Learnt Nice Drives"}};
    for (const auto& [wordClass, tag] : tags) {
        for (std::size_t i = 0; i < vocabulary[wordClass].size(); ++i) {
            if (wordClass == names && GetName().IsKnown()) continue;
            const std::string& text = Catalogue::Instance().Get(tag, static_cast<std::int32_t>(i));
            SetVocabularyWord(wordClass, i, text, true);
        }
    }
    for (std::size_t i = 0; i < vocabulary[nouns].size(); ++i)
        SetVocabularyWord(nouns, i, AgentCategories::Instance().categories[i].name, true);
    LearnNameOfHand();
}

VocabularyWord* LinguisticFaculty::FindWordForHand() {
    const std::int32_t category = GetCategoryIdOfAgent(PointerAgentHandle);
    const bool exists = AgentCategories::Instance().HasCategory(category);
    return exists ? &vocabulary[nouns][static_cast<std::size_t>(category)] : nullptr;
}

void LinguisticFaculty::LearnNameOfHand() {
    if (VocabularyWord* word = FindWordForHand())
        word->Set(LowerCased(PointerAgentHandle.GetPointerAgentReference().handName), 0, true);
}

void LinguisticFaculty::RenameHand(const std::string& from, const std::string& to) {
    VocabularyWord* word = FindWordForHand();
    if (word && word->word == LowerCased(from)) word->Set(LowerCased(to), 0, true);
}

// ---- Updates ------------------------------------------------------------------------------------

void LinguisticFaculty::Update() {
    const LifeFaculty::State state = creature->GetLifeFaculty().GetState();
    if (state != LifeFaculty::alert && state != LifeFaculty::zombie) return;
    if (pendingCommand.verb != -1 && pendingCommand.noun == creature->GetMotorFaculty().attention) {
        Brain& brain = creature->GetBrain();
        brain.AddLobeInput("verb", pendingCommand.verb, pendingCommand.verbAmount);
        brain.AddLobeInput("noun", pendingCommand.noun, pendingCommand.nounAmount);
        pendingCommand = {};
    }
    if (speechQueue.empty()) {
        SaySomething();
    } else if (speechCountdown-- == 0) {
        SayNextSentence();
    }
}

// ---- Saving -------------------------------------------------------------------------------------

template <class Record>
void LinguisticFaculty::Describe(Record& r) {
    DescribeFaculty(r);
    for (std::vector<VocabularyWord>& words : vocabulary) {
        auto count = static_cast<std::int32_t>(words.size());
        r.Int(count);
        if (std::cmp_not_equal(count, words.size()))
            throw BasicException("LFE0001: vocab array size mismatch");
        for (VocabularyWord& word : words) {
            r.Text(word.word);
            r.Text(word.learnedWord);
            r.FiniteFloat(word.strength);
            r.Int(voiceLoaded);
        }
    }
    r.Int(speechCountdown);
    r.Since(ArchiveVersion::PendingCommands).Int(pendingCommand.verb);
    r.Since(ArchiveVersion::PendingCommands).Int(pendingCommand.noun);
    r.Since(ArchiveVersion::PendingCommands).FiniteFloat(pendingCommand.verbAmount);
    r.Since(ArchiveVersion::PendingCommands).FiniteFloat(pendingCommand.nounAmount);
}
PERSISTENT_RECORD(LinguisticFaculty)
