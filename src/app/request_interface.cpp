#include "app/request_interface.h"

#include "display/input_event_queue.h"
#include "foundation/catalogue.h"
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
    // A tool should have the mutex, but is served without it too.
    const bool isMine = block.mutex.Take(0);
    if (const auto request = block.TakeRequest()) {
        // The script of a request can wait for its debugger, which lets other requests in.
        if (busy) {
            block.Answer(*request, 1, Catalogue::Instance().Get("script_error", 6));
        } else {
            busy = true;
            inputEventQueue.hasPlayerActed = true;
            const RequestAnswer answer = RunRequest(request->text);
            busy = false;
            block.Answer(*request, answer.code, answer.text);
            // Leaves the tool time to read before the next one may write.
            SleepMilliseconds(5);
        }
    }
    if (isMine) block.mutex.Send();
    return true;
}

static_assert(RequestAnswer::capacity < RequestBlock::textSize);
