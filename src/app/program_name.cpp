/*
 * Splits the program's path into folder, base name and extension, and stores the game's name in
 * thisGame.
 */
#include "app/program_name.h"

#include "foundation/this_game.h"
#include "platform/system_info.h"

void GetExecutableFromCommandLine(std::string& folder, std::string& baseName,
                                  std::string& extension) {
    const std::string path = ProgramPath();
    const std::size_t separator = path.find_last_of('/');
    // Without a slash, folder is the whole path, and separator + 1 wraps to 0, so name is the
    // whole path too.
    folder = path.substr(0, separator);
    if (path.empty()) return;
    const std::string name = path.substr(separator + 1);
    const std::size_t dot = name.find_last_of('.');
    baseName = name.substr(0, dot);
    extension = dot == std::string::npos ? name : name.substr(dot + 1);
}

void SetGameName(const std::string& name) {
    thisGame.name = name;
}
