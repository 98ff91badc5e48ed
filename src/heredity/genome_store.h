#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "heredity/genome.h"

class Agent;

// The genomes that an agent carries, by slot. Slot 0 of a creature is the one that made it; the
// others wait: in an egg, in a pregnant creature, wherever a script has put them.
//
// A slot holds a moniker, or nothing. The genome's file goes when the slot is cleared: the world
// moves it away later, unless somebody takes it back.
class GenomeStore {
public:
    explicit GenomeStore(Agent& carrier) : owner(carrier) {}
    GenomeStore(const GenomeStore&) = delete;
    GenomeStore& operator=(const GenomeStore&) = delete;

    const std::vector<std::string>& GetMonikers() const { return monikers; }
    const std::string& GetSlot(std::int32_t slot) const;  // empty outside the store
    void ClearSlot(std::int32_t slot);
    void ClearAllSlots();

    // These return false, with everything as it was, when there can't be such a slot.

    bool SetSlot(std::int32_t slot, const std::string& moniker);
    // Takes over the genome of another slot, or its emptiness.
    bool MoveSlot(std::int32_t slot, GenomeStore& source, std::int32_t sourceSlot);
    // Fills the slot with a genome from a file that somebody has written. Also false when there is
    // no such file.
    bool LoadSlot(std::int32_t slot, const FilePath& file);
    // Fills the slot with a copy of a genome, under a new moniker. Also false when there is no such
    // genome.
    bool CloneSlot(std::int32_t slot, const std::string& moniker);
    bool CloneSlot(std::int32_t slot, Genome genome);
    // Fills the slot with a twin of the child in another slot. Also false when there is none.
    bool CopyTwin(std::int32_t slot, std::int32_t twin, const std::string& mother,
                  const std::string& father);
    // Fills the slot with a child of two genomes. Also false when one is missing.
    struct Parent {
        const GenomeStore& store;
        std::int32_t slot;
        Mutation mutation;
    };
    bool Crossover(std::int32_t slot, const Parent& mother, const Parent& father, bool conceived);

    // For the copy of an agent: its genomes become clones, and the originals keep their files. What
    // is lost leaves an empty slot, but throws when it is the genome that the agent lives by.
    void ReallocateMonikers();

    // ---- Saving ---------------------------------------------------------------------------------

    template <class Record>
    void Describe(Record& r) {
        r.List(monikers, [](Record& each, std::string& moniker) { each.Text(moniker); });
    }
    // For what was read in vain: the files belong to somebody else, and stay.
    void Forget();

private:
    // What the history of a new genome begins with.
    struct Origin {
        std::int32_t event;
        std::string moniker1;
        std::string moniker2;
    };

    static bool CanHold(std::int32_t slot);
    void Install(std::int32_t slot, Genome& genome, const Origin& origin);
    void Put(std::int32_t slot, const std::string& moniker);

    Agent& owner;
    std::vector<std::string> monikers;
};
