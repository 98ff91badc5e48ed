#pragma once

#include <cassert>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <vector>

// Little-endian numbers in the bytes of an image file. The caller has made sure that they are
// there.

template <class Number>
Number ReadNumber(std::span<const std::uint8_t> bytes, std::size_t at) {
    assert(at <= bytes.size() && sizeof(Number) <= bytes.size() - at);
    Number value;
    std::memcpy(&value, bytes.data() + at, sizeof value);
    return value;
}

template <class Number>
void AppendNumber(std::vector<std::uint8_t>& bytes, Number value) {
    const auto* first = reinterpret_cast<const std::uint8_t*>(&value);
    bytes.insert(bytes.end(), first, first + sizeof value);
}

inline std::string_view AsText(std::span<const std::uint8_t> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

inline std::span<const std::uint8_t> AsBytes(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}
