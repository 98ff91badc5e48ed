#pragma once

#include <string>

// The game reads all texts at its start, and leaves out those of a gift that don't fit. Throws a
// BasicException, which tells what is wrong, when nobody can read this file at all, or when it
// makes them too much to read each time.
void RequireReadableTexts(const std::string& target, const std::string& content);

// Gifts of former times lie among the game's own texts, and keep those from being read when a newer
// version of the game says the same. Moves them to where gifts belong. False when there are none.
bool MoveFormerGifts();

// Whether another file has as many texts under each tag, and more in all. Their words may differ.
bool HasFewerTexts(const std::string& content, const std::string& other);
