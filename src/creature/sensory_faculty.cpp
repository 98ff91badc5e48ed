#include "creature/sensory_faculty.h"

#include <cmath>

#include "agents/agent.h"
#include "agents/agent_categories.h"
#include "agents/agent_manager.h"
#include "agents/agent_spatial_index.h"
#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain.h"
#include "creature/creature.h"
#include "creature/kinship.h"
#include "creature/life_faculty.h"
#include "creature/music_faculty.h"
#include "foundation/catalogue.h"
#include "foundation/numbers.h"
#include "heredity/genome.h"
#include "map/map.h"
#include "world/world.h"

SensoryFaculty::Standpoint SensoryFaculty::standpoint;
std::vector<NearAgent> SensoryFaculty::nearAgents;
std::vector<std::vector<const NearAgent*>> SensoryFaculty::nearByCategory;
std::vector<Agent*> SensoryFaculty::seenAgents;

SensoryFaculty::SensoryFaculty() {
    const Catalogue& catalogue = Catalogue::Instance();
    constexpr const char* tag = "drive_chemical_numbers";
    const std::int32_t count = catalogue.GetCount(tag);
    for (std::int32_t drive = 0; drive < count; ++drive)
        driveChemicals.push_back(ToInt32(catalogue.Get(tag, drive)));
    FitCategories();
}

void SensoryFaculty::ReleaseReferences() {
    agentsInMind.clear();
    acquaintances.clear();
    for (Stimulus& row : stimulusTable)
        row.from = row.to = nullptr;
}

Agent& SensoryFaculty::GetSelf() const {
    return agent->GetSelfHandle().GetAgentReference();
}

float SensoryFaculty::GetWidthBetween(const Agent& other) const {
    return std::abs(Map::Current()->ShortestDeltaX(agent->GetCentre(), other.GetCentre(),
                                                   agent->GetPosition().x, other.GetPosition().x));
}

// No part of the agent is less far away, left or right. This needs no look at the agent itself.
float SensoryFaculty::GetLeastWidthTo(const NearAgent& near) {
    constexpr float rounding = 1;
    float apart = std::abs(near.centre.x - standpoint.x);
    if (standpoint.ringWidth > 0) apart = std::min(apart, std::abs(standpoint.ringWidth - apart));
    return apart - near.halfWidth - standpoint.halfWidth - rounding;
}

// ---- Updates ------------------------------------------------------------------------------------

void SensoryFaculty::Update() {
    for (Acquaintance& known : acquaintances)
        known.agent.IsValid();  // drops the dead
    if (creature->GetLifeFaculty().GetState() != LifeFaculty::alert) return;
    TakeStandpoint();
    AgentManager::Instance().CollectNearAgents(GetSelf(), nearAgents);
    if (creature->GetBrain().enabled) FeelSituation();
    LookAtIt();
    FeelDrives();
    Smell();
    LoseSightOfAcquaintances();
    SortNearAgents();
    ChooseAgentsInMind();
    for (std::int32_t category = 0; std::cmp_less(category, agentsInMind.size()); ++category) {
        if (agentsInMind[static_cast<std::size_t>(category)].IsValid())
            AddDirectionInputs(category);
    }
    introducedThisUpdate = false;
}

void SensoryFaculty::TakeStandpoint() const {
    const Map& map = *Map::Current();
    const Vector2 centre = agent->GetCentre();
    const MetaRoom* const around = map.GetMetaRoom(map.GetMetaRoomIDForPoint(centre));
    standpoint = {centre.x, agent->GetWidth() / 2, around && around->wraps ? around->width : 0};
}

// Many brains have no lobes for this or for the details of what the creature looks at: then nobody
// needs to find out.
void SensoryFaculty::FeelSituation() {
    Lobe& lobe = creature->GetBrain().GetLobeFromToken("situ");
    if (lobe.GetNeuronCount() == 0) return;
    const LifeFaculty& life = creature->GetLifeFaculty();
    const float range = agent->GetRange();
    const float mate = FindNearestMate();
    const float feelings[] = {
        static_cast<float>(life.GetStage()) / 7,
        agent->GetCarrier().IsLive() ? 1.0f : 0.0f,
        agent->GetCarried().IsLive() ? 1.0f : 0.0f,
        agent->GetMovementState() == Movement::carried ? 1.0f : 0.0f,
        agent->IsAtRest() ? 0.0f : 1.0f,
        mate < range ? (range - mate) / range : 0.0f,
        creature->GetMusicFaculty().CalculateMood(),
        creature->GetDriveLevel(Drives::fear),
        agent->GetSelfHandle() == World::Current()->GetSelectedCreature() ? 1.0f : 0.0f};
    std::int32_t neuron = 0;
    for (const float feeling : feelings)
        lobe.AddInput(neuron++, feeling);
}

// How far away the next creature of the other sex and the same genus is.
float SensoryFaculty::FindNearestMate() const {
    const std::int32_t wanted =
        creature->GetLifeFaculty().sex == Sex::male ? Sex::female : Sex::male;
    const std::int32_t genus = agent->GetGenus();
    float best = agent->GetRange() + 1;
    for (const NearAgent& near : nearAgents) {
        if (!near.isCreature || (genus != 0 && !std::cmp_equal(near.type.genus, genus))) continue;
        if (GetLeastWidthTo(near) >= best) continue;
        Creature& other = static_cast<Creature&>(*near.agent);
        const float distance = GetWidthBetween(other);
        if (distance < best && other.GetLifeFaculty().sex == wanted && agent->CanSee(&other))
            best = distance;
    }
    return best;
}

// What it looks at: each detail has a neuron of its own.
void SensoryFaculty::LookAtIt() {
    enum Detail : std::int32_t {
        isCarriedByMe,
        isCarriedByOther,
        nearness,
        isCreature,
        isMySibling,
        isMyParent,
        isMyChild,
        isOfOtherSex,
        size,
        smell,
        isMoving
    };
    const AgentHandle it = creature->GetItAgent();
    Lobe& lobe = creature->GetBrain().GetLobeFromToken("detl");
    if (!it.IsLive() || lobe.GetNeuronCount() == 0) return;
    Agent& seen = it.GetAgentReference();
    constexpr float near = 128;
    const float distance = GetWidthBetween(seen);
    if (distance < near) lobe.AddInput(nearness, (255 - 2 * distance) / 255);
    if (seen.GetMovementState() == Movement::carried) {
        lobe.AddInput(
            seen.GetCarrier() == agent->GetSelfHandle() ? isCarriedByMe : isCarriedByOther, 1);
    }
    lobe.AddInput(size, (seen.GetWidth() + seen.GetHeight()) / 500);
    lobe.AddInput(smell, seen.GetEmissionAmount());
    if (!seen.IsAtRest()) lobe.AddInput(isMoving, 1);
    if (!seen.HasType(creatureAgentBit)) return;

    const CreatureFacultyInterface& other = static_cast<Creature&>(seen);
    lobe.AddInput(isCreature, 1);
    if (IsParentOf(other, *creature)) lobe.AddInput(isMyParent, 1);
    if (IsParentOf(*creature, other)) lobe.AddInput(isMyChild, 1);
    if (AreSiblings(other, *creature)) lobe.AddInput(isMySibling, 1);
    const Classifier& own = agent->GetClassifier();
    const Classifier& its = seen.GetClassifier();
    if (its.family == own.family && its.genus == own.genus && its.species != own.species) {
        lobe.AddInput(isOfOtherSex, 1);
    }
}

void SensoryFaculty::FeelDrives() {
    Lobe& lobe = creature->GetBrain().GetLobeFromToken("driv");
    for (std::int32_t drive = 0; drive < CreatureFacultyInterface::driveCount; ++drive)
        lobe.AddInput(drive, creature->GetDriveLevel(drive));
}

// ---- Smells -------------------------------------------------------------------------------------

// Smells are both chemicals and what the brain takes for agents of some category.
void SensoryFaculty::Smell() {
    const std::int32_t room = FindRoomUnderFoot();
    if (room < 0) return;
    const Map& map = *Map::Current();
    const Agent& self = GetSelf();
    const std::int32_t ownCategory = GetCategoryIdOfAgent(agent->GetSelfHandle());
    Biochemistry& chemistry = creature->GetBiochemistry();
    Lobe& lobe = creature->GetBrain().GetLobeFromToken("smel");
    const CreatureMonitor::SourceScope source(monitor, {ChemicalChangeSource::smell});
    for (std::int32_t ca = 0; ca < Chemicals::smellCount; ++ca) {
        float value = 0;
        map.GetRoomCA(room, ca, value);
        chemistry.SetLevel(Chemicals::firstSmell + ca, value);
        const std::int32_t category = AgentManager::Instance().caCategories[std::size_t(ca)];
        if (category < 0) continue;
        // Nobody smells himself.
        std::int32_t ownRoom = -1;
        if (category == ownCategory && GetSelf().FindCurrentRoom(ownRoom)) {
            map.GetRoomCAWithoutEmitter(ownRoom, self.emission.ca, self.emission.amount, value);
        }
        lobe.AddInput(category, value);
    }
}

std::int32_t SensoryFaculty::FindRoomUnderFoot() const {
    const Map& map = *Map::Current();
    const Vector2 foot = creature->GetFootPoint();
    const std::int32_t metaRoom = map.GetMetaRoomIDForPoint(agent->GetCentre());
    const MetaRoom* around = map.GetMetaRoom(metaRoom);
    return around && around->wraps ? map.GetRoomIDForPointInMetaRoom(metaRoom, foot)
                                   : map.GetRoomIDForPoint(foot);
}

// ---- Saving -------------------------------------------------------------------------------------

namespace {

// In the archive each member of the acquaintances stands in a list of its own.
template <class Record, class Member, class Each>
void DescribeColumn(Record& r, std::vector<SensoryFaculty::Acquaintance>& list,
                    Member SensoryFaculty::Acquaintance::*member, Each each) {
    auto count = static_cast<std::int32_t>(list.size());
    r.Int(count);
    for (std::int32_t i = 0; i < count; ++i) {
        if (std::cmp_equal(i, list.size())) list.emplace_back();
        each(list[static_cast<std::size_t>(i)].*member);
    }
}

}  // namespace

template <class Record>
void SensoryFaculty::DescribeMemory(Record& r) {
    for (AgentHandle& inMind : agentsInMind)
        r.Value(inMind);
    for (Stimulus& row : stimulusTable)
        row.Describe(r);
    DescribeColumn(r, acquaintances, &Acquaintance::agent, [&](auto& known) { r.Value(known); });
    DescribeColumn(r, acquaintances, &Acquaintance::name, [&](auto& name) { r.Text(name); });
    DescribeColumn(r, acquaintances, &Acquaintance::age, [&](auto& age) { r.Int(age); });
    r.Int(introducedThisUpdate);
    r.Since(ArchiveVersion::CategoryAlgorithms)
        .List(categoryAlgorithms, [](Record& each, auto& choice) { each.Int(choice); });
}

// The number of categories isn't there: a creature has to be read with those that it was saved
// with. With others, its record makes no sense from somewhere on.
template <class Record>
void SensoryFaculty::Describe(Record& r) {
    DescribeFaculty(r);
    if constexpr (Record::Reading()) {
        std::string reason;
        try {
            DescribeMemory(r);
        } catch (const BasicException& error) {
            reason = std::string(": ") + error.what();
        }
        if (!reason.empty() || categoryAlgorithms.size() != agentsInMind.size()) {
            throw VivarionsArchive::Exception(
                "A creature in the archive is damaged, or knows other categories of agents than "
                "the catalogue" +
                reason);
        }
    } else {
        DescribeMemory(r);
    }
}
PERSISTENT_RECORD(SensoryFaculty)
