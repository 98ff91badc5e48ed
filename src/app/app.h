#pragma once

#include <string>

// The program as a whole.
class App {
public:
    // Titles
    static constexpr char product[] = "Vivarions Engine";
    static std::string GetVersionText();
    static std::string GetEditionVersion();
};
