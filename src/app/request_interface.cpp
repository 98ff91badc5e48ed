#include "app/request_interface.h"

#include <cstring>
#include <exception>

#include "foundation/crash_handler.h"
#include "foundation/error_message.h"
#include "platform/crash_signals.h"
#include "script/request.h"

RequestInterface& RequestInterface::Instance() {
    static RequestInterface instance;
    return instance;
}

bool RequestInterface::Start(const std::string& game, void (*newWake)()) {
    Stop();
    const std::string context = "Window::DoStartUp";
    if (!block.Create(game)) {
        ErrorMessageHandler::Show("window_error", 2, context);
        return false;
    }
    wake = newWake;
    stopping = false;
    try {
        listener = std::thread(&RequestInterface::Listen, this);
    } catch (const std::system_error&) {
        block.Close();
        ErrorMessageHandler::Show("window_error", 3, context);
        return false;
    }
    return true;
}

void RequestInterface::Stop() {
    if (listener.joinable()) {
        stopping = true;
        block.request.Send();
        listener.join();
    }
    pending = false;
    block.Close();
}

void RequestInterface::Listen() {
    CrashHandler::PrepareThread();
    while (block.request.Take(-1) && !stopping) {
        pending = true;
        wake();
    }
}

bool RequestInterface::HandleIncoming() {
    if (!pending.exchange(false)) return false;
    const std::string context = "RequestManager::HandleIncoming";
    // The script of a request can wait for its debugger, which lets other requests in.
    if (busy) {
        ErrorMessageHandler::Show("script_error", 6, context);
        return true;
    }
    busy = true;
    // A tool should have the mutex, but is served without it too.
    const bool isMine = block.mutex.Take(0);
    std::string failure, errorsToShow;
    try {
        // The tool could change the text while it is compiled.
        const char* const text = block.GetText();
        const RequestAnswer answer =
            RunRequest(std::string(text, strnlen(text, RequestBlock::textSize)));
        WriteAnswer(answer.code, answer.text);
        errorsToShow = answer.errorsToShow;
    } catch (const std::exception& exception) {
        failure = exception.what();
    } catch (...) {
        failure = "NLE0005: Unknown exception caught in request manager";
    }
    if (!failure.empty()) {
        WriteAnswer(1, "");
        block.GetHeader().length = 0;
    }
    block.result.Send();
    busy = false;
    if (failure.empty()) {
        // Leaves the tool time to read before the next one may write.
        SleepMilliseconds(5);
    } else {
        ErrorMessageHandler::NonLocalisable(failure, context);
    }
    if (isMine) block.mutex.Send();
    if (!errorsToShow.empty()) ErrorMessageHandler::NonLocalisable(errorsToShow, context);
    return true;
}

static_assert(RequestAnswer::capacity < RequestBlock::textSize);

void RequestInterface::WriteAnswer(int result, const std::string& text) {
    std::memcpy(block.GetText(), text.c_str(), text.size() + 1);
    RequestBlock::Header& header = block.GetHeader();
    header.length = std::int32_t(text.size() + 1);
    header.result = result;
}
