#pragma once

// The main folder belongs to the engine, but settings have placed worlds, exported creatures and
// journals there: the engine itself wrote such settings for folders that a game lacked. Gives them
// the folders that are usual, once. Needs the folders of the game to be known.
void EmptyMainFolder();
