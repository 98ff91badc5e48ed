#include "creature/creature_agent.h"

#include <cmath>
#include <optional>

#include "agents/agent_categories.h"
#include "agents/script_event.h"
#include "creature/motor_faculty.h"
#include "creature/sensory_faculty.h"
#include "map/map.h"

namespace {

// Takes the smell of an agent out of its room for a while, so that it doesn't follow itself.
class WithdrawnSmell {
public:
    WithdrawnSmell(std::int32_t itsRoom, const Agent::Emission& emission)
        : room(itsRoom), ca(emission.ca), amount(emission.amount) {
        Map::Current()->EmitCA(room, ca, -amount);
    }
    ~WithdrawnSmell() { Map::Current()->EmitCA(room, ca, amount); }
    WithdrawnSmell(const WithdrawnSmell&) = delete;
    WithdrawnSmell& operator=(const WithdrawnSmell&) = delete;

private:
    std::int32_t room;
    std::int32_t ca;
    float amount;
};

}  // namespace

bool CreatureAgent::CanSee(const AgentHandle& other) {
    const Agent& agent = other.GetAgentReference();
    return !agent.TestAttributes(Attribute::invisible) &&
           GetEnclosingClosedVehicle() == agent.GetEnclosingClosedVehicle() &&
           Creature::CanSee(other);
}

float CreatureAgent::DistanceToAgent(const AgentHandle& other) {
    const Agent& agent = other.GetAgentReference();
    const Vector2 from = GetCentre();
    const Vector2 to = agent.GetCentre();
    return std::abs(Map::Current()->ShortestDeltaX(from, to, from.x, to.x)) +
           std::abs(from.y - agent.GetBottomCentre().y);
}

// ---- Approaching --------------------------------------------------------------------------------

// The creature's scripts do the walking. They are told where to go, and what is there.
bool CreatureAgent::ApproachIt(bool towards) {
    const auto call = [this](std::int32_t event) {
        CallScript(event, VEXOVar(itPoint.x), VEXOVar(itPoint.y));
        return true;
    };
    if (itAgent.IsValid()) return !IsNearIt() && call(ScriptEvent::approachIt);

    std::int32_t room = -1;
    if (!FindCurrentRoom(room)) return call(ScriptEvent::approachFailed);
    const BestNeighbour best = FollowSmell(room, towards);
    if (const Room* next = Map::Current()->GetRoom(best.room)) {
        itPoint = next->centre;
    }
    return call(std::int32_t{ScriptEvent::approachFailed} + best.way);
}

BestNeighbour CreatureAgent::FollowSmell(std::int32_t room, bool towards) {
    const std::int32_t category = GetMotorFaculty().attention;
    const std::int32_t ca = SensoryFaculty::FindSmellOfCategory(category);
    if (ca < 0) return {};

    std::optional<WithdrawnSmell> withdrawn;
    if (emission.ca == ca && GetCategoryIdOfAgent(this) == category) {
        withdrawn.emplace(room, emission);
    }
    const Map& map = *Map::Current();
    constexpr auto anyway = Map::Directions::anyAndLinks;
    return towards ? map.GetNeighbourWithHighestCA(room, ca, anyway)
                   : map.GetNeighbourWithLowestCA(room, ca, anyway);
}

// ---- Picture ------------------------------------------------------------------------------------

bool CreatureAgent::SetPose(std::int32_t pose, std::int32_t part) {
    Creature::SetPose(pose, part);
    return true;
}

// Scripts are told of a text that is no animation at all, but not of poses that aren't there.
bool CreatureAgent::SetAnimation(const std::vector<std::uint8_t>& frames, std::int32_t part) {
    constexpr std::uint8_t jump = 255;
    constexpr std::size_t longest = 100;
    const bool malformed = frames.empty() || frames.size() > longest || frames.front() == jump;
    return Creature::SetAnimation(frames, part) || !malformed || !IsValidPart(part);
}

std::string CreatureAgent::GetPartGalleryName(std::int32_t) const {
    std::string name;
    GetGalleryName(name, 0);
    name.erase(0, name.find_last_of("/\\:") + 1);
    return name.substr(0, name.rfind('.'));
}

// ---- Saving -------------------------------------------------------------------------------------

bool CreatureAgent::Write(VivarionsArchive& archive) {
    if (!Creature::Write(archive)) return false;
    WriteFields(archive);
    return true;
}

bool CreatureAgent::Read(VivarionsArchive& archive) {
    if (!Creature::Read(archive)) return false;
    ReadFields(archive);
    return true;
}
REGISTER_PERSISTENT_CLASS(CreatureAgent)
