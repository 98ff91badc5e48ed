#pragma once

#include <cstddef>
#include <cstdint>

// What the system tells about the end of the program. Everything here that a handler may call works
// after memory was destroyed: it allocates nothing and takes no lock.
struct CrashFault {
    enum class Access : std::uint8_t { None, Read, Write, Execute, Unknown };

    const char* name;        // null for an abort, which is no fault
    std::uint32_t code;      // the number that reports use for this kind of fault
    std::uintptr_t address;  // of the instruction
    Access access;
    std::uintptr_t accessed;
    const void* context;
};

// Calls the handler for every signal that ends a program which has made a mistake, on the thread
// that made it. When the handler returns, the system ends the program as it would have done.
void SetCrashSignalHandler(void (*handler)(const CrashFault&));
void ResetAbortSignal();

// Gives this thread a second stack, for the handler to run on when the first one is full.
void ReserveCrashStack();

// Runs work and returns false when it faulted. Only what has no clean-up to do may run here.
bool RunGuarded(void (*work)(void*), void* argument);

// The return addresses of this thread, the most recent first. With a context they begin with the
// instruction that the signal interrupted.
std::size_t CaptureStack(const void* context, std::uintptr_t* frames, std::size_t capacity);

// A file that a handler may write. Opening fails, like every write, without a word.
class CrashFile {
public:
    enum class Mode { Create, Append };

    CrashFile(const char* path, Mode mode);
    ~CrashFile();
    CrashFile(const CrashFile&) = delete;
    CrashFile& operator=(const CrashFile&) = delete;

    bool IsOpen() const { return descriptor >= 0; }
    void Write(const char* text);
    // "0x" and at least 8 digits.
    void WriteHex(std::uintptr_t number);

private:
    int descriptor;
};

// Makes a thread that waits until a handler needs it: a handler can't make one. It runs work once.
void ParkCrashWorker(void (*work)());
// Lets it work, and waits for it at most so long.
void RunCrashWorker(int milliseconds);

void SleepMilliseconds(int milliseconds);
