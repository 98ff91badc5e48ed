#include "platform/process.h"

#include <fcntl.h>
#include <pthread.h>
#include <signal.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

namespace {

void (*endFunction)() = nullptr;
bool endsAtOnce = false;

void Redirect(std::FILE* stream, int target, const std::string& file) {
    // In a folder that everybody may write to, the name could be somebody else's link.
    constexpr int flags = O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC;
    int descriptor = open(file.c_str(), flags, 0644);
    if (descriptor < 0) {
        std::error_code error;
        const auto other = std::filesystem::temp_directory_path(error) / file;
        if (!error) descriptor = open(other.c_str(), flags, 0600);
    }
    if (descriptor < 0) return;
    std::fflush(stream);
    dup2(descriptor, target);
    close(descriptor);
    std::setvbuf(stream, nullptr, _IONBF, 0);
}

void HandleEndSignals(void (*handler)(int)) {
    struct sigaction action {};
    action.sa_handler = handler;
    for (int signal : {SIGINT, SIGTERM, SIGHUP})
        sigaction(signal, &action, nullptr);
}

}  // namespace

bool HasTerminal() {
    return isatty(STDOUT_FILENO) || isatty(STDERR_FILENO);
}

void RedirectOutput(const std::string& outputFile, const std::string& errorFile) {
    Redirect(stdout, STDOUT_FILENO, outputFile);
    Redirect(stderr, STDERR_FILENO, errorFile);
}

void OnEndRequest(void (*function)()) {
    endFunction = function;
    HandleEndSignals([](int) { endFunction(); });
}

EndAtOnceScope::EndAtOnceScope() {
    if (!endFunction) return;
    // A dialog can be a process of its own, which must not stay behind.
    static const int registered = pthread_atfork(nullptr, nullptr, [] {
        if (endsAtOnce) prctl(PR_SET_PDEATHSIG, SIGKILL);
    });
    endsAtOnce = registered == 0;
    HandleEndSignals(SIG_DFL);
}

EndAtOnceScope::~EndAtOnceScope() {
    endsAtOnce = false;
    if (endFunction) OnEndRequest(endFunction);
}

void EndProcess(int exitCode) {
    _exit(exitCode);
}
