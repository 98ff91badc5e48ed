// One tick of an agent, and the parts of it that have no better place: smells, wires, the lines
// drawn round an agent, and the ways of agents that turn or bump into each other.

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "display/input_event_queue.h"
#include "display/line.h"
#include "display/main_camera.h"
#include "foundation/debug_aids.h"
#include "foundation/error_message.h"
#include "foundation/numbers.h"
#include "foundation/this_game.h"
#include "map/map.h"
#include "script/vexo_machine.h"
#include "world/world.h"
#include "world/world_message.h"

namespace {

constexpr int instructionsPerTick = 5;
constexpr float fullTurn = 2 * std::numbers::pi_v<float>;

std::uint8_t LowByte(std::int32_t value) {
    return static_cast<std::uint8_t>(value);
}

}  // namespace

// Every step that runs scripts may be the agent's last.
void Agent::Update() {
    if (linesDrawn) {
        ResetLines();
        linesDrawn = false;
    }
    CountTicks(1);
    if (hasSound && tickCounter % 5 == 0) UpdateSound();
    if (!notYetPlaced && !IsStill()) {
        UpdateMovement();
        if (garbaged) return;
    }
    if (emits) UpdateCAEmission();
    if (width != previousWidth || height != previousHeight) CheckNewSize();
    if (inputMask & inputEventQueue.GetPendingKinds()) {
        ReceiveInput();
        if (garbaged) return;
    }
    if (hasInputs) {
        UpdateWires();
        if (garbaged) return;
    }
    if (highlighted || showCore || (debugAids.permissionHighlight & permissions)) DrawOverlays();
    if (windowResizePending) {
        const VEXOVar& zero = VEXOVar::NoParameter;
        windowResizePending = ExecuteScriptForEvent(ScriptEvent::windowResized, zero, zero, zero) ==
                              ScriptStart::Busy;
        if (garbaged) return;
    }
    if (timerRate > 0 && ++timerCounter >= timerRate) {
        ExecuteOwnEvent(ScriptEvent::timer);
        timerCounter = 0;
        if (garbaged) return;
    }
    if (running && !machines.empty()) RunCurrentMachine(instructionsPerTick);
    if (animated && !garbaged) {
        animated = StepAnimation();
        TakeImageSize();
    }
}

// An update would change nothing, and neither would all further ones. What concerns agents in
// general, such as the input of a tick, is left out.
bool Agent::HasNothingToDo() const {
    return running && !markedForDeath && !HasType(creatureAgentBit | pointerAgentBit) &&
           !linesDrawn && !animated && !hasSound && !emits && !hasInputs && !highlighted &&
           !showCore && !windowResizePending && inputMask == 0 && timerRate <= 0 &&
           machines.empty() && width == previousWidth && height == previousHeight &&
           (notYetPlaced || IsStill());
}

// Nothing pushes it, and it stays where it was put.
bool Agent::IsStill() const {
    if (attributes & (Attribute::rotatable | Attribute::presence)) return false;
    if (movementState == Movement::inVehicle) return atRest;
    return movementState == Movement::autonomous &&
           (atRest ||
            (!moved && velocity == Vector2{} && !(attributes & Attribute::sufferPhysics)));
}

void Agent::UpdateMovement() {
    const bool turns = TestAttributes(Attribute::rotatable | Attribute::presence) != 0;
    const Vector2 oldCentre = GetPresenceCentre();
    if (turns) Rotate();
    switch (movementState) {
        case Movement::autonomous:
            UpdateAutonomousMovement();
            break;
        case Movement::floating:
            UpdateFloatingMovement();
            break;
        case Movement::inVehicle:
            UpdateVehicleMovement();
            break;
        case Movement::carried:
            UpdateCarriedMovement();
            break;
        default:  // the pointer moves itself
            break;
    }
    if (garbaged || !turns) return;
    RefreshPresence();
    if (TestAttributes(Attribute::presence)) BumpIntoOthers(oldCentre);
}

// A new picture may be larger than the place where the agent stands.
void Agent::CheckNewSize() {
    if (!notYetPlaced && TestAttributes(Attribute::sufferCollisions) &&
        movementState == Movement::autonomous && previousWidth > 0 && previousHeight > 0 &&
        !HasType(creatureAgentBit) && thisGame.dialect != Dialect::Village &&
        !TestCurrentPosition(false)) {
        const auto whole = [](float size) { return ToInt32(RoundEven(size)); };
        ReportRunError(VEXOMachineRunError(ErrorMessageHandler::Format(
            "invalid_map_error", 0, "Agent::Update", whole(previousWidth), whole(previousHeight),
            whole(width), whole(height))));
        // From here it would fall out of the world.
        velocity = {};
        atRest = mayNotFit = true;
    }
    previousWidth = width;
    previousHeight = height;
}

void Agent::ReceiveInput() {
    const AgentHandle self = this;
    // A script may wait for the player, and more may come in.
    const std::vector<InputEventQueue::Event> events = inputEventQueue.GetEvents();
    for (const InputEventQueue::Event& event : events) {
        if (!(event.kind & inputMask)) continue;
        std::int32_t number = 0;
        std::int32_t first = event.x;
        std::int32_t second = 0;
        switch (event.kind) {
            case InputEventQueue::keyDown:
                number = ScriptEvent::rawKeyDown;
                break;
            case InputEventQueue::keyUp:
                number = ScriptEvent::rawKeyUp;
                break;
            case InputEventQueue::mouseMove: {
                number = ScriptEvent::rawMouseMove;
                const Point place = MainCamera::Instance().ScreenToWorld({event.x, event.y});
                first = place.x;
                second = place.y;
                break;
            }
            case InputEventQueue::buttonDown:
            case InputEventQueue::buttonUp:
                number = event.kind == InputEventQueue::buttonDown ? ScriptEvent::rawMouseDown
                                                                   : ScriptEvent::rawMouseUp;
                first = event.button;
                break;
            case InputEventQueue::wheel:
                number = ScriptEvent::rawMouseWheel;
                first = event.button;
                second = event.horizontal;
                break;
            case InputEventQueue::character:
                number = ScriptEvent::rawTranslatedChar;
                break;
            default:
                continue;
        }
        ExecuteScriptForEventFromAgent(number, nullptr, VEXOVar(first), VEXOVar(second));
        if (!self.IsLive()) return;
    }
}

// ---- Smells and other emissions -----------------------------------------------------------------

void Agent::SetEmission(std::int32_t ca, float amount) {
    emission.ca = ca;
    emission.amount = amount;
    emission.navigable = ca >= 0 && Map::Current()->IsNavigable(ca);
    emission.state = Emission::changed;
    emits = true;
}

void Agent::UpdateCAEmission() {
    Map& map = *Map::Current();
    const auto withdraw = [&] {
        map.TakeBack(std::exchange(emission.spread, {}));
        emission.appliedRoom = -1;
    };
    const auto apply = [&](std::int32_t room) {
        emission.appliedRoom = room;
        if (room < 0) return;
        emission.spread = map.EmitCA(room, emission.appliedCA, emission.appliedAmount);
    };
    const auto findRoom = [this] {
        std::int32_t room = -1;
        return FindCurrentRoom(room) ? room : -1;
    };

    if (emission.state == Emission::changed) {
        withdraw();
        emission.appliedNavigable = emission.navigable;
        emission.appliedAmount = emission.amount;
        emission.appliedCA = emission.ca;
        emission.state = emission.ca == -1 ? Emission::none : Emission::applied;
        emits = emission.ca != -1;
        if (emits && emission.navigable) apply(findRoom());
    } else if (emission.state == Emission::applied && emission.appliedNavigable) {
        const std::int32_t room = findRoom();
        if (room == emission.appliedRoom) return;
        withdraw();
        apply(room);
    } else if (emission.state == Emission::applied) {
        // Rooms take it up with the next update of the property, one of the next thirteen.
        const int wait = (emission.appliedCA + Map::caCount - map.GetCurrentCA()) % Map::caCount;
        if (wait > 12) return;
        if (const std::int32_t room = findRoom(); room >= 0) {
            map.AddRoomEmission(room, emission.appliedCA, emission.appliedAmount);
        }
    }
}

// ---- Wires and other lines ----------------------------------------------------------------------

void Agent::UpdateWires() {
    const AgentHandle self = this;
    bool broke = false;
    for (const auto& input : ports.inputs) {
        if (!input) continue;
        input->glow = input->glow > 0 ? input->glow - 20 : 0;
        OutputPort* output = input->GetSource();
        if (!output) continue;
        const WireTension tension = input->CheckWire(*output);
        if (tension == WireTension::Broken) {
            World::Current()->WriteMessage(self, output->owner, WorldMessage::connectionBreak,
                                           VEXOVar::NoParameter, VEXOVar::NoParameter, 0);
            input->Disconnect();
            broke = true;
            continue;
        }
        DrawWire(output->GetPosition(), input->GetPosition(), true, tension, input->glow);
    }
    if (broke) ExecuteOwnEvent(ScriptEvent::connectionBreak);
}

void Agent::DrawWire(Vector2 from, Vector2 to, bool isFromOutput, WireTension tension,
                     std::int32_t glow) {
    const std::uint8_t bright = LowByte(glow / 2 + 155);
    LineStyle style{.red = LowByte(glow + 55),
                    .green = bright,
                    .blue = bright,
                    .dashOn = 4,
                    .dashOff = 4,
                    .phase = static_cast<std::uint32_t>(wirePhase)};
    if (tension == WireTension::Tight) {
        style.red = bright;
        style.green = style.blue = 0;
    }
    DrawLineForTick(from, to, style);
    // The dashes march from the output to the input.
    wirePhase = (wirePhase + (isFromOutput ? 7 : 1)) % 8;
}

void Agent::DrawOverlays() {
    const Vector2 topRight{position.x + width, position.y};
    const Vector2 bottomLeft{position.x, position.y + height};
    const Vector2 bottomRight{position.x + width, position.y + height};
    if (debugAids.permissionHighlight & permissions) {
        const LineStyle style{.red = 30, .green = 255, .blue = 255};
        DrawLineForTick(position, bottomRight, style);
        DrawLineForTick(topRight, bottomLeft, style);
    }
    if (highlighted) {
        const LineStyle style{.red = LowByte(highlightColour[0]),
                              .green = LowByte(highlightColour[1]),
                              .blue = LowByte(highlightColour[2])};
        DrawLineForTick(position, topRight, style);
        DrawLineForTick(topRight, bottomRight, style);
        DrawLineForTick(bottomRight, bottomLeft, style);
        DrawLineForTick(bottomLeft, position, style);
    }
    if (showCore) {
        const LineStyle style{.red = 255, .green = 30, .blue = 255};
        const Vector2 half{coreWidth / 2, coreHeight / 2};
        const Vector2 corners[] = {
            corePosition + Vector2{half.x, 0}, corePosition + Vector2{coreWidth, half.y},
            corePosition + Vector2{half.x, coreHeight}, corePosition + Vector2{0, half.y}};
        for (int i = 0; i < 4; ++i)
            DrawLineForTick(corners[i], corners[(i + 1) % 4], style);
    }
}

void Agent::SetHighlight(bool on, std::int32_t red, std::int32_t green, std::int32_t blue) {
    highlighted = on;
    highlightColour = {red, green, blue};
}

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
