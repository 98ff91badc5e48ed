#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "foundation/record.h"

// Something that happened to a creature or its genome. Scripts add types of their own, from 100 on.
struct LifeEvent {
    enum Type : std::int32_t {
        conceived,  // by a mother and a father
        spliced,    // from two genomes
        engineered,
        born,
        aged,
        exported,
        imported,
        died,
        becamePregnant,
        impregnated,
        childBorn,
        laidByMother,
        laidEgg,
        photographed,
        cloned,
        cloneSource,
        warpedOut,
        warpedIn
    };

    std::int32_t type = 0;
    std::int32_t worldTick = 0;
    std::int32_t ageInTicks = -1;  // -1 while there is no such creature
    std::int32_t realTime = 0;     // seconds since 1970
    std::int32_t lifeStage = -1;
    std::string moniker1;  // others that took part
    std::string moniker2;
    std::string userText;
    std::string photo;
    std::string worldName;
    std::string worldUID;

    // Kept by the online service
    std::string networkUser;
    bool uploadPending = true;
    std::string uploadReference;

    template <class Record>
    void Describe(Record& r);
    // The world gives up the photograph, if there is one.
    void GiveUpPhoto() const;
    // Whether two histories tell of the same event.
    bool IsSameAs(const LifeEvent& other) const;
};

// The life of whoever bears a moniker, from the making of the genome on.
class CreatureHistory {
public:
    // Records that it happens now. Announced events run the script "life event" of all agents.
    void AddEvent(std::int32_t type, const std::string& moniker1, const std::string& moniker2,
                  bool announce = true);
    // The number of the last event of these types; -1 when there is none.
    std::int32_t FindLast(std::initializer_list<std::int32_t> types) const;

    bool Write(VivarionsArchive& archive);
    bool Read(VivarionsArchive& archive);

    std::string moniker;
    std::string name;
    std::int32_t gender = -1;  // 1 male, 2 female; -1 for what isn't known yet
    std::int32_t genus = -1;   // one less than in scripts
    std::int32_t variant = -1;
    std::int32_t pointMutations = -1;
    std::int32_t crossoverPoints = -1;
    std::vector<LifeEvent> events;

    // Kept by the online service
    std::string networkReference;
    bool headerUploadPending = true;
    bool warpVeteran = false;

private:
    template <class Record>
    void Describe(Record& r);
};

// How far somebody is in the world, or out of it.
enum class MonikerStatus : std::int32_t {
    unknown,
    genome,  // in a slot: an egg, a pregnancy
    unborn,  // made from the genome, but not born yet
    alive,
    away,
    deadBody,
    dead,
    lostGenome  // no slot holds it any more
};

// The histories of a world, in the order of their monikers. They outlive their creatures.
class HistoryStore {
public:
    // Makes an empty one for somebody new. Nothing can be recorded in that of the empty moniker.
    CreatureHistory& GetCreatureHistory(const std::string& moniker);
    const CreatureHistory* Find(const std::string& moniker) const;
    // Round and round: the empty text comes after the last and before the first. So does somebody
    // unknown.
    std::string NextMoniker(const std::string& moniker) const;
    std::string PreviousMoniker(const std::string& moniker) const;
    MonikerStatus GetMonikerStatus(const std::string& moniker) const;
    // Forgets everything about somebody. The world gives up the photographs.
    void WipeHistory(const std::string& moniker);
    // Whether a creature that comes in can keep its moniker: nobody has it, or it is the one that
    // left. With doIt its history is taken over, or joined to the one that is here.
    bool ReconcileImportedHistory(const std::string& moniker, const CreatureHistory& imported,
                                  bool doIt);

    void Write(VivarionsArchive& archive);
    void Read(VivarionsArchive& archive);

private:
    std::map<std::string, CreatureHistory> histories;
    CreatureHistory spare;
};
