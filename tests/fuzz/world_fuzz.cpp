#include <cstdint>
#include <optional>
#include <sstream>
#include <string>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "foundation/catalogue.h"
#include "map/map.h"
#include "script/orderiser.h"
#include "script/scriptorium.h"
#include "support/opened_archive.h"
#include "world/world.h"

// Damages a saved world, reads it back and lets it go on. Each four bytes are a place in the saved
// bytes and what is written there.

namespace {

std::optional<OpenedArchive> saved;

void SaveWorld() {
    World world;
    const int place = Map::Current()->AddMetaRoom(0, 0, 1000, 500, "");
    Map::Current()->AddRoom(place, 0, 500, 0, 0, 500, 500);
    Map::Current()->AddRoom(place, 500, 1000, 0, 0, 500, 400);
    const ScriptHandle script =
        Orderiser().OrderFromVXS("loop addv ov00 1 wait 2 mesg writ targ 1 ever");
    script->classifier = Classifier(1, 1, 1, 9);
    Scriptorium::Current()->InstallScript(script);
    for (int i = 0; i < 3; ++i) {
        Agent* agent = new Agent;
        agent->classifier = Classifier(1, 1, 1);
        agent->SetWidth(20);
        agent->SetHeight(20);
        agent->MoveTo({100.0f + 300 * float(i), 100});
        agent->notYetPlaced = false;
        agent->attributes = 199;
        AgentManager::Instance().AddAgent(agent);
        agent->ExecuteOwnEvent(9);
    }
    world.WriteMessage(nullptr, nullptr, 1, VEXOVar("text"), VEXOVar(2.5f), 100);
    std::ostringstream stream;
    VivarionsArchive archive(stream, 66);
    world.Write(archive);
    archive.Finish();
    saved.emplace(stream.str());
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    Catalogue::Instance().Load({SOURCE_DIR "/content/starter/Catalogue"}, "en");
    SaveWorld();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    OpenedArchive damaged = *saved;
    for (std::size_t i = 0; i + 3 < size; i += 4) {
        const std::size_t place = std::size_t(data[i]) << 16 | data[i + 1] << 8 | data[i + 2];
        damaged.Damage(place, static_cast<char>(data[i + 3]));
    }
    const std::string bytes = damaged.Close();
    World world;
    std::istringstream stream(bytes);
    try {
        VivarionsArchive archive(stream);
        try {
            world.Read(archive, int(bytes.size()));
            for (int tick = 0; tick < 5; ++tick) {
                AgentManager::Instance().Update();
                world.DeliverMessages();
            }
        } catch (const std::exception&) {
            AgentManager::Instance().DiscardReadAgents(archive);
        }
    } catch (const BasicException&) {
        // The damage is in the first bytes already.
    }
    return 0;
}
