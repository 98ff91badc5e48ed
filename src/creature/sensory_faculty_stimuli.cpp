// What happens to a creature, and what it learns from that.

#include <algorithm>

#include "agents/agent.h"
#include "agents/agent_categories.h"
#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain.h"
#include "creature/creature_tables.h"
#include "creature/heard_sentence.h"
#include "creature/life_faculty.h"
#include "creature/linguistic_faculty.h"
#include "creature/monitor.h"
#include "creature/motor_faculty.h"
#include "creature/sensory_faculty.h"
#include "heredity/genome.h"
#include "world/world.h"

// ---- The creature's own table -------------------------------------------------------------------

void SensoryFaculty::ReadFromGenome(Genome& genome) {
    genome.Rewind();
    while (genome.SeekGene(Genes::stimulus)) {
        Stimulus& row = stimulusTable[genome.ReadByte() % stimulusTable.size()];
        row.nounStim = static_cast<float>(genome.ReadByte()) / 255;
        const std::int32_t verb = genome.ReadByte();
        row.verbId = verb == 255 ? -1 : verb;
        const std::uint8_t verbStim = genome.ReadByte();
        row.features = genome.ReadByte();
        row.verbStim = row.features & Stimulus::hasVerb ? static_cast<float>(verbStim) / 255 : 0.0f;
        for (std::size_t i = 0; i < row.chemical.size(); ++i) {
            row.chemical[i] = ChemicalFromGeneByte(genome.ReadByte());
            row.amount[i] = static_cast<float>(genome.ReadByte() % 249) / 124 - 1;
        }
    }
}

void SensoryFaculty::SendStimulusFromTable(const AgentHandle& from, std::int32_t number,
                                           std::int32_t scriptNumber, float strength,
                                           bool noLearning) {
    // Scripts send any number.
    if (number < 0 || std::cmp_greater_equal(number, stimulusTable.size())) return;
    Stimulus stimulus = stimulusTable[static_cast<std::size_t>(number)];
    stimulus.stimulusNumber = number;
    stimulus.from = from;
    stimulus.to = agent->GetSelfHandle();
    stimulus.scriptNumber = scriptNumber;
    stimulus.strength = strength;
    stimulus.noLearning = noLearning;
    if ((stimulus.features & Stimulus::hasVerb) && !(from == stimulus.to))
        stimulus.nounId = GetCategoryIdOfAgent(from);
    HeardSentence sentence(stimulus.sentence);
    HearSentence(stimulus, sentence);
}

// ---- Receiving ----------------------------------------------------------------------------------

namespace {

StimulusEvent Report(const Stimulus& stimulus) {
    StimulusEvent event;
    event.stimulusNumber = stimulus.stimulusNumber;
    if (stimulus.from.IsLive()) {
        const Agent& from = stimulus.from.GetAgentReference();
        event.fromId = static_cast<std::uint32_t>(from.GetUniqueId());
        event.from = from.GetClassifier();
    }
    event.scriptNumber = stimulus.scriptNumber;
    event.nounId = stimulus.nounId;
    event.nounStim = stimulus.nounStim;
    event.verbId = stimulus.verbId;
    event.verbStim = stimulus.verbStim;
    event.features = stimulus.features;
    event.strength = stimulus.strength;
    event.noLearning = stimulus.noLearning;
    event.nounForced = stimulus.nounStim > 1;
    event.verbForced = stimulus.verbStim > 1;
    return event;
}

}  // namespace

void SensoryFaculty::HearSentence(const Stimulus& received, HeardSentence& sentence) {
    LifeFaculty& life = creature->GetLifeFaculty();
    if (life.GetState() == LifeFaculty::dead) return;
    Stimulus stimulus = received;
    constexpr std::uint8_t scaled = Stimulus::scalesInputs | Stimulus::hasVerb;
    if ((stimulus.features & scaled) == scaled) {
        stimulus.nounStim = ToLevel(stimulus.nounStim * stimulus.strength);
        stimulus.verbStim = ToLevel(stimulus.verbStim * stimulus.strength);
    }
    StimulusEvent::Outcome outcome = StimulusEvent::applied;
    if (life.GetState() != LifeFaculty::alert && life.GetState() != LifeFaculty::zombie) {
        if (!(stimulus.features & Stimulus::reachesSleepers)) {
            StimulusEvent report = Report(stimulus);
            report.nounForced = report.verbForced = false;
            report.outcome =
                WakeByName(stimulus.sentence) ? StimulusEvent::woken : StimulusEvent::ignored;
            if (monitor) monitor->Record(report);
            return;
        }
        stimulus.nounStim /= 2;
        stimulus.verbStim /= 2;
        outcome = StimulusEvent::appliedInSleep;
    }
    StimulusEvent report = Report(stimulus);
    report.outcome = outcome;
    const AgentHandle self = agent->GetSelfHandle();
    if (stimulus.from.IsLive() && !(stimulus.from == self)) {
        creature->GetLinguisticFaculty().Understand(stimulus, sentence);
    }
    HearNounAndVerb(stimulus);
    TakeChemicals(stimulus, report);
    if (monitor) monitor->Record(report);
}

// Its own name wakes a sleeping creature, if it is said just so.
bool SensoryFaculty::WakeByName(const std::string& heard) {
    LifeFaculty& life = creature->GetLifeFaculty();
    if (life.GetState() == LifeFaculty::unconscious || heard.empty() ||
        heard != creature->GetLinguisticFaculty().GetName().word) {
        return false;
    }
    if (monitor) monitor->lifeChangeCause = LifeFaculty::nameWasSaid;
    life.SetAsleep(false);
    if (monitor) monitor->lifeChangeCause = LifeFaculty::unknown;
    return true;
}

void SensoryFaculty::HearNounAndVerb(const Stimulus& stimulus) {
    MotorFaculty& motor = creature->GetMotorFaculty();
    Brain& brain = creature->GetBrain();
    if (stimulus.nounStim > 1) {
        motor.forcedAttention = stimulus.nounId;
    } else {
        brain.AddLobeInput("noun", stimulus.nounId, stimulus.nounStim);
    }
    if (stimulus.verbStim > 1) {
        motor.forcedDecision = stimulus.verbId;
    } else {
        brain.AddLobeInput("verb", ActionScriptToNeuron(stimulus.verbId), stimulus.verbStim);
    }
}

void SensoryFaculty::TakeChemicals(const Stimulus& stimulus, StimulusEvent& report) {
    const CreatureMonitor::SourceScope source(
        monitor, {ChemicalChangeSource::stimulus,
                  {stimulus.stimulusNumber, static_cast<std::int32_t>(report.from.family),
                   static_cast<std::int32_t>(report.from.genus),
                   static_cast<std::int32_t>(report.from.species)}});
    Biochemistry& chemistry = creature->GetBiochemistry();
    for (std::size_t i = 0; i < stimulus.chemical.size(); ++i) {
        const std::int32_t chemical = stimulus.chemical[i];
        if (chemical == 0) continue;
        const float amount = std::clamp(stimulus.amount[i] * stimulus.strength, -1.0f, 1.0f);
        const float before = chemistry.levels[static_cast<std::size_t>(chemical)];
        const bool isPlain = stimulus.features & (Stimulus::isPlainChemical << i);
        DriveChangeResult result;
        if (isPlain || stimulus.noLearning) {
            chemistry.Adjust(chemical, amount);
            result.code =
                isPlain ? DriveChangeResult::plainChemical : DriveChangeResult::notToLearn;
            result.drive = FindDriveOfChemical(chemical);
        } else {
            result = ApplyDriveChange(chemical, amount, stimulus.scriptNumber, stimulus.from);
        }
        report.chemicals[i] = {chemical,
                               amount,
                               chemistry.levels[static_cast<std::size_t>(chemical)] - before,
                               result.code,
                               result.drive,
                               result.expectedScript,
                               result.actualScript};
    }
}

// ---- Learning -----------------------------------------------------------------------------------

std::int32_t SensoryFaculty::FindDriveOfChemical(std::int32_t chemical) const {
    const auto found = std::ranges::find(driveChemicals, chemical);
    const bool isDrive = chemical != 0 && found != driveChemicals.end();
    return isDrive ? static_cast<std::int32_t>(found - driveChemicals.begin()) : -1;
}

DriveChangeResult SensoryFaculty::ApplyDriveChange(std::int32_t chemical, float change,
                                                   std::int32_t scriptNumber,
                                                   const AgentHandle& from) {
    if (chemical != 0) creature->GetBiochemistry().Adjust(chemical, change);
    DriveChangeResult result;
    result.drive = FindDriveOfChemical(chemical);
    if (result.drive < 0) {
        result.code = DriveChangeResult::notADrive;
    } else if (!from.IsLive()) {
        result.code = DriveChangeResult::noSender;
    } else if (creature->GetLifeFaculty().GetState() != LifeFaculty::alert) {
        result.code = DriveChangeResult::learntAsleep;
        creature->GetBrain().AddLobeInput("prox", result.drive, change);
    } else if (IsOwnDoing(result, scriptNumber, from)) {
        result.code = DriveChangeResult::learnt;
        creature->GetBrain().AddLobeInput("resp", result.drive, change);
    }
    return result;
}

// Worlds may want creatures to learn only from what comes of their present decision, and not from
// whatever happens meanwhile. Its own doings and those of the hand always count.
bool SensoryFaculty::IsOwnDoing(DriveChangeResult& result, std::int32_t scriptNumber,
                                const AgentHandle& from) const {
    const VEXOVar& wanted = World::Current()->GetGameNumber("engine_synchronous_learning");
    if (wanted.GetInteger() != 1 || from == agent->GetSelfHandle() ||
        from.GetIdentity()->HasType(pointerAgentBit)) {
        return true;
    }
    const auto decision = static_cast<std::size_t>(creature->GetMotorFaculty().decision);
    result.expectedScript = decision < CreatureTables::decisions
                                ? CreatureTables::Instance().agentScripts[decision]
                                : -1;
    result.actualScript = scriptNumber;
    const bool isAction = scriptNumber == result.expectedScript && scriptNumber != -1;
    const bool isIt = creature->GetItAgent() == from;
    if (isAction && isIt) return true;
    result.code = isAction ? DriveChangeResult::otherAgent
                  : isIt   ? DriveChangeResult::otherAction
                           : DriveChangeResult::otherActionAndAgent;
    return false;
}
