#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

// A user of the online service. Scripts and file names know him by a text such as "17+0".
struct UserId {
    std::int32_t uid = 0;
    std::int16_t hid = 0;

    // Only such users can be watched or written to.
    bool IsValid() const { return uid > 0 && hid >= 0; }
    auto operator<=>(const UserId&) const = default;
};

std::string FormatUserId(UserId id);        // empty for nobody
UserId ParseUserId(std::string_view text);  // nobody for what isn't a valid id
