#pragma once

#include <cstdint>
#include <span>

class VEXOMachine;
struct Cell;

// Scripts spend most of their time on a dozen commands, with literals and numbered variables for
// operands. These run here without a fetch: each takes the command's cell and returns the one with
// which the script goes on. It returns null, and has done nothing, when the operands are of other
// forms or something is wrong; then the command's handler runs, which is the one to know the rules.
using QuickCommand = const Cell* (*)(VEXOMachine& machine, const Cell* command);

// By the numbers that cells hold.
const QuickCommand* GetQuickCommands();
// The number for a command and its operands.
std::uint8_t FindQuickCommand(std::span<const Cell> statement);
