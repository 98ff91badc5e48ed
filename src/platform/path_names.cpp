#include "platform/path_names.h"

#include <algorithm>

#include "platform/system_text.h"

namespace {

unsigned char Upper(char c) {
    return static_cast<unsigned char>(c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c);
}

}  // namespace

std::string WithSeparator(std::string_view folder) {
    std::string path(folder);
    if (!path.empty() && !IsSeparator(path.back())) path += '/';
    return path;
}

std::string NormalisePath(std::string_view name) {
    name = name.substr(0, name.find('\0'));
    if (name.empty()) return {};
    std::string path = IsSeparator(name[0]) ? "/" : "";
    const std::size_t root = path.size();
    std::size_t kept = root;  // ends the leading ".." that nothing can take away
    for (std::size_t begin = 0; begin < name.size();) {
        std::size_t end = begin;
        while (end < name.size() && !IsSeparator(name[end]))
            ++end;
        const std::string_view part = name.substr(begin, end - begin);
        begin = end + 1;
        if (part.empty() || part == ".") continue;
        if (part == ".." && path.size() > kept) {
            const std::size_t slash = path.find_last_of('/');
            path.resize(slash == std::string::npos || slash < kept ? kept : slash);
            continue;
        }
        if (part == ".." && root == 1) continue;  // the root folder is its own parent
        if (path.size() > root) path += '/';
        path += part;
        if (part == "..") kept = path.size();
    }
    return path.empty() ? "." : path;
}

bool IsInnerName(std::string_view name) {
    // Names stand in lists, where a line end would begin another one.
    const auto isControl = [](char c) { return static_cast<unsigned char>(c) < ' '; };
    if (std::any_of(name.begin(), name.end(), isControl)) return false;
    if (!name.empty() && IsSeparator(name[0])) return false;
    if (name.size() >= 2 && name[1] == ':') return false;
    const std::string path = NormalisePath(name);
    return path != ".." && path.compare(0, 3, "../") != 0;
}

bool IsPlainName(std::string_view name) {
    constexpr std::size_t longest = 255;  // on the disk
    return IsInnerName(name) && !name.empty() && name != "." && name.find('/') == name.npos &&
           name.find('\\') == name.npos && ToUtf8(name).size() <= longest;
}

bool MatchesPattern(std::string_view name, std::string_view pattern) {
    if (pattern == "*.*") return true;
    std::size_t n = 0;
    std::size_t p = 0;
    std::size_t star = std::string_view::npos;  // where to take up again when a guess fails
    std::size_t guess = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = ++p;
            guess = n;
        } else if (p < pattern.size() &&
                   (pattern[p] == '?' || Upper(pattern[p]) == Upper(name[n]))) {
            ++p;
            ++n;
        } else if (star != std::string_view::npos) {
            p = star;
            n = ++guess;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '*')
        ++p;
    return p == pattern.size();
}

int CompareNames(std::string_view a, std::string_view b) {
    const std::size_t common = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < common; ++i) {
        if (Upper(a[i]) != Upper(b[i])) return Upper(a[i]) < Upper(b[i]) ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}
