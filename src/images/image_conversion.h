#pragma once

#include <cstdint>
#include <string>

// Brings a 16-bit image file to a pixel format, unless it has it. The file is replaced in one piece
// or not at all; what goes wrong is told on standard error, in the log and to the player. The
// temporary file is a copy to work on, and gone afterwards. Throws when the file is damaged.
bool ConvertImageFile(const std::string& path, const std::string& temporaryPath,
                      std::int32_t pixelFormat, const char* engine = "DisplayEngine");
