#include "script/macro_script.h"

#include <sstream>

#include "foundation/error_message.h"
#include "script/cells.h"
#include "script/orderiser.h"
#include "script/vexo_machine.h"

template <class Record>
void DebugInfo::Describe(Record& r) {
    r.Text(source);
    auto count = static_cast<std::int32_t>(addresses.size());
    r.Int(count);
    if constexpr (Record::Reading()) {
        addresses.clear();
        for (; count > 0; --count) {
            const std::int32_t codePosition = r.Archive().ReadInt();
            addresses[codePosition] = r.Archive().ReadInt();
        }
    } else {
        for (const auto& [codePosition, sourceOffset] : addresses) {
            r.Int(codePosition);
            r.Int(sourceOffset);
        }
    }
}
PERSISTENT_RECORD(DebugInfo)

std::int32_t DebugInfo::PositionOfAddress(std::int32_t codePosition) const {
    auto after = addresses.upper_bound(codePosition);
    return after == addresses.begin() ? 0 : std::prev(after)->second;
}

void DebugInfo::WriteExcerpt(std::ostream& stream, std::int32_t codePosition) const {
    VEXOMachine::ErrorExcerpt(stream, PositionOfAddress(codePosition), source);
}

MacroScript::MacroScript() = default;
MacroScript::~MacroScript() = default;

const ScriptCells& MacroScript::GetCells() {
    if (!cells) cells = std::make_unique<ScriptCells>(code, shortCircuits);
    return *cells;
}

template <class Record>
void MacroScript::Describe(Record& r) {
    std::int32_t unused = 0;
    r.Int(unused);
    r.Value(classifier);
    r.Int(useCount);
    r.List(code, [](auto& record, std::uint8_t& byte) { record.Byte(byte); });
    r.Own(debugInfo);
    if constexpr (Record::Reading()) CompileAgain();
}
PERSISTENT_RECORD(MacroScript)

// Saved code is never run: the source makes the same code, or that of a newer compiler. The size
// has to be the same, since the places that saved machines remember would mean something else.
void MacroScript::CompileAgain() {
    Orderiser compiler;
    const ScriptHandle fresh = compiler.OrderFromVXS(debugInfo ? debugInfo->source : "");
    if (fresh && fresh->code.size() == code.size()) {
        code = std::move(fresh->code);
        debugInfo = std::move(fresh->debugInfo);
        shortCircuits = std::move(fresh->shortCircuits);
        return;
    }
    std::ostringstream message;
    classifier.WriteText(message, true);
    classifier.WriteHelpText(message);
    message << '\n';
    if (fresh) {
        message << "Compiled script size has changed\n";
    } else {
        message << compiler.GetErrorText() << '\n';
        VEXOMachine::ErrorExcerpt(message, compiler.GetErrorPosition(), debugInfo->source);
    }
    ErrorMessageHandler::Throw("script_error", 4, "MacroScript::Read", message.str());
}
