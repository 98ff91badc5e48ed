#pragma once

#include <cstdint>
#include <string>

// The family of games that is played. Each has written its worlds, and uses a few words of the
// language, in its own way.
enum class Dialect : std::int32_t { Standard, Village, DirectDisplay };

// Which game this run of the program plays, and as what. Known from the start on.
struct ThisGame {
    std::string name;
    std::string languageVersion;  // of the engine and its modules, for pages about the language
    Dialect dialect = Dialect::Standard;
    bool screenSaverMode = false;
    bool screenSaverPreview = false;
    bool screenSaverConfiguration = false;
};

inline ThisGame thisGame;
