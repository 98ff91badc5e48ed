#pragma once

#include <cstdint>

#include "agents/classifier.h"
#include "creature/brain/brain_reports.h"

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
// The life and motor faculties, the senses and the commands record here. Each asks first whether
// there is a monitor at all.
class CreatureMonitor : public BrainMonitorSink {
public:
    // Takes the changes of chemicals within its scope for the monitor's creature, which may be
    // without one. Scopes may stand inside each other.
    class SourceScope {
    public:
        SourceScope(CreatureMonitor* watched, const ChemicalChangeSource& source)
            : monitor(watched), previous(watched ? watched->source : ChemicalChangeSource()) {
            if (monitor) monitor->source = source;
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

    ChemicalChangeSource source;
    // 3: the death locus, 4: age; -1: whoever runs.
    std::int32_t lifeChangeCause = -1;
};
