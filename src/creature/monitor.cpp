#include "creature/monitor.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <climits>
#include <ostream>

#include "agents/agent.h"
#include "foundation/game_time.h"
#include "script/vexo_machine.h"
#include "world/world.h"

namespace {

constexpr std::size_t slotCount = 4096;
constexpr std::uint64_t patience = 60000;

std::uint32_t GetWorldTick() {
    const World* world = World::Current();
    return world ? world->GetTick() : 0;
}

}  // namespace

CreatureMonitor::CreatureMonitor() : slots(slotCount) {
    BeginSession();
    NoteReader();
    ++openMonitors;
}

CreatureMonitor::~CreatureMonitor() {
    --openMonitors;
}

void CreatureMonitor::BeginSession() {
    session = nextSession++;
    nextNumber = 1;
    totals.clear();
}

void CreatureMonitor::NoteReader() {
    lastRead = SDL_GetTicks();
}

bool CreatureMonitor::IsForgotten() const {
    return SDL_GetTicks() - lastRead > patience;
}

// ---- Events -------------------------------------------------------------------------------------

void CreatureMonitor::Record(const Event& event) {
    if (nextNumber == INT_MAX) BeginSession();
    Slot& slot = slots[static_cast<std::size_t>(nextNumber - 1) % slotCount];
    slot.number = nextNumber++;
    slot.worldTick = GetWorldTick();
    slot.engineTick = gameTime.tickCount;
    slot.script = runningScript.value_or(ScriptContext());
    slot.event = event;
}

void CreatureMonitor::RecordLifeState(std::int32_t oldState, std::int32_t newState) {
    const std::int32_t cause = lifeChangeCause >= 0 ? lifeChangeCause : runningScript.has_value();
    Record(LifeStateEvent{oldState, newState, cause});
}

std::string CreatureMonitor::GetEventText(const Slot& slot) {
    static constexpr const char* names[] = {"STIM", "DECN", "ATTN", "INVL", "LIFE", "AGED",
                                            "INST", "KNOW", "CHEM", "DRIV", "RWRD"};
    static_assert(std::size(names) == std::variant_size_v<Event>);
    MonitorReply fields;
    for (const std::int32_t number :
         {slot.script.family, slot.script.genus, slot.script.species, slot.script.event}) {
        fields.AppendInt(number);
    }
    fields.AppendUnsigned(slot.script.ownerId);
    fields.AppendInt(slot.script.position);
    std::visit([&fields](const auto& event) { fields.AppendEvent(event); }, slot.event);

    MonitorReply head;
    head.AppendInt(slot.number);
    head.AppendUnsigned(slot.worldTick);
    head.AppendUnsigned(slot.engineTick);
    head.AppendText(names[slot.event.index()]);
    head.AppendInt(fields.GetFieldCount());
    return head.GetText() + fields.GetText();
}

void CreatureMonitor::WriteEvents(std::ostream& output, std::int32_t cursor,
                                  std::size_t budget) const {
    constexpr std::size_t roomForEnd = 26;
    const std::int32_t oldest = std::max(1, nextNumber - static_cast<std::int32_t>(slotCount));
    MonitorReply head;
    head.AppendText("MONEVT1");
    for (const std::int32_t number : {session, oldest, nextNumber})
        head.AppendInt(number);
    head.AppendUnsigned(GetWorldTick());
    head.AppendUnsigned(gameTime.tickCount);
    std::string text = head.GetText();

    std::int32_t count = 0;
    std::int32_t last = std::min(cursor, nextNumber - 1);
    for (std::int32_t number = std::max(last + 1, oldest); number < nextNumber; ++number) {
        const std::string event =
            GetEventText(slots[static_cast<std::size_t>(number - 1) % slotCount]);
        if (text.size() + event.size() + roomForEnd > budget) break;
        text += event;
        last = number;
        ++count;
    }
    MonitorReply end;
    end.AppendText("END");
    end.AppendInt(count);
    end.AppendInt(last);
    output << text << end.GetText();
}

CreatureMonitor::ScriptScope::ScriptScope(VEXOMachine& machine) : previous(runningScript) {
    if (openMonitors == 0) return;
    ScriptContext context;
    if (const ScriptHandle& script = machine.GetScript()) {
        context.family = static_cast<std::int32_t>(script->classifier.family);
        context.genus = static_cast<std::int32_t>(script->classifier.genus);
        context.species = static_cast<std::int32_t>(script->classifier.species);
        context.event = static_cast<std::int32_t>(script->classifier.event);
        if (const DebugInfo* info = script->debugInfo.get())
            context.position = info->PositionOfAddress(machine.GetInstructionStart());
    }
    const AgentHandle& owner = machine.GetOwner();
    if (owner.IsLive()) context.ownerId = owner.GetAgentReference().GetUniqueId();
    runningScript = context;
}

ChemicalChangeSource CreatureMonitor::ScriptScope::GetSource(ChemicalChangeSource::Kind kind) {
    if (!runningScript) return {kind};
    const ScriptContext& script = *runningScript;
    return {kind, {script.family, script.genus, script.species, script.event}};
}

// ---- Chemicals ----------------------------------------------------------------------------------

void CreatureMonitor::AddChemicalChange(std::int32_t chemical, float change) {
    if (change == 0) return;
    ChemicalTotal& total = totals[{chemical, source}];
    total.total += double{change};
    ++total.changes;
    total.lastEngineTick = gameTime.tickCount;
}

void CreatureMonitor::RecordChemicalChange(std::int32_t chemical, float change) {
    const SourceScope scope(this, {ChemicalChangeSource::instinct});
    AddChemicalChange(chemical, change);
}

void CreatureMonitor::WriteChemicalTotals(std::ostream& output, std::int32_t chemical) const {
    MonitorReply records;
    std::int32_t count = 0;
    for (const auto& [key, total] : totals) {
        if (chemical != -1 && key.chemical != chemical) continue;
        ++count;
        records.AppendInt(key.chemical);
        records.AppendInt(key.source.kind);
        for (const std::int32_t detail : key.source.details)
            records.AppendInt(detail);
        records.AppendDouble(total.total);
        records.AppendUnsigned(total.changes);
        records.AppendUnsigned(total.lastEngineTick);
    }
    MonitorReply head;
    head.AppendText("MONCHEM1");
    head.AppendInt(session);
    head.AppendUnsigned(GetWorldTick());
    head.AppendUnsigned(gameTime.tickCount);
    head.AppendInt(count);
    output << head.GetText() << records.GetText();
}
