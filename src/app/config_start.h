#pragma once

#include <string>

// Turns the folder that the engine was started in into a configured installation: finds the game,
// reads machine.cfg and user.cfg, and settles the game's name and dialect. Runs once, before
// anything asks for a folder or a setting. False when one of the two files can't be understood.
bool InitInstance();

// Writes a first machine.cfg for a game that is recognised by its bootstrap folder.
void WriteMachineDefaults(const std::string& fileName);

// The first of the two folders that exists, or "." for the game's own.
std::string ChooseDefaultFolder(const std::string& first, const std::string& second = {});
