#pragma once

#include <string>
#include <string_view>

// 23 characters that nobody else has, in any world: they end the names of genomes, and tell worlds
// apart. The texts add to what they are made from.
std::string GenerateMonikerCode(std::string_view first, std::string_view second);
