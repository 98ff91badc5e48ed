#pragma once

#include <cstdint>
#include <initializer_list>
#include <map>
#include <string>
#include <vector>

#include "foundation/record.h"

// Something that happened in a life. Scripts add types of their own, from 100 on.
struct LifeEvent {
    enum Type : std::int32_t {
        conceived = 0,
        spliced = 1,
        engineered = 2,
        born = 3,
        aged = 4,
        exported = 5,
        imported = 6,
        died = 7,
        becamePregnant = 8,
        impregnated = 9,
        childBorn = 10,
        laidByMother = 11,
        laidAnEgg = 12,
        photographed = 13,
        cloned = 14,
        cloneSource = 15,
        warpedOut = 16,
        warpedIn = 17
    };

    std::int32_t type = conceived;
    std::int32_t worldTick = 0;
    std::int32_t ageInTicks = -1;  // these two: -1 while no creature bears the moniker
    std::uint32_t realTime = 0;    // seconds since 1970
    std::int32_t lifeStage = -1;
    std::string moniker1;
    std::string moniker2;
    std::string userText;
    std::string photo;
    std::string worldName;
    std::string worldUID;
    std::string networkUser;
    bool uploadPending = true;
    std::string uploadReference;

    // Whether two histories tell of the same event.
    bool IsSameAs(const LifeEvent& other) const;
    // The world gives up the file of the photograph, if there is one.
    void GiveUpPhoto() const;

    template <class Record>
    void Describe(Record& record);
};

// The life of one genome, from the day it was made. It outlives its creature.
class CreatureHistory {
public:
    // Announced events reach all agents as an event of their own. Without a moniker there is no
    // life to record.
    void AddEvent(std::int32_t type, const std::string& moniker1, const std::string& moniker2,
                  bool announce = true);
    // The number of the last event of these types; -1 for none.
    std::int32_t FindLast(std::initializer_list<std::int32_t> types) const;

    bool Write(VivarionsArchive& archive);
    bool Read(VivarionsArchive& archive);

    std::string moniker;
    std::string name;
    std::int32_t gender = -1;  // these five: -1 until they are known
    std::int32_t genus = -1;
    std::int32_t variant = -1;
    std::int32_t pointMutations = -1;
    std::int32_t crossoverPoints = -1;
    std::string networkReference;
    bool headerUploadPending = true;
    bool warpVeteran = false;
    std::vector<LifeEvent> events;

private:
    template <class Record>
    void Describe(Record& record);
};

// All lives that a world remembers, by moniker.
class HistoryStore {
public:
    enum Status : std::int32_t {
        unknown = 0,
        inSlot = 1,  // an egg, a pregnancy, a stored genome
        unborn = 2,
        living = 3,
        away = 4,
        body = 5,  // dead, but still there
        dead = 6,
        unreferenced = 7
    };

    // Begins a history when there is none. The empty moniker has one that records nothing.
    CreatureHistory& GetCreatureHistory(const std::string& moniker);
    const CreatureHistory* FindHistory(const std::string& moniker) const;
    // Step through the monikers: empty behind the last and before the first, from where they begin
    // again. So they do behind one that isn't there.
    std::string NextMoniker(const std::string& moniker) const;
    std::string PreviousMoniker(const std::string& moniker) const;
    Status GetMonikerStatus(const std::string& moniker) const;
    // Whether a creature from elsewhere can keep its name here; if so and asked to, takes in what
    // it has lived through.
    bool ReconcileImportedHistory(const std::string& moniker, const CreatureHistory& imported,
                                  bool doIt);
    // The world gives up the photographs.
    void WipeHistory(const std::string& moniker);

    void Write(VivarionsArchive& archive);
    void Read(VivarionsArchive& archive);

private:
    std::map<std::string, CreatureHistory> histories;
    CreatureHistory spare;
};
