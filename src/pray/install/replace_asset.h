#pragma once

#include <cstdint>
#include <string>

#include "pray/pray_manager.h"

// Puts a file from a PRAY file into the game while it runs. Whoever shows the old one is given the
// new one, and when that can't be, the new one waits for the next start.

struct AssetFile {
    std::string name;           // of the chunk that holds it
    std::int32_t kind;          // of the folder that it belongs into
    std::string present;        // the whole path of the version in use; empty when there is none
    std::string target;         // that of the new one, often the same
    std::string preferredPray;  // where the chunk is taken from, if several files have one
};

// What an install writes: pictures get the colours of the display, whatever they came with.
PrayChunkData GetNewContent(const AssetFile& asset);

// True when the file is in place, or will be after the next start, or the old one has more in it.
// False for a damaged picture, for texts that don't fit with those of the game, for any damaged
// file in place of a good one, and when the disk has no room.
bool ReplaceAsset(const AssetFile& asset);

// While one lives, what many files need only once is put off to its end. They come with this agent.
class InstallBatch {
public:
    explicit InstallBatch(const std::string& agent);
    ~InstallBatch();
    InstallBatch(const InstallBatch&) = delete;
    InstallBatch& operator=(const InstallBatch&) = delete;
};

// The sizes of the frames of a BMP stand in a file beside it.
std::string GetHeaderName(const std::string& picture);
bool HasHeader(const std::string& name, std::int32_t kind);
