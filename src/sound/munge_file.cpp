#include "sound/munge_file.h"

#include <array>
#include <iostream>

#include "foundation/file_path.h"

namespace {

std::string FindMungeFile(const std::string& name) {
    return FilePath(LowerCased(name), DirectoryKind::Sounds).GetLocation();
}

}  // namespace

MungeFile::MungeFile(const std::string& fileName) : name(fileName) {
    file.Open(FindMungeFile(fileName));
}

bool MungeFile::ReadEntry(std::uint32_t entry, std::string& bytes, std::size_t room) {
    constexpr std::uint64_t indexStart = 4, entrySize = 8;
    std::array<std::int32_t, 2> place{};  // offset and length
    const std::uint64_t position = indexStart + entrySize * entry;
    if (position + entrySize > file.GetSize() || !file.Seek(static_cast<std::uint32_t>(position)) ||
        file.Read(place.data(), entrySize) != entrySize) {
        return false;
    }
    const auto [offset, length] = place;
    if (offset < 0 || length <= 0 || std::int64_t{offset} + length > file.GetSize()) return false;
    const auto size = static_cast<std::size_t>(length);
    bytes.resize(room + size);
    return file.Seek(static_cast<std::uint32_t>(offset)) &&
           file.Read(bytes.data() + room, size) == size;
}

std::string MungeFile::ReadScript() {
    std::string text;
    if (!ReadEntry(0, text, 0)) throw BasicException("There is no music script in " + name);
    // content/art/music.py hides the script with the same two numbers.
    constexpr std::uint8_t firstKey = 0x56, keyStep = 0x49;
    std::uint8_t key = firstKey;
    for (char& c : text) {
        c = static_cast<char>(c ^ key);
        key = static_cast<std::uint8_t>(key + keyStep);
    }
    return text.substr(0, text.find('\0'));
}

std::unique_ptr<SoundWave> MungeFile::LoadSample(std::uint32_t number) {
    constexpr std::size_t missingSize = 16;
    std::string wav;
    if (number == UINT32_MAX || !ReadEntry(number + 1, wav, missingSize)) {
        std::cerr << "Munge index out of range" << std::endl;
        return nullptr;
    }
    const auto riffSize = static_cast<std::uint32_t>(wav.size() - missingSize + 8);
    wav.replace(0, 4, "RIFF");
    for (unsigned i = 0; i < 4; ++i)
        wav[4 + i] = static_cast<char>(riffSize >> (8 * i));
    wav.replace(8, 8, "WAVEfmt ");
    return LoadSound({reinterpret_cast<const std::uint8_t*>(wav.data()), wav.size()});
}
