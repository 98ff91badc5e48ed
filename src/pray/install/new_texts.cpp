#include "pray/install/new_texts.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <string_view>
#include <vector>

#include "foundation/catalogue.h"
#include "foundation/directory_manager.h"
#include "foundation/file_finder.h"
#include "foundation/file_path.h"
#include "platform/durable_file.h"
#include "platform/folder_changes.h"
#include "platform/paths.h"
#include "pray/install/pending_updates.h"
#include "pray/pray_manager.h"

namespace {

// ---- What belongs to the game -------------------------------------------------------------------

// The tags that the engine reads as tables, numbers or names of files. A gift neither changes them
// nor brings new ones: with others the game might not start, save or read its worlds any more,
// least of all after the gift is gone. Whoever lets the engine read another such tag adds it here.
//
// All other texts are words for people, or belong to scripts. They may come and change.
constexpr std::string_view tagsOfGame[] = {
    // Creatures
    "Agent Categories", "Agent Classifiers", "Category Representative Algorithms",
    "Action Script To Neuron Mappings", "Decision Offsets to Expected Agent Script",
    "Bad Action Script", "Good Action Script", "drive_chemical_numbers", "Creature Reach",
    "Brain Parameters", "Migration Parameters",
    // Their language
    "Base Syntax", "Localised Syntax", "vocab_convert_chunks", "vocab_vowels", "vocab_consonants",
    // The world and its files
    "Navigable CA Indices", "Super-Navigable CA Indices", "Pointer Information",
    "World Friendly Name", "Pray System File Extensions", "export_extra_extension",
    // The screen
    "progress_indicators", "build_number", "port_number"};
// The same for all tags that begin so.
constexpr std::string_view startsOfGame[] = {"Moniker Friendly Names", "pray_"};

bool BelongsToGame(std::string_view tag) {
    return std::ranges::find(tagsOfGame, tag) != std::end(tagsOfGame) ||
           std::ranges::any_of(startsOfGame,
                               [&](std::string_view start) { return tag.starts_with(start); });
}

// ---- Reading them on trial ----------------------------------------------------------------------

// The texts of a folder once more, for as long as this lives: each file has a second name there.
class FolderCopy {
public:
    explicit FolderCopy(const std::string& original)
        : path(PendingAssetUpdates::MakeScratchPath(original, "/")) {
        CreateFolder(path);
        std::vector<std::string> names;
        FileList::Gather(original, names, "*.catalogue");
        for (const std::string& name : names) {
            // They needn't outlive a power cut, for which the disk would take its time.
            if (!Link(ResolvePath(original + name), ResolvePath(path + name)) &&
                !KeepUnderSecondName(original + name, path + name)) {
                Fail(name);
            }
        }
    }
    ~FolderCopy() { DeleteFolderTree(path); }
    FolderCopy(const FolderCopy&) = delete;
    FolderCopy& operator=(const FolderCopy&) = delete;

    void Write(const std::string& name, const std::string& content) const {
        if (!ReplaceFile(path + name, content)) Fail(name);
    }
    // Of all files together. To open even an empty one takes as long as to read so many bytes.
    std::int64_t GetSize() const {
        constexpr std::int64_t least = 2048;
        std::vector<std::string> names;
        FileList::Gather(path, names, "*");
        std::int64_t size = 0;
        for (const std::string& name : names)
            size += std::max(least, GetFileStamp(path + name).size);
        return size;
    }

    const std::string path;

private:
    [[noreturn]] void Fail(const std::string& name) const {
        throw BasicException(path + name + ": " + LastSystemErrorText());
    }
};

// As the start of the game reads them, but one folder may stand in for another.
Catalogue ReadTexts(const std::string& language, const std::string& folder = {},
                    const std::string& standIn = {}) {
    std::vector<std::string> folders;
    for (std::int32_t set = 0; set < DirectoryManager::GetSetCount(DirectoryKind::Catalogue); ++set)
        folders.push_back(DirectoryManager::GetDirectory(DirectoryKind::Catalogue, set, false));
    std::string ofPlayer = DirectoryManager::GetHome(DirectoryKind::Catalogue);
    // A world has a folder of its own, which is read last.
    if (!folder.empty() && folder != ofPlayer &&
        std::ranges::find(folders, folder) == folders.end())
        folders.push_back(folder);
    std::ranges::replace(folders, folder, standIn);
    if (ofPlayer == folder) ofPlayer = standIn;
    Catalogue texts;
    texts.Load(folders, language, ofPlayer);
    return texts;
}

std::string GetLanguage(const std::string& file) {
    return FileFinder::AfterDash(file.substr(0, file.find('.')));
}

// Those that the names of the files tell, and the one in use. All others get the files that are for
// everybody, as the empty one does.
std::set<std::string> ListLanguages() {
    std::set<std::string> languages{"", PrayManager::Instance().language};
    for (const std::string& folder : DirectoryManager::GetFolders(DirectoryKind::Catalogue)) {
        std::vector<std::string> names;
        FileList::Gather(folder, names, "*.catalogue");
        std::ranges::transform(names, std::inserter(languages, languages.end()), GetLanguage);
    }
    return languages;
}

void RequireHarmless(const Catalogue& before, const Catalogue& after) {
    for (const auto& [tag, texts] : before.GetTags()) {
        if (after.FindTag(tag).value_or(0) < texts.count)
            throw BasicException("The game would lose texts of \"" + tag + '"');
    }
    for (const auto& [tag, texts] : after.GetTags()) {
        if (!BelongsToGame(tag)) continue;
        const auto old = before.GetTags().find(tag);
        if (old == before.GetTags().end() || old->second.strings != texts.strings)
            throw BasicException("\"" + tag + "\" is for the game alone to say");
    }
}

}  // namespace

void RequireFittingTexts(const std::string& target, const std::string& content) {
    // Each start of the game reads all of them, and each trial does in every language. These are
    // far more than a game has.
    constexpr std::size_t mostText = 1 << 20, mostLanguages = 32;
    constexpr std::int64_t mostInAll = 8 << 20;
    if (content.size() > mostText) throw BasicException("Nobody can read so much");
    const std::size_t name = target.find_last_of("/\\") + 1;
    std::set<std::string> languages = ListLanguages();
    if (languages.insert(GetLanguage(target.substr(name))).second &&
        languages.size() > mostLanguages) {
        throw BasicException("Nobody speaks so many languages");
    }
    const std::string folder = target.substr(0, name);
    const FolderCopy trial(folder);
    trial.Write(target.substr(name), content);
    if (trial.GetSize() > mostInAll) throw BasicException("Nobody can read all of this");
    for (const std::string& language : languages) {
        Catalogue before;
        try {
            before = ReadTexts(language);
        } catch (const Catalogue::Err&) {
            continue;  // This may be what mends them.
        }
        RequireHarmless(before, ReadTexts(language, folder, trial.path));
    }
}

void AddTextsOfWorld(const std::string& folder, const std::string& language) {
    Catalogue texts = Catalogue::Instance();
    texts.AddDir(folder, language);
    RequireHarmless(Catalogue::Instance(), texts);
    Catalogue::Instance() = std::move(texts);
}
