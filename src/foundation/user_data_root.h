#pragma once

#include <string>

// Settles where the player's data is kept: in a folder of his own, or in the game's, which has no
// name here. Worlds that he can save win over an empty place, so that he finds them again whatever
// place comes, goes or can be written from now on. The root is set before the player and the log
// are told, since the log lies there.
void ChooseUserDataRoot(std::string& root);
