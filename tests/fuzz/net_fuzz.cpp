#include <cstddef>
#include <cstdint>
#include <string_view>

#include "net/client/wire.h"
#include "net/game/script_message.h"

// Reads what other users send: messages with their payload, and what the service says about a user.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view bytes(reinterpret_cast<const char*>(data), size);
    ReadUserRecord(bytes);
    ReadScriptMessage(bytes);
    if (const auto message = ReadUserMessage(bytes)) {
        ReadPayload(PayloadKind::File, message->payload);
        if (const auto body = ReadPayload(PayloadKind::ScriptMessage, message->payload))
            ReadScriptMessage(*body);
    }
    return 0;
}
