#pragma once

#include <cstdint>
#include <string>

// Where scripts keep their files: the journal of the world for 0, of the world that another script
// has named for 2, else of the game. Empty when there is no such folder.
std::string GetJournalFolder(std::int32_t selector);
