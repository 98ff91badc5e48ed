#include <SDL3/SDL.h>
#include <unistd.h>

#include <clocale>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

#include "agents/agent_manager.h"
#include "app/app.h"
#include "app/config_start.h"
#include "foundation/archive.h"
#include "foundation/directory_manager.h"
#include "support/opened_archive.h"
#include "world/world.h"

// Damages the saved world of the starter game, lets it go on, saves it and loads it again. Run it
// in a copy of the game's folder, with SDL_VIDEO_DRIVER=dummy. Each five bytes are a place and a
// value.

namespace {

std::optional<OpenedArchive> saved;
std::vector<std::uint32_t> places;

bool GoOn(std::string& bytes) {
    World world;
    world.SetName("Startup");
    std::istringstream stream(bytes);
    VivarionsArchive archive(stream);
    try {
        if (!world.Read(archive, int(bytes.size()))) return false;
    } catch (const std::exception&) {
        AgentManager::Instance().DiscardReadAgents(archive);
        return false;
    }
    for (int tick = 0; tick < 4; ++tick) {
        AgentManager::Instance().Update();
        world.DeliverMessages();
        world.AdvanceTime();
    }
    std::ostringstream again;
    VivarionsArchive writer(again, VivarionsArchive::currentVersion);
    if (!world.Write(writer)) return false;
    writer.Finish();
    bytes = again.str();
    return true;
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    std::setlocale(LC_NUMERIC, "C");
    if (!InitInstance() || !DirectoryManager::ReadFromConfigurationFiles() ||
        !App::InitLocalisation() || !SDL_Init(SDL_INIT_VIDEO) || !App::Init()) {
        std::abort();
    }
    for (int tick = 0; tick < 30; ++tick)
        App::UpdateApp();
    VivarionsArchive::SetCompressionLevel(0);
    std::ostringstream stream;
    VivarionsArchive archive(stream, VivarionsArchive::currentVersion);
    World::Current()->Write(archive);
    archive.Finish();
    saved.emplace(stream.str());
    App::CloseWorld();
    // Most of it are rates of the rooms, which repeat themselves every few bytes.
    const std::string& values = saved->values;
    for (std::uint32_t i = OpenedArchive::versionSize; i + 40 < values.size(); ++i) {
        if (std::memcmp(&values[i], &values[i + 16], 24) != 0) places.push_back(i);
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr std::int32_t numbers[] = {
        -1,      0,       1,  2,   0x7fffffff, INT32_MIN,  0x7fc00000, 0x7f800000,
        0x10000, 1000000, -2, 100, 255,        0x3f800000, 4,          5};
    OpenedArchive damaged = *saved;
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
