#include "creature/body/body_part_files.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <map>
#include <tuple>
#include <vector>

#include "foundation/file_path.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "foundation/this_game.h"
#include "platform/paths.h"

namespace {

constexpr std::int32_t letterCount = 26;

struct Query {
    char part;
    std::string extension;
    std::int32_t directoryKind;
    std::string prefix;

    auto operator<=>(const Query&) const = default;
};

std::map<Query, std::vector<BodyPartFileKey>>& Candidates() {
    static std::map<Query, std::vector<BodyPartFileKey>> candidates;
    return candidates;
}

using NameRequest = std::tuple<BodyPartFileKey, std::string, std::int32_t>;

std::map<NameRequest, std::string>& FoundFiles() {
    static std::map<NameRequest, std::string> files;
    return files;
}

std::string MakePrefix(std::optional<std::int32_t> overlayGallery) {
    if (!overlayGallery) return {};
    if (*overlayGallery > 0) return "over" + std::to_string(*overlayGallery) + "_";
    return thisGame.dialect == Dialect::Village ? "over0_" : "over_";
}

// What a name tells without its prefix and extension. Players' folders hold all kinds of names.
BodyPartFileKey ParseStem(std::string_view stem) {
    BodyPartFileKey key{stem[0], stem[1], stem[2], 0};
    if (key.genusAndGender < '0' || key.genusAndGender > '7' || !IsDigit(key.age)) return {};
    if (stem.size() == 4) {
        if (!IsLowerCase(stem[3])) return {};
        key.variant = static_cast<std::uint8_t>(stem[3] - 'a');
        return key;
    }
    const char* const end = stem.data() + stem.size();
    const auto [stop, error] = std::from_chars(end - 2, end, key.variant, 16);
    return error == std::errc() && stop == end ? key : BodyPartFileKey{};
}

void ScanFolder(const std::string& folder, const Query& query, std::size_t stemLength,
                std::vector<BodyPartFileKey>& found) {
    const std::string pattern =
        query.prefix + query.part + std::string(stemLength - 1, '?') + "." + query.extension;
    std::vector<std::string> names;
    FileList::Gather(folder, names, pattern);
    for (const std::string& name : names) {
        BodyPartFileKey key =
            ParseStem(std::string_view(name).substr(query.prefix.size(), stemLength));
        key.part = ToLowerCase(key.part);
        if (key) found.push_back(key);
    }
}

std::vector<BodyPartFileKey> ScanCandidates(const Query& query) {
    std::vector<BodyPartFileKey> found;
    for (const std::size_t stemLength : {4, 5}) {
        for (const std::string& folder : DirectoryManager::GetFolders(query.directoryKind))
            ScanFolder(folder, query, stemLength, found);
    }
    return found;
}

std::int32_t Distance(std::int32_t wanted, std::int32_t there) {
    return there <= wanted ? wanted - there : there;
}

std::int32_t Wrap(std::int32_t number, std::int32_t count) {
    return std::max(number, 0) % count;
}

struct Match {
    BodyPartFileKey key;
    std::int32_t cost = std::numeric_limits<std::int32_t>::max();
};

Match FindNearest(const PartLook& look, std::string_view extension, std::int32_t directoryKind,
                  std::optional<std::int32_t> overlayGallery) {
    Query query{static_cast<char>('a' + Wrap(look.part, letterCount)), std::string(extension),
                directoryKind, MakePrefix(overlayGallery)};
    auto known = Candidates().find(query);
    if (known == Candidates().end()) {
        std::vector<BodyPartFileKey> scanned = ScanCandidates(query);
        known = Candidates().emplace(std::move(query), std::move(scanned)).first;
    }
    Match best;
    for (const BodyPartFileKey& key : known->second) {
        const std::int32_t digit = key.genusAndGender - '0';
        const bool otherGender = (digit >= 4) != (look.gender >= 2);
        const std::int32_t cost = 5120 * Distance(Wrap(look.genus, 4), digit % 4) +
                                  20 * Distance(Wrap(look.variant, 256), key.variant) +
                                  10 * otherGender + Distance(Wrap(look.age, 10), key.age - '0');
        if (cost < best.cost) best = {key, cost};
    }
    return best;
}

std::string LocateFile(const std::string& name, std::int32_t directoryKind) {
    std::string folder;
    if (DirectoryManager::GetWorldDirectoryFor(directoryKind, folder, false) &&
        PathExists(folder + name)) {
        return folder + name;
    }
    return FilePath(name, directoryKind).GetLocation();
}

}  // namespace

BodyPartFileKey BodyPartFiles::FindBestMatch(const PartLook& look, std::string_view extension,
                                             std::int32_t directoryKind) {
    return FindNearest(look, extension, directoryKind, {}).key;
}

BodyPartFileKey BodyPartFiles::FindBestMatchAmong(const PartLook& look, std::int32_t directoryKind,
                                                  std::string& extension,
                                                  std::optional<std::int32_t> overlayGallery) {
    Match best;
    extension.clear();
    for (const PictureFormat& format : pictureFormats) {
        if (!format.HoldsPackedSprites()) continue;
        const Match match = FindNearest(look, format.ending, directoryKind, overlayGallery);
        if (match.cost >= best.cost) continue;
        best = match;
        extension = format.ending;
    }
    return best.key;
}

void BodyPartFiles::ClearCaches() {
    Candidates().clear();
    FoundFiles().clear();
}

std::string MakeBodyPartStem(BodyPartFileKey key) {
    std::string stem{key.part, key.genusAndGender, key.age};
    if (key.variant < letterCount) return stem += static_cast<char>('a' + key.variant);
    constexpr const char* digits = "0123456789abcdef";
    stem += digits[key.variant / 16];
    return stem += digits[key.variant % 16];
}

std::string MakeBodyPartFileName(BodyPartFileKey key, std::string_view extension,
                                 std::optional<std::int32_t> overlayGallery) {
    return (MakePrefix(overlayGallery) + MakeBodyPartStem(key) + ".").append(extension);
}

std::string FindBodyPartFile(BodyPartFileKey key, std::string_view extension,
                             std::int32_t directoryKind) {
    const auto [found, isNew] =
        FoundFiles().try_emplace({key, std::string(extension), directoryKind});
    if (isNew) found->second = LocateFile(MakeBodyPartFileName(key, extension), directoryKind);
    return found->second;
}
