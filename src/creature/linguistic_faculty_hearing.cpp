// What creatures understand, and what they do about it.

#include <algorithm>
#include <initializer_list>
#include <string_view>

#include "agents/agent.h"
#include "agents/agent_categories.h"
#include "agents/pointer_agent.h"
#include "creature/brain/brain.h"
#include "creature/heard_sentence.h"
#include "creature/life_faculty.h"
#include "creature/linguistic_faculty.h"
#include "creature/motor_faculty.h"
#include "creature/sensory_faculty.h"
#include "creature/stimulus.h"
#include "creature/syntax.h"
#include "foundation/catalogue.h"
#include "foundation/numbers.h"
#include "foundation/random.h"
#include "heredity/genome.h"
#include "world/world.h"

namespace {

constexpr std::int32_t none = -1;
constexpr std::int32_t delayToCreature = 9;

bool IsCreature(const AgentHandle& speaker) {
    return speaker.GetIdentity()->HasType(creatureAgentBit);
}
bool IsHand(const AgentHandle& speaker) {
    return speaker.GetIdentity()->HasType(pointerAgentBit);
}

bool IsOneOf(std::string_view pattern, std::initializer_list<std::string_view> patterns) {
    return std::ranges::find(patterns, pattern) != patterns.end();
}

bool Lists(const char* tag, std::int32_t number) {
    const Catalogue& catalogue = Catalogue::Instance();
    const std::int32_t count = catalogue.GetCount(tag);
    for (std::int32_t i = 0; i < count; ++i) {
        if (ToInt32(catalogue.Get(tag, i)) == number) return true;
    }
    return false;
}

}  // namespace

struct LinguisticFaculty::Meaning {
    Meaning() { entries.fill(none); }
    bool IsEmpty() const { return !found; }
    std::int32_t operator[](WordClass wordClass) const { return entries[wordClass]; }
    void Add(std::size_t wordClass, std::int32_t entry);
    void Add(const AgentHandle& named) {
        creature = named;
        pattern += 'c';
        found = true;
    }

    std::string pattern;
    std::array<std::int32_t, wordClassCount> entries;
    AgentHandle creature;  // the last one that was named
    bool found = false;
};

struct LinguisticFaculty::Reaction {
    std::int32_t noun = none;  // to attend to
    std::int32_t verb = none;  // the neuron of what to do
    float strength = 0.7f;
};

// Only the first word of a class counts.
void LinguisticFaculty::Meaning::Add(std::size_t wordClass, std::int32_t entry) {
    constexpr std::string_view letters[] = {"v", "n", "d", "gb  hoooo12h", " ", "p", "z"};
    found = true;
    if (entries[wordClass] != none) return;
    entries[wordClass] = entry;
    // A drive is the same whether it is high or low.
    if (wordClass == drives) entries[niceDrives] = entry;
    if (wordClass == niceDrives) entries[drives] = entry;
    const std::string_view letter = letters[wordClass];
    const char its = letter[wordClass == specials ? static_cast<std::size_t>(entry) : 0];
    if (its != ' ') pattern += its;
}

void LinguisticFaculty::Understand(const Stimulus& stimulus, HeardSentence& sentence) {
    if (sentence.GetText().empty() || Learn(sentence)) return;
    const Meaning meaning = Parse(stimulus.from, sentence);
    LearnFromSpeaker(stimulus, meaning);
    if (meaning.IsEmpty()) return LearnNounOfSpeaker(stimulus.from, sentence);

    Reaction reaction;
    if (!React(stimulus, meaning, reaction)) return;
    SensoryFaculty& senses = creature->GetSensoryFaculty();
    if (IsHand(stimulus.from)) {
        if (meaning[specials] == whatDoYouDo) DescribeCurrentAction();
        if (meaning[specials] == look) LookWhereHandPoints(reaction);
        senses.SendStimulusFromTable(stimulus.from, Stimuli::heardHand);
    } else if (IsCreature(stimulus.from)) {
        senses.SendStimulusFromTable(stimulus.from, Stimuli::heardCreature);
    }
    FeedBrain(meaning, reaction);
}

// ---- Taking a sentence apart --------------------------------------------------------------------

bool LinguisticFaculty::Learn(HeardSentence& sentence) {
    const auto& lesson = sentence.GetLesson();
    if (!lesson || lesson->entry >= vocabulary[lesson->wordClass].size()) return false;
    VocabularyWord& word = vocabulary[lesson->wordClass][lesson->entry];
    if (lesson->isPerfect) {
        word.Set(lesson->word, 0, true);
    } else {
        word.Reinforce(lesson->word);
    }
    sentence.ForgetNames();
    QueueSentence({.text = word.learnedWord, .delay = 1});
    return true;
}

namespace {

// The known words of one creature that may be in a sentence.
class Candidates {
public:
    struct Word {
        std::size_t wordClass;
        std::int32_t entry;
        VocabularyWord* word;
    };

    Candidates(LinguisticFaculty& language, const HeardSentence& sentence) {
        for (std::size_t i = 0; i < LinguisticFaculty::wordClassCount; ++i) {
            if (i == LinguisticFaculty::names && !language.HasName()) continue;
            std::int32_t entry = 0;
            for (VocabularyWord& word : language.vocabulary[i]) {
                if (word.IsKnown() &&
                    (sentence.MayHold(word.learnedWord) || sentence.MayHold(word.word))) {
                    words.push_back({i, entry, &word});
                    longest = std::max({longest, word.learnedWord.size(), word.word.size()});
                }
                ++entry;
            }
        }
    }

    const Word* Find(std::string_view text) const {
        const auto found = std::ranges::find_if(words, [text](const Word& each) {
            return each.word->learnedWord == text || each.word->word == text;
        });
        return found == words.end() ? nullptr : &*found;
    }

    std::size_t longest = 0;  // of their letters

private:
    std::vector<Word> words;
};

}  // namespace

// Goes through the text from its first letter to its last, and takes the shortest row of words that
// makes sense. So a creature also hears "ball" in "football", but not in "balloon".
LinguisticFaculty::Meaning LinguisticFaculty::Parse(const AgentHandle& speaker,
                                                    HeardSentence& sentence) {
    const std::string_view text = sentence.GetText();
    const VocabularyWord& lookWord = vocabulary[specials][look];
    const Candidates known(*this, sentence);
    // Beyond it no word can end: the player may have pasted a whole book.
    std::size_t longest = known.longest;
    for (const HeardSentence::Name& name : sentence.GetNames())
        longest = std::max({longest, name.learnedWord.size(), name.word.size()});
    Meaning meaning;
    const auto findMeaning = [&](std::string_view words) {
        if (const Candidates::Word* match = known.Find(words)) {
            meaning.Add(match->wordClass, match->entry);
            // Who hears a word as it should be, learns to say it so.
            if (match->word->learnedWord != words) match->word->Reinforce(match->word->word);
            return true;
        }
        for (const HeardSentence::Name& name : sentence.GetNames()) {
            if (name.creature == agent->GetSelfHandle() || !name.creature.IsLive()) continue;
            if (words != name.word && words != name.learnedWord) continue;
            meaning.Add(name.creature);
            return true;
        }
        return false;
    };
    std::size_t place = 0;
    do {
        const std::string_view rest = text.substr(place);
        if (IsHand(speaker) && meaning[specials] == none &&
            (rest.starts_with(lookWord.learnedWord) || rest.starts_with(lookWord.word))) {
            meaning.entries[specials] = look;
        }
        const std::size_t start = place + (text[place] == ' ');
        std::size_t end = start;
        bool found = false;
        do {
            end = text.find(' ', end + 1);
            found = findMeaning(text.substr(start, end - start));
        } while (!found && end - start < longest && end + 1 < text.size());
        place = found ? end + 1 : start + 1;
    } while (place + 1 < text.size());
    return meaning;
}

// ---- Learning from others -----------------------------------------------------------------------

// Somebody who says what he does teaches the words for it, if he knows them better.
void LinguisticFaculty::LearnFromSpeaker(const Stimulus& stimulus, const Meaning& meaning) {
    if (!stimulus.from.IsLive() || !IsCreature(stimulus.from)) return;
    const LinguisticFaculty& teacher = stimulus.from.GetCreatureReference().GetLinguisticFaculty();
    const auto learn = [&](WordClass wordClass, std::int32_t entry) {
        const auto place = static_cast<std::size_t>(entry);
        if (place >= vocabulary[wordClass].size() || entry == meaning[wordClass]) return;
        const VocabularyWord& taught = teacher.vocabulary[wordClass][place];
        VocabularyWord& own = vocabulary[wordClass][place];
        if (taught.strength > own.strength) own.Reinforce(taught.learnedWord);
    };
    learn(verbs, stimulus.verbId);
    learn(nouns, stimulus.nounId);
}

// What a thing says must be what it is. Creatures tell each other what they are, too; the hand
// can't teach a noun so.
void LinguisticFaculty::LearnNounOfSpeaker(const AgentHandle& speaker,
                                           const HeardSentence& sentence) {
    const std::string text = sentence.GetText().substr(0, sentence.GetText().size() - 1);
    const std::int32_t category = GetCategoryIdOfAgent(speaker);
    const auto place = static_cast<std::size_t>(category);
    if (AgentCategories::Instance().HasCategory(category) && !IsHand(speaker) &&
        (!IsCreature(speaker) || text == AgentCategories::Instance().categories[place].name)) {
        vocabulary[nouns][place].Reinforce(text);
        QueueSentence({.text = vocabulary[nouns][place].learnedWord, .delay = usualDelay});
    }
    creature->GetSensoryFaculty().SendStimulusFromTable(speaker, Stimuli::heardNonsense);
}

// ---- Reacting -----------------------------------------------------------------------------------

// False when the sentence is to have no further effect.
bool LinguisticFaculty::React(const Stimulus& stimulus, const Meaning& meaning,
                              Reaction& reaction) {
    const AgentHandle& speaker = stimulus.from;
    const bool byHand = IsHand(speaker);
    const bool byCreature = IsCreature(speaker);
    SensoryFaculty& senses = creature->GetSensoryFaculty();
    const std::string pattern = DelocaliseSyntax(meaning.pattern);
    const std::int32_t noun = meaning[nouns];

    if (pattern == "p") {
        creature->GetLifeFaculty().SetAsleep(false);
        if (byHand) reaction.noun = GetCategoryIdOfAgent(speaker);
        if (byCreature) reaction.noun = senses.TurnAttentionToSpeaker(speaker);
    } else if (pattern == "n" && noun != none) {
        reaction.noun = noun;
        const VocabularyWord& word = *FindNoun(noun);
        const bool isOldHat = byCreature && word.learnedWord == word.word &&
                              noun != creature->GetMotorFaculty().attention;
        if (!isOldHat) QueueSentence({.text = word.learnedWord, .delay = usualDelay});
    } else if (pattern == "c") {
        reaction.noun = senses.TurnAttentionToSpeaker(meaning.creature);
    } else if (byHand && IsOneOf(pattern, {"pg", "gp", "g"})) {
        senses.SendStimulusFromTable(speaker, Stimuli::wasPraised);
    } else if (byHand && IsOneOf(pattern, {"pb", "bp", "b"})) {
        senses.SendStimulusFromTable(speaker, Stimuli::wasBlamed);
    } else if (IsOneOf(pattern, {"pv", "vnp", "1vnp", "2vnp", "pvn", "pvc", "1vcp", "2vcp"}) ||
               (byHand && IsOneOf(pattern, {"vn", "vc", "v", "1vc", "2vc", "1vn", "2vn"}))) {
        FollowCommand(pattern, speaker, meaning, reaction);
    } else if (byHand && IsOneOf(pattern, {"pd", "dp", "ph", "hp", "d", "h", "pz", "zp", "z"})) {
        ExpressNeed(meaning[drives], usualDelay, false);
    } else if (byCreature && IsOneOf(pattern, {"cd", "d"})) {
        return WantsToAnswer(stimulus) && Advise(speaker, meaning[drives]);
    } else if ((byCreature || byHand) && IsOneOf(pattern, {"poc", "coc", "cop", "oc", "op"})) {
        if (!WantsToAnswer(stimulus)) return false;
        const bool isNamed = meaning.creature.IsLive();
        StateOpinionAbout(isNamed ? meaning.creature : speaker,
                          byCreature ? delayToCreature : usualDelay, true);
        reaction.noun = isNamed ? senses.TurnAttentionToSpeaker(meaning.creature) : noun;
    } else if ((byCreature || byHand) && IsOneOf(pattern, {"on", "nop", "noc", "con"}) &&
               noun == GetCategoryIdOfAgent(PointerAgentHandle)) {
        if (!WantsToAnswer(stimulus)) return false;
        const bool isNamed = pattern == "noc";
        StateOpinionAbout(isNamed ? meaning.creature : PointerAgentHandle, usualDelay, true);
        reaction.noun = isNamed ? senses.TurnAttentionToSpeaker(meaning.creature) : noun;
    }
    return true;
}

// The hand always gets an answer, other creatures when they are in the mood.
bool LinguisticFaculty::WantsToAnswer(const Stimulus& stimulus) const {
    if (!IsCreature(stimulus.from)) return true;
    return !stimulus.isReply &&
           RandomGenerator::FloatInRange(0, 1) <
               World::Current()->GetGameNumber("engine_chattiness_chance").GetFloat();
}

void LinguisticFaculty::FollowCommand(const std::string& pattern, const AgentHandle& speaker,
                                      const Meaning& meaning, Reaction& reaction) {
    AgentHandle target;
    reaction.noun = meaning[nouns];
    if (pattern.find('c') != std::string::npos) {
        target = meaning.creature;
        reaction.noun = creature->GetSensoryFaculty().TurnAttentionToSpeaker(target);
    } else if (reaction.noun == none) {
        const bool isShown = IsHand(speaker) && meaning[specials] == look;
        if (!isShown) reaction.noun = creature->GetMotorFaculty().attention;
    } else if (reaction.noun == GetCategoryIdOfAgent(PointerAgentHandle)) {
        target = PointerAgentHandle;
    }
    ObjectTo(meaning[verbs], target);
    reaction.verb = ActionScriptToNeuron(meaning[verbs]);
    const bool isWeak = pattern.find('1') != std::string::npos;
    const bool isStrong = pattern.find('2') != std::string::npos;
    reaction.strength = isWeak ? 0.3f : isStrong ? 1.1f : 0.9f;
}

// It tells what it thinks of somebody when it is to harm a friend or to please a foe. To a vorrick,
// friends are fair game.
void LinguisticFaculty::ObjectTo(std::int32_t action, const AgentHandle& target) {
    const float liking = creature->GetSensoryFaculty().GetFriendOrFoeOpinion(target).first;
    if (target.IsLive() && agent->GetGenus() != Genera::vorrick &&
        Lists("Bad Action Script", action) && liking > 0.1f) {
        StateOpinionAbout(target, usualDelay, false);
    }
    if (Lists("Good Action Script", action) && liking < -0.1f)
        StateOpinionAbout(target, usualDelay, false);
}

// Another creature has a need: what would this one do about it?
bool LinguisticFaculty::Advise(const AgentHandle& speaker, std::int32_t drive) {
    constexpr float isGuess = 0.001f;
    constexpr float isUnsure = 0.05f;
    constexpr float isSure = 0.8f;
    const std::vector<Brain::Knowledge>& knowledge = creature->GetBrain().GetKnowledge();
    const auto place = static_cast<std::size_t>(drive);
    if (place >= knowledge.size()) return false;
    const Brain::Knowledge& known = knowledge[place];
    if (known.attention == none || known.decision == none || known.strength <= isGuess) {
        return false;
    }
    const std::int32_t action = MotorFaculty::DecisionOfNeuron(known.decision);
    const LinguisticFaculty& listener = speaker.GetCreatureReference().GetLinguisticFaculty();
    const std::string text =
        Compose(LocaliseSyntax("1vnc"), [&](char letter) -> const VocabularyWord* {
            const auto verb = static_cast<std::size_t>(action);
            switch (letter) {
                case '1':
                case '2':
                    if (known.strength < isUnsure) return &vocabulary[specials][maybe];
                    return known.strength > isSure ? &vocabulary[specials][please] : nullptr;
                case 'n':
                    return FindNoun(known.attention);
                case 'v':
                    return verb < vocabulary[verbs].size() ? &vocabulary[verbs][verb] : nullptr;
                case 'c':
                    return listener.HasName() ? &listener.GetName() : nullptr;
                default:
                    return nullptr;
            }
        });
    QueueSentence(
        {.text = text, .isForCreatures = true, .delay = delayToCreature, .isReply = true});
    return true;
}

void LinguisticFaculty::LookWhereHandPoints(Reaction& reaction) {
    SensoryFaculty& senses = creature->GetSensoryFaculty();
    const AgentHandle shown = PointerAgentHandle.GetPointerAgentReference().FindAgentUnderPointer();
    if (reaction.noun == none) {
        reaction.noun =
            shown.IsLive() ? senses.NoticeAgent(shown) : GetCategoryIdOfAgent(PointerAgentHandle);
    }
    if (reaction.noun != none && shown.IsLive() && reaction.noun == GetCategoryIdOfAgent(shown)) {
        senses.NoticeAgent(shown);
    }
}

// The better the creature knows the words, the more they mean to it. What it is to do waits until
// it attends to what it is to do that to.
void LinguisticFaculty::FeedBrain(const Meaning& meaning, Reaction reaction) {
    Brain& brain = creature->GetBrain();
    float verbAmount = reaction.strength;
    if (reaction.verb != none)
        verbAmount *= vocabulary[verbs][static_cast<std::size_t>(meaning[verbs])].strength;
    if (const VocabularyWord* noun = FindNoun(reaction.noun)) {
        const float nounAmount = reaction.strength * noun->strength;
        if (reaction.verb != none && reaction.noun != creature->GetMotorFaculty().attention) {
            pendingCommand = {reaction.verb, reaction.noun, verbAmount, nounAmount};
            reaction.verb = none;
        }
        brain.AddLobeInput("noun", reaction.noun, nounAmount);
    }
    brain.AddLobeInput("verb", reaction.verb, verbAmount);
}
