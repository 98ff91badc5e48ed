#include "foundation/crash_handler.h"

#include <SDL3/SDL_error.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <exception>
#include <string>
#include <vector>

#include "foundation/symbol_map.h"
#include "platform/crash_signals.h"
#include "platform/dialogs.h"
#include "platform/paths.h"
#include "platform/program_image.h"
#include "platform/system_info.h"

namespace {

constexpr char dialogSwitch[] = "--crash-report-dialog";

// All that a report needs, made while memory can still be relied on.
struct {
    char title[112];  // the program's name and version
    char reportPath[1024];
    char fallbackPath[1024];
    char programPath[1024];
    std::uintptr_t imageBase, imageSize;

    std::uintptr_t frames[128];
    std::size_t frameCount;
    const char* writtenPath;  // null until there is a report
} crash;

std::atomic<bool> installed = false;
std::atomic<bool> crashed = false;
std::atomic<bool> reported = false;
thread_local bool inHandler = false;
std::atomic<int> graces = 0;
thread_local int ownGraces = 0;

template <std::size_t size>
void Copy(char (&target)[size], const std::string& text) {
    std::snprintf(target, size, "%s", text.c_str());
}

std::string UserFolder() {
    for (const char* name : {"USERPROFILE", "HOME"}) {
        if (const char* folder = std::getenv(name)) return folder;
    }
    return ".";
}

void WriteFault(CrashFile& file, const CrashFault& fault) {
    file.Write(fault.name);
    file.Write(" (");
    file.WriteHex(fault.code);
    file.Write(")\nFault address ");
    file.WriteHex(fault.address);
    file.Write("\n");
    switch (fault.access) {
        case CrashFault::Access::None:
            return;
        case CrashFault::Access::Read:
            file.Write("Read from ");
            break;
        case CrashFault::Access::Write:
            file.Write("Wrote to ");
            break;
        case CrashFault::Access::Execute:
            file.Write("Executed at ");
            break;
        case CrashFault::Access::Unknown:
            file.Write("Accessed ");
            break;
    }
    file.WriteHex(fault.accessed);
    file.Write("\n");
}

void WriteTimeAndScript(CrashFile& file) {
    static char text[160];
    const bool readable = RunGuarded(
        [](void*) {
            const std::time_t now = std::time(nullptr);
            const std::size_t length = std::strftime(
                text, sizeof text, "\nTime: %Y-%m-%d %H:%M:%S UTC\n", std::gmtime(&now));
            const auto& [family, genus, species, event] = CrashHandler::runningScript;
            if (family == 0 && genus == 0 && species == 0 && event == 0) return;
            std::snprintf(text + length, sizeof text - length, "Running script: %u %u %u %u\n",
                          family, genus, species, event);
        },
        nullptr);
    if (readable) file.Write(text);
}

void WriteLastError(CrashFile& file) {
    static char text[2048];
    file.Write("\nLast SDL error on crashing thread (may be unrelated):\n  ");
    const bool readable =
        RunGuarded([](void*) { std::snprintf(text, sizeof text, "%s", SDL_GetError()); }, nullptr);
    file.Write(!readable ? "(unreadable)" : *text ? text : "(none available)");
    file.Write("\n");
}

}  // namespace

void CrashHandler::Install(const char* product, const char* version) {
    Copy(crash.title, std::string(product) + " " + version);
    const std::string name = "engine_crash.txt";
    const std::string fallback = UserFolder() + "/" + name;
    const std::string path = AbsolutePath(name);
    Copy(crash.reportPath, path.size() < sizeof crash.reportPath ? path : fallback);
    Copy(crash.fallbackPath, fallback);
    Copy(crash.programPath, ProgramPath());
    const ProgramImage image = LoadedImages().front();
    crash.imageBase = image.base;
    crash.imageSize = image.size;

    ParkCrashWorker(ReportWorker);
    SetCrashSignalHandler(OnFault);
    std::set_terminate(OnTerminate);
    installed = true;
    PrepareThread();
}

void CrashHandler::PrepareThread() {
    if (!installed) return;
    inHandler = false;
    ReserveCrashStack();
}

CrashHandler::Grace::Grace() {
    ++graces;
    ++ownGraces;
}

CrashHandler::Grace::~Grace() {
    --graces;
    --ownGraces;
}

bool CrashHandler::ShowCrashDialog(const char* product, int argumentCount, char** arguments) {
    for (int i = 1; i + 1 < argumentCount; ++i) {
        if (std::strcmp(arguments[i], dialogSwitch) != 0 || !*arguments[i + 1]) continue;
        Dialog dialog;
        dialog.title = std::string(product) + " crash";
        dialog.text = std::string(product) + " has crashed.\n\nA crash report was saved to:\n" +
                      arguments[i + 1];
        dialog.buttons = {"OK"};
        ShowDialog(dialog);
        return true;
    }
    return false;
}

void CrashHandler::OnFault(const CrashFault& fault) {
    Report(fault.name ? nullptr : "abort() called", &fault);
}

void CrashHandler::OnTerminate() {
    Report("std::terminate called - an exception escaped, or one was thrown during unwinding",
           nullptr);
    ResetAbortSignal();
    std::abort();
}

// Only the first thread that crashes writes a report. The others wait for it, because the program
// ends with the first handler that returns; but one that crashed in its own handler must not.
void CrashHandler::Report(const char* message, const CrashFault* fault) {
    const bool again = inHandler;
    inHandler = true;
    if (!crashed.exchange(true)) {
        WriteReport(message, fault);
        // What the crash has broken may hold them up for good.
        for (int i = 0; i < 500 && graces > ownGraces; ++i)
            SleepMilliseconds(10);
        reported = true;
    } else if (!again) {
        for (int i = 0; i < 3000 && !reported; ++i)
            SleepMilliseconds(10);
    }
}

void CrashHandler::WriteReport(const char* message, const CrashFault* fault) {
    for (const char* path : {crash.reportPath, crash.fallbackPath}) {
        CrashFile file(path, CrashFile::Mode::Create);
        if (!file.IsOpen()) continue;
        file.Write(crash.title);
        file.Write(" crashed.\n\n");
        if (message) {
            file.Write(message);
            file.Write("\n");
        } else {
            WriteFault(file, *fault);
        }
        file.Write("Image base ");
        file.WriteHex(crash.imageBase);
        file.Write("\n\nBacktrace (most recent first):\n");
        crash.frameCount =
            CaptureStack(fault ? fault->context : nullptr, crash.frames, std::size(crash.frames));
        for (std::size_t i = 0; i < crash.frameCount; ++i) {
            file.Write("  ");
            file.WriteHex(crash.frames[i]);
            file.Write("\n");
        }
        WriteTimeAndScript(file);
        WriteLastError(file);
        crash.writtenPath = path;
        break;
    }
    if (!crash.writtenPath) return;
    RunCrashWorker(15000);
    const char* const arguments[] = {crash.programPath, dialogSwitch, crash.writtenPath, nullptr};
    StartProgram(arguments);
}

// Adds what can't be told without memory: the names.
void CrashHandler::ReportWorker() {
    CrashFile file(crash.writtenPath, CrashFile::Mode::Append);
    if (!file.IsOpen()) return;
    file.Write("\nLoaded modules (base, id, path):\n");
    const std::vector<ProgramImage> images = LoadedImages();
    for (const ProgramImage& image : images) {
        const std::string line = "  " + HexText(image.base) + "  " +
                                 (image.id.empty() ? "(no id)" : image.id) + "  " + image.path;
        file.Write((line + "\n").c_str());
    }
    file.Write("\nResolved against engine.map:\n");
    const std::vector<std::uintptr_t> frames(crash.frames, crash.frames + crash.frameCount);
    file.Write(ResolveAgainstMapFile(std::string(crash.programPath) + ".map", crash.imageBase,
                                     crash.imageSize, frames, images)
                   .c_str());
}
