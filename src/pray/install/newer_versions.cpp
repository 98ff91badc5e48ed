#include "pray/install/newer_versions.h"

#include <array>
#include <cstdio>
#include <sstream>
#include <utility>
#include <vector>

#include "foundation/directory_manager.h"
#include "foundation/md5.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "pray/install/pending_updates.h"

namespace {

struct Version {
    std::string newer;
    std::string installed;  // the same for a gift
    std::string digest;     // of the installed file when it was replaced, or a mark of the gift
};

std::string GetList() {
    return DirectoryManager::GetUserDataRoot() + "newer_versions.txt";
}

std::vector<Version> ReadList() {
    std::string text;
    ReadWholeFile(GetList(), text);
    std::istringstream lines(text);
    std::vector<Version> versions;
    for (Version next; std::getline(lines, next.newer) && std::getline(lines, next.installed) &&
                       std::getline(lines, next.digest);)
        versions.push_back(next);
    return versions;
}

std::string ToLines(const Version& version) {
    return version.newer + '\n' + version.installed + '\n' + version.digest + '\n';
}

// Empty between installs, since two games may share the folder. A gift may have thousands of files:
// so the list only grows while they come, and is written anew at the end. A kill leaves what was
// outdated in it, too.
std::vector<Version> versions;
bool hasChanged = false;

std::vector<Version>& GetVersions() {
    if (versions.empty()) versions = ReadList();
    return versions;
}

void Add(const Version& version) {
    versions.push_back(version);
    AppendToFile(GetList(), ToLines(version), false);
    hasChanged = true;
}

std::string ToText(const std::array<std::uint32_t, 4>& digest) {
    std::string text;
    for (const std::uint32_t word : digest) {
        char digits[9];
        std::snprintf(digits, sizeof digits, "%08x", word);
        text += digits;
    }
    return text;
}

// The game may have moved since the list was written: only the last folder and the name are sure.
bool IsOfGift(const Version& version, const std::string& file) {
    const auto end = [](const std::string& path) {
        return std::string_view(path).substr(path.find_last_of('/', path.find_last_of('/') - 1) +
                                             1);
    };
    return version.newer == version.installed && end(version.newer) == end(file);
}

// Empty when there is no such file.
std::string DigestOf(const std::string& path) {
    std::string content;
    return ReadWholeFile(path, content) ? ToText(Md5::Of(content)) : "";
}

}  // namespace

void NewerVersions::Remember(const std::string& installed, const std::string& newer) {
    std::erase_if(GetVersions(), [&](const Version& version) { return version.newer == newer; });
    Add({newer, installed, DigestOf(installed)});
}

void NewerVersions::DropOutdated() {
    const std::size_t erased = std::erase_if(GetVersions(), [](const Version& version) {
        if (version.newer == version.installed) return false;
        const std::string digest = DigestOf(version.installed);
        if (digest.empty() || digest == version.digest) return false;
        // The list may have come with an add-on.
        if (!DirectoryManager::IsOfGifts(version.newer)) return true;
        PendingAssetUpdates::Drop(version.newer);
        return DeleteOneFile(version.newer) || !FileExists(version.newer);
    });
    hasChanged = erased != 0;
    Save();
}

NewerVersions::Marks NewerVersions::MakeMarks(std::string_view content, std::string_view agent) {
    Md5 ofContent;
    ofContent.Add(content.data(), content.size());
    Md5 ofAgent = ofContent;
    ofAgent.Add(agent.data(), agent.size());
    ofContent.AddValue('\0');  // no agent is called so
    return {ToText(ofContent.Finish()), ToText(ofAgent.Finish())};
}

NewerVersions::Origin NewerVersions::FindOrigin(const std::string& file, const Marks& marks) {
    Origin origin = Origin::unknown;
    for (const Version& version : GetVersions()) {
        if (!IsOfGift(version, file)) continue;
        if (version.digest == marks.ofAgent) return Origin::sameAgent;
        if (version.digest == marks.ofContent) origin = Origin::otherAgent;
    }
    return origin;
}

void NewerVersions::RememberGift(const std::string& file, const Marks& old, const Marks& fresh,
                                 bool canBeMissed) {
    // The new one may have to wait, or never come: then the old one still is a gift.
    std::erase_if(GetVersions(), [&](const Version& version) {
        return IsOfGift(version, file) && version.digest != old.ofContent &&
               version.digest != old.ofAgent;
    });
    Add({file, file, fresh.ofContent});
    if (canBeMissed) Add({file, file, fresh.ofAgent});
}

void NewerVersions::Save() {
    if (std::exchange(hasChanged, false)) {
        std::string text;
        for (const Version& version : versions)
            text += ToLines(version);
        ReplaceFile(GetList(), text);
    }
    versions.clear();
}
