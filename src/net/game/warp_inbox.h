#pragma once

#include <set>
#include <string>
#include <string_view>

#include "net/client/user_id.h"

// The folder for what other users send. Whatever is in it survives a crash, and a creature comes
// into it once: a sender who can't know that his has arrived sends it again. Other files may come
// as often as one likes. Any thread may store.
class WarpInbox {
public:
    WarpInbox() = default;  // there is none
    // Finishes what a crash has interrupted.
    explicit WarpInbox(const std::string& folder);

    const std::string& GetFolder() const { return folder; }
    // False when the disk is full, say, or when too much from this sender waits here.
    bool Store(UserId sender, std::string_view content);

private:
    bool HasRoomFor(UserId sender) const;
    bool ReadList(std::string& lines) const;
    bool LetIn() const;
    bool StoreCreature(const std::string& path, std::string_view content) const;

    std::string folder;
    std::string list;          // the digest of each creature that has come, in a line
    std::set<UserId> refused;  // whose last file wasn't stored
};
