// The player leads a creature by the hand. It doesn't think for itself then, and walks where the
// pointer is.

#include <algorithm>
#include <cmath>

#include "agents/pointer_agent.h"
#include "agents/script_event.h"
#include "creature/life_faculty.h"
#include "creature/skeletal_creature.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "foundation/numbers.h"
#include "map/map.h"
#include "world/world_message.h"

void SkeletalCreature::HandleStartHoldHands(const WorldMessage& message) {
    if (message.from.GetKind() != VEXOVar::Kind::Agent || holdingHands ||
        GetLifeFaculty().GetState() != LifeFaculty::alert || movementState == Movement::inVehicle) {
        return;
    }
    const AgentHandle self = this;
    const AgentHandle from = message.from.GetAgentHandle();
    holdingHands = updateEveryTick = true;
    GetLifeFaculty().SetState(LifeFaculty::zombie);
    clickActionBefore = std::exchange(clickAction, WorldMessage::stopHoldingHands);
    SetGait(0);
    if (PointerAgentHandle.IsPointerAgent()) {
        PointerAgentHandle.GetPointerAgentReference().HoldHands(self);
        if (!self.IsLive()) return;
    }
    ExecuteScriptForEventFromAgent(ScriptEvent::startHoldingHands, from, message.p1, message.p2);
}

void SkeletalCreature::HandleStopHoldHands(const WorldMessage& message) {
    if (message.from.GetKind() != VEXOVar::Kind::Agent) return;
    StopHoldingHands(message.from.GetAgentHandle(), message.p1, message.p2);
}

void SkeletalCreature::StopHoldingHands(const AgentHandle& from, const VEXOVar& p1,
                                        const VEXOVar& p2) {
    if (!holdingHands) return;
    LetGoOfHand();
    if (PointerAgentHandle.IsPointerAgent()) {
        PointerAgentHandle.GetPointerAgentReference().ComeFree();
    }
    ExecuteScriptForEventFromAgent(ScriptEvent::stopHoldingHands, from, p1, p2);
}

void SkeletalCreature::LetGoOfHand() {
    holdingHands = updateEveryTick = standStill = false;
    LifeFaculty& life = GetLifeFaculty();
    if (life.GetState() == LifeFaculty::zombie) life.SetState(LifeFaculty::alert);
    // Scripts may have given the click another meaning meanwhile.
    if (clickAction == WorldMessage::stopHoldingHands) clickAction = clickActionBefore;
}

Vector2 SkeletalCreature::GetHandPosition() const {
    return extremities[direction == Facing::north || direction == Facing::east ? rightHand
                                                                               : leftHand];
}

void SkeletalCreature::FollowPointer() {
    constexpr float near = 30;  // it waits there
    constexpr float pace = 5;
    const AgentHandle self = this;
    if (!PointerAgentHandle.IsPointerAgent() ||
        !(PointerAgentHandle.GetPointerAgentReference().GetHandHolder() == self)) {
        StopHoldingHands(self, VEXOVar::NoParameter, VEXOVar::NoParameter);
        return;
    }
    if (!atRest) return;
    // The pointer itself hangs on the creature's hand.
    const Vector2 mouse = inputEventQueue.GetMousePosition();
    const Point place = MainCamera::Instance().ScreenToWorld(
        {KeepInWorld(ToInt32(mouse.x)), KeepInWorld(ToInt32(mouse.y))});
    const std::int32_t metaRoom = GetMetaRoomID();
    const float way =
        Map::Current()->GetWrappedDeltaX(metaRoom, downFootPosition.x, static_cast<float>(place.x));
    standStill = std::abs(way) <= near;
    if (standStill) return;
    const bool rightward = way > 0;
    direction = rightward ? Facing::east : Facing::west;
    const Vector2 step{std::clamp(way, -pace, pace), 0};
    const auto [left, right] = std::minmax(downFootPosition.x, upFootPosition.x);
    const Box swept{rightward ? left : boundingBox.left + step.x, boundingBox.top,
                    rightward ? boundingBox.right + step.x : right,
                    std::max(downFootPosition.y, upFootPosition.y)};
    const Stride stride =
        FindStride(downFootPosition + step, upFootPosition + step, swept, rightward, metaRoom);
    upslope = 0;
    downslope = 0;
    TakeStride(stride, metaRoom);
    FinishStride(stride, rightward);
}

// Above the middle of the head a click is a pat, and on the thighs a slap.
std::int32_t SkeletalCreature::NextClickAction(Vector2 point) {
    constexpr std::int32_t pat = WorldMessage::activate1, slap = WorldMessage::deactivate,
                           nothing = 2147483647;
    if (clickAction == WorldMessage::startHoldingHands ||
        clickAction == WorldMessage::stopHoldingHands) {
        return clickAction;
    }
    if (!IsBodyComplete()) return nothing;
    const Point click{ToInt32(RoundEven(point.x)), ToInt32(RoundEven(point.y))};
    if (click.y < head->GetPosition().y + head->GetHeight() / 2) return pat;
    for (const std::size_t thigh : {BodyPartNumber::leftThigh, BodyPartNumber::rightThigh}) {
        const Point corner = bodyParts[thigh]->GetPosition();
        if (click.x >= corner.x && click.x <= corner.x + bodyParts[thigh]->GetWidth() &&
            click.y >= corner.y && click.y <= corner.y + bodyParts[thigh]->GetHeight()) {
            return slap;
        }
    }
    return nothing;
}
