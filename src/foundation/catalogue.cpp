#include "foundation/catalogue.h"

#include <algorithm>
#include <sstream>

#include "foundation/file_finder.h"
#include "foundation/numbers.h"
#include "foundation/tokeniser.h"
#include "platform/paths.h"
#include "platform/system_text.h"

Catalogue& Catalogue::Instance() {
    // Never destroyed: errors are reported, and logged, while the process ends.
    static Catalogue& instance = *new Catalogue;
    return instance;
}

const std::string& Catalogue::Get(std::string_view tag, std::int32_t index) const {
    const auto found = tags.find(tag);
    if (found == tags.end()) throw Err("CLE0016: Couldn't find Tag \"%s\"", tag);
    const Tag& texts = found->second;
    if (texts.count == -1) throw Err("CLE0013: Internal catalogue error, unexpected -1");
    if (index < 0 || static_cast<std::size_t>(index) >= texts.strings.size()) {
        throw Err("CLE0012: Index %d out of range 0 to %d for tag %s", index, texts.count - 1, tag);
    }
    return texts.strings[static_cast<std::size_t>(index)];
}

std::optional<std::int32_t> Catalogue::FindTag(std::string_view tag) const {
    const auto found = tags.find(tag);
    if (found == tags.end()) return std::nullopt;
    return found->second.count;
}

std::int32_t Catalogue::GetCount(std::string_view tag) const {
    const auto count = FindTag(tag);
    if (!count) throw Err("CLE0015: Couldn't find Tag \"%s\"", tag);
    return *count;
}

std::string Catalogue::FindClassifierTag(const std::string& stub, std::int32_t family,
                                         std::int32_t genus, std::int32_t species) const {
    const std::string start = stub + " " + std::to_string(family) + " ";
    const std::string genusStart = start + std::to_string(genus) + " ";
    for (const std::string& tag :
         {genusStart + std::to_string(species), genusStart + "0", start + "0 0"}) {
        if (tags.find(tag) != tags.end()) return tag;
    }
    return {};
}

void Catalogue::AddDir(const std::string& directory, const std::string& language) {
    std::vector<std::string> paths;
    if (!FileFinder::FindLocalised(directory, language, paths, "*.catalogue")) {
        throw Err("CLE0002: Error reading directory \"%s\"", directory);
    }
    std::ranges::sort(paths);
    for (const std::string& path : paths)
        AddFile(path);
}

void Catalogue::AddFile(const std::string& path) {
    std::string content;
    if (!ReadWholeFile(path, content)) throw Err("CLE0003: Couldn't open \"%s\"", path);
    AddText(content, path);
}

void Catalogue::AddText(const std::string& content, const std::string& path) {
    std::istringstream stream(DecodeText(content));
    Tokeniser tokens(stream);
    std::string text;
    std::string folder, stem, extension;
    FileFinder::SplitPath(path, folder, stem, extension);
    const std::string file = FileFinder::BeforeDash(stem);
    std::string name;
    Tag* current = nullptr;

    // Ends the tag that is being read, once its strings are known.
    const auto close = [&](const char* mismatch) {
        if (!current) return;
        const auto count = static_cast<std::int32_t>(current->strings.size());
        if (current->count != -1 && current->count != count) {
            throw Err(mismatch, name, path, tokens.line);
        }
        current->count = count;
    };

    for (;;) {
        switch (tokens.Next(text)) {
            case Tokeniser::End:
                close(
                    "CLE0010: Number of strings doesn't match array count (tag %s in \"%s\", line "
                    "%d)");
                return;
            case Tokeniser::Error:
                throw Err("CLE0009: Error parsing file (\"%s\", line %d)", path, tokens.line);
            case Tokeniser::Number:
                throw Err("CLE0014: Unexpected number (\"%s\", line %d)", path, tokens.line);
            case Tokeniser::String:
                // A string before the first tag belongs to none, and can't be asked for.
                if (current) current->strings.push_back(text);
                continue;
            case Tokeniser::Symbol:
                break;
        }
        if (text != "TAG" && text != "ARRAY") {
            throw Err("CLE0008: Syntax error (\"%s\", line %d)", path, tokens.line);
        }
        close("CLE0011: Number of strings doesn't match array count (tag %s in \"%s\", line %d)");
        const bool isArray = text == "ARRAY";
        Tokeniser::Kind kind = tokens.Next(text);
        const bool isOverride = kind == Tokeniser::Symbol && text == "OVERRIDE";
        if (isOverride) kind = tokens.Next(text);
        if (kind != Tokeniser::String) {
            throw Err("CLE0005: Expecting string or OVERRIDE (in \"%s\", line %d)", path,
                      tokens.line);
        }
        if (!isOverride && tags.find(text) != tags.end()) {
            throw Err("CLE0006: Tag identifier clash (tag %s in \"%s\", line %d)", text, path,
                      tokens.line);
        }
        name = text;
        current = &tags.insert_or_assign(name, Tag{{}, -1, isOverride, file}).first->second;
        if (isArray) {
            if (tokens.Next(text) != Tokeniser::Number) {
                throw Err("CLE0007: Expecting number (in \"%s\", line %d)", path, tokens.line);
            }
            current->count = ToInt32(text);
        }
    }
}

void Catalogue::MergeTag(const Catalogue& other) const {
    for (const auto& [name, tag] : tags) {
        const auto found = other.tags.find(name);
        if (found == other.tags.end() || tag.isOverride || found->second.isOverride) continue;
        const auto& theirs = found->second.strings;
        const std::size_t common = std::min(tag.strings.size(), theirs.size());
        for (std::size_t i = 0; i < common; ++i) {
            if (tag.strings[i] != theirs[i]) {
                throw Err(
                    "CLE0019: Two tags with the same name \"%s\" but different contents at "
                    "item %d",
                    name, i);
            }
        }
    }
}

void Catalogue::Merge(Catalogue&& added) {
    for (auto& [name, tag] : added.tags) {
        Tag& known = tags[name];
        if (tag.isOverride || (!known.isOverride && known.count < tag.count)) {
            known = std::move(tag);
        }
    }
}

void Catalogue::Load(const std::vector<std::string>& directories, const std::string& language) {
    Catalogue merged;
    for (const std::string& directory : directories) {
        Catalogue added;
        added.AddDir(directory, language);
        merged.MergeTag(added);
        merged.Merge(std::move(added));
    }
    tags.swap(merged.tags);
}

void Catalogue::AddWhatFits(const std::string& path) {
    Catalogue added;
    try {
        added.AddFile(path);
    } catch (const Err&) {
        // What stands before the fault is sound.
        std::erase_if(added.tags, [](const auto& entry) {
            return entry.second.count != std::int32_t(entry.second.strings.size());
        });
    }
    Merge(std::move(added));
}
