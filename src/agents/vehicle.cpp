#include "agents/vehicle.h"

#include <algorithm>

#include "agents/script_event.h"
#include "display/line.h"
#include "display/main_camera.h"
#include "foundation/numbers.h"
#include "foundation/random.h"

Vehicle& AgentHandle::GetVehicleReference() const {
    return static_cast<Vehicle&>(static_cast<Agent&>(Require(vehicleBit, 13, "vehicle")));
}

Vehicle::Vehicle() {
    typeBits |= vehicleBit;
}

Vehicle::Vehicle(const Classifier& type, std::uint32_t id, const FilePath& gallery,
                 std::int32_t imageCount, std::int32_t firstImage, std::int32_t plane)
    : CompoundAgent(type, id, gallery, imageCount, firstImage, plane) {
    typeBits |= vehicleBit;
    cabin = {0, 0, width, height};
    attributes = Attribute::greedyCabin;
}

template <class Visit>
void Vehicle::ForPassengers(Visit visit) const {
    for (const AgentHandle& handle : passengers) {
        if (handle.IsLive()) visit(handle.GetAgentReference());
    }
}

// ---- Life ---------------------------------------------------------------------------------------

void Vehicle::BreakLinks() {
    // The events of one may end the others.
    while (!passengers.empty()) {
        const AgentHandle leaving = passengers.back();
        if (leaving.IsLive()) {
            leaving.GetAgentReference().DropFromCarrier(this, VEXOVar::NoParameter,
                                                        VEXOVar::NoParameter, true);
        }
        std::erase(passengers, leaving);
    }
    CompoundAgent::BreakLinks();
}

void Vehicle::Trash() {
    passengers.clear();  // who couldn't be dropped may hold the vehicle
    CompoundAgent::Trash();
}

void Vehicle::Update() {
    CompoundAgent::Update();
    if (garbaged || !MainCamera::Instance().showDebugMap) return;
    const Box box = GetCabin().box;
    const LineStyle white{.red = 255, .green = 255, .blue = 255};
    DrawLine({box.left, box.top}, {box.right, box.top}, white);
    DrawLine({box.left, box.bottom}, {box.right, box.bottom}, white);
    DrawLine({box.left, box.top}, {box.left, box.bottom}, white);
    DrawLine({box.right, box.top}, {box.right, box.bottom}, white);
}

bool Vehicle::SetAttributes(std::int32_t word) {
    const std::int32_t before = TestAttributes(Attribute::restrictedCabin);
    const bool fits = CompoundAgent::SetAttributes(word);
    const std::int32_t now = TestAttributes(Attribute::restrictedCabin);
    // Creatures stand still in there, instead of walking about.
    if (now != before)
        ForPassengers([now](Agent& passenger) { passenger.SetStandStill(now != 0); });
    return fits;
}

// ---- Place --------------------------------------------------------------------------------------

void Vehicle::MoveTo(Vector2 corner) {
    const Vector2 way = corner - position;
    CompoundAgent::MoveTo(corner);
    if (way == Vector2{}) return;
    ForPassengers([way](Agent& passenger) {
        const bool stands = passenger.IsAtRest();
        passenger.MoveBy(way);
        if (stands) passenger.ComeToRest();
    });
}

// A step of a move with dependants, of whom the passengers are some.
void Vehicle::MoveByVector(Vector2 way) {
    CompoundAgent::MoveTo(position + way);
}

void Vehicle::MoveDependants(Vector2 way, AgentSet& visited) {
    CompoundAgent::MoveDependants(way, visited);
    ForPassengers([&](Agent& passenger) { passenger.MoveWithDependants(way, visited); });
}

// ---- Carrying -----------------------------------------------------------------------------------

AgentHandle Vehicle::GetCarried() {
    if (passengers.empty()) return nullptr;
    const std::int32_t chosen =
        RandomGenerator::Below(static_cast<std::int32_t>(passengers.size()));
    return AgentHandle(passengers[static_cast<std::size_t>(chosen)]);
}

Agent::Cabin Vehicle::GetCabin() const {
    return {{position.x + cabin.left, position.y + cabin.top, position.x + cabin.right,
             position.y + cabin.bottom},
            cabinRoom};
}

bool Vehicle::CanCarry(const Agent& other) const {
    const auto aboard = static_cast<std::int64_t>(passengers.size());
    if (cabinCapacity != 0 && aboard >= cabinCapacity) return false;
    return other.width < cabin.right - cabin.left - 1 &&
           other.height < cabin.bottom - cabin.top - 1;
}

void Vehicle::PickUp(const AgentHandle& handle) {
    const AgentHandle held = handle;
    Agent& other = held.GetAgentReference();
    const ScreenLayer oldLayer = other.screenLayer;
    other.carrier = this;
    passengers.push_back(held);
    other.SetMovementState(Movement::inVehicle);
    other.FixCoordinateSpace(oldLayer);
    other.SetVelocity({});
    PlacePassenger(other);
    ApplyPassengerPlanes(passengers.size() - 1);
    other.SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
    if (TestAttributes(Attribute::restrictedCabin)) other.SetStandStill(true);
    ExecuteScriptForEventFromAgent(ScriptEvent::gotCarriedAgent, held, VEXOVar::NoParameter,
                                   VEXOVar::NoParameter);
}

// What is in the cabin stays where it is, as far as the sides allow; the rest comes to stand in its
// middle.
void Vehicle::PlacePassenger(Agent& passenger) {
    const Box box = GetCabin().box;
    const Vector2 low{box.left + 1, box.top + 1};
    const Vector2 high{box.right - 1 - passenger.width, box.bottom - 1 - passenger.height};
    const Vector2 centre = passenger.GetCentre();
    Vector2 place{box.left + (box.right - box.left - passenger.width) / 2, high.y};
    if (centre.x > box.left && centre.x < box.right && centre.y > box.top &&
        centre.y < box.bottom) {
        place = {std::max(low.x, std::min(passenger.position.x, high.x)),
                 std::max(low.y, std::min(passenger.position.y, high.y))};
    }
    if (!(place == passenger.position)) passenger.MoveTo(place);
}

void Vehicle::Drop(const AgentHandle& handle) {
    const AgentHandle held = handle;
    Agent& other = held.GetAgentReference();
    const ScreenLayer oldLayer = other.screenLayer;
    other.carrier = nullptr;
    const auto place = std::find(passengers.begin(), passengers.end(), held) - passengers.begin();
    std::erase(passengers, held);
    if (cabinCapacity != 0) ApplyPassengerPlanes(static_cast<std::size_t>(place));
    other.BecomeFree();
    other.FixCoordinateSpace(oldLayer);
    // What can collide flies on as it was.
    const bool flies = other.TestAttributes(Attribute::sufferCollisions) &&
                       other.movementState == Movement::autonomous;
    other.FlyOff(flies ? other.GetVelocity() + velocity : Vector2{});
    if (TestAttributes(Attribute::restrictedCabin)) other.SetStandStill(false);
    ExecuteScriptForEventFromAgent(ScriptEvent::lostCarriedAgent, held, VEXOVar::NoParameter,
                                   VEXOVar::NoParameter);
}

// ---- Picture ------------------------------------------------------------------------------------

void Vehicle::SetCameraShy(bool on) {
    CompoundAgent::SetCameraShy(on);
    ForPassengers([on](Agent& passenger) { passenger.SetCameraShy(on); });
}

std::int32_t Vehicle::GetCarriedAgentPlane() const {
    return ToInt32(std::int64_t{GetPlane(0)} + cabinPlane);
}

void Vehicle::ApplyPlane(std::int32_t plane) {
    CompoundAgent::ApplyPlane(plane);
    ApplyPassengerPlanes(0);
}

// With a capacity, each has a plane of its own.
void Vehicle::ApplyPassengerPlanes(std::size_t first) {
    for (std::size_t i = first; i < passengers.size(); ++i) {
        if (!passengers[i].IsLive()) continue;
        const auto shift = static_cast<std::int64_t>(cabinCapacity != 0 ? i : 0);
        passengers[i].GetAgentReference().ApplyPlane(ToInt32(GetCarriedAgentPlane() + shift));
    }
}

void Vehicle::RefreshDependantScreenLayers() {
    CompoundAgent::RefreshDependantScreenLayers();
    ForPassengers([](Agent& passenger) { passenger.RefreshScreenLayer(); });
}

// ---- Saving -------------------------------------------------------------------------------------

template <class Record>
void Vehicle::Describe(Record& r) {
    r.Float(cabin.left);
    r.Float(cabin.top);
    r.Float(cabin.right);
    r.Float(cabin.bottom);
    r.Int(cabinPlane);
    r.List(passengers, [](Record& each, AgentHandle& passenger) { each.Value(passenger); });
    r.Int(cabinCapacity);
    r.Int(cabinRoom);
}
DERIVED_PERSISTENT_RECORD(Vehicle, CompoundAgent)

void Vehicle::DropBadLinks() {
    CompoundAgent::DropBadLinks();
    const AgentHandle self = this;
    std::erase_if(passengers, [&](const AgentHandle& passenger) {
        return !passenger.IsLive() || !(passenger.GetAgentReference().carrier == self);
    });
}
