#pragma once

#include <string>

// What gifts bring beside the folders of the game, since those aren't for players to write, or only
// for the game itself. It is searched first, and hides the game's own version until an upgrade
// brings another one, or the first.
namespace NewerVersions {

// Before the newer version is put in its place. There needn't be an installed one.
void Remember(const std::string& installed, const std::string& newer);
// For the start of the game, before it reads any of them.
void DropOutdated();

// A file that the game can do without, since an agent has brought it where there was none: the next
// version of that agent may bring less. What an upgrade of the game has laid there is the game's.
void RememberGift(const std::string& file, const std::string& content, const std::string& agent);
bool IsGift(const std::string& file, const std::string& agent);

}  // namespace NewerVersions
