#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/checked_format.h"
#include "foundation/exception.h"

// Every text that the engine shows or looks up by name. Texts are grouped under tags, and one is
// addressed by its tag and its index there. They come from "*.catalogue" files, in the language
// variant that fits best. Main thread only; a text must not be kept across a reload.
class Catalogue {
public:
    class Err : public BasicException {
    public:
        template <class... Arguments>
        explicit Err(std::string_view format, const Arguments&... arguments)
            : BasicException("Catalogue Error: " + FormatText(format, arguments...)) {}
    };

    struct Tag {
        std::vector<std::string> strings;
        // What the file declares; -1 until the tag's end was read.
        std::int32_t count = -1;
        bool isOverride = false;
        std::string file;  // its name without language and ending
    };

    // The catalogue that the engine reads its texts from.
    static Catalogue& Instance();
    // Reads all of them again, and tells those who have made something of them. The application
    // knows who that is, and sets this at its start.
    static inline void (*readAgain)() = [] {};

    // Reading
    const std::string& Get(std::string_view tag, std::int32_t index) const;
    // The number of strings of a tag; none when there is no such tag.
    std::optional<std::int32_t> FindTag(std::string_view tag) const;
    // The same for a tag that has to be there: throws when it isn't.
    std::int32_t GetCount(std::string_view tag) const;
    // The tag that is named after a classifier, such as "Agent Help 2 13 4", or else after its
    // genus or its family, with 0 in place of the rest. Empty when there is none.
    std::string FindClassifierTag(const std::string& stub, std::int32_t family, std::int32_t genus,
                                  std::int32_t species) const;
    // In the order of their names, so that lower_bound finds the first one with a prefix.
    const std::map<std::string, Tag, std::less<>>& GetTags() const { return tags; }

    // Loading
    void AddDir(const std::string& directory, const std::string& language);
    // The content of one file, whose path only the errors name.
    void AddText(const std::string& content, const std::string& path);
    // Throws when a tag that both hold differs in a string that both have, unless one overrides.
    void MergeTag(const Catalogue& other) const;
    // Reads the directories, main one first, into one catalogue: the longer definition of a tag
    // wins, and an overriding one always. Throws and changes nothing when one of them is bad.
    void Load(const std::vector<std::string>& directories, const std::string& language);
    // Adds a file that may be damaged, or say what others say too: leaves out what can't be read,
    // and takes the rest as if it lay in a directory of its own.
    void AddWhatFits(const std::string& path);
    // Adds what a gift or a world says, in a folder of its own. It never takes anything away from
    // the game, whose files lie in another one: what doesn't fit is left out, and the log tells.
    void AddGuests(const std::string& folder, const std::string& language,
                   const std::string& folderOfGame);
    // What guests in one folder may have in all. It is far more than thousands of gifts bring, each
    // in several languages: a friend's world could fill the memory otherwise, at each start.
    class GuestRoom {
    public:
        explicit GuestRoom(std::string itsFolder) : folder(std::move(itsFolder)) {}
        // Throws when one more file of this size doesn't fit in.
        void Take(std::int64_t size);

    private:
        const std::string folder;
        std::int64_t left = 32 << 20;
    };
    // Whether the engine reads a tag as a table, numbers or names of files, which no guest changes.
    static bool IsTable(std::string_view tag);

private:
    void AddFile(const std::string& path);
    void Merge(Catalogue&& added);
    bool AddGuest(const std::string& name, Tag&& tag, bool isOriginal);

    std::map<std::string, Tag, std::less<>> tags;
};
