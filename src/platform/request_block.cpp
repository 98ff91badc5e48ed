#include "platform/request_block.h"

#include <cstring>

namespace {
constexpr char magic[] = {'k', '7', 'q', '@'};
}

bool RequestBlock::Create(const std::string& game) {
    // The memory comes first: whoever owns it may remove left-over signals.
    if (memory.Create(game + "_mem", size) && request.Create(game + "_request", false) &&
        result.Create(game + "_result", false)) {
        Header& header = GetHeader();
        std::memcpy(header.magic, magic, sizeof magic);
        header.process = ProcessNumber();
        header.textSize = textSize;
        if (mutex.Create(game + "_mutex", true)) return true;
    }
    Close();
    return false;
}

bool RequestBlock::Open(const std::string& game) {
    if (memory.Open(game + "_mem", size) && mutex.Open(game + "_mutex") &&
        request.Open(game + "_request") && result.Open(game + "_result") &&
        std::memcmp(GetHeader().magic, magic, sizeof magic) == 0) {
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
