#include "pray/install/new_texts.h"

#include <algorithm>
#include <vector>

#include "foundation/catalogue.h"
#include "foundation/file_path.h"
#include "platform/paths.h"

void RequireReadableTexts(const std::string& target, const std::string& content) {
    // These are far more than a game has. To open even an empty file takes as long as to read some.
    constexpr std::int64_t most = 1 << 20, mostInAll = 8 << 20, least = 8192;
    if (std::int64_t(content.size()) > most) throw BasicException("Nobody can read so much");
    Catalogue().AddText(content, target);
    const std::string folder = target.substr(0, target.find_last_of('/') + 1);
    std::vector<std::string> names;
    FileList::Gather(folder, names, "*.catalogue");
    std::int64_t size = std::int64_t(content.size());
    for (const std::string& name : names)
        size += std::max(least, GetFileStamp(folder + name).size);
    if (size > mostInAll) throw BasicException("Nobody can read all of this");
}

bool HasFewerTexts(const std::string& content, const std::string& other) {
    Catalogue few, many;
    few.AddText(content, "");
    many.AddText(other, "");
    const auto isWithin = [](const Catalogue& a, const Catalogue& b) {
        return std::ranges::all_of(a.GetTags(), [&](const auto& entry) {
            return entry.second.count <= b.FindTag(entry.first).value_or(-1);
        });
    };
    return isWithin(few, many) && !isWithin(many, few);
}
