#pragma once

#include <cstddef>
#include <iosfwd>
#include <string>
#include <string_view>

// What a tool asks of the running game, and what script tests ask. The first line of the text says
// what to do, the rest is a script:
//
//     execute                          runs it to its end; the answer is what it wrote
//     iscr                             the same
//     scrp FAMILY GENUS SPECIES EVENT  installs it as the event's script
//
// Whatever else the first line says does nothing. A request that fails has code 1 and tells why.
// What a script that went on has met is no part of its answer: the game shows it when the answer is
// on its way.
// Exceptions that no script has caused come out of the call.
struct RequestAnswer {
    int code = 0;
    std::string text;
    std::string errorsToShow{};

    static constexpr std::size_t capacity = 16777215;  // a longer one is an error
};

RequestAnswer RunRequest(std::string_view text);

// How much more a script can write to this stream: an answer has an end, other streams have none.
std::size_t GetRoomInAnswer(const std::ostream& output);
