// Taking, holding and letting go. Every event here may end any of the agents that take part.

#include <algorithm>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/screen_space.h"
#include "agents/script_event.h"
#include "agents/vehicle.h"
#include "display/entity_image.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "images/sprite_formats.h"
#include "map/map.h"
#include "script/vexo_machine.h"
#include "world/world_message.h"

namespace {

// No chain of carriers is that long; a damaged world may hold one that goes in a circle.
constexpr int mostLinks = 1000;

const VEXOVar& Zero() {
    return VEXOVar::NoParameter;
}

// An event on the pointer, under the classifier of the agent that it takes or lets go.
void RunPointerScript(Agent& pointer, const Agent& other, std::int32_t event) {
    Classifier script = other.GetClassifier();
    script.event = static_cast<std::uint32_t>(event);
    pointer.ExecuteScriptForClassifierFromAgent(script, other.GetSelfHandle(), Zero(), Zero());
}

}  // namespace

bool Agent::CanCarry(const Agent&) const {
    return !carriedAgent.IsLive();
}

void Agent::PickUp(const AgentHandle& handle) {
    const AgentHandle self = this;
    const AgentHandle held = handle;
    Agent& other = held.GetAgentReference();
    const bool isPointer = HasType(pointerAgentBit);
    other.pickedOnScreen = false;
    if (isPointer) {
        const ScreenLayer layer = other.ComputeScreenLayer();
        other.pickedOnScreen = layer == ScreenLayer::Pointer ||
                               (layer == ScreenLayer::Screen && other.GetPlane(0) >= 0);
    }
    other.carrier = self;
    carriedAgent = held;
    other.SetMovementState(Movement::carried);
    other.SetVelocity({});
    other.MoveTo(GetPickupPoint(-1, false) - other.GetHandlePoint(-1));
    if (const std::int32_t plane = GetCarriedAgentPlane(); plane != -1) other.ApplyPlane(plane);
    other.SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);

    ExecuteScriptForEventFromAgent(ScriptEvent::gotCarriedAgent, held, Zero(), Zero());
    if (isPointer && self.IsLive()) RunPointerScript(*this, other, ScriptEvent::pointerPickup);
}

void Agent::Drop(const AgentHandle& handle) {
    const AgentHandle self = this;
    const AgentHandle held = handle;
    Agent& other = held.GetAgentReference();
    const bool isPointer = HasType(pointerAgentBit);
    const ScreenLayer oldLayer = other.screenLayer;
    if (isPointer) other.MoveFromPointer(*this);
    other.carrier = nullptr;
    carriedAgent = nullptr;
    other.BecomeFree();
    if (!isPointer) other.FixCoordinateSpace(oldLayer);

    ExecuteScriptForEventFromAgent(ScriptEvent::lostCarriedAgent, held, Zero(), Zero());
    if (isPointer && self.IsLive()) RunPointerScript(*this, other, ScriptEvent::pointerDrop);
    if (!held.IsLive()) return;
    // The hand throws what can collide; the rest falls from where it is.
    const bool flies = isPointer && other.TestAttributes(Attribute::sufferCollisions) &&
                       other.movementState == Movement::autonomous;
    other.FlyOff(flies ? inputEventQueue.GetMouseVelocity() : Vector2{});
}

// What drives itself goes on as before, wherever it was thrown.
void Agent::FlyOff(Vector2 thrown) {
    SetVelocity(thrown);
    if (!(thrown == Vector2{}) && !TestAttributes(Attribute::rotatable)) StartMoving();
}

void Agent::BecomeFree() {
    SetMovementState(TestAttributes(Attribute::floatable) ? Movement::floating
                                                          : Movement::autonomous);
    ApplyPlane(GetStoredPlane());
    SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
    pickedOnScreen = false;
}

void Agent::BecomeFreeWithoutCarrier() {
    const bool isHeld = movementState == Movement::inVehicle || movementState == Movement::carried;
    if (!isHeld || carrier.IsValid()) return;
    BecomeFree();
    SetStandStill(false);
}

// What the pointer lets go stays where it is seen, be it in the world or on the screen.
void Agent::MoveFromPointer(const Agent& pointer) {
    const bool staysOnScreen = TestAttributes(Attribute::floatable) && GetStoredPlane() >= 0;
    Vector2 place = position;
    if (pickedOnScreen) {
        place += WorldToInterfacePoint(pointer.position) - pointer.position;
        if (!staysOnScreen) place = InterfaceToWorldPoint(place);
    } else if (staysOnScreen) {
        place = WorldToInterfacePoint(place);
    }
    MoveTo(place);
    if (!staysOnScreen) WrapIntoView();
}

void Agent::WrapIntoView() {
    WrapIntoMetaRoom(MainCamera::Instance().GetMetaRoomID());
}

// Called after something took the agent from the world to the screen or back.
void Agent::FixCoordinateSpace(ScreenLayer oldLayer) {
    if ((oldLayer == ScreenLayer::Screen) == (screenLayer == ScreenLayer::Screen)) return;
    const Vector2 centre = GetCentre();
    const Vector2 converted = screenLayer == ScreenLayer::Screen ? WorldToInterfacePoint(centre)
                                                                 : InterfaceToWorldPoint(centre);
    const Vector2 place = position + (converted - centre);
    if (movementState == Movement::floating) {
        KeepFloatOffset(place);
        UpdateFloatingPosition();
    } else {
        MoveTo(place);
        if (screenLayer != ScreenLayer::Screen) WrapIntoView();
    }
}

// The innermost place that would take the agent: the foremost greedy cabin around its centre. It
// may not be one that the agent itself carries.
AgentHandle Agent::FindVehicleBelow() {
    const Map& map = *Map::Current();
    const Vector2 centre = GetCentre();
    Agent* best = nullptr;
    std::uint32_t bestPlane = 0;
    for (Agent* vehicle : AgentManager::Instance().FindVehicles()) {
        if (vehicle == carrier.GetIdentity() || !vehicle->TestAttributes(Attribute::greedyCabin)) {
            continue;
        }
        // On the same plane the oldest one takes it.
        const auto plane = static_cast<std::uint32_t>(vehicle->GetCarriedAgentPlane());
        if (plane < bestPlane || (best && plane == bestPlane && vehicle->serial > best->serial)) {
            continue;
        }
        Vector2 point = centre;
        const Vector2 middle = vehicle->GetCentre();
        if (vehicle->screenLayer == ScreenLayer::Screen) {
            point = WorldToInterfacePoint(centre);
            point.x = middle.x + map.GetWrappedDeltaX(map.GetCurrentMetaRoom(), middle.x, point.x);
        } else {
            point.x = middle.x + map.ShortestDeltaX(middle, centre, middle.x, point.x);
        }
        const Box cabin = vehicle->GetCabin().box;
        if (point.x > cabin.left && point.x < cabin.right && point.y > cabin.top &&
            point.y < cabin.bottom && CanBeTakenBy(vehicle)) {
            best = vehicle;
            bestPlane = plane;
        }
    }
    return best;
}

bool Agent::DropFromCarrier(AgentHandle from, const VEXOVar& p1, const VEXOVar& p2, bool force) {
    if (!carrier.IsValid()) return false;
    const AgentHandle self = this;
    const AgentHandle oldCarrier = carrier;
    Agent& holder = oldCarrier.GetAgentReference();
    const bool fromPointer = holder.HasType(pointerAgentBit);
    const bool fromVehicle = holder.HasType(vehicleBit);
    const VEXOVar first = p1;
    const VEXOVar second = p2;
    const auto tell = [&] {
        if (!self.IsLive()) return;
        ExecuteScriptForEventFromAgent(
            fromVehicle && oldCarrier.IsLive() ? ScriptEvent::vehicleDrop : ScriptEvent::drop, from,
            first, second);
    };
    const auto refuse = [this] {
        // The next click then asks for the same again.
        if (clickStep >= 0) clickStep = (clickStep + 2) % 3;
        return false;
    };

    if (force) {
        holder.Drop(self);
        if (self.IsLive()) MoveToSafePosition();
        tell();
        return true;
    }
    if (TestAttributes(Attribute::floatable)) {
        holder.Drop(self);
        tell();
        return true;
    }
    AgentHandle vehicle = FindVehicleBelow();
    const bool vehicleFloats =
        vehicle.IsValid() && vehicle.GetAgentReference().movementState == Movement::floating;
    if (vehicleFloats) {
        if (fromPointer && HasType(creatureAgentBit)) return refuse();
        if (!fromPointer) vehicle = nullptr;
    }
    if (vehicle.IsValid()) {
        holder.Drop(self);
        // The scripts may have changed everything.
        const bool getsIn = self.IsLive() && !carrier.IsValid() && CanBeTakenBy(vehicle);
        if (getsIn) vehicle.GetAgentReference().PickUp(self);
        tell();
        if (getsIn && self.IsLive()) {
            ExecuteScriptForEventFromAgent(ScriptEvent::vehiclePickup, from, Zero(), Zero());
        }
        return true;
    }
    if (fromPointer && !TestCoreAtPosition()) return refuse();
    holder.Drop(self);
    if (self.IsLive() && !fromPointer && !TestCoreAtPosition()) MoveToSafePosition();
    tell();
    return true;
}

bool Agent::IsOutsideCarryChain(const AgentHandle& candidate) const {
    AgentHandle link = candidate;
    for (int links = 0; link.IsLive(); ++links) {
        if (link.GetIdentity() == this || links == mostLinks) return false;
        link = link.GetAgentReference().carrier;
    }
    return true;
}

bool Agent::CanBeTakenBy(const AgentHandle& taker) const {
    return taker.IsLive() && taker.GetAgentReference().CanCarry(*this) &&
           IsOutsideCarryChain(taker);
}

// Those who carry each other in a circle would pass on every move and every plane for ever.
void Agent::DropBadLinks() {
    ports.DropBadWires();
    if (carrier.IsValid() && !IsOutsideCarryChain(carrier)) carrier = nullptr;
    if (carriedAgent.IsValid() &&
        !(carriedAgent.GetAgentReference().carrier == AgentHandle(this))) {
        carriedAgent = nullptr;
    }
}

const Agent* Agent::GetEnclosingClosedVehicle() const {
    const Agent* holder = this;
    for (int links = 0; holder->carrier.IsLive() && links < mostLinks; ++links) {
        holder = &holder->carrier.GetAgentReference();
        if (holder->HasType(vehicleBit) && !holder->TestAttributes(Attribute::openAirCabin)) {
            return holder;
        }
    }
    return nullptr;
}

Agent::Cabin Agent::GetCabinAround() const {
    return carrier.GetVehicleReference().GetCabin();
}

Vector2 Agent::GetPickupPoint(std::int32_t pose, bool relative) const {
    const Vector2 base = relative ? Vector2{} : position;
    return base + FindImagePoint(pickupPoints, pose).value_or(Vector2{});
}

Vector2 Agent::GetHandlePoint(std::int32_t pose) const {
    return FindImagePoint(handlePoints, pose).value_or(Vector2{width * 0.5f, height * 0.25f});
}

std::optional<Vector2> Agent::FindImagePoint(const std::vector<Vector2>& points,
                                             std::int32_t pose) const {
    const EntityImage* shown = GetPoseImage();
    if (!shown) return std::nullopt;
    // Like the entries, poses are counted here from the first image, whatever the base is.
    const auto place =
        static_cast<std::size_t>(pose == -1 ? shown->GetBase() + shown->GetPose() : pose);
    if (place >= points.size() || points[place] == unsetPoint) return std::nullopt;
    return points[place];
}

void Agent::ResizeImageTables() {
    const EntityImage* shown = GetPoseImage();
    if (!shown) return;
    // Scripts may ask for any number of images, but no file holds more than these.
    const std::size_t count = std::min(shown->GetImageCount(), MostImagesInFile);
    pickupPoints.resize(count, unsetPoint);
    handlePoints.resize(count, unsetPoint);
}
