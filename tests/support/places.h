#pragma once

#include <string>

// Where this build comes from. Functions instead of definitions on the command line, so that the
// tests of every checkout compile alike and the compiler's cache serves them all.
std::string SourceFolder();
std::string EngineProgram();
std::string VexoProgram();
