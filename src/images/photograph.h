#pragma once

#include <string>

#include "foundation/file_path.h"

// The sprite file of a photograph, which scripts name without its extension.
FilePath FindPhotograph(const std::string& name);
