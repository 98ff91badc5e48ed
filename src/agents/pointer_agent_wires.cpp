// Wires that the player pulls from port to port. Its scripts are told of every step.

#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "agents/script_event.h"
#include "display/line.h"
#include "foundation/app_state.h"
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
    const float distance = way.SquaredLength();
    const float reach = appState.wireSnapDistance + slack;
    if (distance > reach * reach) {
        GiveUpWire();
        return false;
    }
    const bool tooLong = distance > appState.wireWarnDistance * appState.wireWarnDistance;
    const std::uint8_t pale = tooLong ? 0 : 255;
    DrawLine(hotspot, start,
             {.red = 255,
              .green = pale,
              .blue = pale,
              .dashOn = 4,
              .dashOff = 4,
              .phase = static_cast<std::uint32_t>(wirePhase)});
    linesDrawn = true;
    // The dashes march from the output to the input.
    wirePhase = (wirePhase + (dynamic_cast<const InputPort*>(port) ? 7 : 1)) % 8;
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
    bool tooLong = false;
    if (!output || !input || output->owner == input->owner || input->GetSource() ||
        !input->CheckWire(*output, tooLong)) {
        return false;
    }
    input->ConnectTo(*output);
    return true;
}

// ---- Saving -------------------------------------------------------------------------------------

// The port stands there twice: by its kind, and as the start. A copy of the hand takes no wire
// along, since the ports are those of others.
void PointerAgent::DescribeWire(SaveRecord& r) {
    VivarionsArchive& archive = r.Archive();
    const bool isCopy = archive.GetExportMode() != VivarionsArchive::ExportMode::Off;
    Port* start = isCopy ? nullptr : GetWireStart();
    archive.WriteObject(dynamic_cast<InputPort*>(start));
    archive.WriteObject(dynamic_cast<OutputPort*>(start));
    archive.WriteObject(start);
}

void PointerAgent::DescribeWire(LoadRecord& r) {
    VivarionsArchive& archive = r.Archive();
    archive.ReadOthersObject<InputPort>();
    archive.ReadOthersObject<OutputPort>();
    wireStart = archive.ReadOthersObject<Port>();
}
