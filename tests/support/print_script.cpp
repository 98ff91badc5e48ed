#include "support/print_script.h"

#include <sstream>

#include "script/cells.h"
#include "script/description.h"
#include "script/operations.h"

namespace {

// Second words stand in tables of their own, so a cell's number alone doesn't tell its name.
template <class Handler>
std::string FindName(Handler OpHandlers::*slot, Handler handler) {
    for (const auto& table : VEXODescription::Instance().GetTables()) {
        for (const OpSpec& entry : table) {
            if (entry.handlers.*slot == handler) return entry.GetDisplayName();
        }
    }
    return "?";
}

void PrintCell(std::ostream& out, const Cell& cell) {
    static constexpr const char* comparisons[] = {"?", "=", "<>", ">", "<", ">=", "<="};
    switch (cell.kind) {
        case Cell::Command:
            out << cell.position << ": " << FindName(&OpHandlers::command, cell.command);
            break;
        case Cell::Integer:
            out << cell.integer;
            break;
        case Cell::Float:
            out << cell.real << 'f';
            break;
        case Cell::String:
            out << '"' << *cell.text << '"';
            break;
        case Cell::Local:
        case Cell::Variable:
            out << VEXODescription::Instance().GetTable(VariableTable)[cell.index].name;
            break;
        case Cell::IntegerFunction:
            out << FindName(&OpHandlers::integer, cell.integerFunction);
            break;
        case Cell::FloatFunction:
            out << FindName(&OpHandlers::floating, cell.floatFunction);
            break;
        case Cell::StringFunction:
            out << FindName(&OpHandlers::string, cell.stringFunction);
            break;
        case Cell::AgentFunction:
            out << FindName(&OpHandlers::agent, cell.agentFunction);
            break;
        case Cell::List:
            out << "list of " << cell.integer;
            break;
        case Cell::Jump:
            out << "->" << cell.integer;
            break;
        case Cell::Comparison:
            out << comparisons[cell.index <= LessOrEqual ? cell.index : 0];
            break;
        case Cell::Connective:
            out << (cell.index == End ? "then" : cell.index == And ? "and" : "or");
            if (cell.skip) out << " (else to " << cell.skip->position << ')';
            break;
        case Cell::Bytes:
            out << '[' << cell.text->size() << " bytes]";
            break;
    }
}

}  // namespace

std::string PrintScript(MacroScript& script) {
    std::ostringstream out;
    const ScriptCells& cells = script.GetCells();
    for (const Cell* cell = cells.GetFirst(); cell <= cells.GetLast(); ++cell) {
        if (cell != cells.GetFirst()) out << (cell->kind == Cell::Command ? '\n' : ' ');
        PrintCell(out, *cell);
    }
    return out.str() + '\n';
}
