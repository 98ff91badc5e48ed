#include "agents/ports.h"

#include <algorithm>

#include "agents/agent.h"
#include "foundation/player_choices.h"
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

WireTension TensionOf(Vector2 way, float slack) {
    const float length = way.SquaredLength();
    const float longest = playerChoices.wireSnapDistance + slack;
    if (length > longest * longest) return WireTension::Broken;
    const float warned = playerChoices.wireWarnDistance;
    return length > warned * warned ? WireTension::Tight : WireTension::Loose;
}

WireTension InputPort::CheckWire(const OutputPort& output) const {
    Agent& from = output.owner.GetAgentReference();
    Agent& to = owner.GetAgentReference();
    const Map& map = *Map::Current();
    int metaRoom = -1;
    int otherMetaRoom = -1;
    if (!map.GetMetaRoomIDForPoint(from.GetCentre(), metaRoom) ||
        !map.GetMetaRoomIDForPoint(to.GetCentre(), otherMetaRoom) || metaRoom != otherMetaRoom) {
        return WireTension::Broken;
    }
    const auto ridesOnScreen = [](Agent& agent) {
        const AgentHandle carrier = agent.GetCarrier();
        return carrier.IsLive() && carrier.GetIdentity()->HasType(vehicleBit) &&
               carrier.GetAgentReference().GetMovementState() == Movement::floating;
    };
    if (ridesOnScreen(to) || ridesOnScreen(from)) return WireTension::Broken;
    const Vector2 start = output.GetPosition();
    const Vector2 end = GetPosition();
    return TensionOf({map.GetWrappedDeltaX(metaRoom, end.x, start.x), start.y - end.y});
}

template <class Record>
void InputPort::Describe(Record& r) {
    r.Int(messageNumber);
    OutputPort* kept = source && IsCutOff(r.Archive(), *this, *source) ? nullptr : source;
    r.Others(kept);
    if (r.Reading()) source = kept;
    r.Int(glow);
}
DERIVED_PERSISTENT_RECORD(InputPort, Port)

void OutputPort::DisconnectAll() {
    for (InputPort* input : destinations)
        input->source = nullptr;
    destinations.clear();
}

void OutputPort::Send(const VEXOVar& data) const {
    for (InputPort* input : destinations) {
        input->glow = InputPort::brightest;
        World::Current()->WriteMessage(owner, input->owner, input->messageNumber, data,
                                       VEXOVar::NoParameter, 0);
    }
}

template <class Record>
void OutputPort::Describe(Record& r) {
    std::vector<InputPort*> kept;
    for (InputPort* input : destinations) {
        if (!IsCutOff(r.Archive(), *this, *input)) kept.push_back(input);
    }
    r.List(kept, [](Record& each, InputPort*& input) { each.Others(input); });
    if (!r.Reading()) return;
    std::erase(kept, nullptr);
    destinations = std::move(kept);
}
DERIVED_PERSISTENT_RECORD(OutputPort, Port)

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
