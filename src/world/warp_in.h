#pragma once

#include <string>

// The folder into which the creatures arrive that other players send to the one who has logged in.
// It is made when it isn't there.
std::string GetWarpInDirectory();
// The same for what he sends.
std::string GetWarpOutDirectory();

// Takes along what has waited since before the player's data was kept apart from the game. At the
// start, when nobody else looks there.
void FetchWaitingTravellers();
