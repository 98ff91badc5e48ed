#include "foundation/log.h"

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <thread>

#include "foundation/catalogue.h"
#include "foundation/directory_manager.h"
#include "platform/paths.h"
#include "platform/system_info.h"
#include "platform/system_text.h"

namespace {

constexpr const char* logFileName = "vivarions_engine_logfile.txt";

struct Recorder {
    // A file of this name beside the log asks for more of it.
    std::atomic<int> mask =
        PathExists("logtastic")
            ? FlightRecorder::Fatal | FlightRecorder::Shutdown | FlightRecorder::Startup
            : FlightRecorder::Fatal;
    // Opening the file writes lines of its own.
    std::recursive_mutex mutex;
    std::FILE* file = nullptr;
    std::string versionText;
    std::string modulesText;
};

Recorder& TheRecorder() {
    // Never destroyed: the last lines are written while the process ends.
    static Recorder& recorder = *new Recorder;
    return recorder;
}

const std::thread::id mainThread = std::this_thread::get_id();
std::atomic<bool> isDebugOutputShown = true;

}  // namespace

void FlightRecorder::Log(int category, const char* format, ...) {
    Recorder& recorder = TheRecorder();
    if (category != Always && (category & recorder.mask) == 0) return;
    const std::lock_guard lock(recorder.mutex);
    if (!recorder.file) {
        const std::string path = DirectoryManager::GetUserDataRoot() + logFileName;
        recorder.file = OpenFile(path, "a");
        if (!recorder.file) {
            std::fprintf(stderr, "Failed to make flight recorder file %s", path.c_str());
            return;
        }
        Log(Always, "%s", std::string(52, '-').c_str());
        Log(Always, "LOG STARTED %s", ErrorReport::Header().c_str());
        Log(Always, "%s", "");
    }
    char text[4096];
    va_list arguments;
    va_start(arguments, format);
    int length = std::vsnprintf(text, sizeof text - 1, format, arguments);
    va_end(arguments);
    if (length < 0) length = std::snprintf(text, sizeof text - 1, "Log message formatting failed");
    length = std::min<int>(length, sizeof text - 2);
    text[length] = '\n';
    const std::string line = ToUtf8({text, static_cast<std::size_t>(length) + 1});
    std::fwrite(line.data(), 1, line.size(), recorder.file);
    std::fflush(recorder.file);
}

void FlightRecorder::SetMask(int mask) {
    TheRecorder().mask = mask;
}

void FlightRecorder::EndLog() {
    Recorder& recorder = TheRecorder();
    const std::lock_guard lock(recorder.mutex);
    if (!recorder.file) return;
    Log(Always, "%s", "");
    Log(Always, "LOG ENDED %s", ErrorReport::Header().c_str());
    std::fclose(recorder.file);
    recorder.file = nullptr;
}

void ErrorReport::SetVersionText(const std::string& text) {
    const std::lock_guard lock(TheRecorder().mutex);
    TheRecorder().versionText = text;
}

void ErrorReport::SetModulesText(const std::string& text) {
    const std::lock_guard lock(TheRecorder().mutex);
    TheRecorder().modulesText = text;
}

std::string ErrorReport::Header() {
    std::string text = SystemInfo::OSVersion() + "\n" + SystemInfo::DisplayAndModules() + "\n";
    text += LocalTimeText();
    if (const std::string account = AccountName(); !account.empty()) text += " - " + account;
    {
        const std::lock_guard lock(TheRecorder().mutex);
        text += " - " + TheRecorder().versionText;
    }
    // Texts may be read on the main thread only; a report from another one does without them.
    if (std::this_thread::get_id() != mainThread) return text;
    const Catalogue& catalogue = Catalogue::Instance();
    if (catalogue.FindTag("build_number").value_or(0) > 0) {
        text += " b" + catalogue.Get("build_number", 0);
    }
    if (catalogue.FindTag("port_number").value_or(0) > 0) {
        text += " p" + catalogue.Get("port_number", 0);
    }
    return text;
}

std::string SystemInfo::OSVersion() {
    return OperatingSystemText();
}

std::string SystemInfo::DisplayAndModules() {
    const std::lock_guard lock(TheRecorder().mutex);
    const std::string& modules = TheRecorder().modulesText;
    return "RiduraruVozudad SDL (" + (modules.empty() ? "no modules" : modules) + ")";
}

void ShowDebugOutput(bool shown) {
    isDebugOutputShown = shown;
}

void DebugPrint(const char* format, ...) {
    if (!isDebugOutputShown) return;
    char text[512];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    std::fputs(text, stderr);
}
