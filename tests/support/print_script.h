#pragma once

#include <string>

#include "script/macro_script.h"

// A script as machines run it, for a look into the language: a line for each command, with its byte
// position, its operands one behind the other, and the positions that jumps lead to.
//
//     std::cout << PrintScript(*Orderiser().OrderFromVXS("doif va00 = 1 slow endi"));
std::string PrintScript(MacroScript& script);
