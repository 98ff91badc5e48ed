#pragma once

#include <cstdint>
#include <string>

class AgentHandle;
class VEXOMachine;
class VEXOVar;

// The tables of the language. A word's position in its table is its code in compiled scripts, so
// the order of the tables' rows never changes. Tables from FirstSubTable on hold the second words
// of namespaces such as "NEW:", one table for each, in the order of their registration.
enum OpTable : std::int32_t {
    CommandTable,
    IntegerTable,
    VariableTable,
    FloatTable,
    StringTable,
    AgentTable,
    FirstSubTable
};

// Compiled code: a 16-bit opcode, then its operands. An operand that may take several forms begins
// with one of these 16-bit tags; all numbers are little-endian and unaligned.
enum class OperandTag : std::uint16_t {
    Integer,          // int32
    Float,            // single precision
    String,           // bytes, a zero, and one zero more when the length is even
    Variable,         // 16-bit index into its table, then the variable's own operands
    IntegerFunction,  // the same for functions
    StringFunction,
    AgentFunction,
    FloatFunction,
    List  // int32 count, then that many tagged operands
};

// What the compiler does besides reading operands: open, continue and close blocks.
enum class FlowKind : std::int32_t {
    None,
    Doif,
    Elif,
    Else,
    Endi,
    Enum,
    Esee,
    Etch,
    Next,
    Reps,
    Repe,
    Loop,
    Untl,
    Ever,
    Subr,
    Epas,
    Econ,
    Elst
};

enum class Category : std::int32_t {
    Undocumented,
    Agents,
    Brain,
    Camera,
    CDPlayer,
    Compounds,
    Vivarions,
    Debug,
    Files,
    Flow,
    Genetics,
    History,
    Input,
    Map,
    Motion,
    Net,
    Ports,
    Resources,
    Scripts,
    Sounds,
    Time,
    Variables,
    Vehicles,
    World
};

// The six forms of handlers. Each pulls its operands from the machine with the fetch operations,
// one statement for each, in the order in which the script gives them.
using CommandHandler = void (*)(VEXOMachine&);
using IntegerHandler = std::int32_t (*)(VEXOMachine&);
using VariableHandler = VEXOVar& (*)(VEXOMachine&);
using FloatHandler = float (*)(VEXOMachine&);
using StringHandler = void (*)(VEXOMachine&, std::string& result);  // result comes in empty
using AgentHandler = AgentHandle (*)(VEXOMachine&);

// The handler of an entry: the one that fits its table. A namespace has none of its own.
struct OpHandlers {
    CommandHandler command = nullptr;
    IntegerHandler integer = nullptr;
    FloatHandler floating = nullptr;
    StringHandler string = nullptr;
    AgentHandler agent = nullptr;
    VariableHandler variable = nullptr;
};

// One word of the language: what it is called, what it takes, what runs it and what it means.
struct OpSpec {
    std::int32_t id = -1;  // position in its table
    std::string name;
    // One letter for each operand, in order:
    //   i f d  a number (integer expected, decimal expected, either)
    //   s a v  string, agent, variable        m  any value
    //   b      byte string "[1 2 3]"          c  condition
    //   #      label                          *  second word of a namespace
    //   -      no operand in the source: room for a jump that the compiler fills in
    std::string spec;
    FlowKind flow = FlowKind::None;
    std::int32_t subTable = 0;      // of a namespace: the table of its second words
    std::string nameSpace;          // of a second word: the first one, "NEW:"
    std::int32_t parentTable = -1;  // of a second word: the table of the first one
    std::string parameters;         // names of the operands, separated by blanks, none for "-"
    Category category = Category::Undocumented;
    std::string help;  // HTML; "@#NAME@" links to another entry; "X" hides the entry
    std::int32_t table = -1;
    OpHandlers handlers;
    bool qvOnly = false;  // marked in the documentation as special to this edition

    // "ADDV", or "NEW: SIMP" for a second word.
    std::string GetDisplayName() const;

    static bool LessByDisplayName(const OpSpec& a, const OpSpec& b);
    static bool LessByCategory(const OpSpec& a, const OpSpec& b);
};
