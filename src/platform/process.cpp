#include "platform/process.h"

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

namespace {

void (*endFunction)() = nullptr;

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
    struct sigaction action {};
    action.sa_handler = [](int) { endFunction(); };
    for (int signal : {SIGINT, SIGTERM, SIGHUP})
        sigaction(signal, &action, nullptr);
}

void EndProcess(int exitCode) {
    _exit(exitCode);
}
