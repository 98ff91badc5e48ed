#pragma once

#include <string>
#include <string_view>
#include <vector>

// The folder into which the creatures arrive that other players send to the one who has logged in.
// It is made when it isn't there.
std::string GetWarpInDirectory();
// The same for what he sends.
std::string GetWarpOutDirectory();

// The folders of that name, such as "Warp Out", of all who have played here.
std::vector<std::string> ListFoldersOfUsers(const std::string& name);

// Each inbox has a list of the creatures that have come into it. A line tells a creature by a
// digest of its file, and who has sent it by the end of the file's name.
constexpr const char* arrivalListName = "received.txt";
std::string MakeArrivalDigest(std::string_view content);
std::string MakeArrivalLine(const std::string& file, std::string_view content);
// The inbox that a creature's file has come into before it went elsewhere. Empty when there is
// none, or when somebody else has sent it than its name says.
std::string FindInboxOf(const std::string& file);

// Takes along what has waited since before the player's data was kept apart from the game. At the
// start, when nobody else looks there.
void FetchWaitingTravellers();
