#include "script/description.h"
#include "script/handlers/handlers.h"

namespace {

// clang-format off
#define ENTRY(table, slot, name, spec, flow, parameters, category, edition, family, handler) \
    {DictionaryRow::Entry, table, name, spec, flow, parameters, Category::category, DictionaryRow::edition, \
     {.slot = family::handler}, family::handler##_Help},
#define FLOW(name, spec, flow, ...) ENTRY(CommandTable, command, name, spec, FlowKind::flow, __VA_ARGS__)
#define COMMAND(name, spec, ...) ENTRY(CommandTable, command, name, spec, FlowKind::None, __VA_ARGS__)
#define INTEGER(name, spec, ...) ENTRY(IntegerTable, integer, name, spec, FlowKind::None, __VA_ARGS__)
#define FLOAT(name, spec, ...) ENTRY(FloatTable, floating, name, spec, FlowKind::None, __VA_ARGS__)
#define STRING(name, spec, ...) ENTRY(StringTable, string, name, spec, FlowKind::None, __VA_ARGS__)
#define AGENT(name, spec, ...) ENTRY(AgentTable, agent, name, spec, FlowKind::None, __VA_ARGS__)
#define VARIABLE(name, spec, ...) ENTRY(VariableTable, variable, name, spec, FlowKind::None, __VA_ARGS__)
#define NUMBERED_VARIABLES(prefix, family, handler) \
    {DictionaryRow::Numbered, VariableTable, prefix, "", FlowKind::None, "", Category::Variables, \
     DictionaryRow::Common, {.variable = family::handler}, "X"},
#define NAMESPACE(table, name) \
    {DictionaryRow::Namespace, table, name, "*", FlowKind::None, "subcommand", Category::Undocumented, \
     DictionaryRow::Common, {}, "X"},
// clang-format on

constexpr DictionaryRow rows[] = {
#include "script/dictionary/all_rows.def"
};
#undef ENTRY

}  // namespace

std::span<const DictionaryRow> GetDictionaryRows() {
    return rows;
}
