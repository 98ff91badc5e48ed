#include "heredity/moniker.h"

#include <array>
#include <chrono>
#include <random>

#include "agents/agent_manager.h"
#include "display/input_event_queue.h"
#include "foundation/catalogue.h"
#include "foundation/game_time.h"
#include "foundation/log.h"
#include "foundation/md5.h"
#include "foundation/numbers.h"
#include "foundation/random.h"
#include "heredity/genome.h"
#include "platform/paths.h"
#include "platform/system_text.h"
#include "world/world.h"

namespace {

constexpr std::string_view alphabet = "abcdefghjklmnpqrstuvwxyz23456789";
static_assert(alphabet.size() == 32);

// How many random bytes go in is random too.
void AddRandomBytes(Md5& digest) {
    for (std::int32_t count = 0; count < 200 + RandomGenerator::Below(101); ++count)
        digest.AddValue(static_cast<std::uint8_t>(RandomGenerator::Next() >> 24));
}

// Genomes hold the monikers of the parents, and these words would end a gene there.
bool HoldsGeneMarker(const std::string& text) {
    return text.find("gene") != std::string::npos || text.find("gend") != std::string::npos;
}

std::string ChooseFriendlyName(std::uint8_t genus) {
    const Catalogue& catalogue = Catalogue::Instance();
    std::string tag = "Moniker Friendly Names " + std::to_string(genus + 1);
    if (catalogue.FindTag(tag).value_or(0) == 0) tag = "Moniker Friendly Names";
    const std::string name = catalogue.Get(tag, RandomGenerator::Below(catalogue.GetCount(tag)));
    const std::string filled = (name + name + name + name + "xxxx").substr(0, 4);
    return HoldsGeneMarker(filled) || !IsPlainName(filled) ? "xxxx" : filled;
}

std::int64_t GenerationOf(const std::string& moniker) {
    return std::max(0, ToInt32(moniker));
}

std::string ZeroPadded(std::int64_t number) {
    const std::string digits = std::to_string(number);
    return std::string(3 - std::min<std::size_t>(3, digits.size()), '0') + digits;
}

}  // namespace

std::string GenerateMoniker(const std::string& firstParent, const std::string& secondParent,
                            std::uint8_t genus) {
    const bool isClone = !firstParent.empty() && secondParent.empty();
    const std::int64_t generation =
        isClone ? GenerationOf(firstParent)
                : std::max(GenerationOf(firstParent), GenerationOf(secondParent)) + 1;
    std::string moniker;
    do {
        const std::string name = ChooseFriendlyName(genus);
        moniker = ZeroPadded(generation) + "-" + name + "-" +
                  GenerateMonikerCode(firstParent, secondParent);
    } while (HoldsGeneMarker(moniker) || GetFileStamp(GetNewGenomePath(moniker)) != FileStamp());
    return moniker;
}

std::string GetNewGenomePath(const std::string& moniker) {
    const std::string name = moniker + ".gen";
    std::string folder;
    if (!IsPlainName(name) ||
        !DirectoryManager::GetWorldDirectoryFor(DirectoryKind::Genetics, folder, true)) {
        return ResolvePath(Genome::FileNameFromMoniker(moniker));
    }
    return ResolvePath(folder) + ToUtf8(name);
}

std::string GenerateMonikerCode(std::string_view first, std::string_view second) {
    Md5 digest;
    digest.Add(first.data(), first.size());
    digest.Add(second.data(), second.size());
    const std::string header = ErrorReport::Header();
    digest.Add(header.data(), header.size());
    digest.AddValue(AgentManager::Instance().GetAgentCount());
    digest.AddValue(gameTime.tickCount);
    if (const World* world = World::Current()) digest.AddValue(world->GetTick());
    digest.AddValue(inputEventQueue.GetMousePosition());
    digest.AddValue(gameTime.tickDurations);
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
