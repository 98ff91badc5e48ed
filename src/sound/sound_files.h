#pragma once

#include <string>

#include "foundation/file_path.h"

// The formats of the Sounds folder, by the endings of their files.
namespace SoundEnding {
constexpr const char* wave = "wav";
constexpr const char* midi = "mid";
constexpr const char* munge = "mng";  // samples, and a script that makes music of them
}  // namespace SoundEnding

// Scripts name a sound without the ending, in any letter case.
inline FilePath FindSoundFile(const std::string& name, const char* ending) {
    return FilePath(LowerCased(name + "." + ending), DirectoryKind::Sounds);
}
