#pragma once

#include <string>
#include <string_view>

// What gifts bring beside the folders of the game, since those aren't for players to write, or only
// for the game itself. It is searched first, and hides the game's own version until an upgrade
// brings another one, or the first.
namespace NewerVersions {

// Before the newer version is put in its place. There needn't be an installed one.
void Remember(const std::string& installed, const std::string& newer);
// For the start of the game, before it reads any of them.
void DropOutdated();

// What gifts bring is known again by its content, alone and with the name of the agent.
struct Marks {
    std::string ofContent;
    std::string ofAgent;
};
Marks MakeMarks(std::string_view content, std::string_view agent);
enum class Origin { unknown, otherAgent, sameAgent };
Origin FindOrigin(const std::string& file, const Marks& marks);
// The game can do without a file that an agent has brought where there was none: the next version
// of that agent may bring less. What an upgrade of the game has laid there is the game's.
void RememberGift(const std::string& file, const Marks& old, const Marks& fresh, bool canBeMissed);
void Save();  // for the end of an install

}  // namespace NewerVersions
