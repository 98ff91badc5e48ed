#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/named_objects.h"

// The memory through which tools talk to a running game, and the signals that go with it. Both
// sides use this. A tool takes the mutex, writes its request behind the header as a text that ends
// in a zero, sends the request signal and waits for the result signal; then the answer stands where
// the request stood. At last it sends the mutex, for the next tool.
struct RequestBlock {
    struct Header {
        char magic[4];
        std::uint32_t process;  // the engine's
        std::int32_t result;    // 0 success, 1 error
        std::int32_t length;    // of the answer, with its final zero
        std::uint32_t textSize;
        std::uint32_t client;  // the vexo that has the mutex; 0 for none, and for other tools
    };
    static constexpr std::uint32_t textSize = 16 * 1024 * 1024;
    static constexpr std::size_t size = sizeof(Header) + textSize;

    SharedMemory memory;
    NamedSignal mutex, request, result;

    // For the engine. False when another engine runs the same game, or there is no room.
    bool Create(const std::string& game);
    // For tools. False when the game isn't running; what a crash may have left is removed.
    bool Open(const std::string& game);
    void Close();

    Header& GetHeader() const { return *reinterpret_cast<Header*>(memory.GetData()); }
    char* GetText() const { return memory.GetData() + sizeof(Header); }
};
static_assert(sizeof(RequestBlock::Header) == 24);
