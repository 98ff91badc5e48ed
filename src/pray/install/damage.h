#pragma once

#include <cstdint>
#include <string>

// Whether a genome, the joints of a body part, a sound or a shader can't be read, as far as that
// shows without using them. Other files count as whole.
bool IsDamaged(const std::string& name, std::int32_t directoryKind, const std::string& content);
