#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

// What a chunk says about an agent or a creature: integers and texts, each by its name. A text may
// hold any bytes, such as a whole file.
struct StringIntGroup {
    std::map<std::string, std::int32_t, std::less<>> integers;
    std::map<std::string, std::string, std::less<>> strings;

    // Null when there is none of that name.
    const std::int32_t* FindInteger(std::string_view name) const;
    const std::string* FindString(std::string_view name) const;

    // The data of a chunk. What ends early gives the tags that are all there.
    static StringIntGroup Read(std::string_view data);
    std::string Write() const;
};
