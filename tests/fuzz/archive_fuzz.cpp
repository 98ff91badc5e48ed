/*
 * Reads one input as an archive of up to a hundred objects, stopping at the first exception. Its
 * first byte holds switches: bit 0 wraps the rest with Pack behind the header, bit 1 goes to the
 * archive's constructor and bit 2 sets the cut-out export mode. Agents that were read are
 * discarded while the archive and the world still exist.
 */
#include <zlib.h>

#include <cstdint>
#include <sstream>
#include <string>

#include "agents/agent_manager.h"
#include "foundation/archive.h"
#include "foundation/catalogue.h"
#include "world/world.h"

// Reads bytes as an archive: as they are, or packed and behind a good header, where they name
// objects of any class and their members.

namespace {

constexpr char header[] =
    "Vivarions Quintarix Engine - Archived information file. zLib 1.13 compressed.\x1A\x04";

std::string Pack(const std::uint8_t* data, std::size_t size) {
    std::string packed(compressBound(size), '\0');
    uLongf length = packed.size();
    // Level 0 stores without compressing, so the input's bytes keep their values inside the zlib
    // stream.
    compress2(reinterpret_cast<Bytef*>(packed.data()), &length, data, size, 0);
    packed.resize(length);
    return packed;
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    Catalogue::Instance().Load({SOURCE_DIR "/content/starter/Catalogue"}, "en");
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size < 2) return 0;
    const int choice = data[0];
    ++data;
    --size;
    // The minus one leaves out the terminating null that sizeof counts.
    const std::string bytes = choice & 1 ? std::string(header, sizeof header - 1) + Pack(data, size)
                                         : std::string(reinterpret_cast<const char*>(data), size);
    World world;
    std::istringstream stream(bytes);
    try {
        VivarionsArchive archive(stream, (choice & 2) != 0);
        if (choice & 4) archive.SetExportMode(VivarionsArchive::ExportMode::CutOut);
        try {
            for (int i = 0; i < 100; ++i)
                archive.ReadOthersObject<PersistentObject>();
        } catch (const std::exception&) {
        }
        // Reached after a failed read too, because the inner catch ends only the loop.
        AgentManager::Instance().DiscardReadAgents(archive);
    } catch (const std::exception&) {
    }
    return 0;
}
