/*
 * Spreads an emission over the rooms as soon as it is made and can take it back later. EmitCA
 * works out the strength and picks the way to spread; an Emission walks the rooms and hands each
 * share to AddSmell, noting it in a SpreadSmell. TakeBack needs that record to subtract the same
 * shares. Sums are kept in whole units and the float values derived from them, so that giving and
 * taking cancel out without leaving rounding errors.
 */
#include <chrono>
#include <utility>

#include "foundation/log.h"
#include "map/emission_comparison.h"
#include "map/map.h"

// Navigable properties: what an agent emits spreads over the rooms around at once. All ways of
// spreading are linear, so emitting the negative amount takes it back.

namespace {

// SpreadThroughDoors counts the emitter's room as its first step and so gets 29 rooms away; the
// other two ways get 30 away.
constexpr int reach = 30;             // rooms
// Memory to begin with, not a limit.
constexpr int usualReach = 8;         // rooms that get something
constexpr float strengthAtHome = 10;  // in the emitter's room, for each unit emitted

}  // namespace

// One emission: the values of its property by room, and how much passes between two rooms.
class Map::Emission {
public:
    // A fresh stamp makes all rooms count as not visited without touching them. The table of rates
    // and the stamp are taken from map, so map must be declared before them. CASlot gives the
    // property its memory, which AddSmell and GetValues rely on.
    Emission(Map& owner, int emitted, const Room& room)
        : map(owner),
          ca(emitted),
          ratesOfType(&map.rates[emitted * roomTypeCount]),
          stamp(++map.lastStamp) {
        map.CASlot(room, ca);
        spread.ca = ca;
        spread.shares.reserve(usualReach);
    }

    void SpreadThroughDoors(const Room& start, float amount);
    void SpreadAlongFloors(const Room& room, float amount, int steps, const Link* cameBy);
    void SpreadClassically(const Room& room, float amount, int steps, const Link* cameBy);

    std::vector<float> GetValues() const;
    // Leaves an empty record for the same property, so a second spread can follow with the same
    // Emission.
    SpreadSmell TakeSpread() { return std::exchange(spread, {ca, {}}); }

private:
    void Give(const Room& room, float amount) {
        // Amounts too small for one unit are dropped. The record holds the units and not the
        // amount, so that exactly what was added can be subtracted.
        const std::int64_t units = ToSmellUnits(amount);
        if (units == 0) return;
        map.AddSmell(room, ca, units);
        spread.shares.push_back({room.id, room.number, units});
    }
    // What arrives, through an opening of 0 to 100, of an amount.
    float Pass(int opening, const Room& from, const Room& to, float amount) const {
        // An opening of 50 between diffusions of 0.8 and 0.5 lets 2 through of an amount of 10.
        return static_cast<float>(opening) *
               (ratesOfType[from.type].diffusion * ratesOfType[to.type].diffusion * amount) * 0.01f;
    }
    // True for the first visit under this stamp, which it marks at once. The mark is kept in the
    // room, so another Emission spreading in between would overwrite it.
    bool Enter(const Room& room) const {
        if (room.visited == stamp) return false;
        room.visited = stamp;
        return true;
    }
    // A door names the room on its left first. No door or a closed one ends the walk, and opening
    // is then left as it was.
    const Room* StepAlongFloor(const Room& room, bool left, int& opening) const {
        const Door* door = left ? room.leftFloorDoor : room.rightFloorDoor;
        if (!door || door->permeability == 0) return nullptr;
        opening = door->permeability;
        return map.GetRoom(left ? door->firstRoom : door->secondRoom);
    }

    Map& map;
    int ca;
    const CARates* ratesOfType;
    std::uint64_t stamp;
    SpreadSmell spread;
};

// Room after room through links and doors. Each gets its amount from the one that found it first;
// of the rooms equally far away, the one found last looks around first.
void Map::Emission::SpreadThroughDoors(const Room& start, float amount) {
    struct Carried {
        const Room* room;
        float amount;
    };
    std::vector<Carried> level{{&start, amount}};
    std::vector<Carried> next;
    Enter(start);
    for (int step = 1; step <= reach && !level.empty(); ++step) {
        for (auto carried = level.rbegin(); carried != level.rend(); ++carried) {
            const Room& room = *carried->room;
            Give(room, carried->amount);
            if (step == reach) continue;
            const auto pass = [&](int id, int opening) {
                const Room* other = map.GetRoom(id);
                // Rooms are marked when found, not when given their amount; otherwise two rooms of
                // one level could both add the same neighbour to the next.
                if (!other || !Enter(*other)) return;
                next.push_back({other, Pass(opening, room, *other, carried->amount)});
            };
            for (const Link* link : room.links)
                pass(link->OtherRoom(room.id), link->strength);
            for (const Door* door : room.doors)
                pass(door->OtherRoom(room.id), door->permeability);
        }
        level.swap(next);
        next.clear();
    }
}

// Along the floors to the left and right, and through links; each room once. Rooms that have theirs
// are walked through.
void Map::Emission::SpreadAlongFloors(const Room& room, float amount, int steps,
                                      const Link* cameBy) {
    // Goes deep first: the links of a room are followed, with one step less, before the walk along
    // its floor begins. A room reached through a link thus spreads along its own floor, and may
    // claim rooms that the walk here comes to later.
    if (!Enter(room)) return;
    Give(room, amount);
    if (steps == 0) return;
    const auto spreadThroughLinks = [&](const Room& at, const Room& from, float left, int more) {
        for (const Link* link : at.links) {
            const Room* other = link == cameBy ? nullptr : map.GetRoom(link->OtherRoom(at.id));
            if (!other || other->visited == stamp) continue;
            SpreadAlongFloors(*other, Pass(link->strength, from, *other, left), more, link);
        }
    };
    spreadThroughLinks(room, room, amount, steps - 1);
    for (const bool left : {true, false}) {
        const Room* current = &room;
        float carried = amount;
        for (int more = steps - 1; more >= 0; --more) {
            int opening = 0;
            const Room* next = StepAlongFloor(*current, left, opening);
            if (!next) break;
            carried = Pass(opening, *current, *next, carried);
            // The amount shrinks with each door even where the room already has its share, so the
            // rooms behind it get what is left after the whole way.
            if (Enter(*next)) Give(*next, carried);
            if (more == 0) break;
            spreadThroughLinks(*next, *current, carried, more);
            current = next;
        }
    }
}

// The same, but a room gets something for every way that leads to it.
void Map::Emission::SpreadClassically(const Room& room, float amount, int steps,
                                      const Link* cameBy) {
    // Rooms are not marked here, so what ends the recursion in a ring of links is the count of
    // steps. Only the link just used is barred, not the room it came from.
    Give(room, amount);
    if (steps == 0) return;
    const auto spreadThroughLinks = [&](const Room& at, const Room& from, float left, int more) {
        for (const Link* link : at.links) {
            const Room* other = link == cameBy ? nullptr : map.GetRoom(link->OtherRoom(at.id));
            if (!other) continue;
            SpreadClassically(*other, Pass(link->strength, from, *other, left), more, link);
        }
    };
    spreadThroughLinks(room, room, amount, steps - 1);
    const bool wraps = map.Wraps(room.metaRoomID);
    for (const bool left : {true, false}) {
        const Room* current = &room;
        std::vector<const Room*> walked{&room};
        float carried = amount;
        for (int more = steps - 1; more >= 0; --more) {
            int opening = 0;
            const Room* next = StepAlongFloor(*current, left, opening);
            if (!next) break;
            // Where the floor runs round, one round is enough.
            if (wraps && std::find(walked.begin(), walked.end(), next) != walked.end()) break;
            walked.push_back(next);
            carried = Pass(opening, *current, *next, carried);
            Give(*next, carried);
            if (more > 0) spreadThroughLinks(*next, *current, carried, more);
            current = next;
        }
    }
}

// The values are in the order of the slots, so two results can be compared index by index while no
// room is added or removed.
std::vector<float> Map::Emission::GetValues() const {
    std::vector<float> values;
    for (const RoomCA& room : map.cas[ca])
        values.push_back(room.value);
    return values;
}

void Map::AddSmell(const Room& room, int ca, std::int64_t units) {
    std::vector<std::int64_t>& values = smells[ca];
    // The first smell of a property turns the values it already has into units, so that they are
    // not lost when the value is derived from the sum below.
    if (values.empty()) {
        for (const RoomCA& slot : cas[ca])
            values.push_back(ToSmellUnits(slot.value));
    }
    std::int64_t& value = values[room.slot];
    // Even sums that are too large come back to what they were.
    value = static_cast<std::int64_t>(static_cast<std::uint64_t>(value) +
                                      static_cast<std::uint64_t>(units));
    // Derived from the whole sum and not added to, so float rounding does not build up over many
    // emissions.
    cas[ca][room.slot].value = static_cast<float>(static_cast<double>(value) / smellUnitsInOne);
}

void Map::TakeBack(const SpreadSmell& smell) {
    for (const SpreadSmell::Share& share : smell.shares) {
        const Room* room = GetRoom(share.room);
        // A room that has gone is passed over, and so is a new one that has taken its id.
        if (room && room->number == share.roomNumber) AddSmell(*room, smell.ca, -share.units);
    }
}

SpreadSmell Map::EmitCA(int roomID, int ca, float amount) {
    const Room* room = GetRoom(roomID);
    if (!room || !IsCA(ca)) return {};
    // An amount of 0.5 in a room with a gain of 0.8 has a strength of 4.
    const float strength = amount * GetRates(room->type, ca)->gain * strengthAtHome;
    Emission emission(*this, ca, *room);
    // Super-navigable properties go through doors whatever the settings say; comparing comes
    // before the classic way.
    if (GetNavigableCAs().super[static_cast<std::size_t>(ca)]) {
        emission.SpreadThroughDoors(*room, strength);
    } else if (emissionSettings.compare) {
        return CompareEmissions(*room, ca, strength);
    } else if (emissionSettings.classic) {
        emission.SpreadClassically(*room, strength, reach, nullptr);
    } else {
        emission.SpreadAlongFloors(*room, strength, reach, nullptr);
    }
    return emission.TakeSpread();
}

// Runs both ways from the same state: the classic one is measured and taken back, then the one
// along the floors is measured and stays. One Emission serves both, as the classic way marks no
// rooms as visited. The values from before the first run are the base for both.
SpreadSmell Map::CompareEmissions(const Room& room, int ca, float strength) {
    using Spread = void (Emission::*)(const Room&, float, int, const Link*);
    Emission emission(*this, ca, room);
    const std::vector<float> before = emission.GetValues();
    const auto run = [&](Spread spread) {
        const auto start = std::chrono::steady_clock::now();
        (emission.*spread)(room, strength, reach, nullptr);
        EmissionComparison::Run result;
        result.microseconds = std::chrono::duration_cast<std::chrono::microseconds>(
                                  std::chrono::steady_clock::now() - start)
                                  .count();
        // Read after the clock has stopped, so that copying the values does not count as
        // spreading.
        const std::vector<float> after = emission.GetValues();
        for (std::size_t slot = 0; slot < after.size(); ++slot) {
            const float change = after[slot] - before[slot];
            result.sum += change;
            result.rooms += change != 0;
        }
        return result;
    };
    const auto original = run(&Emission::SpreadClassically);
    // Taking the record also empties it, so the one returned at the end holds just the shares of
    // the second run.
    TakeBack(emission.TakeSpread());
    const auto recursive = run(&Emission::SpreadAlongFloors);
    const std::string line = EmissionComparison::Instance().Add(room.id, ca, original, recursive);
    if (!line.empty()) DebugPrint("%s", line.c_str());
    return emission.TakeSpread();
}

void Map::ClearNavigableCAs() {
    for (int ca = 0; ca < caCount; ++ca) {
        if (!IsNavigable(ca)) continue;
        for (RoomCA& room : cas[ca])
            room.value = 0;
        // The sums must go with the values, or the next AddSmell would bring the old smell back;
        // it builds them anew from the zeros.
        smells[ca].clear();
    }
}
