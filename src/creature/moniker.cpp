#include "creature/moniker.h"

#include <array>
#include <chrono>
#include <random>

#include "agents/agent_manager.h"
#include "display/input_event_queue.h"
#include "foundation/app_state.h"
#include "foundation/log.h"
#include "foundation/md5.h"
#include "foundation/random.h"
#include "world/world.h"

namespace {

constexpr std::string_view alphabet = "abcdefghjklmnpqrstuvwxyz23456789";
static_assert(alphabet.size() == 32);

// How many random bytes go in is random too.
void AddRandomBytes(Md5& digest) {
    for (std::int32_t count = 0; count < 200 + RandomGenerator::Below(101); ++count)
        digest.AddValue(static_cast<std::uint8_t>(RandomGenerator::Next() >> 24));
}

}  // namespace

std::string GenerateMonikerCode(std::string_view first, std::string_view second) {
    Md5 digest;
    digest.Add(first.data(), first.size());
    digest.Add(second.data(), second.size());
    const std::string header = ErrorReport::Header();
    digest.Add(header.data(), header.size());
    digest.AddValue(AgentManager::Instance().GetAgentCount());
    digest.AddValue(appState.tickCount);
    if (const World* world = World::Current()) digest.AddValue(world->GetTick());
    digest.AddValue(inputEventQueue.GetMousePosition());
    digest.AddValue(appState.tickDurations);
    AddRandomBytes(digest);
    digest.AddValue(std::chrono::steady_clock::now().time_since_epoch().count());
    std::random_device system;
    const std::array<std::uint32_t, 4> unique{system(), system(), system(), system()};
    digest.AddValue(unique);

    std::string code;
    for (const std::uint32_t word : digest.Finish()) {
        if (!code.empty()) code += '-';
        for (int i = 0; i < 5; ++i)
            code += alphabet[word >> (5 * i) & 31];
    }
    return code;
}
