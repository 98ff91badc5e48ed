#pragma once

#include <string>

// The engine's one log file, "vivarions_engine_logfile.txt", in the working folder or among the
// player's data, if that is kept apart. A line is written when its category is 0 or has a bit in
// common with the mask. Any thread may write.
class FlightRecorder {
public:
    enum Category { Always = 0, Fatal = 1, Shutdown = 16, Network = 32, Startup = 64 };

    static void Log(int category, const char* format, ...) __attribute__((format(printf, 2, 3)));

    static void SetMask(int mask);
    // Writes the closing lines, if the file was opened, and closes it.
    static void EndLog();
};

// What a report of an error says about this system. The application tells its version and modules.
class ErrorReport {
public:
    static void SetVersionText(const std::string& text);
    static void SetModulesText(const std::string& text);
    static std::string Header();  // three lines, without a line break at the end
};

class SystemInfo {
public:
    static std::string OSVersion();
    static std::string DisplayAndModules();
};

// A line for whoever looks for a fault, at most 511 characters long. It goes to standard error.
void DebugPrint(const char* format, ...) __attribute__((format(printf, 1, 2)));
void ShowDebugOutput(bool shown);  // shown unless this says otherwise
