#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "script/classifier.h"

// What the catalogue tells about creatures: how they sort the agents around them, what their
// decisions mean, and how their young distort words. Read again whenever the catalogue is.
struct CreatureTables {
    struct Category {
        std::string name;
        Classifier classifier;
        std::int32_t choice;  // of the agent that stands for it: see SensoryFaculty::Choice
    };

    static const CreatureTables& Instance();
    // Throws Catalogue::Err when a text is missing. False, with everything as it was and after an
    // error dialog, when the categories and their classifiers don't agree. Living creatures get
    // used to the new categories.
    static bool Load();

    // The first category that takes agents of this class, or -1.
    std::int32_t FindCategory(const Classifier& type) const;
    bool HasCategory(std::int32_t category) const {
        return category >= 0 && static_cast<std::size_t>(category) < categories.size();
    }

    static constexpr std::size_t decisions = 14;

    std::uint32_t edition = 0;  // goes up with every load, for what is remembered from here
    std::vector<Category> categories;
    std::vector<std::pair<std::string, std::string>> babyTalk;  // from, to
    std::string vowels = "aeiouAEIOU";
    std::string consonants = "bcdfghjklmnpqrstvwxyzBCDFGHJKLMNPQRSTVWXYZ";
    std::array<std::int32_t, decisions> actionScripts{};  // the script of the creature itself
    std::array<std::int32_t, decisions> agentScripts{};   // the one of the agent that it acts on
    std::map<std::int32_t, std::int32_t> decisionOfActionScript;
};
