#pragma once

#include <array>
#include <cstdint>

struct CrashFault;

// Writes the report of a crash, "engine_crash.txt" in the working folder or, where that can't be
// written, in the user's own, and starts a second copy of the program that tells the player where
// it is. Everything is prepared by Install, because a crashing program can't rely on its memory.
class CrashHandler {
public:
    // Called first thing by the main function. The texts name the program in the report.
    static void Install(const char* product, const char* version);
    // Called first thing by every other thread of the engine.
    static void PrepareThread();

    // For work on a thread of its own that a crash elsewhere must not cut off, such as a file that
    // is nearly written. While one lives, the program ends a little later.
    class Grace {
    public:
        Grace();
        ~Grace();
        Grace(const Grace&) = delete;
        Grace& operator=(const Grace&) = delete;
    };

    // True when this copy was started to tell about a report, which it has done: it must end.
    static bool ShowCrashDialog(const char* product, int argumentCount, char** arguments);

    // The family, genus, species and event of the script that runs; zeros while none does.
    static inline std::array<std::uint32_t, 4> runningScript{};

private:
    static void OnFault(const CrashFault& fault);
    static void OnTerminate();
    static void Report(const char* message, const CrashFault* fault);
    static void WriteReport(const char* message, const CrashFault* fault);
    static void ReportWorker();
};
