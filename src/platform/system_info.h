#pragma once

#include <string>
#include <vector>

// The operating system as one line: name, version, build number and the rest in brackets.
std::string OperatingSystemText();
std::string AccountName();  // empty when the system doesn't know it
// The date and time here, as "Thu Dec 31 11:57:11 2026".
std::string LocalTimeText();

// The complete path of the running program's file.
std::string ProgramPath();

// Folders of the user, with a separator at the end; empty when there is none.
std::vector<std::string> DocumentsFolders();  // by preference
std::string SettingsFolder();
std::string DataFolder();
