#include "foundation/crash_handler.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <thread>

#include "foundation/symbol_map.h"

// The build's own checks must not see these mistakes before the system does.
#define UNCHECKED __attribute__((noinline, no_sanitize("address", "undefined")))

namespace {

struct Death {
    int signal = 0;
    std::string report;
    std::string said;  // by the program and by the copy that tells where the report is
};

// Lets a copy of this process install the handler and make a mistake.
Death Die(void (*mistake)()) {
    char folder[] = "/tmp/crash_test_XXXXXX";
    EXPECT_TRUE(mkdtemp(folder));
    int ends[2];
    EXPECT_EQ(0, pipe(ends));
    const pid_t child = fork();
    if (child == 0) {
        dup2(ends[1], STDERR_FILENO);
        close(ends[0]);
        close(ends[1]);
        setenv("K7Q_DIALOGS", "0", 1);
        if (chdir(folder) != 0) _exit(1);
        CrashHandler::Install("Test program", "1.0");
        CrashHandler::runningScript = {2, 13, 1000, 9};
        mistake();
        _exit(0);
    }
    close(ends[1]);
    Death death;
    char buffer[4096];
    for (ssize_t n; (n = read(ends[0], buffer, sizeof buffer)) > 0;)
        death.said.append(buffer, n);
    close(ends[0]);
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFSIGNALED(status)) death.signal = WTERMSIG(status);
    std::stringstream text;
    text << std::ifstream(std::string(folder) + "/engine_crash.txt").rdbuf();
    death.report = text.str();
    std::filesystem::remove_all(folder);
    return death;
}

volatile std::uintptr_t lowAddress = 0x10;
volatile int zero = 0;

UNCHECKED void ReadLowMemory() {
    (void)*reinterpret_cast<volatile int*>(lowAddress);
}
UNCHECKED void WriteLowMemory() {
    *reinterpret_cast<volatile int*>(lowAddress) = 1;
}
UNCHECKED void CallNothing() {
    reinterpret_cast<void (*)()>(lowAddress)();
    zero = 0;
}
UNCHECKED void DivideByZero() {
    zero = int(lowAddress) / zero;
}
UNCHECKED int Recurse(int depth) {
    volatile char room[1000];
    room[depth % 1000] = 1;
    return depth < 0 ? 0 : Recurse(depth + 1) + room[0];
}
void FillStack() {
    Recurse(0);
}
void ThrowUncaught() {
    std::thread([] { throw std::runtime_error("nobody catches this"); }).join();
}
void AbortInThread() {
    std::thread([] {
        CrashHandler::PrepareThread();
        std::abort();
    }).join();
}
void CrashInFourThreads() {
    for (int i = 0; i < 3; ++i)
        std::thread(ReadLowMemory).detach();
    ReadLowMemory();
}
void GetKilled() {
    kill(getpid(), SIGSEGV);
}

}  // namespace

TEST(CrashHandler, ReportsWhatHappenedAndWhere) {
    const struct {
        void (*mistake)();
        int signal;
        const char* what;
        const char* where;
    } cases[] = {
        {ReadLowMemory, SIGSEGV, "\nRead from 0x00000010\n", "ReadLowMemory()"},
        {WriteLowMemory, SIGSEGV, "Access violation (0xC0000005)\n", "WriteLowMemory()"},
        {WriteLowMemory, SIGSEGV, "\nWrote to 0x00000010\n", "WriteLowMemory()"},
        {CallNothing, SIGSEGV, "\nExecuted at 0x00000010\n", "CallNothing()"},
        {DivideByZero, SIGFPE, "Integer divide by zero (0xC0000094)\n", "DivideByZero()"},
        {FillStack, SIGSEGV, "Stack overflow (0xC00000FD)\n", "Recurse(int)"},
        {ThrowUncaught, SIGABRT, "std::terminate called - ", "ThrowUncaught()"},
        {AbortInThread, SIGABRT, "abort() called\n", "AbortInThread()"},
        {CrashInFourThreads, SIGSEGV, "Access violation", "ReadLowMemory()"},
        {GetKilled, SIGSEGV, "Access violation", "GetKilled()"},
    };
    for (const auto& c : cases) {
        const Death death = Die(c.mistake);
        SCOPED_TRACE(death.report + death.said);
        EXPECT_EQ(c.signal, death.signal);
        EXPECT_EQ(0u, death.report.find("Test program 1.0 crashed.\n\n"));
        EXPECT_NE(std::string::npos, death.report.find(c.what));
        EXPECT_NE(std::string::npos, death.report.find(c.where));
        EXPECT_NE(std::string::npos, death.report.find("\nRunning script: 2 13 1000 9\n"));
        EXPECT_EQ(death.report.find("Image base"), death.report.rfind("Image base"));
        EXPECT_NE(std::string::npos, death.said.find("Test program has crashed."));
    }
}

TEST(CrashHandler, TellsWhyThereAreNoNames) {
    const std::string file = testing::TempDir() + "crash_handler_test.map";
    const std::vector<std::uintptr_t> frames = {0x7010, 0x7020, 0x9000};
    const struct {
        const char* map;
        const char* text;
    } cases[] = {
        {"", "  Map file has no symbol table\n"},
        {"Address\n\n 1:0 f 10 p\n", "  Map file has no preferred load address\n"},
        {" Preferred load address is 5000\n Address\n\n 1:0 f 5000\n 1:0 g 5020 lib:p\n"
         " 1:0 low 10 p\n FIXUPS: 1\n 1:0 h 5008 p\n",
         "  0x00007010  f  [1:0]\n  0x00007020  f  [1:0]\n  0x00009000  (no symbol)\n"},
    };
    for (const auto& c : cases) {
        std::ofstream(file) << c.map;
        EXPECT_EQ(c.text, ResolveAgainstMapFile(file, 0x7000, 0x1000, frames));
    }
    std::filesystem::remove(file);
    EXPECT_EQ("  Map file not found\n", ResolveAgainstMapFile(file, 0x7000, 0x1000, frames));
}
