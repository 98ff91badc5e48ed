#pragma once

#include <array>
#include <string>

// The numbers that a script hands to a shader; those that it leaves out are 0.
using ShaderParams = std::array<float, 64>;

struct ShaderCall {
    std::string name;
    ShaderParams params{};
};

// How far a shader may draw outside its image, in image pixels.
struct ShaderMargins {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;

    bool operator==(const ShaderMargins&) const = default;
};
