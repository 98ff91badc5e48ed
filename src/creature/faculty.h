#pragma once

#include <cstddef>
#include <cstdint>

#include "creature/creature_faculty_interface.h"
#include "creature/locus.h"
#include "foundation/persistent_object.h"
#include "foundation/record.h"

class AgentFacultyInterface;
class CreatureMonitor;
class Genome;

// One side of a creature's mind or body. A creature has nine, in a fixed order, and runs them on
// one world tick in four. They reach each other through their creature only.
//
// Loci are written to the archive as targets of references (see record.h), all of them before the
// biochemistry, which refers to them.
class Faculty : public PersistentObject, public ChemicallyActive {
public:
    Faculty() = default;
    Faculty(const Faculty&) = delete;
    Faculty& operator=(const Faculty&) = delete;

    // Once when the creature is finished, and once when it is loaded; before anything below.
    virtual void SetInterfaces(AgentFacultyInterface& itsAgent,
                               CreatureFacultyInterface& itsCreature) {
        agent = &itsAgent;
        creature = &itsCreature;
    }
    // Once in the creature's life, behind SetInterfaces.
    virtual void Init() {}
    virtual void Update() {}
    // At the beginning and with every new stage of life. Adds what that stage brings and keeps what
    // has been learnt.
    virtual void ReadFromGenome(Genome& /*genome*/) {}
    // The creature is about to go: lets go of other agents.
    virtual void ReleaseReferences() {}

    float* GetLocusAddress(const LocusName& /*name*/) override { return nullptr; }

    // The open monitor of the creature, or null, which is nearly always so: ask it first.
    CreatureMonitor* monitor = nullptr;
    // A faculty that is switched off keeps all it has, but isn't updated.
    bool enabled = true;

protected:
    // What every faculty's Describe begins with.
    template <class Record>
    void DescribeFaculty(Record& record) {
        // The creature, which was read before.
        if (record.Version() < ArchiveVersion::MachineStacks)
            record.Archive().template ReadOthersObject<PersistentObject>();
        record.Since(ArchiveVersion::FacultySwitches).Int(enabled);
    }

    AgentFacultyInterface* agent = nullptr;
    CreatureFacultyInterface* creature = nullptr;
};

// The order in which creatures hold and update their faculties; scripts use these numbers.
enum class FacultyNumber : std::int32_t {
    sensory,
    brain,
    motor,
    linguistic,
    biochemistry,
    reproductive,
    expressive,
    music,
    life
};
inline constexpr std::size_t facultyCount = 9;
