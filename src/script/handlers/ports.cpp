#include "agents/ports.h"

#include <unordered_set>

#include "foundation/random.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

// Which of an agent's ports a script means: 0 stands for the inputs.
enum Side : std::int32_t { inputSide = 0 };

OutputPort& RequireOutput(const AgentHandle& agent, std::int32_t number) {
    OutputPort* port = agent.GetAgentReference().ports.GetOutput(number);
    if (!port) VEXOMachine::ThrowRunError(RunError::NoPort);
    return *port;
}

InputPort& RequireInput(const AgentHandle& agent, std::int32_t number) {
    InputPort* port = agent.GetAgentReference().ports.GetInput(number);
    if (!port) VEXOMachine::ThrowRunError(RunError::NoPort);
    return *port;
}

struct PortText {
    std::string name;
    std::string description;
    Vector2 place;
};

PortText FetchPortText(VEXOMachine& machine) {
    PortText text;
    machine.FetchString(text.name);
    machine.FetchString(text.description);
    text.place.x = static_cast<float>(machine.FetchInteger());
    text.place.y = static_cast<float>(machine.FetchInteger());
    return text;
}

// The agent and all that wires join to it, over however many others.
std::vector<AgentHandle> FindMachine(const AgentHandle& first) {
    std::vector<AgentHandle> found;
    std::unordered_set<const HandledAgent*> known;
    const auto add = [&](const AgentHandle& agent) {
        if (agent.IsLive() && known.insert(agent.GetIdentity()).second) found.push_back(agent);
    };
    add(first);
    for (std::size_t i = 0; i < found.size(); ++i) {
        const PortBundle& ports = found[i].GetAgentReference().ports;
        for (const auto& input : ports.inputs) {
            if (input && input->GetSource()) add(input->GetSource()->owner);
        }
        for (const auto& output : ports.outputs) {
            if (!output) continue;
            for (const InputPort* input : output->GetDestinations())
                add(input->owner);
        }
    }
    return found;
}

}  // namespace

HELP(PortHandlers, Command_PRT_INEW) =
    "Create a new input port on target. You should number input port ids starting at 0.  The "
    "message_num is the message that will be sent to the agent when a signal comes in through "
    "the input port. _P1_ of that message will contain the data value of the signal. The "
    "position of the port, relative to the agent, is given by x, y.";
void PortHandlers::Command_PRT_INEW(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t id = machine.FetchInteger();
    const PortText text = FetchPortText(machine);
    const std::int32_t message = machine.FetchInteger();
    Agent& agent = *target;
    auto port = std::make_unique<InputPort>(&agent, text.name, text.description, text.place);
    port->messageNumber = message;
    agent.SetInputPort(id, std::move(port));
}

HELP(PortHandlers, Command_PRT_IZAP) =
    "Removes an input port of @#TARG@, and its wire with it.  The other ports keep their ids.";
void PortHandlers::Command_PRT_IZAP(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t id = machine.FetchInteger();
    (*target).SetInputPort(id, nullptr);
}

HELP(PortHandlers, Command_PRT_ONEW) =
    "Creates a new output port on @#TARG@, in place of one that has the id already.  Number output "
    "ports from 0 on; input ports have numbers of their own.  The position of the port, relative "
    "to the agent, is given by x, y.  @#PRT: SEND@ sends a signal through it.";
void PortHandlers::Command_PRT_ONEW(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t id = machine.FetchInteger();
    const PortText text = FetchPortText(machine);
    Agent& agent = *target;
    agent.SetOutputPort(
        id, std::make_unique<OutputPort>(&agent, text.name, text.description, text.place));
}

HELP(PortHandlers, Command_PRT_OZAP) =
    "Removes an output port of @#TARG@, and all its wires with it.  The other ports keep their "
    "ids.";
void PortHandlers::Command_PRT_OZAP(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t id = machine.FetchInteger();
    (*target).SetOutputPort(id, nullptr);
}

HELP(PortHandlers, Command_PRT_JOIN) =
    "Connect an output port on the source agent to an input port on the destination. An input "
    "may only be connected to one output at at time, but an output may feed any number of inputs.";
void PortHandlers::Command_PRT_JOIN(VEXOMachine& machine) {
    const AgentHandle source = machine.FetchAgent();
    const std::int32_t outputId = machine.FetchInteger();
    RequireOutput(source, outputId);
    const AgentHandle destination = machine.FetchAgent();
    const std::int32_t inputId = machine.FetchInteger();
    RequireInput(destination, inputId).ConnectTo(RequireOutput(source, outputId));
}

HELP(PortHandlers, Command_PRT_SEND) =
    "Sends a signal through an output port of @#TARG@.  Every agent at the other end of a wire "
    "gets the message of its input port, with the data as @#_P1_@.";
void PortHandlers::Command_PRT_SEND(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t id = machine.FetchInteger();
    VEXOVar data;
    machine.FetchVariable(data);
    RequireOutput(&*target, id).Send(data);
}

HELP(PortHandlers, Command_PRT_BANG) =
    "Breaks wires of @#TARG@ at random.  The bang_strength is the share of its ports, in percent, "
    "that lose their wires: 0 breaks none, and 101 breaks all.";
void PortHandlers::Command_PRT_BANG(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t strength = machine.FetchInteger();
    const auto breaks = [strength] { return RandomGenerator::Below(100) + 1 < strength; };
    const PortBundle& ports = (*target).ports;
    for (const auto& input : ports.inputs) {
        if (breaks() && input) input->Disconnect();
    }
    for (const auto& output : ports.outputs) {
        if (breaks() && output) output->DisconnectAll();
    }
}

HELP(PortHandlers, Command_PRT_KRAK) =
    "Breaks a specific connection on a machine. If in_or_out is zero, it is an input port whose "
    "connection is broken, if it is an output port, then all inputs are disconnected.";
void PortHandlers::Command_PRT_KRAK(VEXOMachine& machine) {
    RequireTarg(machine);
    const AgentHandle agent = machine.FetchAgent();
    const std::int32_t side = machine.FetchInteger();
    const std::int32_t number = machine.FetchInteger();
    if (side == inputSide) {
        RequireInput(agent, number).Disconnect();
    } else {
        RequireOutput(agent, number).DisconnectAll();
    }
}

HELP(PortHandlers, IntegerRV_PRT_ITOT) =
    "Returns the number of input ports of @#TARG@, as the highest id in use and one more: ids that "
    "are free below it count as well.";
std::int32_t PortHandlers::IntegerRV_PRT_ITOT(VEXOMachine& machine) {
    return static_cast<std::int32_t>(RequireTarg(machine).ports.inputs.size());
}

HELP(PortHandlers, IntegerRV_PRT_OTOT) =
    "Returns the number of output ports of @#TARG@, as the highest id in use and one more: ids "
    "that are free below it count as well.";
std::int32_t PortHandlers::IntegerRV_PRT_OTOT(VEXOMachine& machine) {
    return static_cast<std::int32_t>(RequireTarg(machine).ports.outputs.size());
}

HELP(PortHandlers, IntegerRV_PRT_FROM) =
    "Returns the output port index on the source agent, feeding that input port on the @#TARG@ "
    "agent.<br>Return values are -ve for error.";
std::int32_t PortHandlers::IntegerRV_PRT_FROM(VEXOMachine& machine) {
    enum : std::int32_t { noPort = -1, noWire = -2, noSource = -3, notFound = -4 };
    const Target target(machine);
    const std::int32_t number = machine.FetchInteger();
    const InputPort* input = (*target).ports.GetInput(number);
    if (!input) return noPort;
    const OutputPort* source = input->GetSource();
    if (!source) return noWire;
    if (!source->owner.IsLive()) return noSource;
    const auto& outputs = source->owner.GetAgentReference().ports.outputs;
    for (std::size_t i = 0; i < outputs.size(); ++i) {
        if (outputs[i].get() == source) return static_cast<std::int32_t>(i);
    }
    return notFound;
}

HELP(PortHandlers, StringRV_PRT_NAME) =
    "Returns the name of a port, or an empty string when there is none with that port_index.  If "
    "in_or_out is 0 it is an input port, otherwise an output port.";
void PortHandlers::StringRV_PRT_NAME(VEXOMachine& machine, std::string& result) {
    const AgentHandle agent = machine.FetchAgent();
    const std::int32_t side = machine.FetchInteger();
    const std::int32_t number = machine.FetchInteger();
    if (!agent.IsLive()) VEXOMachine::ThrowInvalidAgentHandle(RunError::NoAgent);
    const PortBundle& ports = agent.GetAgentReference().ports;
    const Port* port = nullptr;
    if (side == inputSide) {
        port = ports.GetInput(number);
    } else {
        port = ports.GetOutput(number);
    }
    result = port ? port->name : "";
}

HELP(PortHandlers, AgentRV_PRT_FRMA) =
    "Returns the agent that feeds an input port of @#TARG@, or @#NULL@.  @#PRT: FROM@ tells which "
    "of its output ports it is.";
AgentHandle PortHandlers::AgentRV_PRT_FRMA(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t number = machine.FetchInteger();
    const InputPort* input = (*target).ports.GetInput(number);
    return input && input->GetSource() ? input->GetSource()->owner : NullAgentHandle;
}

HELP(PortHandlers, Command_ECON) =
    "As @#ENUM@, but goes through all agents of a machine: the agent itself, those that wires join "
    "it to, those that wires join them to, and so on.  The agent itself comes last.";
void PortHandlers::Command_ECON(VEXOMachine& machine) {
    const std::int32_t next = machine.FetchJump();
    machine.Enumerate(FindMachine(FetchLiveAgent(machine)), next);
}
