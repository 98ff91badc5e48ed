#pragma once

#include <cstdint>
#include <fstream>
#include <string>

// Files by the names that the system knows. Everything that opens, makes, renames or removes a file
// of the game goes through here. Failures are told by errno, and any thread may call.
//
// Listings of folders are kept (folder_listings.h) until the folder's time stamp changes, and that
// needn't tell of what happens within a second or two, or on a server with a clock of its own. So
// this program's own changes are counted.

// No game has a larger file that is read or copied as a whole. But in a friend's world one may be
// so large on paper, and would fill the memory or the disk.
constexpr std::int64_t mostInPlace = 256 << 20;

// These give a descriptor, or a negative number. What isn't a file can't be read: a pipe or a
// device that a friend's archive has brought would keep the game waiting, or never end.
int OpenToRead(const std::string& path);
// The file is made when there is none, and a name that leads to one of others is parted from it.
int OpenToWrite(const std::string& path, int flags, unsigned permissions = 0666);
bool Rename(const std::string& from, const std::string& to);
bool Unlink(const std::string& path);
bool Link(const std::string& path, const std::string& second);

std::ifstream OpenInput(const std::string& path);
std::ofstream OpenOutput(const std::string& path, std::ios::openmode mode = std::ios::binary);

// For changes that other code makes.
void CountFolderChange(const std::string& pathOfFile);
// Those in all folders since the start.
std::uint64_t CountOwnChanges();

struct stat;
std::uint64_t GetFolderChanges(const struct stat& folder);
