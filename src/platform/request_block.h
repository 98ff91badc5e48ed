#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/named_objects.h"

// The memory through which tools talk to a running game, and the signals that go with it. Both
// sides use this. A tool takes the mutex, writes its request behind the header as a text that ends
// in a zero, sends the request signal and waits for the result signal; then the answer stands where
// the request stood. At last it sends the mutex, for the next tool.
//
// Our own tool, vexo, may be killed at any moment. So it also keeps account of how far its request
// is: the next one takes the memory over, and the answer to the dead one is dropped.
struct RequestBlock {
    enum class Stage : std::uint32_t {
        None,      // no vexo has the memory; other tools may
        Writing,   // the request isn't complete
        Sent,      // the engine may take it
        Engine,    // the engine reads or writes the memory, which nobody else may touch
        Running,   // the script runs
        Answered,  // the answer is complete
    };
    struct Header {
        char magic[4];
        std::uint32_t process;  // the engine's
        std::int32_t result;    // 0 success, 1 error
        std::int32_t length;    // of the answer, with its final zero
        std::uint32_t textSize;
        std::atomic<Stage> stage;
    };
    static constexpr std::uint32_t textSize = 16 * 1024 * 1024;
    static constexpr std::size_t size = sizeof(Header) + textSize;

    SharedMemory memory;
    NamedSignal mutex, request, result;

    // ---- For the engine

    // False when another engine of this user runs the same game, or there is no room. When another
    // user of the machine has the names already, the user's number is added to them.
    bool Create(const std::string& game);
    struct Request {
        std::string text;
        bool isFromVexo;
    };
    // None when the request signal was sent by a vexo that has been killed since.
    std::optional<Request> TakeRequest();
    void Answer(const Request& to, std::int32_t code, const std::string& text);

    // ---- For vexo

    // False when the user's game isn't running; what a crash may have left is removed.
    bool Open(const std::string& game);
    // Waits until it is this one's turn. False when the game has ended.
    bool SendRequest(std::string_view text);
    // The result code, and the answer in the text. None when the game has ended.
    std::optional<std::int32_t> WaitForAnswer(std::string& text);

    void Close();

    Header& GetHeader() const { return *reinterpret_cast<Header*>(memory.GetData()); }
    char* GetText() const { return memory.GetData() + sizeof(Header); }

private:
    bool CreateAs(const std::string& name);
    bool OpenAs(const std::string& name);
};
static_assert(sizeof(RequestBlock::Header) == 24);
static_assert(std::atomic<RequestBlock::Stage>::is_always_lock_free);
