// One tick of an agent.

#include <vector>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/script_event.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "foundation/debug_aids.h"
#include "foundation/error_message.h"
#include "foundation/numbers.h"
#include "foundation/this_game.h"
#include "script/vexo_machine.h"

constexpr int instructionsPerTick = 5;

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
