#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

class Creature;

// A creature leaves its world in a PRAY file of its own: itself, its genomes with their histories
// and photographs, and what scripts may want to know before they let it in again.

struct CreatureExport {
    // Of the chunk with which it is found again. The usual one is "EXPC".
    std::string type;
    std::string path;
    // To another player; that needs somebody who has logged in.
    bool toNetwork = false;
    // It stays when its file would be longer.
    std::size_t largestFile = SIZE_MAX;
    // With what older engines can't read.
    bool extended = false;
    // It goes at the end of its update instead of at once: its own script asks for it.
    bool byItself = false;
};

enum class ExportResult : std::int32_t { written = 0, alreadyOnDisk = 1, nobodyLoggedIn = 2 };

// The creature goes last, when its file is complete and safe on the disk. If anything fails before,
// it throws, and everything is as it was.
ExportResult ExportCreature(Creature& creature, const CreatureExport& order);

// What the names of all chunks of an export have behind the moniker.
std::string GetExportSuffix(const std::string& type);
