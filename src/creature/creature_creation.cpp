// Creatures come from a genome, which an egg, a mother or any other agent has carried.

#include <sstream>

#include "agents/agent_manager.h"
#include "creature/creature_agent.h"
#include "creature/skeletal_creature.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "heredity/genome_store.h"
#include "images/picture_names.h"

AgentHandle AgentManager::MakeCreature(CreatureOrigin origin,
                                       const std::function<Creature*(std::uint32_t id)>& makeBody,
                                       const char* context) {
    const std::string moniker =
        origin.geneAgent.GetAgentReference().GetGenomeStore().GetSlot(origin.geneSlot);
    const std::uint32_t id = AllocateUniqueId();
    const auto draw = [](int bits) {
        return static_cast<std::int32_t>(RandomGenerator::Next() >> (32 - bits)) + 1;
    };
    if (origin.sex == 0) origin.sex = draw(1);
    if (origin.variant == 0) origin.variant = draw(3);

    AgentHandle handle;
    try {
        Creature* const creature = makeBody(id);
        handle = creature;
        creature->InitialiseFromGenome(id, origin);
        creature->FinishConstruction();
    } catch (const BasicException&) {
        if (handle.IsValid()) handle.GetAgentReference().Trash();
        throw;
    }
    const std::string& failure = handle.GetAgentReference().constructionError;
    if (!failure.empty()) {
        std::ostringstream report;
        report << "Creature:\nFamily: " << origin.family << " Moniker: " << moniker
               << " Gender: " << origin.sex << " Variant: " << origin.variant << '\n'
               << failure;
        ErrorMessageHandler::NonLocalisable(report.str(), context);
    }
    return handle;
}

AgentHandle AgentManager::CreateCreatureAgent(const CreatureOrigin& origin,
                                              const std::string& gallery, std::int32_t imageCount,
                                              std::int32_t firstImage, std::int32_t plane) {
    const auto makeBody = [&](std::uint32_t id) {
        return new CreatureAgent(id, MakeSpriteFilePath(gallery), imageCount, firstImage, plane);
    };
    return MakeCreature(origin, makeBody, "AgentManager::CreateCreatureAgent");
}

AgentHandle AgentManager::CreateCreature(const CreatureOrigin& origin) {
    return MakeCreature(
        origin, [](std::uint32_t) { return new SkeletalCreature; }, "AgentManager::CreateCreature");
}

// ---- After an install has replaced files --------------------------------------------------------

// What fails in one creature costs only that one.
template <class Visit>
static void VisitSkeletalCreatures(std::vector<AgentHandle> creatures, Visit visit) {
    for (AgentHandle& handle : creatures) {
        if (!handle.IsValid() || !handle.GetAgentReference().HasType(skeletalCreatureBit)) continue;
        try {
            visit(handle.GetSkeletalCreatureReference());
        } catch (const BasicException& error) {
            FlightRecorder::Log(FlightRecorder::Fatal, "%s", error.what());
        }
    }
}

void AgentManager::ReloadBodyPartFileForCreatureAgents(const std::string& file,
                                                       std::int32_t directoryKind) {
    VisitSkeletalCreatures(creatures, [&](SkeletalCreature& creature) {
        if (creature.UsesBodyPartFile(file, directoryKind)) creature.RebuildBody();
    });
}

void AgentManager::ReloadOverlayFileForCreatureAgents(const std::string& file) {
    VisitSkeletalCreatures(creatures, [&](SkeletalCreature& creature) {
        if (creature.UsesOverlayFile(file)) creature.ReloadOverlays();
    });
}
