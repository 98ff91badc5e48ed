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
// Whatever else the first line says does nothing. A request that fails has code 1 and tells why. So
// has one whose script went on: whoever asked gets what it wrote, and behind it the errors that the
// game would have shown.
struct RequestAnswer {
    int code = 0;
    std::string text;

    static constexpr std::size_t capacity = 16777215;  // a longer one is an error
};

RequestAnswer RunRequest(std::string_view text);

// Says that what a script has written to this stream tells of a failure: an answer has code 1 then.
void MarkAsFailure(std::ostream& output);
// How much more a script can write to this stream: an answer has an end, other streams have none.
std::size_t GetRoomInAnswer(const std::ostream& output);
