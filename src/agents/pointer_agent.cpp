#include "agents/pointer_agent.h"

#include <cmath>
#include <limits>

#include "agents/agent_manager.h"
#include "agents/screen_space.h"
#include "agents/script_event.h"
#include "display/display_engine.h"
#include "display/entity_image.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "foundation/numbers.h"
#include "foundation/this_game.h"
#include "map/map.h"
#include "world/world.h"
#include "world/world_message.h"

namespace {

// A variable of the world, which the reference lists among those of the engine: both count.
bool IsMouseDecoupled() {
    constexpr const char* name = "engine_decouple_mouse";
    if (World::Current()->GetGameNumber(name).GetInteger() != 0) return true;
    const auto ofEngine = engineVariables.find(name);
    return ofEngine != engineVariables.end() && ofEngine->second.IsNumber() &&
           ofEngine->second.GetInteger() != 0;
}

}  // namespace

PointerAgent& AgentHandle::GetPointerAgentReference() const {
    return static_cast<PointerAgent&>(Require(pointerAgentBit, 7, "pointer agent"));
}

PointerAgent::PointerAgent() {
    Register();
}

PointerAgent::PointerAgent(const Classifier& type, std::uint32_t id, const FilePath& gallery,
                           std::int32_t imageCount, std::int32_t firstImage)
    : SimpleAgent(type, id, gallery, imageCount, firstImage,
                  std::numeric_limits<std::int32_t>::max(), true) {
    if (constructionError.empty()) Register();
}

void PointerAgent::Register() {
    typeBits = agentBit | simpleAgentBit | pointerAgentBit;
    movementState = Movement::mouseDriven;
    screenLayer = ComputeScreenLayer();
    AgentManager::Instance().AddFloatingAgent(this);
}

void PointerAgent::Trash() {
    MainCamera& camera = MainCamera::Instance();
    AgentManager::Instance().RemoveFloatingAgent(this);
    if (camera.pointerImage == image.get()) camera.pointerImage = nullptr;
    wireOwner = nullptr;
    handHolder = nullptr;
    SimpleAgent::Trash();
}

// ---- Where it points ----------------------------------------------------------------------------

Vector2 PointerAgent::GetHotspot() const {
    Vector2 point = position + hotspotOffset;
    if (Map::Current()->GetMetaRoomIDForPoint(point) < 0) {
        point.x = FoldIntoMetaRoom(GetMetaRoomID(), point.x);
    }
    return point;
}

Vector2 PointerAgent::GetInterfaceHotspot() const {
    const Vector2 point = WorldToInterfacePoint(position) + hotspotOffset;
    return {FoldIntoView(point.x), point.y};
}

Vector2 PointerAgent::GetHotspotForAgent(const AgentHandle& agent) const {
    return agent.IsLive() && agent.GetAgentReference().screenLayer == ScreenLayer::Screen
               ? GetInterfaceHotspot()
               : GetHotspot();
}

AgentHandle PointerAgent::FindAgentUnderPointer() const {
    return AgentManager::Instance().FindTopmostAgentAt(GetHotspot(), GetSelfHandle(), 0, 0);
}

Port* PointerAgent::FindPortUnderPointer(const AgentHandle& agent) const {
    return agent.IsLive() ? agent.GetAgentReference().FindPortAt(GetHotspotForAgent(agent))
                          : nullptr;
}

float PointerAgent::GetXOffsetFrom(const Agent& agent) const {
    return Map::Current()->ShortestDeltaX(agent.GetCentre(), GetCentre(), agent.position.x,
                                          position.x);
}

// ---- Following the mouse ------------------------------------------------------------------------

void PointerAgent::MoveTo(Vector2 corner) {
    SimpleAgent::MoveTo(corner);
    if (followsMouse) WarpMouseTo({std::trunc(corner.x), std::trunc(corner.y)});
}

void PointerAgent::WarpMouseTo(Vector2 place) {
    const Vector2 offset = WorldToViewOffset(place);
    const Vector2 mouse{RoundEven(offset.x), offset.y};
    if (!(mouse == inputEventQueue.GetMousePosition())) inputEventQueue.WarpMouse(mouse);
}

void PointerAgent::FollowMouse() {
    const Vector2 mouse = inputEventQueue.GetMousePosition();
    const Point place = MainCamera::Instance().ScreenToWorld(
        {ToInt32(RoundEven(mouse.x)), ToInt32(RoundEven(mouse.y))});
    SimpleAgent::MoveTo({static_cast<float>(place.x), static_cast<float>(place.y)});
}

// The view has moved under it.
void PointerAgent::UpdateFloatingPosition() {
    if (followsMouse && !handHolder.IsValid()) FollowMouse();
    if (carriedAgent.IsValid()) carriedAgent.GetAgentReference().UpdateCarriedMovement();
}

// ---- Carrying -----------------------------------------------------------------------------------

// What it took out of the world hangs at the same distance on the screen whatever the zoom.
Vector2 PointerAgent::GetPickupPoint(std::int32_t pose, bool relative) const {
    Vector2 point = SimpleAgent::GetPickupPoint(pose, true);
    const DisplayEngine& engine = DisplayEngine::Instance();
    const float zoom = engine.GetZoom();
    const bool onScreen = carriedAgent.IsLive() && carriedAgent.GetAgentReference().pickedOnScreen;
    if (zoom != 0 && zoom != engine.GetInterfaceScale() && !onScreen) {
        point = point * (engine.GetInterfaceScale() / zoom);
    }
    return relative ? point : position + point;
}

std::int32_t PointerAgent::GetCarriedAgentPlane() const {
    return image ? ToInt32(std::int64_t{image->GetPlane()} - 100) : -1;
}

void PointerAgent::DropCarried() {
    if (canCarryBetweenMetaRooms || !carriedAgent.IsValid()) return;
    const AgentHandle dropped = carriedAgent;
    dropped.GetAgentReference().DropFromCarrier(this, VEXOVar::NoParameter, VEXOVar::NoParameter,
                                                false);
}

// ---- Leading a creature by the hand -------------------------------------------------------------

void PointerAgent::HoldHands(const AgentHandle& creature) {
    if (handHolder.IsLive()) {
        handHolder.GetAgentReference().StopHoldingHands(this, VEXOVar::NoParameter,
                                                        VEXOVar::NoParameter);
    }
    isHoldingHands = true;
    handHolder = creature;
    SetPose(1, 0);
}

// The mouse comes back to where the hand is.
void PointerAgent::ComeFree() {
    if (!isHoldingHands) return;
    isHoldingHands = false;
    handHolder = nullptr;
    SetPose(0, 0);
    const Point place = image->GetPosition();
    WarpMouseTo({static_cast<float>(place.x), static_cast<float>(place.y)});
}

// Creatures let go by themselves, unless they die.
bool PointerAgent::IsHeld() {
    if (!handHolder.IsValid()) ComeFree();
    return isHoldingHands;
}

// A creature takes the hand along over the seam of a metaroom. The mouse stays, and goes on telling
// where it is to be led.
void PointerAgent::MoveByVector(Vector2 way) {
    if (!handHolder.IsValid()) return MoveTo(position + way);
    SimpleAgent::MoveTo(position + way);
}

void PointerAgent::MoveDependants(Vector2 way, AgentSet& visited) {
    SimpleAgent::MoveDependants(way, visited);
    if (handHolder.IsValid()) handHolder.GetAgentReference().MoveWithDependants(way, visited);
}

void PointerAgent::LetGoOfCreature() {
    const Agent& creature = handHolder.GetAgentReference();
    Send(handHolder, WorldMessage::stopHoldingHands, VEXOVar(GetXOffsetFrom(creature)),
         VEXOVar(position.y - creature.position.y));
}

// ---- Ticks --------------------------------------------------------------------------------------

void PointerAgent::Update() {
    RefreshScreenLayer();
    notYetPlaced = false;
    velocity = followsMouse ? inputEventQueue.GetMouseVelocity() : Vector2{};
    if (carriedAgent.IsValid()) {
        carriedAgent.GetAgentReference().SetVelocity(velocity);
    }
    followsMouse = !IsMouseDecoupled();
    SimpleAgent::Update();
    if (garbaged) return;
    if (IsHeld()) {
        constexpr Vector2 grip{5, 10};  // from the corner of the hand
        SimpleAgent::MoveTo(handHolder.GetAgentReference().GetHandPosition() - grip);
    } else if (followsMouse) {
        FollowMouse();
    }
    if (isWiring && !DragWire()) return;
    TellOfCreatureBelow();
    if (!garbaged && defaultBehaviour) HandleButtons();
}

// Script 117 hears what a click would do to the creature below, whenever that changes.
void PointerAgent::TellOfCreatureBelow() {
    enum : std::int16_t { nothing = 0, slap = 1, tickle = 2 };
    const AgentHandle target = carriedAgent.IsValid() ? carriedAgent : FindCreatureBelow();
    std::int16_t action = nothing;
    const bool isCreature = target.IsLive() && target.GetIdentity()->HasType(skeletalCreatureBit);
    if (isCreature) {
        const std::int32_t click = target.GetAgentReference().NextClickAction(position);
        if (click == WorldMessage::deactivate) action = slap;
        if (click == WorldMessage::activate1) action = tickle;
    }
    if (action == actionDispatchState) return;
    actionDispatchState = action;
    ExecuteScriptForEventFromAgent(ScriptEvent::pointerActionDispatch,
                                   isCreature ? target : GetSelfHandle(),
                                   VEXOVar(std::int32_t{action}), VEXOVar::NoParameter);
}

AgentHandle PointerAgent::FindCreatureBelow() const {
    const Vector2 point = GetHotspot();
    const bool isSystemPointer = GetSelfHandle() == PointerAgentHandle;
    AgentHandle best;
    std::int32_t bestPlane = -1;
    for (const AgentHandle& creature : AgentManager::Instance().GetCreatures()) {
        if (!creature.IsLive()) continue;
        const Agent& agent = creature.GetAgentReference();
        if (isSystemPointer && agent.TestAttributes(Attribute::clickThrough)) continue;
        const std::int32_t plane = agent.GetPlane(0);
        if (plane > bestPlane && agent.HitTest(point, false)) {
            best = creature;
            bestPlane = plane;
        }
    }
    return best;
}

// ---- Clicks -------------------------------------------------------------------------------------

void PointerAgent::HandleButtons() {
    // A script may let the window in, which adds to the queue.
    const std::vector<InputEventQueue::Event> events = inputEventQueue.GetEvents();
    for (const InputEventQueue::Event& event : events) {
        if (event.kind != InputEventQueue::buttonDown) continue;
        bool left = false;
        if (event.button == InputEventQueue::left) {
            left = !(buttonMapping & leftActsAsRight);
        } else if (event.button == InputEventQueue::right) {
            left = (buttonMapping & rightActsAsLeft) != 0;
        } else {
            continue;
        }
        if (!(left ? ActLeft() : ActRight()) || garbaged) return;
    }
}

void PointerAgent::Send(const AgentHandle& to, std::int32_t message, const VEXOVar& p1,
                        const VEXOVar& p2) {
    World::Current()->WriteMessage(this, to, message, p1, p2, 0);
}

bool PointerAgent::ActRight() {
    const VEXOVar& zero = VEXOVar::NoParameter;
    if (handHolder.IsValid()) {
        LetGoOfCreature();
        return false;
    }
    if (isWiring) {
        GiveUpWire();
        return false;
    }
    if (carriedAgent.IsValid()) {
        Send(carriedAgent, WorldMessage::drop, zero, zero);
        return false;
    }
    auto* input = dynamic_cast<InputPort*>(FindPortUnderPointer(FindAgentUnderPointer()));
    if (input && input->GetSource()) {
        Unplug(*input);
        return false;
    }
    const AgentHandle target = FindTopmostAgentUnder(Attribute::mouseable, Attribute::mouseable);
    if (target.IsLive()) Send(target, WorldMessage::pickUp, zero, zero);
    return true;
}

bool PointerAgent::ActLeft() {
    if (handHolder.IsValid()) {
        if (buttonMapping & rightActsAsLeft) LetGoOfCreature();
        return false;
    }
    AgentHandle candidate = FindAgentUnderPointer();
    const bool carries = carriedAgent.IsValid();
    if (carries) {
        if (!(buttonMapping & rightActsAsLeft)) return false;
        candidate = carriedAgent;
    }
    if (Port* port = FindPortUnderPointer(candidate)) {
        ClickPort(*port, candidate);
        return false;
    }
    if (isWiring) {
        ExecuteOwnEvent(ScriptEvent::pointerPortError);
        return false;
    }
    if (candidate.IsLive()) {
        Send(candidate, WorldMessage::mouseDownOnPart, VEXOVar::NoParameter, VEXOVar::NoParameter);
    }
    const AgentHandle target = carries ? carriedAgent : FindClickTarget();
    if (target.IsLive()) {
        Click(target.GetAgentReference());
    } else if (!candidate.IsLive()) {
        ExecuteOwnEvent(ScriptEvent::pointerClickedBackground);
    }
    return true;
}

// In the standard dialect whatever lies on top keeps clicks from what is below.
AgentHandle PointerAgent::FindClickTarget() {
    if (thisGame.dialect != Dialect::Standard) {
        return FindTopmostAgentUnder(Attribute::activateable, Attribute::activateable);
    }
    const AgentHandle top = FindTopmostAgentUnder(0, 0);
    const bool counts =
        top.IsLive() && top.GetAgentReference().TestAttributes(Attribute::activateable);
    return counts ? top : AgentHandle();
}

void PointerAgent::Click(Agent& target) {
    const AgentHandle handle = &target;
    // Whether the click is for a part shows under the hotspot; creatures know another way.
    const bool hasParts = target.HasType(compoundAgentBit);
    const std::int32_t action =
        target.NextClickAction(hasParts ? GetHotspotForAgent(handle) : position);
    if (action == -1) return;
    std::int32_t event = 0;
    switch (action) {
        case WorldMessage::activate1:
            event = ScriptEvent::pointerActivate1;
            break;
        case WorldMessage::activate2:
            event = ScriptEvent::pointerActivate2;
            break;
        case WorldMessage::deactivate:
            event = ScriptEvent::pointerDeactivate;
            break;
        case WorldMessage::pickUp:
            event = ScriptEvent::pointerPickup;
            break;
        case WorldMessage::drop:
            event = ScriptEvent::pointerDrop;
            break;
        default:
            break;
    }
    if (event != 0) {
        Classifier script = target.GetClassifier();
        script.event = static_cast<std::uint32_t>(event);
        ExecuteScriptForClassifierFromAgent(script, handle, VEXOVar::NoParameter,
                                            VEXOVar::NoParameter);
    }
    constexpr std::int32_t highestMessage = 65535;
    if (!handle.IsLive() || garbaged || action > highestMessage) return;
    // Creatures take slaps and tickles from the script.
    const bool heard = target.HasType(skeletalCreatureBit) &&
                       (action == WorldMessage::activate1 || action == WorldMessage::deactivate);
    if (heard) return;
    Send(handle, action, VEXOVar(GetXOffsetFrom(target)), VEXOVar(position.y - target.position.y));
}

// ---- Picture ------------------------------------------------------------------------------------

bool PointerAgent::CloneImage(bool onlyCurrentFrame) {
    const bool cloned = SimpleAgent::CloneImage(onlyCurrentFrame);
    ShowToCamera();
    return cloned;
}

void PointerAgent::UncloneImage(std::int32_t part) {
    SimpleAgent::UncloneImage(part);
    ShowToCamera();
}

void PointerAgent::ShowToCamera() const {
    if (GetSelfHandle() == PointerAgentHandle) MainCamera::Instance().pointerImage = image.get();
}

// ---- Saving -------------------------------------------------------------------------------------

// The port stands there twice: by its kind, and as the start. A copy of the hand takes no wire
// along, since the ports are those of others.
template <class Record>
void PointerAgent::DescribeWire(Record& r) {
    const bool isCopy = r.Archive().GetExportMode() != VivarionsArchive::ExportMode::Off;
    Port* start = isCopy ? nullptr : GetWireStart();
    auto* input = dynamic_cast<InputPort*>(start);
    auto* output = dynamic_cast<OutputPort*>(start);
    r.Others(input);
    r.Others(output);
    r.Others(start);
    if (r.Reading()) wireStart = start;
}

template <class Record>
void PointerAgent::Describe(Record& r) {
    r.Float(hotspotOffset.x);
    r.Float(hotspotOffset.y);
    r.Int(isWiring);
    DescribeWire(r);
    r.Value(wireOwner);
    r.Int(isHoldingHands);
    r.Value(handHolder);
    r.Int(defaultBehaviour);
    r.Byte(buttonMapping);
    r.Short(actionDispatchState);
    r.Text(handName);
}
DERIVED_PERSISTENT_RECORD(PointerAgent, SimpleAgent)
