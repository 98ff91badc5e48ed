#pragma once

#include <cstdint>
#include <span>
#include <string>

// What is wrong with a fragment shader from outside, or an empty text. Code that passes is well
// formed and asks for nothing that sprites aren't drawn with.
std::string FindShaderFault(std::span<const std::uint32_t> spirv, bool readsScene);
