#pragma once

#include <compare>
#include <cstdint>
#include <iosfwd>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "creature/monitor_events.h"

class VEXOMachine;

// Who or what changes a creature's chemicals just now.
struct ChemicalChangeSource {
    enum Kind : std::int32_t {
        unattributed = 0,
        stimulus = 1,        // its number or -1; family, genus and species of who sent it
        scriptChemical = 2,  // family, genus, species and event of the script
        scriptDrive = 3,     // the same
        neuroEmitter = 4,    // its number
        reaction = 5,        // number of the organ, number of the reaction in it
        emitter = 6,         // the same
        injury = 7,          // number of the organ
        repair = 8,
        energyUse = 9,
        decay = 10,
        smell = 11,
        instinct = 12,
        genome = 13,
        memoryUpload = 14,
        other = 15
    };

    std::int32_t kind = unattributed;
    std::int32_t details[4] = {};

    auto operator<=>(const ChemicalChangeSource&) const = default;
};

// What the brain tells a monitor.
class BrainMonitorSink {
public:
    virtual void RecordInstinct(const InstinctReport& instinct) = 0;
    virtual void RecordKnowledge(std::int32_t drive, std::int32_t attention, std::int32_t decision,
                                 float strength) = 0;
    virtual void RecordChemicalChange(std::int32_t chemical, float change) = 0;
    virtual void RecordReward(const ReinforcementReport& reward) = 0;

protected:
    ~BrainMonitorSink() = default;
};

// Whoever watches a creature reads here what happens inside it: the latest events, and what changed
// each chemical. Scripts open it; it closes by itself when nobody reads, and is never saved.
//
// Whoever has something to record asks first whether there is a monitor at all.
class CreatureMonitor final : public BrainMonitorSink {
public:
    CreatureMonitor();
    ~CreatureMonitor();
    CreatureMonitor(const CreatureMonitor&) = delete;
    CreatureMonitor& operator=(const CreatureMonitor&) = delete;

    // Every monitor has a number of its own. One that has counted its events to the end takes a new
    // one and begins again.
    std::int32_t GetSession() const { return session; }
    void NoteReader();  // keeps it open for another minute
    bool IsForgotten() const;

    // ---- Events ---------------------------------------------------------------------------------

    // In the order of their numbers and names
    using Event = std::variant<StimulusEvent, DecisionEvent, AttentionEvent, InvoluntaryActionEvent,
                               LifeStateEvent, AgeingEvent, InstinctReport, KnowledgeEvent,
                               ChemicalEvent, DriveEvent, ReinforcementReport>;
    void Record(const Event& event);
    // Records a change of the creature's life state. The cause is this one, or else whether a
    // script is at work.
    void RecordLifeState(std::int32_t oldState, std::int32_t newState);
    std::int32_t lifeChangeCause = -1;

    void RecordInstinct(const InstinctReport& instinct) override { Record(instinct); }
    void RecordKnowledge(std::int32_t drive, std::int32_t attention, std::int32_t decision,
                         float strength) override {
        Record(KnowledgeEvent{drive, attention, decision, strength});
    }
    void RecordReward(const ReinforcementReport& reward) override { Record(reward); }

    // Writes the events behind the one with this number, as many as fit into so many bytes.
    void WriteEvents(std::ostream& output, std::int32_t cursor, std::size_t budget) const;

    // ---- Who did it -----------------------------------------------------------------------------

    struct ScriptContext {
        std::int32_t family = -1;
        std::int32_t genus = -1;
        std::int32_t species = -1;
        std::int32_t event = -1;
        std::uint32_t ownerId = 0;
        std::int32_t position = -1;  // in its source
    };

    // While one of these exists, all that monitors record is the running script's doing. Commands
    // that change creatures begin with it.
    class ScriptScope {
    public:
        explicit ScriptScope(VEXOMachine& machine);
        ~ScriptScope() { runningScript = previous; }
        // For the chemicals that it changes.
        static ChemicalChangeSource GetSource(ChemicalChangeSource::Kind kind);
        ScriptScope(const ScriptScope&) = delete;
        ScriptScope& operator=(const ScriptScope&) = delete;

    private:
        std::optional<ScriptContext> previous;
    };

    // While one of these exists, the creature's chemicals are changed by this source. There may be
    // no monitor.
    class SourceScope {
    public:
        SourceScope(CreatureMonitor* watching, const ChemicalChangeSource& source)
            : monitor(watching) {
            if (monitor) previous = std::exchange(monitor->source, source);
        }
        ~SourceScope() {
            if (monitor) monitor->source = previous;
        }
        SourceScope(const SourceScope&) = delete;
        SourceScope& operator=(const SourceScope&) = delete;

    private:
        CreatureMonitor* monitor;
        ChemicalChangeSource previous;
    };

    // ---- Chemicals ------------------------------------------------------------------------------

    // By the present source.
    void AddChemicalChange(std::int32_t chemical, float change);
    void RecordChemicalChange(std::int32_t chemical, float change) override;
    // Writes what changed a chemical, source by source; -1 stands for all chemicals.
    void WriteChemicalTotals(std::ostream& output, std::int32_t chemical) const;

private:
    struct ChemicalTotalKey {
        std::int32_t chemical;
        ChemicalChangeSource source;
        auto operator<=>(const ChemicalTotalKey&) const = default;
    };
    struct ChemicalTotal {
        double total = 0;
        std::uint32_t changes = 0;
        std::uint32_t lastEngineTick = 0;
    };
    struct Slot {
        std::int32_t number = 0;
        std::uint32_t worldTick = 0;
        std::uint32_t engineTick = 0;
        ScriptContext script;
        Event event;
    };

    void BeginSession();
    static std::string GetEventText(const Slot& slot);

    static inline std::int32_t openMonitors = 0;
    static inline std::int32_t nextSession = 1;
    static inline std::optional<ScriptContext> runningScript;

    std::int32_t session = 0;
    std::uint64_t lastRead = 0;  // in SDL's milliseconds
    std::vector<Slot> slots;     // a ring
    std::int32_t nextNumber = 1;
    ChemicalChangeSource source;
    std::map<ChemicalTotalKey, ChemicalTotal> totals;
};
