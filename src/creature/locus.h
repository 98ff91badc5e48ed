#pragma once

#include <cstdint>

#include "foundation/record.h"

// A number at which a creature's chemistry touches the rest of it: receptors write loci, emitters
// read them, and both keep their addresses for as long as the creature lives. So a locus can't be
// copied or moved, nor can whatever holds one.
class Locus {
public:
    constexpr Locus(float initial = 0) : value(initial) {}
    Locus(const Locus&) = delete;
    Locus& operator=(const Locus&) = delete;
    Locus& operator=(float newValue) {
        value = newValue;
        return *this;
    }
    operator float() const { return value; }
    float* GetAddress() { return &value; }

    // In the archive, as something that others refer to
    void Write(VivarionsArchive& archive) { SaveRecord(archive).Target(value); }
    void Read(VivarionsArchive& archive) { LoadRecord(archive).Target(value); }

private:
    float value;
};

// How genes name a locus.
struct LocusName {
    enum Kind : std::int32_t { receptor = 0, emitter = 1 };
    enum Organ : std::int32_t {
        brain = 0,
        creature = 1,
        ownOrgan = 2,     // the organ that holds the receptor or emitter,
        ownReactions = 3  // and its reactions: both are known to that organ only
    };
    // Of the creature; of the brain, the tissue is a lobe.
    enum Tissue : std::int32_t {
        somatic = 0,
        circulatory = 1,
        reproductive = 2,
        immune = 3,
        sensorimotor = 4,
        drives = 5
    };

    std::int32_t kind = receptor;
    std::int32_t organ = creature;
    std::int32_t tissue = somatic;
    std::int32_t locus = 0;
};

// Whoever owns loci.
class ChemicallyActive {
public:
    // The address stays good for the owner's whole life. Null when it has no such locus.
    virtual float* GetLocusAddress(const LocusName& name) = 0;

protected:
    ~ChemicallyActive() = default;
};
