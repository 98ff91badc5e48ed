#include "net/game/script_message.h"

#include <cmath>
#include <cstring>

#include "net/client/wire.h"

namespace {

// The codes of values on the wire, which are not those of archives.
enum Tag : std::int32_t { integerTag = 0, floatTag = 1, textTag = 2, agentTag = 3 };

template <class Number>
void Append(std::string& bytes, Number number) {
    bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
}

void AppendText(std::string& bytes, std::string_view text) {
    Append(bytes, static_cast<std::int32_t>(text.size()));
    bytes += text;
}

void AppendValue(std::string& bytes, const VEXOVar& value) {
    switch (value.GetKind()) {
        case VEXOVar::Kind::Float:
            Append<std::int32_t>(bytes, floatTag);
            Append(bytes, value.GetFloat());
            break;
        case VEXOVar::Kind::String:
            Append<std::int32_t>(bytes, textTag);
            AppendText(bytes, value.GetString());
            break;
        case VEXOVar::Kind::Agent:
            Append<std::int32_t>(bytes, agentTag);
            break;
        default:
            Append<std::int32_t>(bytes, integerTag);
            Append(bytes, value.GetInteger());
    }
}

// Takes values from the front of received bytes. After a failure everything else fails too.
class PacketReader {
public:
    explicit PacketReader(std::string_view bytes) : bytes(bytes) {}

    template <class Number>
    Number ReadNumber() {
        Number number{};
        const std::string_view source = Take(sizeof number);
        if (!failed) std::memcpy(&number, source.data(), sizeof number);
        return number;
    }
    std::string ReadString() {
        const auto length = ReadNumber<std::int32_t>();
        return std::string(Take(static_cast<std::uint32_t>(length)));
    }
    VEXOVar ReadValue() {
        switch (ReadNumber<std::int32_t>()) {
            case integerTag:
                return VEXOVar(ReadNumber<std::int32_t>());
            case floatTag: {
                const auto number = ReadNumber<float>();
                return VEXOVar(std::isnan(number) ? 0.0f : number);
            }
            case textTag:
                return VEXOVar(ReadString());
            case agentTag:
                return VEXOVar(AgentHandle());
            default:
                failed = true;
                return VEXOVar();
        }
    }
    bool HasFailed() const { return failed; }

private:
    std::string_view Take(std::size_t size) {
        if (size > bytes.size()) failed = true;
        if (failed) return {};
        const std::string_view taken = bytes.substr(0, size);
        bytes.remove_prefix(size);
        return taken;
    }

    std::string_view bytes;
    bool failed = false;
};

}  // namespace

std::string WriteScriptMessage(const ScriptMessage& message) {
    std::string body;
    AppendText(body, message.channel);
    Append(body, message.event);
    AppendValue(body, message.p1);
    AppendValue(body, message.p2);
    return WritePayload(PayloadKind::ScriptMessage, body);
}

std::optional<ScriptMessage> ReadScriptMessage(std::string_view body) {
    PacketReader reader(body);
    ScriptMessage message;
    message.channel = reader.ReadString();
    message.event = reader.ReadNumber<std::int32_t>();
    message.p1 = reader.ReadValue();
    message.p2 = reader.ReadValue();
    if (reader.HasFailed()) return {};
    return message;
}
