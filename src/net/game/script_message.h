#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "script/vexo_var.h"

// Runs a script on all agents that listen to a channel in another user's game.
struct ScriptMessage {
    std::string channel;
    std::int32_t event = 0;
    VEXOVar p1;
    VEXOVar p2;
};

// The payload. Agents arrive as null; lists and blobs can't be sent.
std::string WriteScriptMessage(const ScriptMessage& message);
// None when a stranger has sent nonsense.
std::optional<ScriptMessage> ReadScriptMessage(std::string_view body);
