#pragma once

#include <string>
#include <string_view>

// Which creatures a user has received. A sender whose line dropped can't know that his creature has
// arrived, and sends it again; it must not live twice. Other files may come as often as one likes.
class ReceivedCreatures {
public:
    explicit ReceivedCreatures(const std::string& inbox) : list(inbox + "received.txt") {}

    bool Contains(std::string_view content) const;
    void Add(std::string_view content) const;

private:
    std::string list;  // the digest of each, in a line
};
