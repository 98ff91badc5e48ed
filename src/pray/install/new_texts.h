#pragma once

#include <string>

// Every text of the game is read at its start, and one file that doesn't fit ends it there. So what
// an install brings is tried before it comes in, in every language that the game has files for:
// throws a BasicException, which tells what is wrong, when the game's texts couldn't be read with
// this file among them, would lack some that are there now, or when the file says what only the
// game itself may say.
void RequireFittingTexts(const std::string& target, const std::string& content);

// Lets the game say what the folder of a world says, which another player may have made. Throws as
// above, and then the game's texts stay as they are.
void AddTextsOfWorld(const std::string& folder, const std::string& language);
