#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "foundation/record.h"
#include "script/classifier.h"

class ScriptCells;

// Where the source of a script's statements stands: what errors show, and what a saved script is
// compiled from again.
class DebugInfo : public PersistentObject {
public:
    PERSISTENT_MEMBERS(DebugInfo)

    // The source offset of the statement to which a code position belongs; 0 before the first.
    std::int32_t PositionOfAddress(std::int32_t codePosition) const;
    // Writes the source around that statement.
    void WriteExcerpt(std::ostream& stream, std::int32_t codePosition) const;

    std::string source;
    std::map<std::int32_t, std::int32_t> addresses;  // code position to source offset
};

// One compiled script. The scriptorium and every machine that runs it share it by ScriptHandle; it
// is deleted with the last of them.
class MacroScript : public PersistentObject {
public:
    MacroScript();
    ~MacroScript() override;
    PERSISTENT_MEMBERS(MacroScript)

    // What machines run; decoded from the code when it is first asked for.
    const ScriptCells& GetCells();

    Classifier classifier;
    std::vector<std::uint8_t> code;
    std::unique_ptr<DebugInfo> debugInfo;
    // How many machines run it: the scriptorium doesn't replace a running script.
    std::int32_t useCount = 0;
    // For each comparison behind AND or OR its position and that of the connective behind it.
    std::vector<std::pair<std::int32_t, std::int32_t>> shortCircuits;

private:
    void CompileAgain();

    friend class ScriptHandle;
    std::unique_ptr<ScriptCells> cells;
    std::int32_t holders = 0;
};

// A counted reference to a script, or none. Main thread only.
class ScriptHandle {
public:
    ScriptHandle() noexcept = default;
    ScriptHandle(MacroScript* target) noexcept : script(target) {
        if (script) ++script->holders;
    }
    ScriptHandle(const ScriptHandle& other) noexcept : ScriptHandle(other.script) {}
    ScriptHandle(ScriptHandle&& other) noexcept : script(std::exchange(other.script, nullptr)) {}
    ScriptHandle& operator=(ScriptHandle other) noexcept {
        std::swap(script, other.script);
        return *this;
    }
    ~ScriptHandle() {
        if (script && --script->holders == 0) delete script;
    }

    MacroScript* Get() const { return script; }
    MacroScript* operator->() const { return script; }
    MacroScript& operator*() const { return *script; }
    explicit operator bool() const { return script != nullptr; }
    friend bool operator==(const ScriptHandle& a, const ScriptHandle& b) = default;

    void Write(VivarionsArchive& archive) const { archive.WriteObject(script); }
    void Read(VivarionsArchive& archive) { *this = archive.ReadObject<MacroScript>(); }

private:
    MacroScript* script = nullptr;
};
