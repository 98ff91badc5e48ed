#pragma once

#include <string>
#include <string_view>
#include <vector>

// Content folders may hold a file in several languages: "welcome.catalogue" for any, and beside it
// "welcome-de.catalogue" or "welcome-pt-BR.catalogue".
class FileFinder {
public:
    // One path for each file that matches the pattern: the variant that fits the language best,
    // else the plain file, else the one marked "EN". In the order of the names. False when the
    // folder can't be listed or holds nothing of that name. Files in `overlay` count as if they
    // lay in the folder, over those of the same name.
    static bool FindLocalised(const std::string& directory, const std::string& language,
                              std::vector<std::string>& paths, const std::string& pattern,
                              const std::string& overlay = {});

    // The folder keeps its separator; the extension begins at the name's first "." and keeps it.
    static void SplitPath(std::string_view path, std::string& directory, std::string& stem,
                          std::string& extension);
    static std::string BeforeDash(std::string_view text);  // all of it when there is none
    static std::string AfterDash(std::string_view text);   // nothing when there is none
};
