#include "platform/crash_signals.h"

#include <execinfo.h>
#include <fcntl.h>
#include <pthread.h>
#include <semaphore.h>
#include <setjmp.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/uio.h>
#include <time.h>
#include <ucontext.h>
#include <unistd.h>

#include <atomic>
#include <cstring>

namespace {

constexpr std::size_t crashStackSize = 128 * 1024;
constexpr int signals[] = {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT};

void (*handler)(const CrashFault&) = nullptr;
thread_local sigjmp_buf* guard = nullptr;

struct Registers {
    std::uintptr_t instruction, stack;
};

Registers RegistersOf(const void* context) {
    const mcontext_t& machine = static_cast<const ucontext_t*>(context)->uc_mcontext;
#if defined(__x86_64__)
    return {std::uintptr_t(machine.gregs[REG_RIP]), std::uintptr_t(machine.gregs[REG_RSP])};
#elif defined(__aarch64__)
    return {std::uintptr_t(machine.pc), std::uintptr_t(machine.sp)};
#else
#error "Tell where this processor keeps its instruction and stack pointers."
#endif
}

CrashFault::Access AccessOf([[maybe_unused]] const void* context) {
#if defined(__x86_64__)
    const auto error = static_cast<const ucontext_t*>(context)->uc_mcontext.gregs[REG_ERR];
    if (error & 16) return CrashFault::Access::Execute;
    return error & 2 ? CrashFault::Access::Write : CrashFault::Access::Read;
#else
    return CrashFault::Access::Unknown;
#endif
}

CrashFault Describe(int signal, const siginfo_t& info, const void* context) {
    const Registers registers = RegistersOf(context);
    CrashFault fault{"Unknown exception",      0, registers.instruction,
                     CrashFault::Access::None, 0, context};
    auto set = [&](std::uint32_t code, const char* name) {
        fault.code = code;
        fault.name = name;
    };
    switch (signal) {
        case SIGABRT:
            fault.name = nullptr;
            break;
        case SIGSEGV: {
            set(0xC0000005, "Access violation");
            // Only these two come with the address that was asked for.
            if (info.si_code != SEGV_MAPERR && info.si_code != SEGV_ACCERR) break;
            fault.accessed = reinterpret_cast<std::uintptr_t>(info.si_addr);
            // A full stack shows in an access just beside the stack pointer.
            if (fault.accessed + 65536 >= registers.stack &&
                fault.accessed < registers.stack + 65536) {
                set(0xC00000FD, "Stack overflow");
            } else {
                fault.access = AccessOf(context);
            }
            break;
        }
        case SIGBUS:
            if (info.si_code == BUS_ADRALN) {
                set(0x80000002, "Datatype misalignment");
            } else {
                set(0xC0000006, "In-page error");
            }
            break;
        case SIGILL:
            if (info.si_code == ILL_PRVOPC || info.si_code == ILL_PRVREG) {
                set(0xC0000096, "Privileged instruction");
            } else {
                set(0xC000001D, "Illegal instruction");
            }
            break;
        case SIGFPE:
            switch (info.si_code) {
                case FPE_INTDIV:
                    set(0xC0000094, "Integer divide by zero");
                    break;
                case FPE_FLTDIV:
                    set(0xC000008E, "Float divide by zero");
                    break;
                case FPE_FLTOVF:
                    set(0xC0000091, "Float overflow");
                    break;
                case FPE_FLTUND:
                    set(0xC0000093, "Float underflow");
                    break;
                case FPE_FLTSUB:
                    set(0xC000008C, "Array bounds exceeded");
                    break;
            }
            break;
    }
    return fault;
}

void OnSignal(int signal, siginfo_t* info, void* context) {
    if (guard) siglongjmp(*guard, 1);
    handler(Describe(signal, *info, context));
    ::signal(signal, SIG_DFL);
    // A faulting instruction runs again and now ends the program; a signal that was sent does not
    // come again by itself.
    if (info->si_code <= 0) raise(signal);
}

sem_t workerNeeded;
std::atomic<bool> workerParked = false, workerDone = false;
void (*workerTask)() = nullptr;

void* WorkerThread(void*) {
    while (sem_wait(&workerNeeded) != 0) {
    }
    sigset_t none;
    sigemptyset(&none);
    pthread_sigmask(SIG_SETMASK, &none, nullptr);
    workerTask();
    workerDone = true;
    return nullptr;
}

// The second stack of a thread, given back when the thread ends.
struct CrashStack {
    void* memory = nullptr;

    ~CrashStack() {
        if (!memory) return;
        stack_t none{};
        none.ss_flags = SS_DISABLE;
        sigaltstack(&none, nullptr);
        munmap(memory, crashStackSize);
    }
};
thread_local CrashStack crashStack;

// Reads a word that may not be there.
std::uintptr_t WordAt(std::uintptr_t address) {
    std::uintptr_t word = 0;
    iovec here{&word, sizeof word};
    iovec there{reinterpret_cast<void*>(address), sizeof word};
    return process_vm_readv(getpid(), &here, 1, &there, 1, 0) == sizeof word ? word : 0;
}

}  // namespace

void SetCrashSignalHandler(void (*newHandler)(const CrashFault&)) {
    // The first call loads a library, which must not happen in the handler.
    void* frame;
    backtrace(&frame, 1);

    handler = newHandler;
    struct sigaction action {};
    action.sa_sigaction = OnSignal;
    // The handler guards some of its own steps, so it must be able to fault in turn.
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (int signal : signals)
        sigaction(signal, &action, nullptr);
}

void ResetAbortSignal() {
    signal(SIGABRT, SIG_DFL);
}

void ReserveCrashStack() {
    stack_t stack{};
    // Some tools that watch a program have already given it one.
    if (sigaltstack(nullptr, &stack) != 0 || !(stack.ss_flags & SS_DISABLE)) return;
    void* memory = mmap(nullptr, crashStackSize, PROT_READ | PROT_WRITE,
                        MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0);
    if (memory == MAP_FAILED) return;
    stack.ss_sp = memory;
    stack.ss_size = crashStackSize;
    stack.ss_flags = 0;
    if (sigaltstack(&stack, nullptr) == 0) {
        crashStack.memory = memory;
    } else {
        munmap(memory, crashStackSize);
    }
}

bool RunGuarded(void (*work)(void*), void* argument) {
    sigjmp_buf here;
    sigjmp_buf* const outer = guard;
    if (sigsetjmp(here, 1) != 0) {
        guard = outer;
        return false;
    }
    guard = &here;
    work(argument);
    guard = outer;
    return true;
}

std::size_t CaptureStack(const void* context, std::uintptr_t* frames, std::size_t capacity) {
    // Room for the frames of the handler itself, which are left out.
    constexpr std::size_t most = 160;
    struct Walk {
        void* frames[most];
        int count = 0;
    } walk;
    RunGuarded(
        [](void* w) {
            static_cast<Walk*>(w)->count = backtrace(static_cast<Walk*>(w)->frames, most);
        },
        &walk);

    int first = 1;  // not this function
    std::size_t count = 0;
    if (context) {
        const std::uintptr_t instruction = RegistersOf(context).instruction;
        frames[count++] = instruction;
        while (first < walk.count && walk.frames[first] != reinterpret_cast<void*>(instruction))
            ++first;
        ++first;
        // After a jump to where no function is, the way back lies on top of the stack.
        if (first >= walk.count) frames[count++] = WordAt(RegistersOf(context).stack);
    }
    while (first < walk.count && count < capacity)
        frames[count++] = reinterpret_cast<std::uintptr_t>(walk.frames[first++]);
    return count;
}

CrashFile::CrashFile(const char* path, Mode mode) {
    int flags = O_WRONLY | O_CLOEXEC | O_APPEND;
    if (mode == Mode::Create) {
        unlink(path);  // or the file would change under its other names as well
        flags |= O_CREAT | O_TRUNC;
    }
    descriptor = open(path, flags, 0600);
}

CrashFile::~CrashFile() {
    if (IsOpen()) close(descriptor);
}

void CrashFile::Write(const char* text) {
    std::size_t left = std::strlen(text);
    while (left > 0) {
        const ssize_t written = write(descriptor, text, left);
        if (written <= 0) return;
        text += written;
        left -= written;
    }
}

void CrashFile::WriteHex(std::uintptr_t number) {
    char text[2 + 16 + 1];
    char* digit = text + sizeof text - 1;
    *digit = 0;
    for (int i = 0; i < 8 || number != 0; ++i, number >>= 4)
        *--digit = "0123456789ABCDEF"[number & 15];
    *--digit = 'x';
    *--digit = '0';
    Write(digit);
}

void ParkCrashWorker(void (*work)()) {
    workerTask = work;
    sem_init(&workerNeeded, 0, 0);
    // While it waits, signals are for the other threads.
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_BLOCK, &all, &before);
    pthread_t thread;
    workerParked = pthread_create(&thread, nullptr, WorkerThread, nullptr) == 0;
    if (workerParked) pthread_detach(thread);
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

void RunCrashWorker(int milliseconds) {
    if (!workerParked) return;
    sem_post(&workerNeeded);
    for (int waited = 0; !workerDone && waited < milliseconds; waited += 10)
        SleepMilliseconds(10);
}

void SleepMilliseconds(int milliseconds) {
    const timespec time{milliseconds / 1000, milliseconds % 1000 * 1000000L};
    nanosleep(&time, nullptr);
}
