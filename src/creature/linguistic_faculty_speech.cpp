// What creatures say: what they do, what they need, and what they think of others.

#include <algorithm>

#include "agents/agent.h"
#include "agents/agent_categories.h"
#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "creature/biochemistry/biochemistry.h"
#include "creature/life_faculty.h"
#include "creature/linguistic_faculty.h"
#include "creature/motor_faculty.h"
#include "creature/sensory_faculty.h"
#include "creature/stimulus.h"
#include "creature/syntax.h"
#include "foundation/numbers.h"
#include "foundation/random.h"
#include "heredity/genome.h"
#include "map/map.h"
#include "world/world.h"

// ---- Composing ----------------------------------------------------------------------------------

// The word of each letter with a space behind it, also when it is an empty one. Whoever says his
// name practises it.
std::string LinguisticFaculty::Compose(const std::string& pattern, const WordOfLetter& find) {
    std::string text;
    for (const char letter : pattern) {
        const VocabularyWord* word = letter == 'p' ? &GetName() : find(letter);
        if (!word) continue;
        text += word->learnedWord + ' ';
        if (letter == 'p' && HasName()) vocabulary[names][0].Reinforce(GetName().word);
    }
    if (!text.empty()) text.pop_back();
    return text;
}

const VocabularyWord* LinguisticFaculty::PickQualifier(float intensity) const {
    const auto& words = vocabulary[qualifiers];
    const auto degree = ToInt32(double{intensity * static_cast<float>(words.size())});
    return degree > 0 ? &words[std::min<std::size_t>(degree, words.size()) - 1] : nullptr;
}

const VocabularyWord* LinguisticFaculty::FindNoun(std::int32_t category) const {
    const auto place = static_cast<std::size_t>(category);
    return place < vocabulary[nouns].size() ? &vocabulary[nouns][place] : nullptr;
}

void LinguisticFaculty::DescribeCurrentAction() {
    const MotorFaculty& motor = creature->GetMotorFaculty();
    const auto action = static_cast<std::size_t>(motor.decision);
    if (action >= vocabulary[verbs].size()) return;
    const VocabularyWord* const noun =
        MotorFaculty::NeedsIt(motor.decision) ? FindNoun(motor.attention) : nullptr;
    std::string pattern = LocaliseSyntax("pvn");
    constexpr std::uint32_t oneInThree = 0x5555FFFF;
    std::erase_if(
        pattern, [](char letter) { return letter == 'p' && RandomGenerator::Next() > oneInThree; });
    const std::string text = Compose(pattern, [&](char letter) -> const VocabularyWord* {
        if (letter == 'v') return &vocabulary[verbs][action];
        return letter == 'n' ? noun : nullptr;
    });
    QueueSentence({.text = text,
                   .isForCreatures = true,
                   .delay = usualDelay,
                   .verb = motor.decision,
                   .noun = noun ? motor.attention : -1});
}

// Illness comes first, then the drive in question, or else the strongest one.
void LinguisticFaculty::ExpressNeed(std::int32_t drive, std::int32_t delay, bool isReply) {
    constexpr float isIll = 0.2f;
    constexpr float isNeed = 0.25f;
    const float* const antigen = &creature->GetBiochemistry().levels[Chemicals::firstAntigen];
    const float illness =
        std::max(isIll, *std::max_element(antigen, antigen + Chemicals::antigenCount));
    const VocabularyWord* qualifier = nullptr;
    const VocabularyWord* need = &vocabulary[specials][fine];
    if (illness > isIll) {
        qualifier = PickQualifier((illness - isIll) / (1 - isIll));
        need = &vocabulary[specials][unwell];
    } else {
        const bool isAsked = drive != anyDrive;
        if (!isAsked) drive = creature->FindHighestDrive();
        const float level = creature->GetDriveLevel(drive);
        const auto place = static_cast<std::size_t>(drive);
        if (level >= isNeed) {
            qualifier = PickQualifier((level - isNeed) / (1 - isNeed));
            need = &vocabulary[drives][place];
        } else if (isAsked) {
            qualifier = PickQualifier((isNeed - level) / isNeed);
            need = &vocabulary[niceDrives][place];
        }
    }
    const std::string text =
        Compose(LocaliseSyntax("pqd"), [&](char letter) -> const VocabularyWord* {
            if (letter == 'q') return qualifier;
            return letter == 'd' ? need : nullptr;
        });
    QueueSentence({.text = text, .isForCreatures = true, .delay = delay, .isReply = isReply});
}

void LinguisticFaculty::StateOpinionAbout(const AgentHandle& other, std::int32_t delay,
                                          bool isReply) {
    if (!other.IsLive()) return;
    const bool isCreature = other.GetIdentity()->HasType(creatureAgentBit);
    const auto [liking, second] = creature->GetSensoryFaculty().GetFriendOrFoeOpinion(other);
    const auto expressHigherOf = [&](std::int32_t one, std::int32_t otherwise) {
        const bool isHigher = creature->GetDriveLevel(one) > creature->GetDriveLevel(otherwise);
        ExpressNeed(isHigher ? one : otherwise, delay, isReply);
    };
    Special opinion = likes;
    if (liking > 0.1f) {
        // Vorricks admit to liking only their own.
        const bool isVorrick = agent->GetGenus() == Genera::vorrick;
        if (isVorrick && !(isCreature && other.GetAgentReference().GetGenus() == Genera::vorrick))
            return;
        if (second < 0.1f) return expressHigherOf(Drives::anger, Drives::fear);
        if (liking > 0.7f && !isVorrick) opinion = loves;
    } else if (liking < -0.1f) {
        if (second > -0.1f) return expressHigherOf(Drives::friendliness, Drives::loneliness);
        opinion = liking < -0.7f ? hates : dislikes;
    } else {
        return;
    }
    const std::string text =
        Compose(LocaliseSyntax("poc"), [&](char letter) -> const VocabularyWord* {
            if (letter == 'o') return &vocabulary[specials][opinion];
            return letter == 'c' ? FindWordFor(other) : nullptr;
        });
    QueueSentence({.text = text, .isForCreatures = true, .delay = delay, .isReply = isReply});
}

// A creature is called as it calls itself, and by its kind while it has no name.
const VocabularyWord* LinguisticFaculty::FindWordFor(const AgentHandle& other) const {
    const std::uint32_t type = other.GetIdentity()->GetTypeBits();
    if (type & creatureAgentBit) {
        const LinguisticFaculty& language = other.GetCreatureReference().GetLinguisticFaculty();
        const VocabularyWord& name = language.GetName();
        if (!name.learnedWord.empty() && language.HasName() && name.word != GetName().word)
            return &name;
    }
    return type & (creatureAgentBit | pointerAgentBit) ? FindNoun(GetCategoryIdOfAgent(other))
                                                       : nullptr;
}

// ---- Saying -------------------------------------------------------------------------------------

void LinguisticFaculty::QueueSentence(SpeechQueueEntry entry) {
    constexpr std::size_t most = 4;
    if (speechQueue.size() == most) return;
    if (speechQueue.empty()) speechCountdown = entry.delay;
    speechQueue.push_back(std::move(entry));
}

void LinguisticFaculty::SayNextSentence() {
    const SpeechQueueEntry entry = std::move(speechQueue.front());
    speechQueue.pop_front();
    if (!speechQueue.empty()) speechCountdown = speechQueue.front().delay;
    SayAloud(entry.text);
    if (!entry.isForCreatures) return;
    Stimulus stimulus;
    stimulus.deliveryMode = Stimulus::hearing;
    stimulus.from = agent->GetSelfHandle();
    stimulus.sentence = entry.text;
    stimulus.isReply = entry.isReply;
    stimulus.nounId = entry.noun;
    stimulus.verbId = entry.verb;
    DeliverStimulus(stimulus);
}

void LinguisticFaculty::SayAloud(const std::string& text) {
    const AgentHandle self = agent->GetSelfHandle();
    if (World::Current()->GetGameNumber("engine_dumb_vivarions").GetInteger() != 1) {
        const LifeFaculty& life = creature->GetLifeFaculty();
        const std::int32_t stage = life.GetStage();
        if (!voiceLoaded || voiceLifeStage < stage) {
            const auto sex = static_cast<std::int32_t>(agent->GetClassifier().species);
            Voice& voice = agent->GetVoice();
            const bool hasOwn = life.variant != 0 &&
                                voice.TryCreatureVoice(agent->GetGenus(), life.variant, sex, stage);
            if (!hasOwn && !voice.SetCreatureVoice(agent->GetGenus(), sex, stage)) return;
            voiceLoaded = true;
            voiceLifeStage = stage;
        }
        self.GetAgentReference().Agent::Speak(text);
    }
    AgentManager::Instance().QueueGlobalEvent(ScriptEvent::creatureSpeaks, VEXOVar(self),
                                              VEXOVar(text), VEXOVar(self));
}

// ---- Of its own accord --------------------------------------------------------------------------

// About once in 121 updates
void LinguisticFaculty::SaySomething() {
    constexpr std::uint32_t seldom = 0x21DFFFF;
    if (RandomGenerator::Next() > seldom) return;
    const float mood = RandomGenerator::FloatInRange(0, 1);
    const AgentHandle somebody = FindSomebodyNear();
    if (mood > 0.7f || (mood > 0.5f && !somebody.IsLive())) {
        DescribeCurrentAction();
    } else if (mood > 0.4f || !somebody.IsLive()) {
        ExpressNeed(anyDrive, usualDelay, false);
    } else {
        StateOpinionAbout(somebody, usualDelay, false);
    }
}

// The nearest creature that it sees, or the hand, which it always notices.
AgentHandle LinguisticFaculty::FindSomebodyNear() const {
    const Map& map = *Map::Current();
    const Vector2 from = agent->GetCentre();
    float best = agent->GetRange() + 1;
    AgentHandle nearest;
    const auto consider = [&](const AgentHandle& other, bool alwaysSeen) {
        if (!other.IsLive()) return;
        const Vector2 to = other.GetAgentReference().GetCentre();
        const float distance = std::abs(map.ShortestDeltaX(from, to, from.x, to.x));
        if (!(distance < best) || !(alwaysSeen || agent->CanSee(other))) return;
        nearest = other;
        best = distance;
    };
    for (const AgentHandle& other : AgentManager::Instance().GetCreatures())
        consider(other, false);
    consider(PointerAgentHandle, true);
    return nearest;
}
