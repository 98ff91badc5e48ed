#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

// What the catalogue tells about creatures: what their decisions mean, and how their young distort
// words. Read again whenever the catalogue is, with the categories of agents.
struct CreatureTables {
    static const CreatureTables& Instance();
    // Throws Catalogue::Err when a text is missing. False, with everything as it was and after an
    // error dialog, when the categories and their classifiers don't agree. Living creatures get
    // used to the new categories.
    static bool Load();

    static constexpr std::size_t decisions = 14;

    std::vector<std::pair<std::string, std::string>> babyTalk;  // from, to
    std::string vowels = "aeiouAEIOU";
    std::string consonants = "bcdfghjklmnpqrstvwxyzBCDFGHJKLMNPQRSTVWXYZ";
    std::array<std::int32_t, decisions> actionScripts{};  // the script of the creature itself
    std::array<std::int32_t, decisions> agentScripts{};   // the one of the agent that it acts on
    std::map<std::int32_t, std::int32_t> decisionOfActionScript;
};
