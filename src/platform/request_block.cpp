#include "platform/request_block.h"

#include <chrono>
#include <cstring>
#include <thread>

namespace {
constexpr char magic[] = {'k', '7', 'q', '@'};

// What the objects of a game are named after when another user has its own name.
std::string NameAmongUsers(const std::string& game) {
    return game + "." + std::to_string(UserNumber());
}
}  // namespace

bool RequestBlock::Create(const std::string& game) {
    // Every vexo that looks for the game just now may have the memory for a moment, to remove it.
    int tries = 0;
    do {
        if (CreateAs(game) || (!memory.IsTaken() && CreateAs(NameAmongUsers(game)))) return true;
    } while (memory.IsTaken() && ++tries < 10);
    return false;
}

bool RequestBlock::Open(const std::string& game) {
    return OpenAs(game) || OpenAs(NameAmongUsers(game));
}

bool RequestBlock::CreateAs(const std::string& game) {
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

bool RequestBlock::OpenAs(const std::string& game) {
    // A game that is starting has the memory for a moment before the signals.
    const auto isReady = [this] {
        return std::memcmp(GetHeader().magic, magic, sizeof magic) == 0;
    };
    const bool found = memory.Open(game + "_mem", size);
    for (int tries = 0; found && tries < 1000 && !isReady() && memory.OwnerLives(); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    if (found && isReady() && mutex.Open(game + "_mutex") && request.Open(game + "_request") &&
        result.Open(game + "_result")) {
        return true;
    }
    Close();
    // Being the owner for a moment removes everything. It takes no room: a game that starts just
    // now doesn't wait long for the name, and no other vexo takes this for a game.
    if (SharedMemory::Exists(game + "_mem") && memory.Create(game + "_mem", 0)) {
        for (const char* const signal : {"_mutex", "_request", "_result"})
            NamedSignal().Create(game + signal, false);
        memory.Close();
    }
    return false;
}

std::optional<RequestBlock::Request> RequestBlock::TakeRequest() {
    std::atomic<Stage>& stage = GetHeader().stage;
    Stage found = stage;
    const bool isFromVexo = found == Stage::Sent;
    if ((!isFromVexo && found != Stage::None) ||
        !stage.compare_exchange_strong(found, Stage::Engine)) {
        return std::nullopt;
    }
    // The tool could change the text while it is compiled.
    Request taken{std::string(GetText(), strnlen(GetText(), textSize)), isFromVexo};
    if (isFromVexo) stage = Stage::Running;
    return taken;
}

void RequestBlock::Answer(const Request& to, std::int32_t code, const std::string& text) {
    Header& header = GetHeader();
    Stage expected = Stage::Running;
    if (to.isFromVexo && !header.stage.compare_exchange_strong(expected, Stage::Engine)) return;
    std::memcpy(GetText(), text.c_str(), text.size() + 1);
    header.length = std::int32_t(text.size() + 1);
    header.result = code;
    header.stage = to.isFromVexo ? Stage::Answered : Stage::None;
    result.Send();
}

bool RequestBlock::SendRequest(std::string_view text) {
    memory.LockAmongUsers();
    std::atomic<Stage>& stage = GetHeader().stage;
    // Another kind of tool has the mutex until it has read its answer. From a vexo that was killed
    // it won't come any more.
    const Stage last = stage;
    const int patience = last == Stage::None || last == Stage::Engine ? 5000 : 100;
    while (!mutex.Take(patience) && stage == Stage::Engine) {
        if (!memory.OwnerLives()) return false;
    }
    Stage found = stage;
    while (found == Stage::Engine || !stage.compare_exchange_strong(found, Stage::Writing)) {
        if (!memory.OwnerLives()) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        found = stage;
    }
    std::memcpy(GetText(), text.data(), text.size());
    GetText()[text.size()] = '\0';
    stage = Stage::Sent;
    request.Send();
    return true;
}

std::optional<std::int32_t> RequestBlock::WaitForAnswer(std::string& text) {
    Header& header = GetHeader();
    while (header.stage != Stage::Answered) {
        if (!result.Take(200) && !memory.OwnerLives()) return std::nullopt;
    }
    if (header.length > 0 && std::uint32_t(header.length) <= textSize)
        text.assign(GetText(), header.length - 1);
    const std::int32_t code = header.result;
    // A signal too many finds nothing to do.
    GetText()[0] = '\0';
    header.stage = Stage::None;
    mutex.Send();
    return code;
}

void RequestBlock::Close() {
    mutex.Close();
    request.Close();
    result.Close();
    memory.Close();
}
