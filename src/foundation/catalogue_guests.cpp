#include <algorithm>
#include <iterator>

#include "foundation/catalogue.h"
#include "foundation/file_finder.h"
#include "foundation/log.h"
#include "platform/paths.h"

namespace {

// Guests neither change these nor bring new ones: with others the game might not start, save or
// read its worlds any more, least of all after the guest is gone. Whoever lets the engine read
// another such tag adds it here.
//
// All other texts are words for people, or belong to scripts. They may come and change.
constexpr std::string_view tables[] = {
    // Creatures
    "Agent Categories", "Agent Classifiers", "Category Representative Algorithms",
    "Action Script To Neuron Mappings", "Decision Offsets to Expected Agent Script",
    "Bad Action Script", "Good Action Script", "drive_chemical_numbers", "Creature Reach",
    "Brain Parameters", "Migration Parameters",
    // Their language
    "Base Syntax", "Localised Syntax", "vocab_convert_chunks", "vocab_vowels", "vocab_consonants",
    // The world and its files
    "Navigable CA Indices", "Super-Navigable CA Indices", "Pointer Information",
    "Pray System File Extensions", "export_extra_extension",
    // The genomes of who comes to a new one. Its scripts read them.
    "Founders",
    // The screen
    "progress_indicators", "build_number", "port_number"};

}  // namespace

bool Catalogue::IsTable(std::string_view tag) {
    return tag.starts_with("pray_") || std::ranges::find(tables, tag) != std::end(tables);
}

void Catalogue::GuestRoom::Take(std::int64_t size) {
    // To open even an empty file takes as long as to read some.
    constexpr std::int64_t least = 2048;
    const std::int64_t taken = std::max(size, least);
    // Whoever filled it, only the player can make room again.
    if (taken > left) throw Err("There are too many texts in %s: some have to go first", folder);
    left -= taken;
}

void Catalogue::AddGuests(const std::string& folder, const std::string& language,
                          const std::string& folderOfGame) {
    std::vector<std::string> paths;
    FileFinder::FindLocalised(folderOfGame, language, paths, "*.catalogue", folder);
    const auto inLanguage = static_cast<std::ptrdiff_t>(paths.size());
    // These say what a translation lacks.
    FileFinder::FindLocalised(folderOfGame, "", paths, "*.catalogue", folder);
    GuestRoom room(folder);
    for (auto path = paths.begin(); path != paths.end(); ++path) {
        if (!path->starts_with(folder) || std::find(paths.begin(), path, *path) != path) continue;
        std::string problem;
        try {
            room.Take(GetFileStamp(*path).size);
            Catalogue guest;
            guest.AddFile(*path);
            for (auto& [name, tag] : guest.tags)
                if (!AddGuest(name, std::move(tag), path - paths.begin() >= inLanguage))
                    problem = "it can't say \"" + name + "\", which is there already or the game's";
        } catch (const Err& error) {
            problem = error.what();
        }
        if (problem.empty()) continue;
        FlightRecorder::Log(FlightRecorder::Network, "Not all texts of %s are taken: %s",
                            path->c_str(), problem.c_str());
    }
}

// False when the tag is left out.
bool Catalogue::AddGuest(const std::string& name, Tag&& tag, bool isOriginal) {
    const auto found = tags.find(name);
    // Of the tables, one has words that may be translated.
    if (IsTable(name) &&
        (name != "Agent Categories" || found == tags.end() || tag.count != found->second.count)) {
        return found != tags.end() && found->second.strings == tag.strings;
    }
    if (found == tags.end()) {
        tags.emplace(name, std::move(tag));
        return true;
    }
    Tag& known = found->second;
    const bool isSameFile = known.file == tag.file;
    if (!isSameFile && !tag.isOverride) return known.strings == tag.strings;
    if (!isSameFile || !isOriginal) std::swap(known, tag);
    // Scripts, and the engine, may ask for more texts than the new ones are. An empty one is none:
    // a script that looked for it in another text would find it in each.
    known.strings.resize(std::max(known.strings.size(), tag.strings.size()));
    for (std::size_t i = 0; i < tag.strings.size(); ++i)
        if (known.strings[i].empty()) known.strings[i] = std::move(tag.strings[i]);
    if (!known.isOverride) known.count = static_cast<std::int32_t>(known.strings.size());
    return true;
}
