#include "agents/vehicle.h"

#include "agents/agent_manager.h"
#include "agents/screen_space.h"
#include "foundation/numbers.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "world/world.h"
#include "world/world_message.h"

namespace {

Vehicle& RequireVehicle(const AgentHandle& agent) {
    if (!agent.IsLive() || !agent.GetIdentity()->HasType(vehicleBit)) {
        VEXOMachine::ThrowRunError(RunError::NotVehicle);
    }
    return agent.GetVehicleReference();
}

Vehicle& RequireTargetVehicle(VEXOMachine& machine) {
    return RequireVehicle(RequireTarg(machine).GetSelfHandle());
}

// Asks an agent to get in. It comes at the end of the tick, if it fits and may.
void Invite(const AgentHandle& vehicle, const AgentHandle& agent) {
    const VEXOVar& zero = VEXOVar::NoParameter;
    for (const std::int32_t message : {WorldMessage::stopHoldingHands, WorldMessage::pickUp})
        World::Current()->WriteMessage(vehicle, agent, message, zero, zero, 0);
}

void PutOut(const AgentHandle& passenger, const AgentHandle& vehicle) {
    passenger.GetAgentReference().DropFromCarrier(vehicle, VEXOVar::NoParameter,
                                                  VEXOVar::NoParameter, true);
}

std::vector<AgentHandle> FindPassengers(const Vehicle& vehicle, const Classifier& pattern) {
    std::vector<AgentHandle> found;
    for (const AgentHandle& passenger : vehicle.passengers) {
        if (passenger.IsLive() && passenger.GetAgentReference().GetClassifier().Matches(pattern)) {
            found.push_back(passenger);
        }
    }
    return found;
}

}  // namespace

// ---- Cabin --------------------------------------------------------------------------------------

HELP(AgentHandlers, Command_CABN) =
    "Sets the cabin of the vehicle @#TARG@, the box in which its passengers ride, relative to the "
    "vehicle's upper left corner.  A new vehicle is a cabin all over.  Agents that don't fit into "
    "the cabin can't get in.  A vehicle with a @#Greedy Cabin@ (@#ATTR@ 8) takes whatever is "
    "dropped there.";
void AgentHandlers::Command_CABN(VEXOMachine& machine) {
    Box cabin;
    for (float* side : {&cabin.left, &cabin.top, &cabin.right, &cabin.bottom})
        *side = static_cast<float>(machine.FetchInteger());
    RequireTargetVehicle(machine).cabin = cabin;
}

HELP(AgentHandlers,
     IntegerRV_CABL) = "Returns the left edge of the cabin of the vehicle @#TARG@.  See @#CABN@.";
std::int32_t AgentHandlers::IntegerRV_CABL(VEXOMachine& machine) {
    return TruncToInt32(RequireTargetVehicle(machine).cabin.left);
}

HELP(AgentHandlers,
     IntegerRV_CABT) = "Returns the upper edge of the cabin of the vehicle @#TARG@.  See @#CABN@.";
std::int32_t AgentHandlers::IntegerRV_CABT(VEXOMachine& machine) {
    return TruncToInt32(RequireTargetVehicle(machine).cabin.top);
}

HELP(AgentHandlers,
     IntegerRV_CABR) = "Returns the right edge of the cabin of the vehicle @#TARG@.  See @#CABN@.";
std::int32_t AgentHandlers::IntegerRV_CABR(VEXOMachine& machine) {
    return TruncToInt32(RequireTargetVehicle(machine).cabin.right);
}

HELP(AgentHandlers,
     IntegerRV_CABB) = "Returns the lower edge of the cabin of the vehicle @#TARG@.  See @#CABN@.";
std::int32_t AgentHandlers::IntegerRV_CABB(VEXOMachine& machine) {
    return TruncToInt32(RequireTargetVehicle(machine).cabin.bottom);
}

HELP(AgentHandlers, Command_CABP) =
    "Sets the plane on which the passengers of the vehicle @#TARG@ are drawn, relative to the "
    "vehicle's own.  A new vehicle has 1.  Parts of the vehicle on higher planes are in front of "
    "the passengers.";
void AgentHandlers::Command_CABP(VEXOMachine& machine) {
    const std::int32_t plane = machine.FetchInteger();
    Vehicle& vehicle = RequireTargetVehicle(machine);
    vehicle.cabinPlane = plane;
    vehicle.ApplyPlane(vehicle.GetPlane(0));
}

HELP(AgentHandlers, IntegerRV_CABP) =
    "Returns the plane of the passengers of the vehicle @#TARG@, relative to the vehicle's own.  "
    "The @#CABP@ command sets it.";
std::int32_t AgentHandlers::IntegerRV_CABP(VEXOMachine& machine) {
    return RequireTargetVehicle(machine).cabinPlane;
}

HELP(AgentHandlers, Command_CABW) =
    "Sets how many passengers the vehicle @#TARG@ takes.  Each of them then has a plane of its "
    "own, one in front of the other.  With 0, which a new vehicle has, it takes any number, all on "
    "one plane.";
void AgentHandlers::Command_CABW(VEXOMachine& machine) {
    const std::int32_t capacity = machine.FetchInteger();
    RequireTargetVehicle(machine).cabinCapacity = capacity;
}

HELP(AgentHandlers, Command_CABV) =
    "Sets the room in which the passengers of the vehicle @#TARG@ are, wherever the vehicle goes: "
    "@#ROOM@ returns it, and it takes up what they @#EMIT@.  They smell the room that they pass.  "
    "With -1, which a new vehicle has, that is their room.";
void AgentHandlers::Command_CABV(VEXOMachine& machine) {
    const std::int32_t room = machine.FetchInteger();
    RequireTargetVehicle(machine).cabinRoom = room;
}

HELP(AgentHandlers, IntegerRV_CABV) =
    "Returns the room in which the passengers of the vehicle @#TARG@ are, or -1 for the one that "
    "they pass.  The @#CABV@ command sets it.";
std::int32_t AgentHandlers::IntegerRV_CABV(VEXOMachine& machine) {
    return RequireTargetVehicle(machine).cabinRoom;
}

// ---- Passengers ---------------------------------------------------------------------------------

HELP(AgentHandlers, Command_GPAS) =
    "Lets the vehicle @#TARG@ pick up all agents of a class that touch its cabin, if rect_to_use "
    "is 1, or else any part of the vehicle.  0 stands for any family, genus or species.  Agents "
    "that somebody carries stay where they are, and so do those that don't fit in.  They get in at "
    "the end of this tick.";
void AgentHandlers::Command_GPAS(VEXOMachine& machine) {
    const Classifier pattern = FetchClassifier(machine);
    const std::int32_t area = machine.FetchInteger();
    Vehicle& vehicle = RequireTargetVehicle(machine);
    const AgentHandle self = vehicle.GetSelfHandle();
    const Vector2 corner = vehicle.GetPosition();
    const Box box = area == 1 ? vehicle.GetCabin().box
                              : Box{corner.x, corner.y, corner.x + vehicle.GetWidth(),
                                    corner.y + vehicle.GetHeight()};
    const bool onScreen = vehicle.screenLayer == ScreenLayer::Screen;
    const Box converted = ConvertRectToLayer(box, !onScreen);
    std::vector<AgentHandle> found;
    AgentManager::Instance().FindByClassifier(pattern, found);
    for (const AgentHandle& handle : found) {
        const Agent& agent = handle.GetAgentReference();
        if (handle == self || agent.carrier.IsLive()) continue;
        const bool sameLayer = (agent.screenLayer == ScreenLayer::Screen) == onScreen;
        if (agent.OverlapsRect(sameLayer ? box : converted)) Invite(self, handle);
    }
}

HELP(AgentHandlers, Command_DPAS) =
    "Lets all passengers of a class get out of the vehicle @#TARG@, at a place that is safe for "
    "them.  0 stands for any family, genus or species.";
void AgentHandlers::Command_DPAS(VEXOMachine& machine) {
    const Classifier pattern = FetchClassifier(machine);
    const AgentHandle vehicle = RequireTargetVehicle(machine).GetSelfHandle();
    for (const AgentHandle& passenger : FindPassengers(vehicle.GetVehicleReference(), pattern)) {
        // The scripts of one may end the others, or take them elsewhere.
        if (passenger.IsLive() && passenger.GetAgentReference().carrier == vehicle) {
            PutOut(passenger, vehicle);
        }
    }
}

HELP(AgentHandlers, Command_SPAS) =
    "Lets a vehicle pick up an agent, wherever that is.  It gets in at the end of this tick, if it "
    "fits.";
void AgentHandlers::Command_SPAS(VEXOMachine& machine) {
    const AgentHandle vehicle = machine.FetchAgent();
    const AgentHandle passenger = machine.FetchAgent();
    RequireVehicle(vehicle);
    if (passenger.IsLive()) Invite(vehicle, passenger);
}

HELP(AgentHandlers, Command_RPAS) =
    "Lets one passenger get out of a vehicle, at a place that is safe for it.  See also @#DPAS@.";
void AgentHandlers::Command_RPAS(VEXOMachine& machine) {
    const AgentHandle vehicle = machine.FetchAgent();
    const AgentHandle passenger = machine.FetchAgent();
    RequireVehicle(vehicle);
    if (passenger.IsLive()) PutOut(passenger, vehicle);
}

HELP(AgentHandlers, Command_EPAS) =
    "As @#ENUM@, but goes through the passengers of the vehicle @#TARG@.  Scripts without an "
    "@#OWNR@ can't use it.";
void AgentHandlers::Command_EPAS(VEXOMachine& machine) {
    RequireOwner(machine);
    const AgentHandle vehicle = machine.GetTarg();
    RequireVehicle(vehicle);
    const std::int32_t next = machine.FetchJump();
    const Classifier pattern = FetchClassifier(machine);
    machine.Enumerate(FindPassengers(RequireVehicle(vehicle), pattern), next);
}
