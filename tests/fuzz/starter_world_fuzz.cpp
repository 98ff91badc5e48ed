#include <cstdint>
#include <cstring>
#include <vector>

#include "fuzz/started_game.h"

// Damages the saved world of the starter game, lets it go on, saves it and loads it again. Each
// five bytes are a place and a value.

namespace {

const StartedGame* game = nullptr;
std::vector<std::uint32_t> places;

bool GoOn(std::string& bytes) {
    World world;
    if (!game->Restore(world, bytes)) return false;
    game->Tick(4);
    std::ostringstream again;
    VivarionsArchive writer(again, VivarionsArchive::currentVersion);
    if (!world.Write(writer)) return false;
    writer.Finish();
    bytes = again.str();
    return true;
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    static const StartedGame started;
    game = &started;
    // Most of it are rates of the rooms, which repeat themselves every few bytes.
    const std::string& values = started.saved->values;
    for (std::uint32_t i = OpenedArchive::versionSize; i + 40 < values.size(); ++i) {
        if (std::memcmp(&values[i], &values[i + 16], 24) != 0) places.push_back(i);
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr std::int32_t numbers[] = {
        -1,      0,       1,  2,   0x7fffffff, INT32_MIN,  0x7fc00000, 0x7f800000,
        0x10000, 1000000, -2, 100, 255,        0x3f800000, 4,          5};
    OpenedArchive damaged = *game->saved;
    for (std::size_t i = 0; i + 4 < size; i += 5) {
        const std::uint32_t choice = data[i] << 16 | data[i + 1] << 8 | data[i + 2];
        char* const place = &damaged.values[places[choice % places.size()]];
        if (data[i + 3] & 1) {
            std::memcpy(place, &numbers[data[i + 4] % 16], sizeof numbers[0]);
        } else {
            *place = static_cast<char>(data[i + 4]);
        }
    }
    std::string bytes = damaged.Close();
    try {
        if (GoOn(bytes)) GoOn(bytes);
    } catch (const std::exception&) {
        // A script or the archive has noticed.
    }
    return 0;
}
