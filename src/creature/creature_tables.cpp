#include "creature/creature_tables.h"

#include <algorithm>
#include <exception>
#include <sstream>

#include "agents/agent_categories.h"
#include "agents/agent_manager.h"
#include "creature/linguistic_faculty.h"
#include "creature/sensory_faculty.h"
#include "foundation/catalogue.h"
#include "foundation/error_message.h"
#include "foundation/numbers.h"

namespace {

CreatureTables tables;

const std::vector<std::pair<std::string, std::string>> usualBabyTalk = {
    {"ph", "f"},  {"ss", "s"},   {"sh", "th"}, {"s", "th"},  {"th", "d"},  {"j", "d"},
    {"r", "w"},   {"ion", "un"}, {"in", "im"}, {"nn", "n"},  {"rr", "r"},  {"ea", "ee"},
    {"ai", "ay"}, {"v", "w"},    {"ck", "k"},  {"ng", "nk"}, {"oa", "ow"}, {"or", "aw"}};

Classifier ClassifierFrom(const std::string& text) {
    Classifier classifier;
    std::istringstream(text) >> classifier.family >> classifier.genus >> classifier.species;
    return classifier;
}

}  // namespace

const CreatureTables& CreatureTables::Instance() {
    return tables;
}

bool CreatureTables::Load() {
    const Catalogue& catalogue = Catalogue::Instance();
    CreatureTables loaded;
    std::vector<AgentCategories::Category> categories;
    const std::int32_t count = catalogue.GetCount("Agent Categories");
    if (catalogue.GetCount("Agent Classifiers") != count) {
        ErrorMessageHandler::Show("creature_error", 1,
                                  "SensoryFaculty::SetupStaticVariablesFromCatalogue");
        return false;
    }
    for (std::int32_t i = 0; i < count; ++i) {
        categories.push_back({catalogue.Get("Agent Categories", i),
                              ClassifierFrom(catalogue.Get("Agent Classifiers", i)),
                              ToInt32(catalogue.Get("Category Representative Algorithms", i))});
    }
    if (const auto strings = catalogue.FindTag("vocab_convert_chunks")) {
        for (std::int32_t i = 0; i + 1 < *strings; i += 2) {
            loaded.babyTalk.emplace_back(catalogue.Get("vocab_convert_chunks", i),
                                         catalogue.Get("vocab_convert_chunks", i + 1));
        }
    } else {
        loaded.babyTalk = usualBabyTalk;
    }
    for (const auto& [tag, letters] : {std::pair{"vocab_vowels", &loaded.vowels},
                                       std::pair{"vocab_consonants", &loaded.consonants}}) {
        if (catalogue.FindTag(tag).value_or(0) > 0) *letters = catalogue.Get(tag, 0);
    }
    for (std::size_t i = 0; i < decisions; ++i) {
        const std::int32_t index = std::int32_t(i);
        loaded.actionScripts[i] = ToInt32(catalogue.Get("Action Script To Neuron Mappings", index));
        loaded.agentScripts[i] =
            ToInt32(catalogue.Get("Decision Offsets to Expected Agent Script", index));
        loaded.decisionOfActionScript[loaded.actionScripts[i]] = index;
    }
    tables = std::move(loaded);
    AgentCategories::Replace(std::move(categories));
    // One that lacks a text must not keep the others from it.
    std::exception_ptr failure;
    for (const AgentHandle& creature : AgentManager::Instance().GetCreatures()) {
        if (!creature.IsLive()) continue;
        try {
            creature.GetCreatureReference().GetSensoryFaculty().FitCategories();
            creature.GetCreatureReference().GetLinguisticFaculty().FitCategories();
        } catch (const Catalogue::Err&) {
            failure = std::current_exception();
        }
    }
    if (failure) std::rethrow_exception(failure);
    return true;
}
