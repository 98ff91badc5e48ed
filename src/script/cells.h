#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <utility>
#include <vector>

#include "script/op_spec.h"

// One fetch of a running script: an instruction, an operand, a jump or a connective, decoded from
// the compiled bytes, so that no fetch has to wait for the last one to tell where it ended.
struct Cell {
    enum Kind : std::uint8_t {
        // Operands, in the order of their tags. Variables look the same with a tag and without.
        Integer,
        Float,
        String,
        Variable,
        IntegerFunction,
        StringFunction,
        AgentFunction,
        FloatFunction,
        List,
        Local,  // VA00 to VA99, which are read without a call
        // Other things
        Command,
        Jump,
        Comparison,
        Connective,
        Bytes
    };

    Kind kind;
    std::uint8_t quick;     // of a command: the quick way that fits its operands, or 0
    std::uint16_t index;    // in its table; the code of a comparison or connective
    std::int32_t position;  // of its first byte
    union {
        std::int32_t integer;  // of a list its length, of a jump its target's position
        float real;
        const std::string* text;
        const Cell* skip;  // of a connective: the next one, when what lies between can be skipped
        CommandHandler command;
        IntegerHandler integerFunction;
        FloatHandler floatFunction;
        StringHandler stringFunction;
        AgentHandler agentFunction;
        VariableHandler variable;
    };
};
static_assert(sizeof(Cell) == 16);

// A script as machines run it. Byte positions stay the names of places in a script: for jumps, for
// what the integer stack holds, for errors and in saved worlds.
//
// The last cell is a STOP. No fetch of an operand steps over a command, so a machine can't run past
// the end, whatever the script does.
class ScriptCells {
public:
    ScriptCells(const std::vector<std::uint8_t>& code,
                const std::vector<std::pair<std::int32_t, std::int32_t>>& shortCircuits);
    ScriptCells(const ScriptCells&) = delete;
    ScriptCells& operator=(const ScriptCells&) = delete;

    const Cell* GetFirst() const { return cells.data(); }
    const Cell* GetLast() const { return &cells.back(); }
    bool Contains(const Cell* cell) const { return cell >= GetFirst() && cell <= GetLast(); }
    // The cell that begins at a byte position; null when none does.
    const Cell* At(std::int32_t position) const {
        const auto place = static_cast<std::uint32_t>(position);
        if ((place & 1) || place / 2 >= places.size() || !places[place / 2]) return nullptr;
        return &cells[places[place / 2] - 1];
    }
    // One more than the highest local variable that the script names.
    int GetLocalCount() const { return localCount; }

    // What a machine without a script stands on: a single STOP.
    static const ScriptCells& Idle();

private:
    friend class CellDecoder;
    std::vector<Cell> cells;
    std::vector<std::uint32_t> places;  // for each two bytes the cell's number + 1, or 0
    std::deque<std::string> texts;
    int localCount = 0;
};
