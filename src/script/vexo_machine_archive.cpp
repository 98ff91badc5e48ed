#include <algorithm>
#include <span>

#include "display/remote_camera.h"
#include "script/description.h"
#include "script/vexo_machine.h"

template <class Record>
void VEXOMachine::Describe(Record& r) {
    std::int32_t position = next->position;
    std::int32_t start = instruction->position;
    r.Int(position);
    r.Int(start);
    r.Int(runState);
    r.Int(lock);
    r.Value(targ);
    r.Value(owner);
    if (r.Version() >= ArchiveVersion::AnySender) {
        r.Value(from);
    } else {
        AgentHandle sender;
        r.Value(sender);
        from.SetAgent(sender);
    }
    r.Value(it);
    RemoteCamera* chosen = GetCurrentCamera();
    r.Others(chosen);
    if (r.Reading()) SetCurrentCamera(chosen);
    r.Int(part);
    r.Value(p1);
    r.Value(p2);
    ScriptHandle running = script;
    r.Value(running);
    r.Value(integers);
    r.List(agents, [](auto& record, AgentHandle& agent) { record.Value(agent); });
    r.Since(ArchiveVersion::MachineTexts).List(strings, [](auto& record, std::string& text) {
        record.Text(text);
    });

    DescribeLocals(r);

    // A blocked command is known by its name, since its opcode may differ between engines.
    const auto& commands = VEXODescription::Instance().GetTable(CommandTable);
    std::string blocked = commands[IsBlocked() ? instruction->index : 0].name;
    r.Text(blocked);
    if constexpr (Record::Reading()) Resume(running, position, start, blocked);
}
PERSISTENT_RECORD(VEXOMachine)

void VEXOMachine::DescribeLocals(SaveRecord& r) {
    r.Int(locals.size());
    VEXOVar::WriteAll(std::span(locals).first(static_cast<std::size_t>(usedLocals)), locals.size(),
                      r.Archive());
}

void VEXOMachine::DescribeLocals(LoadRecord& r) {
    const auto count = static_cast<std::size_t>(r.Archive().ReadInt());
    if (count > locals.size()) throw VivarionsArchive::Exception("CRA0011: list size out of range");
    usedLocals = static_cast<int>(VEXOVar::ReadAll(std::span(locals).first(count), r.Archive()));
}

// Goes on where a saved machine stood. One that can't stops its script: the record is damaged.
void VEXOMachine::Resume(const ScriptHandle& running, std::int32_t position, std::int32_t start,
                         const std::string& blocked) {
    listLoops.clear();
    script = running;
    if (!script) {
        runState = RunState::Stopped;
        return;
    }
    if (runState == RunState::Stopped) return;
    cells = &script->GetCells();
    usedLocals = std::max(usedLocals, cells->GetLocalCount());
    const Cell* nextCell = cells->At(position);
    const Cell* startCell = cells->At(start);
    if (!startCell) startCell = nextCell;  // only an error would ask for it
    bool fits = nextCell && runState == RunState::Running;
    if (nextCell && IsBlocked()) {
        // A command that waits has taken its operands, so it is the last one before. Its start may
        // be stored as that of the next one.
        startCell = nextCell;
        while (startCell != cells->GetFirst() && (--startCell)->kind != Cell::Command) {
        }
        const auto& commands = VEXODescription::Instance().GetTable(CommandTable);
        fits = startCell->kind == Cell::Command && commands[startCell->index].name == blocked;
    }
    if (fits) {
        next = nextCell;
        instruction = startCell;
    } else {
        StopScriptExecuting();
    }
}
