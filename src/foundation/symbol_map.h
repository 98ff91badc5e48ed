#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/program_image.h"

// Names the functions that addresses of this program lie in. They stand in a text file beside the
// program that the build makes, so that a program without symbols can be understood too. Returns
// one line for each address, or one that tells why there are no names. Where there is none, the
// library is named that the address lies in.
std::string ResolveAgainstMapFile(const std::string& mapFile, std::uintptr_t imageBase,
                                  std::uintptr_t imageSize,
                                  const std::vector<std::uintptr_t>& addresses,
                                  const std::vector<ProgramImage>& images = {});

std::string HexText(std::uintptr_t number);  // "0x" and at least 8 digits
