// The ways of agents that turn, and of those that bump into each other.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "foundation/numbers.h"
#include "map/map.h"

namespace {

constexpr float fullTurn = 2 * std::numbers::pi_v<float>;

}  // namespace

// ---- Turning ------------------------------------------------------------------------------------

float Agent::NormaliseAngle(float angle) {
    if (!std::isfinite(angle)) return 0;
    if (std::abs(angle) > 4 * fullTurn) angle = std::fmod(angle, fullTurn);
    while (angle >= fullTurn)
        angle -= fullTurn;
    while (angle < 0)
        angle += fullTurn;
    return angle < fullTurn ? angle : 0;
}

Vector2 Agent::HeadingOf(float angle) {
    return {std::sin(angle), -std::cos(angle)};
}

void Agent::Rotate() {
    Motion& m = motion;
    const float turned = m.angle + m.angularVelocity;
    m.angle = NormaliseAngle(turned);
    m.heading = HeadingOf(turned);
    // It slows down the short way round.
    const float way =
        m.angularVelocity <= fullTurn / 2 ? m.angularVelocity : m.angularVelocity - fullTurn;
    const float damped = way * (1 - m.angularDamping);
    m.angularVector = HeadingOf(damped);
    m.angularVelocity = NormaliseAngle(damped);
    m.forwardSpeed *= 1 - m.forwardDamping;
    m.sidewaysSpeed *= 1 - m.sidewaysDamping;
    velocity = {m.forwardSpeed * m.heading.x + m.sidewaysSpeed * m.heading.y,
                m.forwardSpeed * m.heading.y - m.sidewaysSpeed * m.heading.x};
    if (TestAttributes(Attribute::rotatable) || m.angle != 0 || m.angularVelocity != 0) {
        ShowDirection();
    }
}

// There are pictures for every direction. The pose stays the same.
void Agent::ShowDirection() {
    const Motion& m = motion;
    const std::int64_t picture =
        TruncToInt32(static_cast<float>(m.rotations) * (m.angle / fullTurn) + 0.5f);
    const std::int32_t base = picture == m.rotations ? 0 : ToInt32(picture * m.spritesPerRotation);
    const std::int32_t before = GetBase(0);
    if (before < 0 || before == base) return;  // creatures with a body have none
    const std::int32_t pose = GetPose(0);
    if (SetBase(base, 0) && IsAnimationOver(0)) SetPose(pose, 0);
}

// ---- Bumping into each other --------------------------------------------------------------------

// The presence is a circle that stands on the bottom of the agent's box.
Vector2 Agent::GetPresenceCentre() const {
    return {position.x + width / 2, position.y + height - std::min(width, height) / 2};
}

void Agent::RefreshPresence() {
    Motion& m = motion;
    m.radius = std::min(width, height) / 2;
    m.centre = GetPresenceCentre();
    m.forwardSpeed = velocity.Dot(m.heading);
    m.sidewaysSpeed = velocity.Cross(m.heading);
    AgentManager::Instance().PresenceMoved(*this);
}

// What turns is driven by its speeds, which would bring back its old velocity.
void Agent::StartMoving() {
    atRest = false;
    if (TestAttributes(Attribute::rotatable | Attribute::presence)) RefreshPresence();
}

void Agent::BumpIntoOthers(Vector2 from) {
    const AgentHandle self = this;
    const Map& map = *Map::Current();
    const std::int32_t metaRoom = GetMetaRoomID();
    const bool wraps = metaRoom >= 0 && map.GetMetaRoom(metaRoom)->wraps;
    if (wraps) from.x = motion.centre.x + map.GetWrappedDeltaX(metaRoom, motion.centre.x, from.x);

    const AgentManager& manager = AgentManager::Instance();
    std::uint64_t before = UINT64_MAX;
    while (Agent* const other = manager.FindPresence(*this, before, wraps)) {
        before = other->serial;
        Vector2 centre = other->motion.centre;
        if (wraps) {
            if (map.GetMetaRoomIDForPoint(other->GetCentre()) != metaRoom) continue;
            centre.x = motion.centre.x + map.GetWrappedDeltaX(metaRoom, motion.centre.x, centre.x);
        }
        const float reach = motion.radius + other->motion.radius;
        if (aerodynamicFactor == 0 || !((motion.centre - centre).SquaredLength() < reach * reach)) {
            continue;
        }
        BumpInto(*other, centre, from);
        other->RefreshPresence();  // its next turn starts from its speeds
        WrapIntoMetaRoom(metaRoom);
        RefreshPresence();
        // Who leans on another one bumps into him at every tick, however long his script takes.
        if (!CanCallScript()) continue;
        CallScript(ScriptEvent::impact, VEXOVar(AgentHandle(other)), VEXOVar::NoParameter);
        if (!self.IsLive()) return;
    }
}

void Agent::BumpInto(Agent& other, Vector2 otherCentre, Vector2 from) {
    const Vector2 way = motion.centre - from;
    const float length = way.SquaredLength();
    const float reach = motion.radius + other.motion.radius;
    Vector2 contact = motion.centre;
    if (length != 0) {
        // Where on its way it touched the other; where it is now, if it never did.
        const Vector2 apart = from - otherCentre;
        const float half = apart.Dot(way);
        const float root = half * half - length * (apart.SquaredLength() - reach * reach);
        if (root >= 0) contact = from + way * ((-half - std::sqrt(root)) / length);
    }
    const Vector2 gap = otherCentre - contact;
    const float distance = gap.Length();
    const Vector2 normal = distance > 0 ? gap * (1 / distance) : Vector2{0, -1};
    const Vector2 tangent{normal.y, -normal.x};
    const float own = velocity.Dot(normal);
    const float others = other.velocity.Dot(normal);
    const bool parting = length != 0 && own <= 0 && others >= 0;
    if (!parting) {
        const float share = std::abs(other.aerodynamicFactor - aerodynamicFactor);
        const float ownAlong = velocity.Dot(tangent);
        const float othersAlong = other.velocity.Dot(tangent);
        velocity = normal * ((others * (1 - share) - own * share) * elasticityFactor) +
                   tangent * (ownAlong * frictionFactor);
        other.velocity = normal * ((own * (1 - share) - others * share) * other.elasticityFactor) +
                         tangent * (othersAlong * other.frictionFactor);
        // Those who only lean on each other go on resting.
        for (Agent* const pushed : {this, &other})
            if (!(pushed->velocity == Vector2{})) pushed->EndRest();
    }
    // Those that began inside each other may have no room where they would only touch.
    const Vector2 corner{contact.x - width / 2, contact.y - height + motion.radius};
    const bool returns = !parting && length != 0 && TestMoveTo(corner, false);
    MoveTo(returns ? corner : position);
}
