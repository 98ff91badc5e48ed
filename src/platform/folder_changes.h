#pragma once

#include <cstdint>
#include <fstream>
#include <string>

// Everything that makes, renames or removes a file of the game goes through here. Listings of
// folders are kept (folder_listings.h) until the folder's time stamp changes, and that needn't tell
// of what happens within a second or two, or on a server with a clock of its own. So this program's
// own changes are counted. Paths are those that the system knows; failures are told by errno. Any
// thread may call.

// The file is made when there is none, and one that has other names is parted from them. Gives a
// descriptor, or a negative number.
int OpenToWrite(const std::string& path, int flags, unsigned permissions = 0666);
bool Rename(const std::string& from, const std::string& to);
bool Unlink(const std::string& path);
bool Link(const std::string& path, const std::string& second);

std::ofstream OpenOutput(const std::string& path, std::ios::openmode mode = std::ios::binary);

// For changes that other code makes.
void CountFolderChange(const std::string& pathOfFile);
// Those in all folders since the start.
std::uint64_t CountOwnChanges();

struct stat;
std::uint64_t GetFolderChanges(const struct stat& folder);
