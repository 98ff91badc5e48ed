#include "agents/ports.h"

#include <algorithm>

#include "agents/agent.h"
#include "foundation/app_state.h"
#include "map/map.h"
#include "world/world.h"

namespace {

// An agent that is exported or copied keeps the wires between its own ports only.
bool IsCutOff(const VivarionsArchive& archive, const Port& from, const Port& to) {
    return archive.GetExportMode() != VivarionsArchive::ExportMode::Off &&
           !(from.owner == to.owner);
}

}  // namespace

template <class Record>
void Port::Describe(Record& r) {
    r.Text(name);
    r.Text(description);
    r.Value(owner);
    r.Float(relativePosition.x);
    r.Float(relativePosition.y);
}
PERSISTENT_RECORD(Port)

Port::~Port() {
    if (reference) reference->port = nullptr;
}

Vector2 Port::GetPosition() const {
    return owner.GetAgentReference().GetPosition() + relativePosition;
}

PortReference& PortReference::operator=(Port* target) {
    if (port) port->reference = nullptr;
    port = target;
    if (!port) return *this;
    if (port->reference) port->reference->port = nullptr;
    port->reference = this;
    return *this;
}

void InputPort::ConnectTo(OutputPort& output) {
    Disconnect();
    source = &output;
    output.destinations.push_back(this);
}

void InputPort::Disconnect() {
    if (source) std::erase(source->destinations, this);
    source = nullptr;
}

bool InputPort::CheckWire(const OutputPort& output, bool& tooLong) const {
    tooLong = false;
    Agent& from = output.owner.GetAgentReference();
    Agent& to = owner.GetAgentReference();
    const Map& map = *Map::Current();
    int metaRoom = -1;
    int otherMetaRoom = -1;
    if (!map.GetMetaRoomIDForPoint(from.GetCentre(), metaRoom) ||
        !map.GetMetaRoomIDForPoint(to.GetCentre(), otherMetaRoom) || metaRoom != otherMetaRoom) {
        return false;
    }
    const Vector2 start = output.GetPosition();
    const Vector2 end = GetPosition();
    const float distance =
        Vector2{map.GetWrappedDeltaX(metaRoom, end.x, start.x), start.y - end.y}.SquaredLength();
    tooLong = distance > appState.wireWarnDistance * appState.wireWarnDistance;
    if (distance > appState.wireSnapDistance * appState.wireSnapDistance) return false;
    const auto ridesOnScreen = [](Agent& agent) {
        const AgentHandle carrier = agent.GetCarrier();
        return carrier.IsLive() && carrier.GetIdentity()->HasType(vehicleBit) &&
               carrier.GetAgentReference().GetMovementState() == Movement::floating;
    };
    return !ridesOnScreen(to) && !ridesOnScreen(from);
}

bool InputPort::Write(VivarionsArchive& archive) {
    Port::Write(archive);
    archive.WriteInt(messageNumber);
    archive.WriteObject(source && IsCutOff(archive, *this, *source) ? nullptr : source);
    archive.WriteInt(glow);
    return true;
}

bool InputPort::Read(VivarionsArchive& archive) {
    if (!Port::Read(archive)) return false;
    messageNumber = archive.ReadInt();
    source = archive.ReadOthersObject<OutputPort>();
    glow = archive.ReadInt();
    return true;
}
REGISTER_PERSISTENT_CLASS(InputPort)

void OutputPort::DisconnectAll() {
    for (InputPort* input : destinations)
        input->source = nullptr;
    destinations.clear();
}

void OutputPort::Send(const VEXOVar& data) const {
    constexpr std::int32_t brightest = 200;
    for (InputPort* input : destinations) {
        input->glow = brightest;
        World::Current()->WriteMessage(owner, input->owner, input->messageNumber, data,
                                       VEXOVar::NoParameter, 0);
    }
}

bool OutputPort::Write(VivarionsArchive& archive) {
    Port::Write(archive);
    std::vector<InputPort*> kept;
    for (InputPort* input : destinations) {
        if (!IsCutOff(archive, *this, *input)) kept.push_back(input);
    }
    archive.WriteInt(static_cast<std::int32_t>(kept.size()));
    for (InputPort* input : kept)
        archive.WriteObject(input);
    return true;
}

bool OutputPort::Read(VivarionsArchive& archive) {
    destinations.clear();
    if (!Port::Read(archive)) return false;
    for (std::int32_t left = archive.ReadCount(); left > 0; --left) {
        if (InputPort* input = archive.ReadOthersObject<InputPort>()) destinations.push_back(input);
    }
    return true;
}
REGISTER_PERSISTENT_CLASS(OutputPort)

namespace {

template <class PortType>
PortType* Get(const std::vector<std::unique_ptr<PortType>>& ports, std::int32_t number) {
    const auto place = static_cast<std::size_t>(number);
    return number >= 0 && place < ports.size() ? ports[place].get() : nullptr;
}

template <class PortType>
void Set(std::vector<std::unique_ptr<PortType>>& ports, std::int32_t number,
         std::unique_ptr<PortType> port) {
    if (number < 0 || number > PortBundle::maxPortNumber) return;
    const auto place = static_cast<std::size_t>(number);
    if (port && place >= ports.size()) ports.resize(place + 1);
    if (place < ports.size()) ports[place] = std::move(port);
    while (!ports.empty() && !ports.back())
        ports.pop_back();
}

template <class PortType>
void WriteAll(VivarionsArchive& archive, const std::vector<std::unique_ptr<PortType>>& ports) {
    archive.WriteInt(static_cast<std::int32_t>(ports.size()));
    for (const auto& port : ports)
        archive.WriteObject(port.get());
}

template <class PortType>
void ReadAll(VivarionsArchive& archive, std::vector<std::unique_ptr<PortType>>& ports) {
    ports.clear();
    for (std::int32_t left = archive.ReadCount(PortBundle::maxPortNumber + 1); left > 0; --left) {
        ports.push_back(archive.ReadOwnObject<PortType>());
    }
}

}  // namespace

InputPort* PortBundle::GetInput(std::int32_t number) const {
    return Get(inputs, number);
}
OutputPort* PortBundle::GetOutput(std::int32_t number) const {
    return Get(outputs, number);
}

void PortBundle::SetInput(std::int32_t number, std::unique_ptr<InputPort> port) {
    Set(inputs, number, std::move(port));
}

void PortBundle::SetOutput(std::int32_t number, std::unique_ptr<OutputPort> port) {
    Set(outputs, number, std::move(port));
}

void PortBundle::DisconnectAll() {
    for (const auto& input : inputs) {
        if (input) input->Disconnect();
    }
    for (const auto& output : outputs) {
        if (output) output->DisconnectAll();
    }
}

void PortBundle::Write(VivarionsArchive& archive) {
    WriteAll(archive, inputs);
    WriteAll(archive, outputs);
}

void PortBundle::Read(VivarionsArchive& archive) {
    ReadAll(archive, inputs);
    ReadAll(archive, outputs);
}

void PortBundle::DropBadWires() {
    for (const auto& input : inputs) {
        if (!input || !input->source) continue;
        const auto& known = input->source->destinations;
        if (std::find(known.begin(), known.end(), input.get()) == known.end()) {
            input->source = nullptr;
        }
    }
    for (const auto& output : outputs) {
        if (!output) continue;
        std::vector<InputPort*> kept;
        for (InputPort* input : output->destinations) {
            if (input->source == output.get() &&
                std::find(kept.begin(), kept.end(), input) == kept.end()) {
                kept.push_back(input);
            }
        }
        output->destinations = std::move(kept);
    }
}

void PortBundle::ForgetWires() {
    for (const auto& input : inputs) {
        if (input) input->ForgetWires();
    }
    for (const auto& output : outputs) {
        if (output) output->ForgetWires();
    }
}
