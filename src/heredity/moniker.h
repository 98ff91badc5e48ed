#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The moniker of a new genome: the generation, a name of four letters, and a code that nobody else
// has, as in "002-fern-k3nf9-xw2a8-mmq4r-7hjtz". A clone names its original as the first parent and
// none as the second. The genus counts from 0.
std::string GenerateMoniker(const std::string& firstParent, const std::string& secondParent,
                            std::uint8_t genus);

// Where the file of a moniker that was just made up goes, as the system knows it. No other moniker
// differs from a new one by the case of its letters alone. To look for that would list the folder,
// which grows with every birth.
std::string GetNewGenomePath(const std::string& moniker);

// 23 characters that nobody else has, in any world: they end the names of genomes, and tell worlds
// apart. The texts add to what they are made from.
std::string GenerateMonikerCode(std::string_view first, std::string_view second);
