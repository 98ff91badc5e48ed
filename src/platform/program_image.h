#pragma once

#include <cstdint>
#include <string>
#include <vector>

// A program or library as it lies in memory.
struct ProgramImage {
    std::uintptr_t base = 0;
    std::uintptr_t size = 0;
    std::string path;
    std::string id;  // tells builds apart; empty when the file has none
};

// The running program's comes first.
std::vector<ProgramImage> LoadedImages();

// Starts a program without waiting for it. The list of arguments begins with the program's path and
// ends with a null. It allocates nothing, so that a crashing program can call it.
bool StartProgram(const char* const* arguments);
