#pragma once

#include <string>
#include <string_view>

// Newer versions of files that came with a game, where its own folders aren't for players to write.
// They lie among the player's data, which is searched first, and count until an upgrade of the game
// brings another version itself.
namespace NewerVersions {

// Before the newer version is put in its place.
void Remember(const std::string& installed, const std::string& newer);
// For the start of the game, before it reads any of them.
void DropOutdated();

// What gifts have brought is in the same list, as long as no upgrade of the game has laid a file of
// its own there. The game can do without it, and so with less than was in it.
void RememberGift(const std::string& file, std::string_view content);
bool IsGift(const std::string& file);

}  // namespace NewerVersions
