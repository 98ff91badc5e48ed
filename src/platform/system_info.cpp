#include "platform/system_info.h"

#include <pwd.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <string_view>
#include <system_error>

#include "platform/paths.h"

namespace {

std::string Environment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

}  // namespace

std::string OperatingSystemText() {
    utsname names;
    if (uname(&names) != 0) return "Unknown";
    // A release reads "6.1.0-18-amd64": the third number is the build.
    const std::string_view release = names.release;
    const std::size_t second = release.find('.', release.find('.') + 1);
    if (second == std::string_view::npos) return std::string(names.sysname) + " " + names.release;
    const std::size_t end =
        std::min(release.find_first_not_of("0123456789", second + 1), release.size());
    std::string_view rest = release.substr(end);
    if (!rest.empty()) rest.remove_prefix(1);
    std::string text = names.sysname;
    text.append(" ").append(release.substr(0, second)).append(" build ");
    text.append(release.substr(second + 1, end - second - 1)).append(" (").append(rest);
    return text + ")";
}

std::string AccountName() {
    passwd entry;
    passwd* found = nullptr;
    char buffer[4096];
    if (getpwuid_r(geteuid(), &entry, buffer, sizeof buffer, &found) != 0 || !found) return {};
    return entry.pw_name;
}

std::string LocalTimeText() {
    const std::time_t now = std::time(nullptr);
    tm local{};
    char text[64] = "";
    if (!localtime_r(&now, &local) || !asctime_r(&local, text)) return {};
    const std::string_view line = text;
    return std::string(line.substr(0, line.find('\n')));
}

std::string ProgramPath() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).string();
}

// Where the desktop's conventions put files of a kind, and where they lie otherwise.
static std::string FindHomeFolder(const char* variable, const char* usual) {
    const std::string configured = Environment(variable);
    if (!configured.empty() && configured[0] == '/') return WithSeparator(configured);
    const std::string home = Environment("HOME");
    return home.empty() ? "" : WithSeparator(home) + usual;
}

std::string SettingsFolder() {
    return FindHomeFolder("XDG_CONFIG_HOME", ".config/");
}

std::string DataFolder() {
    return FindHomeFolder("XDG_DATA_HOME", ".local/share/");
}

std::vector<std::string> DocumentsFolders() {
    const std::string home = Environment("HOME");
    if (home.empty()) return {};
    std::vector<std::string> folders{WithSeparator(home) + "Documents/"};
    // The desktop keeps the folder's translated name here: XDG_DOCUMENTS_DIR="$HOME/Dokumente"
    std::ifstream settings(SettingsFolder() + "user-dirs.dirs");
    const std::string_view key = "XDG_DOCUMENTS_DIR=\"";
    for (std::string line; std::getline(settings, line);) {
        if (line.compare(0, key.size(), key) != 0) continue;
        std::string folder = line.substr(key.size(), line.find('"', key.size()) - key.size());
        if (folder.compare(0, 5, "$HOME") == 0) folder.replace(0, 5, home);
        if (folder.empty() || folder[0] != '/') continue;
        // From the first login on at which that one's disk isn't there, it names the home folder.
        const bool isHome = AbsolutePath(folder) == AbsolutePath(home);
        folders.insert(isHome ? folders.end() : folders.begin(), WithSeparator(folder));
    }
    std::erase_if(folders, [](const std::string& folder) { return !FolderExists(folder); });
    return folders;
}
