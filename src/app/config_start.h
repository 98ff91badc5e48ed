#pragma once

#include <string>

// Turns the folder that the engine was started in into a configured installation: finds the game,
// reads machine.cfg and user.cfg, and settles the game's name and dialect. Runs once, before
// anything asks for a folder or a setting. False when one of the two files can't be understood.
bool InitInstance();

// Once folders are known: where the player's data is kept apart from the game, he has settings of
// his own there, which go before those of the game. False when they can't be understood.
bool ReadPlayersSettings();

// Writes a first machine.cfg for a game that is recognised by its bootstrap folder.
void WriteMachineDefaults(const std::string& fileName);

// The first of the two folders that exists, or "." for the game's own.
std::string ChooseDefaultFolder(const std::string& first, const std::string& second = {});
