#include "pray/install/new_texts.h"

#include <algorithm>
#include <vector>

#include "foundation/catalogue.h"
#include "foundation/directory_manager.h"
#include "foundation/file_path.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "pray/install/pending_updates.h"
#include "pray/pray_manager.h"

namespace {

// The texts of a folder once more, for as long as this lives: each file has a second name there.
class FolderCopy {
public:
    explicit FolderCopy(const std::string& original)
        : path(PendingAssetUpdates::MakeScratchPath(original, "/")) {
        CreateFolder(path);
        std::vector<std::string> names;
        FileList::Gather(original, names, "*.catalogue");
        for (const std::string& name : names)
            if (!KeepUnderSecondName(original + name, path + name)) Fail(name);
    }
    ~FolderCopy() { DeleteFolderTree(path); }
    FolderCopy(const FolderCopy&) = delete;
    FolderCopy& operator=(const FolderCopy&) = delete;

    void Write(const std::string& name, const std::string& content) const {
        if (!ReplaceFile(path + name, content)) Fail(name);
    }

    const std::string path;

private:
    [[noreturn]] void Fail(const std::string& name) const {
        throw BasicException(path + name + ": " + LastSystemErrorText());
    }
};

// As the start of the game reads them, but one folder may stand in for another.
Catalogue ReadTexts(const std::string& folder = {}, const std::string& standIn = {}) {
    std::vector<std::string> folders;
    for (std::int32_t set = 0; set < DirectoryManager::GetSetCount(DirectoryKind::Catalogue); ++set)
        folders.push_back(DirectoryManager::GetDirectory(DirectoryKind::Catalogue, set, false));
    std::ranges::replace(folders, folder, standIn);
    std::string ofPlayer = DirectoryManager::GetHome(DirectoryKind::Catalogue);
    if (ofPlayer == folder) ofPlayer = standIn;
    Catalogue texts;
    texts.Load(folders, PrayManager::Instance().language, ofPlayer);
    return texts;
}

}  // namespace

void RequireFittingTexts(const std::string& target, const std::string& content) {
    Catalogue before;
    try {
        before = ReadTexts();
    } catch (const Catalogue::Err&) {
        return;  // This may be what mends them.
    }
    const std::size_t name = target.find_last_of("/\\") + 1;
    const FolderCopy trial(target.substr(0, name));
    trial.Write(target.substr(name), content);
    const Catalogue after = ReadTexts(target.substr(0, name), trial.path);
    for (const auto& [tag, texts] : before.GetTags()) {
        if (after.FindTag(tag).value_or(0) < texts.count)
            throw BasicException("The game would lose texts of \"" + tag + '"');
    }
    // These belong together, one by one.
    const auto categories = after.FindTag("Agent Categories");
    if (after.FindTag("Agent Classifiers") != categories ||
        after.FindTag("Category Representative Algorithms") < categories) {
        throw BasicException("The categories of agents would not be complete");
    }
}
