#include "platform/request_block.h"

#include <signal.h>

#include <chrono>
#include <cstring>
#include <thread>

namespace {
constexpr char magic[] = {'k', '7', 'q', '@'};
}

bool RequestBlock::Create(const std::string& game) {
    // The memory comes first: whoever owns it may remove left-over signals.
    if (memory.Create(game + "_mem", size) && request.Create(game + "_request", false) &&
        result.Create(game + "_result", false)) {
        Header& header = GetHeader();
        header.process = ProcessNumber();
        header.textSize = textSize;
        if (mutex.Create(game + "_mutex", true)) {
            std::memcpy(header.magic, magic, sizeof magic);
            return true;
        }
    }
    Close();
    return false;
}

bool RequestBlock::Open(const std::string& game) {
    // A game that is starting has the memory for a moment before the signals. Until then the memory
    // may be as one left it that was killed.
    const auto isReady = [this] {
        const Header& header = GetHeader();
        return std::memcmp(header.magic, magic, sizeof magic) == 0 &&
               kill(pid_t(header.process), 0) == 0;
    };
    const bool found = memory.Open(game + "_mem", size);
    for (int tries = 0; found && tries < 100 && !isReady(); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    if (found && isReady() && mutex.Open(game + "_mutex") && request.Open(game + "_request") &&
        result.Open(game + "_result")) {
        return true;
    }
    Close();
    // Being the owner for a moment removes everything.
    if (SharedMemory::Exists(game + "_mem") && Create(game)) Close();
    return false;
}

void RequestBlock::Close() {
    mutex.Close();
    request.Close();
    result.Close();
    memory.Close();
}
