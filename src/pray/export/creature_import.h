#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "foundation/agent_handle.h"
#include "heredity/history.h"

// Lets in a creature that an export has written, here or in the world of a stranger. It is the one
// that left, if this world has no other by its moniker and knows the same past; else it becomes a
// clone with a moniker of its own, so that nobody is ever here twice.

enum class ImportResult : std::int32_t { itself = 0, clone = 1, unknown = 2, failed = 4 };

// What would become of the creature with this chunk.
ImportResult TestCreatureImport(const std::string& chunk);

// Lets it in, still without a place. The file goes last: into the world's porch, from where it
// comes back if the world isn't saved. Creatures of the network always take it along. A file that
// proves broken is moved away.
ImportResult ImportCreature(const std::string& chunk, bool keepFile, AgentHandle& creature);

// Throws a BasicException unless the creature with this chunk could be let in from this file.
void RequireImportable(const std::string& chunk, const std::string& path);

// The lives of those who are in a file: each creature's, then its unborn child's. Empty when there
// is no creature in it, or it is damaged.
std::vector<CreatureHistory> ReadTravellers(const std::string& path);
