#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "foundation/agent_handle.h"
#include "foundation/geometry.h"
#include "foundation/record.h"
#include "script/vexo_var.h"

class OutputPort;
class PortReference;

// What the way between its ends does to a wire. A tight one is red, as a warning.
enum class WireTension { Loose, Tight, Broken };
WireTension TensionOf(Vector2 way, float slack = 0);

// A place on an agent where a wire ends. Wires carry signals from one output to any number of
// inputs, each of which sends its owner a message.
class Port : public PersistentObject {
public:
    Port() = default;
    ~Port() override;
    Port(const AgentHandle& agent, std::string portName, std::string text, Vector2 position)
        : name(std::move(portName)),
          description(std::move(text)),
          owner(agent),
          relativePosition(position) {}
    PERSISTENT_MEMBERS(Port)

    Vector2 GetPosition() const;  // in the world; the owner must be alive
    // Lets go of wires whose other ends can't be trusted any more.
    virtual void ForgetWires() {}

    std::string name;
    std::string description;
    AgentHandle owner;
    Vector2 relativePosition;

private:
    friend class PortReference;
    PortReference* reference = nullptr;
};

// The end of a wire that is being dragged: null as soon as the port ends. A port knows one such
// reference at most, the newest.
class PortReference {
public:
    PortReference() = default;
    ~PortReference() { *this = nullptr; }
    PortReference(const PortReference&) = delete;
    PortReference& operator=(const PortReference&) = delete;
    PortReference& operator=(Port* target);
    Port* Get() const { return port; }

private:
    friend class Port;
    Port* port = nullptr;
};

class InputPort : public Port {
public:
    using Port::Port;
    ~InputPort() override { Disconnect(); }
    PERSISTENT_MEMBERS(InputPort)

    void ForgetWires() override { source = nullptr; }

    OutputPort* GetSource() const { return source; }
    // Replaces an earlier connection.
    void ConnectTo(OutputPort& output);
    void Disconnect();
    // Whether a wire from the output would hold: it breaks when its ends are too far apart, in
    // different metarooms, or in a vehicle that floats on the screen.
    WireTension CheckWire(const OutputPort& output) const;

    std::int32_t messageNumber = 0;
    static constexpr std::int32_t brightest = 200;  // what a signal makes the glow
    std::int32_t glow = 0;  // of the wire after a signal; fades with every tick

private:
    friend class OutputPort;
    friend class PortBundle;
    OutputPort* source = nullptr;
};

class OutputPort : public Port {
public:
    using Port::Port;
    ~OutputPort() override { DisconnectAll(); }
    PERSISTENT_MEMBERS(OutputPort)

    void ForgetWires() override { destinations.clear(); }

    // In the order of their connection.
    const std::vector<InputPort*>& GetDestinations() const { return destinations; }
    void DisconnectAll();
    // A message for each of them, which arrives at the end of the tick.
    void Send(const VEXOVar& data) const;

private:
    friend class InputPort;
    friend class PortBundle;
    std::vector<InputPort*> destinations;
};

// The ports of one agent by their numbers, with holes.
class PortBundle {
public:
    static constexpr std::int32_t maxPortNumber = 10000;

    bool IsEmpty() const { return inputs.empty() && outputs.empty(); }
    InputPort* GetInput(std::int32_t number) const;
    OutputPort* GetOutput(std::int32_t number) const;
    void DisconnectAll();

    template <class Record>
    void Describe(Record& r) {
        const auto own = [](Record& each, auto& port) { each.Own(port); };
        r.List(inputs, own, maxPortNumber + 1);
        r.List(outputs, own, maxPortNumber + 1);
    }
    // A damaged archive may hold wires that only one end knows of. To be called when both ends have
    // been read.
    void DropBadWires();
    void ForgetWires();

    std::vector<std::unique_ptr<InputPort>> inputs;
    std::vector<std::unique_ptr<OutputPort>> outputs;

private:
    friend class Agent;
    // No port removes the one that is there, and the holes behind the last one go.
    void SetInput(std::int32_t number, std::unique_ptr<InputPort> port);
    void SetOutput(std::int32_t number, std::unique_ptr<OutputPort> port);
};
