#pragma once

#include <string>

// Lets the system refuse one of the calls that change files, or ends the process there as a crash
// would. Whoever tries them one after the other has tried every moment. It lasts as long as the
// process, so it is for children of a test.
class FailingCall {
public:
    enum class Kind { refused, killed };

    // The calls are counted from 1, from now on.
    static void Arm(int number, Kind kind);
    static bool WasReached();
    static void Disarm();

    // Disks of other systems know neither second names nor rights, and refuse both.
    static void RefuseLinksAndRights(bool refuse);

    // Whether somebody has waited for the disk to have this file. A new file may get the number of
    // one that is gone: so what earlier tests have flushed is forgotten before.
    static void ForgetFlushed();
    static bool IsOnDisk(const std::string& path);

    // For the calls themselves.
    static bool IsDue();
};
