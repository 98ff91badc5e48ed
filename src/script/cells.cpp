#include "script/cells.h"

#include <algorithm>
#include <cstring>

#include "foundation/exception.h"
#include "script/description.h"
#include "script/quick_commands.h"

// Follows the operand letters of the dictionary, as the compiler did when it wrote the bytes.
class CellDecoder {
public:
    CellDecoder(ScriptCells& target, const std::vector<std::uint8_t>& bytes)
        : result(target), code(bytes) {}

    void Decode() {
        result.places.resize(code.size() / 2 + 1);
        while (position < code.size()) {
            DecodeStatement();
        }
        const OpSpec* stop = dictionary.Find(CommandTable, "STOP");
        Add(Cell::Command, static_cast<std::uint16_t>(stop->id)).command = stop->handlers.command;
    }

private:
    template <class T>
    T Read() {
        T value;
        if (code.size() - position < sizeof value) ThrowDamaged();
        std::memcpy(&value, &code[position], sizeof value);
        position += sizeof value;
        return value;
    }
    [[noreturn]] static void ThrowDamaged() {
        throw BasicException("A compiled script is damaged");
    }

    // The new cell begins at the current position, or where its tag stood.
    Cell& Add(Cell::Kind kind, std::uint16_t index) { return Add(kind, index, position); }
    Cell& Add(Cell::Kind kind, std::uint16_t index, std::size_t start) {
        Cell& cell = result.cells.emplace_back();
        cell.kind = kind;
        cell.index = index;
        cell.position = static_cast<std::int32_t>(start);
        result.places[start / 2] = static_cast<std::uint32_t>(result.cells.size());
        return cell;
    }

    // Reads the index of a table's entry, and the second one behind the name of a namespace.
    const OpSpec& ReadEntry(std::int32_t table) {
        const OpSpec* entry = nullptr;
        do {
            const auto& entries = dictionary.GetTable(entry ? entry->subTable : table);
            const auto index = Read<std::uint16_t>();
            if (index >= entries.size()) ThrowDamaged();
            entry = &entries[index];
        } while (entry->subTable);
        return *entry;
    }

    void DecodeStatement() {
        const std::size_t start = position;
        const OpSpec& entry = ReadEntry(CommandTable);
        std::uint16_t opcode;
        std::memcpy(&opcode, &code[start], sizeof opcode);
        const std::size_t first = result.cells.size();
        Add(Cell::Command, opcode, start).command = entry.handlers.command;
        DecodeOperands(entry);
        const std::span statement = std::span(result.cells).subspan(first);
        statement[0].quick = FindQuickCommand(statement);
    }

    void DecodeOperands(const OpSpec& entry) {
        for (const char letter : entry.spec) {
            switch (letter) {
                case '-':
                case '#': {
                    Cell& jump = Add(Cell::Jump, 0);
                    jump.integer = Read<std::int32_t>();
                    break;
                }
                case 'i':
                case 'f':
                case 'd':
                case 's':
                case 'a':
                case 'm':
                    DecodeTagged();
                    break;
                case 'v':
                    DecodeVariable(position);
                    break;
                case 'b':
                    DecodeBytes();
                    break;
                case 'c':
                    DecodeCondition();
                    break;
                default:
                    break;
            }
        }
    }

    void DecodeTagged() {
        const std::size_t start = position;
        const auto tag = Read<std::uint16_t>();
        switch (static_cast<OperandTag>(tag)) {
            case OperandTag::Integer:
                Add(Cell::Integer, 0, start).integer = Read<std::int32_t>();
                break;
            case OperandTag::Float:
                Add(Cell::Float, 0, start).real = Read<float>();
                break;
            case OperandTag::String: {
                const auto begin = code.begin() + static_cast<std::ptrdiff_t>(position);
                const auto end = std::find(begin, code.end(), 0);
                const auto length = static_cast<std::size_t>(end - begin);
                if (code.size() - position < (length & ~std::size_t{1}) + 2) ThrowDamaged();
                Add(Cell::String, 0, start).text = &result.texts.emplace_back(begin, end);
                position += (length & ~std::size_t{1}) + 2;
                break;
            }
            case OperandTag::Variable:
                DecodeVariable(start);
                break;
            case OperandTag::IntegerFunction:
                DecodeFunction(Cell::IntegerFunction, IntegerTable, start);
                break;
            case OperandTag::FloatFunction:
                DecodeFunction(Cell::FloatFunction, FloatTable, start);
                break;
            case OperandTag::StringFunction:
                DecodeFunction(Cell::StringFunction, StringTable, start);
                break;
            case OperandTag::AgentFunction:
                DecodeFunction(Cell::AgentFunction, AgentTable, start);
                break;
            case OperandTag::List: {
                const auto count = Read<std::int32_t>();
                Add(Cell::List, 0, start).integer = count;
                for (std::int32_t i = 0; i < count; ++i) {
                    DecodeTagged();
                }
                break;
            }
            default:
                ThrowDamaged();
        }
    }

    void DecodeVariable(std::size_t start) {
        const OpSpec& entry = ReadEntry(VariableTable);
        const bool local = entry.id < 100;
        if (local) result.localCount = std::max(result.localCount, entry.id + 1);
        Add(local ? Cell::Local : Cell::Variable, static_cast<std::uint16_t>(entry.id), start)
            .variable = entry.handlers.variable;
        DecodeOperands(entry);
    }

    void DecodeFunction(Cell::Kind kind, std::int32_t table, std::size_t start) {
        const OpSpec& entry = ReadEntry(table);
        Cell& cell = Add(kind, static_cast<std::uint16_t>(entry.id), start);
        switch (kind) {
            case Cell::IntegerFunction:
                cell.integerFunction = entry.handlers.integer;
                break;
            case Cell::FloatFunction:
                cell.floatFunction = entry.handlers.floating;
                break;
            case Cell::StringFunction:
                cell.stringFunction = entry.handlers.string;
                break;
            default:
                cell.agentFunction = entry.handlers.agent;
                break;
        }
        DecodeOperands(entry);
    }

    void DecodeBytes() {
        const std::size_t start = position;
        const auto count = static_cast<std::uint32_t>(Read<std::int32_t>());
        const std::size_t room = std::size_t{count} + (count & 1);
        if (code.size() - position < room) ThrowDamaged();
        const auto begin = code.begin() + static_cast<std::ptrdiff_t>(position);
        Add(Cell::Bytes, 0, start).text =
            &result.texts.emplace_back(begin, begin + static_cast<std::ptrdiff_t>(count));
        position += room;
    }

    void DecodeCondition() {
        std::uint16_t connective;
        do {
            DecodeTagged();
            Cell& comparison = Add(Cell::Comparison, 0);
            comparison.index = Read<std::uint16_t>();
            DecodeTagged();
            Cell& cell = Add(Cell::Connective, 0);
            cell.index = connective = Read<std::uint16_t>();
            cell.skip = nullptr;
        } while (connective);
    }

    const VEXODescription& dictionary = VEXODescription::Instance();
    ScriptCells& result;
    const std::vector<std::uint8_t>& code;
    std::size_t position = 0;
};

ScriptCells::ScriptCells(const std::vector<std::uint8_t>& code,
                         const std::vector<std::pair<std::int32_t, std::int32_t>>& shortCircuits) {
    CellDecoder(*this, code).Decode();
    for (const auto& [comparison, end] : shortCircuits) {
        const Cell* first = At(comparison);
        const Cell* next = At(end);
        if (!first || !next || next->kind != Cell::Connective || first == GetFirst()) continue;
        Cell& before = cells[static_cast<std::size_t>(first - GetFirst()) - 1];
        if (before.kind == Cell::Connective) before.skip = next;
    }
}

const ScriptCells& ScriptCells::Idle() {
    static const ScriptCells idle({}, {});
    return idle;
}
