#pragma once

#include <string>

#include "foundation/file_path.h"

// Sprite files by the names that scripts give them, which have no ending.

// Stands for the file whatever format it is there in.
FilePath MakeSpriteFilePath(const std::string& name);
bool IsPictureThere(const std::string& name);
FilePath FindPhotograph(const std::string& name);
