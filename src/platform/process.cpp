#include "platform/process.h"

#include <fcntl.h>
#include <pthread.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

namespace {

void (*endFunction)() = nullptr;
std::atomic<bool> isEndRequested = false;
std::string childrenFile;
std::atomic<bool> waitsForDialog = false;
const char* lineToTell = "";

// SDL shows a dialog from a process of its own. When the game is killed, that one would keep it
// locked until somebody has answered.
void EndWithGame() {
    if (waitsForDialog) prctl(PR_SET_PDEATHSIG, SIGKILL);
}

void Redirect(std::FILE* stream, int target, const std::string& file) {
    // In a folder that everybody may write to, the name could be somebody else's link.
    constexpr int flags = O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC;
    unlink(file.c_str());  // nor may it empty a file that has another name as well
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

// Runs in a signal handler.
void KillChildren() {
    const int descriptor = open(childrenFile.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return;
    char text[256];
    const ssize_t length = read(descriptor, text, sizeof text);
    close(descriptor);
    pid_t child = 0;
    for (ssize_t i = 0; i < length; ++i) {
        if (text[i] >= '0' && text[i] <= '9') {
            child = child * 10 + (text[i] - '0');
        } else if (child != 0) {
            kill(child, SIGKILL);
            child = 0;
        }
    }
}

void HandleEndSignal(int) {
    const int before = errno;
    isEndRequested = true;
    endFunction();
    if (waitsForDialog) KillChildren();
    errno = before;
}

}  // namespace

bool IsTerminal(std::FILE* stream) {
    return isatty(fileno(stream));
}

bool HasTerminal() {
    return IsTerminal(stdout) || IsTerminal(stderr);
}

void TellAfter(unsigned seconds, const char* line) {
    if (!IsTerminal(stderr)) return;
    lineToTell = line;
    struct sigaction action {};
    action.sa_handler = [](int) {
        const int before = errno;
        [[maybe_unused]] const ssize_t written =
            write(STDERR_FILENO, lineToTell, std::strlen(lineToTell));
        errno = before;
    };
    action.sa_flags = SA_RESTART;
    sigaction(SIGALRM, &action, nullptr);
    alarm(seconds);
}

void RedirectOutput(const std::string& outputFile, const std::string& errorFile) {
    Redirect(stdout, STDOUT_FILENO, outputFile);
    Redirect(stderr, STDERR_FILENO, errorFile);
}

void OnEndRequest(void (*function)()) {
    endFunction = function;
    const std::string process = std::to_string(getpid());
    childrenFile = "/proc/" + process + "/task/" + process + "/children";
    struct sigaction action {};
    action.sa_handler = HandleEndSignal;
    for (int signal : {SIGINT, SIGTERM, SIGHUP})
        sigaction(signal, &action, nullptr);
}

void SurviveClosedOutput() {
    // Unlike SIG_IGN, this isn't handed on to the programs that this one starts.
    struct sigaction action {};
    action.sa_handler = [](int) {};
    action.sa_flags = SA_RESTART;
    sigaction(SIGPIPE, &action, nullptr);
}

bool IsEndRequested() {
    return isEndRequested;
}

DialogScope::DialogScope() {
    [[maybe_unused]] static const int done = pthread_atfork(nullptr, nullptr, EndWithGame);
    waitsForDialog = true;
}

DialogScope::~DialogScope() {
    waitsForDialog = false;
}

void LetStackGrow() {
    constexpr rlim_t enough = 120 << 20;  // the system keeps nearly always more free below it
    rlimit limit;
    if (getrlimit(RLIMIT_STACK, &limit) != 0 || limit.rlim_cur >= enough) return;
    limit.rlim_cur = std::min(limit.rlim_max, enough);
    setrlimit(RLIMIT_STACK, &limit);
}

std::string FolderAround(unsigned process) {
    std::error_code error;
    const std::string link = "/proc/" + std::to_string(process) + "/cwd";
    const std::string folder = std::filesystem::read_symlink(link, error).string() + "/";
    const bool isAround =
        !error && (std::filesystem::current_path(error).string() + "/").starts_with(folder);
    return isAround ? folder : "";
}

void EndProcess(int exitCode) {
    _exit(exitCode);
}
