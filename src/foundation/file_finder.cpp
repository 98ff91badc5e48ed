#include "foundation/file_finder.h"

#include <algorithm>
#include <set>
#include <unordered_map>

#include "foundation/strings.h"
#include "platform/paths.h"

namespace {

struct Variant {
    std::string path;
    std::string language;
    std::string rest;
};

// How well a variant fits: the lowest number is taken.
int Rank(const Variant& variant, const std::string& primary, const std::string& secondary) {
    if (variant.language == primary && variant.rest == secondary) return 1;
    if (variant.language == primary && variant.rest.empty()) return 2;
    if (variant.language.empty() && variant.rest.empty()) return 3;
    if (variant.language == "EN") return variant.rest.empty() ? 4 : 5;
    return 6;
}

}  // namespace

bool FileFinder::FindLocalised(const std::string& directory, const std::string& language,
                               std::vector<std::string>& paths, const std::string& pattern,
                               const std::string& overlay) {
    const std::string prefix =
        !directory.empty() && directory.back() == ':' ? directory : WithSeparator(directory);
    std::vector<FolderEntry> entries;
    if (!overlay.empty()) ListFolder(overlay, pattern, entries);
    std::set<std::string> overlaid;
    for (const FolderEntry& entry : entries)
        overlaid.insert(LowerCased(entry.name));
    const std::size_t firstOfFolder = entries.size();
    ListFolder(prefix, pattern, entries);
    if (entries.empty()) return false;

    const std::string primary = BeforeDash(language);
    const std::string secondary = AfterDash(language);
    std::vector<std::vector<Variant>> files;
    std::unordered_map<std::string, std::size_t> places;  // of a file among them, by its key
    for (std::size_t i = 0; i < entries.size(); ++i) {
        const FolderEntry& entry = entries[i];
        const bool isInFolder = i >= firstOfFolder;
        if (entry.isFolder || (isInFolder && overlaid.contains(LowerCased(entry.name)))) continue;
        std::string folder, stem, extension;
        SplitPath(entry.name, folder, stem, extension);
        const std::string tail = AfterDash(stem);
        const std::string key = BeforeDash(stem) + extension;
        const auto [place, isNew] = places.try_emplace(key, files.size());
        if (isNew) files.emplace_back();
        files[place->second].push_back({(isInFolder ? prefix : WithSeparator(overlay)) + entry.name,
                                        BeforeDash(tail), AfterDash(tail)});
    }
    for (const std::vector<Variant>& variants : files) {
        const auto best = std::min_element(
            variants.begin(), variants.end(), [&](const Variant& a, const Variant& b) {
                return Rank(a, primary, secondary) < Rank(b, primary, secondary);
            });
        paths.push_back(best->path);
    }
    return true;
}

void FileFinder::SplitPath(std::string_view path, std::string& directory, std::string& stem,
                           std::string& extension) {
    const std::size_t nameStart = path.find_last_of("/\\:") + 1;  // npos + 1 is 0
    const std::string_view name = path.substr(nameStart);
    const std::size_t dot = std::min(name.find('.'), name.size());
    directory = path.substr(0, nameStart);
    stem = name.substr(0, dot);
    extension = name.substr(dot);
}

std::string FileFinder::BeforeDash(std::string_view text) {
    return std::string(text.substr(0, text.find('-')));
}

std::string FileFinder::AfterDash(std::string_view text) {
    const std::size_t dash = text.find('-');
    return dash == std::string_view::npos ? "" : std::string(text.substr(dash + 1));
}
