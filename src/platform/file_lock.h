#pragma once

#include <string_view>

// A file that one program can have at a time, also when other machines share its disk. It is free
// again when that program has ended, and stays on the disk.
class FileLock {
public:
    FileLock() = default;
    ~FileLock();
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;

    // False when another program has it. Where the disk knows no locks nobody is refused.
    bool Take(std::string_view name);

private:
    int descriptor = -1;
};
