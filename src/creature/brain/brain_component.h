#pragma once

#include <array>
#include <cstdint>

#include "creature/brain/sv_rule.h"
#include "foundation/record.h"

class BrainMonitorSink;

// What a brain is made of: lobes, and the tracts between them. A brain updates its components in
// the order of the times that their genes give them.
class BrainComponent : public PersistentObject {
public:
    BrainComponent() = default;
    BrainComponent(const BrainComponent&) = delete;
    BrainComponent& operator=(const BrainComponent&) = delete;

    const char* GetClassName() const override { return "BrainComponent"; }
    virtual void Update() {}
    virtual void Trace() const {}  // for whoever looks for a fault
    // Has an effect only once.
    virtual void Initialise() {}

    std::int32_t id = -1;         // among the lobes, or among the tracts
    std::int32_t updateTime = 0;  // 0: never
    bool initAlways = false;      // the first rule runs before each update, not once
    bool tractFlag = false;
    bool initialised = false;
    SVRule initRule;
    SVRule updateRule;

    // Those of the creature, once it has any.
    float* chemicals = noChemicals.data();
    inline static std::array<float, 256> noChemicals{};

    // Who hears of what happens in the brain that is being updated; mostly null.
    inline static BrainMonitorSink* listener = nullptr;

protected:
    template <class Record>
    void DescribeComponent(Record& r) {
        r.Int(id);
        r.Int(updateTime);
        r.Int(tractFlag);
        r.Int(initAlways);
        r.Int(initialised);
        r.Value(initRule);
        r.Value(updateRule);
    }
};
