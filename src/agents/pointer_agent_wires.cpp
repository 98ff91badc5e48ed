// Wires that the player pulls from port to port. Its scripts are told of every step.

#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "agents/script_event.h"
#include "map/map.h"

// Scripts may end the agent on either side of the wire, or only the port.
Port* PointerAgent::GetWireStart() {
    Port* port = wireStart.Get();
    return port && wireOwner.IsValid() && port->owner.IsLive() ? port : nullptr;
}

// Draws the wire up to the hand. False when there is no wire to draw any more.
bool PointerAgent::DragWire() {
    const Port* port = GetWireStart();
    if (!port) {
        GiveUpWire();
        return false;
    }
    constexpr float slack = 5;  // the hand may reach a little further than a wire
    const Vector2 start = port->GetPosition();
    const Vector2 hotspot = GetHotspot();
    const Vector2 way{Map::Current()->ShortestDeltaX(hotspot, start, hotspot.x, start.x),
                      start.y - hotspot.y};
    const WireTension tension = TensionOf(way, slack);
    if (tension == WireTension::Broken) {
        GiveUpWire();
        return false;
    }
    const bool isFromOutput = dynamic_cast<const InputPort*>(port) != nullptr;
    DrawWire(hotspot, start, isFromOutput, tension, InputPort::brightest);
    return true;
}

void PointerAgent::EndWire(std::int32_t event) {
    isWiring = false;
    wireStart = nullptr;
    wireOwner = nullptr;
    linesDrawn = true;
    ExecuteOwnEvent(event);
}

void PointerAgent::GiveUpWire() {
    EndWire(ScriptEvent::pointerPortCancel);
}

void PointerAgent::Unplug(InputPort& input) {
    input.Disconnect();
    input.owner.GetAgentReference().ResetLines();
    ExecuteOwnEvent(ScriptEvent::pointerPortDisconnect);
}

void PointerAgent::ClickPort(Port& port, const AgentHandle& owner) {
    if (!isWiring) {
        TakeWire(port, owner);
        return;
    }
    Port* start = GetWireStart();
    if (!start) {
        GiveUpWire();
    } else if (Join(*start, port) || Join(port, *start)) {
        EndWire(ScriptEvent::pointerPortConnect);
    } else {
        ExecuteOwnEvent(ScriptEvent::pointerPortError);
    }
}

// A wire that is there comes off its input, and hangs on its other end.
void PointerAgent::TakeWire(Port& port, const AgentHandle& owner) {
    auto* input = dynamic_cast<InputPort*>(&port);
    OutputPort* source = input ? input->GetSource() : nullptr;
    isWiring = true;
    wireStart = source ? source : &port;
    wireOwner = owner;
    if (source) Unplug(*input);
    ExecuteOwnEvent(ScriptEvent::pointerPortSelect);
}

bool PointerAgent::Join(Port& from, Port& to) {
    auto* output = dynamic_cast<OutputPort*>(&from);
    auto* input = dynamic_cast<InputPort*>(&to);
    if (!output || !input || output->owner == input->owner || input->GetSource() ||
        input->CheckWire(*output) == WireTension::Broken) {
        return false;
    }
    input->ConnectTo(*output);
    return true;
}
