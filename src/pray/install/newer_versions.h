#pragma once

#include <string>

// Newer versions of files that came with a game, where its own folders aren't for players to write.
// They lie among the player's data, which is searched first, and count until an upgrade of the game
// brings another version itself.
namespace NewerVersions {

// Before the newer version is put in its place.
void Remember(const std::string& installed, const std::string& newer);
// For the start of the game, before it reads any of them.
void DropOutdated();

}  // namespace NewerVersions
