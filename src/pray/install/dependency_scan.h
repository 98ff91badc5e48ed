#pragma once

#include <cstdint>
#include <string>

// What an agent needs besides its scripts: pictures, sounds, genomes and more. Its chunk lists them
// with a category each, and files of resources bring them along.

// The category's kind of folder, or -1.
std::int32_t DependencyCategoryToDirectory(std::int32_t category);

// Looks whether all that an agent needs is there or could be installed, or installs what isn't
// there or is older. 0 when all is well, and the number of the first file that isn't; -1 or -2 for
// a chunk that is no agent or has no list, and other numbers for a list that isn't complete.
std::int32_t ScanDependencies(const std::string& agent, bool install);

// The same for one file. It is taken from the PRAY file with this path, if that has one.
bool InstallDependency(std::string name, std::int32_t directoryKind, bool install,
                       const std::string& preferredPray = {});
