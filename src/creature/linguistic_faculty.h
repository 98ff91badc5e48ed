#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "creature/faculty.h"
#include "creature/vocabulary_word.h"

class HeardSentence;
struct Stimulus;

// The words that a creature knows, and what it says and understands.
//
// There is one entry for each thing that can be said, from the creature's birth on; what is learnt
// is the word for it. The order of words differs from language to language: sentences are patterns
// of one letter for each word, such as "pvn" for name, verb and noun, which the catalogue
// translates.
class LinguisticFaculty : public Faculty {
public:
    // In the order of the archive and of the catalogue's babble.
    enum WordClass : std::size_t {
        verbs,       // by decision
        nouns,       // by category of agents
        drives,      // by drive, when it is high
        specials,    // see Special
        qualifiers,  // the weakest first
        names,       // its own
        niceDrives   // by drive, when it is satisfied
    };
    static constexpr std::size_t wordClassCount = 7;
    enum Special : std::size_t {
        praise,
        blame,
        look,
        whatDoYouDo,
        fine,
        likes,
        dislikes,
        loves,
        hates,
        maybe,
        please,
        unwell
    };
    static constexpr std::int32_t anyDrive = -1;
    static constexpr std::int32_t usualDelay = 4;  // before it speaks, in updates

    LinguisticFaculty();
    PERSISTENT_MEMBERS(LinguisticFaculty)

    void Init() override;  // begins with babble
    void Update() override;

    // ---- Words ----------------------------------------------------------------------------------

    const VocabularyWord& GetName() const { return vocabulary[names][0]; }
    bool HasName() const;  // one of its own
    // The entry has to exist.
    void SetVocabularyWord(WordClass wordClass, std::size_t entry, const std::string& text,
                           bool instantly);
    void LearnAllWords();  // as the catalogue has them
    // What it calls the hand. Those who call it otherwise stay with that.
    void RenameHand(const std::string& from, const std::string& to);
    void LearnNameOfHand();
    // After the table of categories has changed: old nouns stay, and new ones begin with babble.
    void FitCategories();

    std::array<std::vector<VocabularyWord>, wordClassCount> vocabulary;

    // ---- Speaking -------------------------------------------------------------------------------

    // Nobody answers a reply: there would be no end.
    void DescribeCurrentAction();
    void ExpressNeed(std::int32_t drive, std::int32_t delay, bool isReply);
    void StateOpinionAbout(const AgentHandle& other, std::int32_t delay, bool isReply);
    void SayAloud(const std::string& text);

    // ---- Hearing --------------------------------------------------------------------------------

    void Understand(const Stimulus& stimulus, HeardSentence& sentence);

private:
    struct SpeechQueueEntry {
        std::string text;
        bool isForCreatures = false;  // they hear it too
        std::int32_t delay = 0;
        std::int32_t verb = -1;
        std::int32_t noun = -1;
        bool isReply = false;
    };
    void QueueSentence(SpeechQueueEntry entry);
    void SayNextSentence();
    void SaySomething();
    AgentHandle FindSomebodyNear() const;
    using WordOfLetter = std::function<const VocabularyWord*(char letter)>;
    std::string Compose(const std::string& pattern, const WordOfLetter& find);
    const VocabularyWord* PickQualifier(float intensity) const;
    const VocabularyWord* FindNoun(std::int32_t category) const;  // null when there is none
    const VocabularyWord* FindWordFor(const AgentHandle& other) const;

    struct Meaning;   // what the creature makes of a sentence,
    struct Reaction;  // and what it does about it
    bool Learn(HeardSentence& sentence);
    Meaning Parse(const AgentHandle& speaker, HeardSentence& sentence);
    void LearnFromSpeaker(const Stimulus& stimulus, const Meaning& meaning);
    void LearnNounOfSpeaker(const AgentHandle& speaker, const HeardSentence& sentence);
    bool React(const Stimulus& stimulus, const Meaning& meaning, Reaction& reaction);
    bool WantsToAnswer(const Stimulus& stimulus) const;
    void FollowCommand(const std::string& pattern, const AgentHandle& speaker,
                       const Meaning& meaning, Reaction& reaction);
    void ObjectTo(std::int32_t action, const AgentHandle& target);
    bool Advise(const AgentHandle& speaker, std::int32_t drive);
    void LookWhereHandPoints(Reaction& reaction);
    void FeedBrain(const Meaning& meaning, Reaction reaction);

    VocabularyWord MakeBabble(std::size_t wordClass) const;
    std::string GetBabbleTag() const;
    VocabularyWord* FindWordForHand();  // null when the hand has no category

    std::deque<SpeechQueueEntry> speechQueue;
    std::int32_t speechCountdown = 0;

    // What was commanded about something that the creature doesn't attend to yet.
    struct Command {
        std::int32_t verb = -1;
        std::int32_t noun = -1;
        float verbAmount = 0;
        float nounAmount = 0;
    } pendingCommand;

    bool voiceLoaded = false;
    std::int32_t voiceLifeStage = -1;  // for which it was loaded
};
