#include "script/macro_script.h"

#include "script/cells.h"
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
    DebugInfo* info = debugInfo.get();
    r.Object(info);
    if constexpr (Record::Reading()) debugInfo.reset(info);
}
PERSISTENT_RECORD(MacroScript)
