#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "foundation/file.h"
#include "sound/sound_wave.h"

// A file of generated music: a script, and the samples that it plays. Behind four free bytes stand
// the place and the length of the script, then those of each sample. The script is hidden from a
// casual eye; the samples are WAV files without their first 16 bytes.
class MungeFile {
public:
    // A file of the Sounds folder. Throws File::FileException when it can't be opened.
    explicit MungeFile(const std::string& name);

    const std::string& GetName() const { return name; }
    // Throws BasicException when there is no script in the file.
    std::string ReadScript();
    // Null, and standard error is told why, when the file has no such sample.
    std::unique_ptr<SoundWave> LoadSample(std::uint32_t number);

private:
    // The bytes that an entry of the index stands for. False when they don't lie in the file.
    bool ReadEntry(std::uint32_t entry, std::string& bytes, std::size_t room);

    std::string name;
    File file;
};
