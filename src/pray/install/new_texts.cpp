#include "pray/install/new_texts.h"

#include <algorithm>
#include <vector>

#include "foundation/catalogue.h"
#include "foundation/directory_manager.h"
#include "foundation/file_path.h"
#include "foundation/log.h"
#include "foundation/strings.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "pray/install/newer_versions.h"
#include "pray/pray_manager.h"

void RequireReadableTexts(const std::string& target, const std::string& content) {
    constexpr std::size_t most = 1 << 20;
    if (content.size() > most) throw BasicException("Nobody can read so much");
    Catalogue().AddText(content, target);
    const std::string folder = target.substr(0, target.find_last_of('/') + 1);
    std::vector<std::string> names;
    FileList::Gather(folder, names, "*.catalogue");
    Catalogue::GuestRoom room(folder);
    room.Take(std::int64_t(content.size()));
    for (const std::string& name : names)
        room.Take(GetFileStamp(folder + name).size);
}

bool MoveFormerGifts() {
    const std::string game = DirectoryManager::GetDirectory(DirectoryKind::Catalogue, 0, false);
    const std::string& home = DirectoryManager::GetHome(DirectoryKind::Catalogue);
    PrayManager& files = PrayManager::Instance();
    bool any = false;
    for (const std::string& chunk : files.ListChunksOfType("FILE")) {
        const std::string name = LowerCased(chunk);
        // What others send may have the name of any file of the game.
        if (!MatchesPattern(name, "*.catalogue") || !files.HasOwnChunk(chunk) ||
            !FileExists(game + name) || PathExists(home + name)) {
            continue;
        }
        // One with tables is the game's own, whoever has it too.
        Catalogue texts;
        texts.AddWhatFits(game + name);
        const auto isTable = [](const auto& entry) { return Catalogue::IsTable(entry.first); };
        if (std::ranges::any_of(texts.GetTags(), isTable)) continue;
        NewerVersions::Remember(game + name, home + name);
        if (!RenameDurably(game + name, home + name)) continue;
        FlightRecorder::Log(FlightRecorder::Network, "%s%s now is in %s", game.c_str(),
                            name.c_str(), home.c_str());
        any = true;
    }
    NewerVersions::Save();
    return any;
}

bool HasFewerTexts(const std::string& content, const std::string& other) {
    Catalogue few, many;
    few.AddText(content, "");
    many.AddWhatFits(other);
    const auto isWithin = [](const Catalogue& a, const Catalogue& b) {
        return std::ranges::all_of(a.GetTags(), [&](const auto& entry) {
            return entry.second.count <= b.FindTag(entry.first).value_or(-1);
        });
    };
    return isWithin(few, many) && !isWithin(many, few);
}
