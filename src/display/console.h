#pragma once

#include <iostream>

// Single lines about the display for whoever started the program: what it found on the standard
// output, what went wrong on the standard error stream.

template <class... Parts>
void PrintInfo(const Parts&... parts) {
    (std::cout << ... << parts) << std::endl;
}

template <class... Parts>
void PrintError(const Parts&... parts) {
    (std::cerr << ... << parts) << std::endl;
}
