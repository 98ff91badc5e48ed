/*
 * Moves one property forward for each call of UpdateCAs. The values of a property lie in a vector
 * indexed by the room's slot; SetRoomCA and AddRoomEmission write there and mark the property
 * active. UpdateCA mixes the values along a flat list of flows, which CollectFlows lays out again
 * when flowsValid is false. Rooms, values and smell units share their slots, so AddCASlot and
 * RemoveCASlot have to change them together. Navigable properties stay out of the update and are
 * read through Saturate.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/catalogue.h"
#include "foundation/log.h"
#include "foundation/numbers.h"
#include "map/map.h"

// The properties of the rooms: cellular automata that advance one property at a time. Each room
// takes up what agents gave it, loses some, and mixes with its neighbours through doors and links.

namespace {

constexpr const char* navigableTag = "Navigable CA Indices";

// Navigable properties have no upper limit; creatures and scripts see them from 0 to 1.
float Saturate(float x) {
    // A value of 1 gives 0.5 and 3 gives 0.75; anything negative reads as 0.
    return x < 0 ? 0 : 1 - 1 / (x + 1);
}

void ReadIndices(const char* tag, std::bitset<Map::caCount>& indices) {
    const Catalogue& catalogue = Catalogue::Instance();
    const int count = catalogue.GetCount(tag);
    for (int i = 0; i < count; ++i) {
        const int ca = ToInt32(std::string_view(catalogue.Get(tag, i)));
        // Numbers out of range are passed over, because bitset::set would throw on them.
        if (ca >= 0 && ca < Map::caCount) indices.set(static_cast<std::size_t>(ca));
    }
}

}  // namespace

// The content lists them: the navigable ones always, the super-navigable ones, which spread
// through every door, if it has some. Without the list none is navigable, and the game goes on.
const Map::NavigableCAs& Map::GetNavigableCAs() const {
    if (!navigableCAs) {
        // A missing list is not remembered in navigableCAs, so the next call looks for it again;
        // isLogged keeps the message from being repeated.
        if (!Catalogue::Instance().FindTag(navigableTag)) {
            static const NavigableCAs none;
            static bool isLogged = false;
            if (!std::exchange(isLogged, true)) {
                FlightRecorder::Log(FlightRecorder::Fatal,
                                    "The game's texts lack \"%s\": no smell will lead creatures",
                                    navigableTag);
            }
            return none;
        }
        NavigableCAs read;
        ReadIndices(navigableTag, read.all);
        constexpr const char* superTag = "Super-Navigable CA Indices";
        if (Catalogue::Instance().FindTag(superTag)) ReadIndices(superTag, read.super);
        read.all |= read.super;
        navigableCAs = read;
    }
    return *navigableCAs;
}

void Map::RequireNavigableCAs() const {
    // Asks for the list without FindTag first and drops the count, so a missing tag is left to the
    // catalogue and not to the fallback of GetNavigableCAs.
    if (!navigableCAs) Catalogue::Instance().GetCount(navigableTag);
}

bool Map::IsNavigable(int ca) const {
    return IsCA(ca) && GetNavigableCAs().all[ca];
}

// The values of a property take no memory until a room has some.
RoomCA& Map::CASlot(const Room& room, int ca) {
    std::vector<RoomCA>& values = cas[ca];
    if (values.empty()) values.resize(roomsBySlot.size());
    return values[room.slot];
}

RoomCA Map::GetRoomCASlot(int roomID, int ca) const {
    const Room* room = GetRoom(roomID);
    return room && IsCA(ca) && !cas[ca].empty() ? cas[ca][room->slot] : RoomCA{};
}

// The map keeps the room's address, so the room must stay where it is until RemoveCASlot. Its
// number comes from a counter and tells it from an earlier room with the same id, which TakeBack
// relies on. A vector is either empty or has one entry for each room; empty ones stay so here.
void Map::AddCASlot(Room& room) {
    room.map = this;
    room.slot = static_cast<int>(roomsBySlot.size());
    room.number = ++newestRoomNumber;
    roomsBySlot.push_back(&room);
    for (std::vector<std::int64_t>& values : smells) {
        if (!values.empty()) values.push_back(0);
    }
    for (std::vector<RoomCA>& values : cas) {
        if (!values.empty()) values.emplace_back();
    }
}

// The last room takes the place of the one that goes.
void Map::RemoveCASlot(const Room& room) {
    // With five rooms and slot 1 going, the entry of slot 4 moves to slot 1 and four remain.
    const auto remove = [&](auto& values) {
        if (values.empty()) return;
        values[room.slot] = values.back();
        values.pop_back();
    };
    std::for_each(cas.begin(), cas.end(), remove);
    std::for_each(smells.begin(), smells.end(), remove);
    roomsBySlot[room.slot] = roomsBySlot.back();
    // The moved room must learn its new slot, and the flows, which name neighbours by slot, have
    // to be laid out again.
    roomsBySlot[room.slot]->slot = room.slot;
    roomsBySlot.pop_back();
    flowsValid = false;
}

bool Map::SetRoomType(int roomID, int type) {
    Room* room = GetRoom(roomID);
    if (!room || type < 0 || type >= roomTypeCount) return false;
    if (room->type == type) return true;
    room->type = type;
    // flowRooms holds a copy of the type, by which UpdateCA picks the rates.
    flowsValid = false;
    routeCache.Clear();
    return true;
}

// The rates of one property lie side by side, one entry for each room type, so UpdateCA can point
// at the row and index it by type. A diffusion of 0.25 is stored with its root 0.5, which saves
// the update from taking roots.
bool Map::SetRates(int roomType, int ca, float gain, float loss, float diffusion) {
    if (roomType < 0 || roomType >= roomTypeCount || !IsCA(ca)) return false;
    // Without a real root the property would turn into no number, room by room.
    const float root = diffusion > 0 && std::isfinite(diffusion) ? std::sqrt(diffusion) : 0;
    rates[ca * roomTypeCount + roomType] = {gain, loss, diffusion, root};
    // Rates of zero do not wake a property, nor do they put an active one to rest.
    if (gain != 0 || loss != 0 || diffusion != 0) activeCAs.set(static_cast<std::size_t>(ca));
    return true;
}

const CARates* Map::GetRates(int roomType, int ca) const {
    if (roomType < 0 || roomType >= roomTypeCount || !IsCA(ca)) return nullptr;
    return &rates[ca * roomTypeCount + roomType];
}

bool Map::SetRoomCA(int roomID, int ca, float value) {
    const Room* room = GetRoom(roomID);
    if (!room || !IsCA(ca)) return false;
    CASlot(*room, ca).value = value;
    // Unit sums that exist must follow, since AddSmell derives the value from them and would
    // otherwise undo what was set.
    if (!smells[ca].empty()) smells[ca][room->slot] = ToSmellUnits(value);
    activeCAs.set(static_cast<std::size_t>(ca));
    return true;
}

bool Map::GetRoomCA(int roomID, int ca, float& value) const {
    if (!GetRoom(roomID) || !IsCA(ca)) return false;
    value = GetRoomCASlot(roomID, ca).value;
    if (IsNavigable(ca)) value = Saturate(value);
    return true;
}

bool Map::GetRoomCAWithoutEmitter(int roomID, int ca, float amount, float& value) const {
    if (!GetRoom(roomID) || !IsNavigable(ca)) return false;
    // The amount must go before Saturate bends the scale: a stored 13 and an amount of 1 leave 3,
    // which reads as 0.75. Less than nothing reads as 0.
    value = Saturate(GetRoomCASlot(roomID, ca).value - 10 * amount);
    return true;
}

bool Map::AddRoomEmission(int roomID, int ca, float amount) {
    const Room* room = GetRoom(roomID);
    if (!room || !IsCA(ca)) return false;
    CASlot(*room, ca).emission += amount;
    activeCAs.set(static_cast<std::size_t>(ca));
    return true;
}

// How much of a room's properties flows through each of its doors and links.
void Map::ComputeDiffusionWeights(Room& room) {
    // A length of 100 at an openness of 50 gives a flow of 25, and so a weight of 0.05 for a side
    // with a perimeter of 500. A side without a room or a perimeter weighs 0, which avoids
    // dividing by zero. Both weights are set; the one returned is this room's.
    const auto weight = [&](auto& passage, int openness) {
        const float part = static_cast<float>(openness) / 100;
        const float flow = passage.length * (part * part);
        const auto share = [&](int id) {
            const Room* side = GetRoom(id);
            return side && side->perimeter > 0 ? flow / side->perimeter : 0;
        };
        passage.firstWeight = share(passage.firstRoom);
        passage.secondWeight = share(passage.secondRoom);
        return passage.firstRoom == room.id ? passage.firstWeight : passage.secondWeight;
    };
    room.totalFlowWeight = 0;
    room.lowestDoorPermeability = std::numeric_limits<int>::max();
    for (Door* door : room.doors) {
        room.lowestDoorPermeability = std::min(room.lowestDoorPermeability, door->permeability);
        const float flow = weight(*door, door->permeability);
        if (!door->IsSeam() || door->firstRoom != door->secondRoom) room.totalFlowWeight += flow;
        if (!door->IsSeam()) continue;
        // The room beyond a seam lists the other door of the pair.
        for (Door* twin : rooms[door->OtherRoom(room.id)].doors) {
            if (twin->seamID != door->seamID) continue;
            // Each room reads its own door of the pair, so both need the same weights. First goes
            // to first: the two doors must name their rooms in the same order.
            twin->firstWeight = door->firstWeight;
            twin->secondWeight = door->secondWeight;
        }
    }
    for (Link* link : room.links)
        room.totalFlowWeight += weight(*link, link->strength);
    flowsValid = false;
}

// Lays out for the update where each room's properties flow. Of the two doors of a seam, a room has
// its own.
void Map::CollectFlows() {
    // All flows lie in one array in the order of the slots, and a room notes just where its own
    // end: with three for slot 0 and two for slot 1, the ends are 3 and 5.
    flows.clear();
    flowRooms.clear();
    for (const Room* room : roomsBySlot) {
        const auto add = [&](const auto& passage) {
            const bool isFirst = passage.firstRoom == room->id;
            flows.push_back({rooms[isFirst ? passage.secondRoom : passage.firstRoom].slot,
                             isFirst ? passage.firstWeight : passage.secondWeight});
        };
        for (const Link* link : room->links)
            add(*link);
        for (const Door* door : room->doors) {
            if (!door->IsWall() && door->firstRoom != door->secondRoom) add(*door);
        }
        flowRooms.push_back({flows.size(), room->type});
    }
    mixtures.resize(flowRooms.size());
    flowsValid = true;
}

void Map::UpdateCAs() {
    const int ca = currentCA;
    // The turn passes on even when a property is skipped, so each comes round after caCount calls.
    // Loss and mixing would part navigable values from the unit sums they are derived from.
    if (activeCAs[ca] && !IsNavigable(ca) && !roomsBySlot.empty()) UpdateCA(ca);
    currentCA = (ca + 1) % caCount;
}

void Map::UpdateCA(int ca) {
    if (!flowsValid) CollectFlows();
    // Called so that the property has its memory before the loops run over it.
    CASlot(*roomsBySlot[0], ca);
    std::vector<RoomCA>& values = cas[ca];
    const CARates* ratesOfType = &rates[ca * roomTypeCount];
    for (std::size_t slot = 0; slot < values.size(); ++slot) {
        RoomCA& room = values[slot];
        const CARates& rate = ratesOfType[flowRooms[slot].type];
        const float input = room.emission > 0 ? 1 - 1 / (room.emission + 1) : 0;
        // The value moves towards the input, by loss when above it and by gain otherwise: 0.8 with
        // an input of 0.5 and a loss of 0.1 becomes 0.77.
        const float change = room.value > input ? rate.loss : rate.gain;
        mixtures[slot] = {room.value * (1 - change) + input * change, rate.rootOfDiffusion};
        room.beforePrevious = room.previous;
        room.previous = room.value;
        room.emission = 0;
    }
    // What flows to a neighbour mixes with as much of his, and half of that comes back.
    std::size_t flow = 0;
    // Neighbours are read from mixtures, not from values, so the order of the slots does not
    // matter. The flow index runs on from room to room, as their ranges follow each other.
    for (std::size_t slot = 0; slot < values.size(); ++slot) {
        const Mixture own = mixtures[slot];
        float won = 0;
        for (; flow < flowRooms[slot].flowsEnd; ++flow) {
            const Mixture other = mixtures[flows[flow].neighbour];
            // A neighbour at 1, a room at 0, a weight of 0.1 and roots of 0.5 win 0.05 here; the
            // room's own root and the half then make it 0.0125.
            won += flows[flow].weight * other.root * (other.value - own.value);
        }
        values[slot].value = own.value + won * own.root * 0.5f;
    }
}

BestNeighbour Map::GetNeighbourWithHighestCA(int roomID, int ca, Directions directions) const {
    return FindBestNeighbour(roomID, ca, directions, [](float a, float b) { return a > b; });
}

BestNeighbour Map::GetNeighbourWithLowestCA(int roomID, int ca, Directions directions) const {
    return FindBestNeighbour(roomID, ca, directions, [](float a, float b) { return a < b; });
}

// Starts from the room itself and compares strictly, so on a tie the room found earlier stays the
// answer, and a room no neighbour beats answers with itself. Ids without a room are passed over,
// since GetRoomCA fails for them. An unknown room or property gives a default answer.
template <class IsBetter>
BestNeighbour Map::FindBestNeighbour(int roomID, int ca, Directions directions,
                                     IsBetter isBetter) const {
    const Room* room = GetRoom(roomID);
    float best = 0;
    if (!room || !GetRoomCA(roomID, ca, best)) return {};
    BestNeighbour answer{BestNeighbour::here, roomID};
    const auto consider = [&](int id, BestNeighbour::Way way) {
        float value = 0;
        if (!GetRoomCA(id, ca, value) || !isBetter(value, best)) return;
        best = value;
        answer = {way, id};
    };
    if (directions == Directions::leftAndRight) {
        consider(room->leftFloorNeighbour, BestNeighbour::door);
        consider(room->rightFloorNeighbour, BestNeighbour::door);
        return answer;
    }
    for (const int id : room->neighbours)
        consider(id, BestNeighbour::door);
    if (directions == Directions::anyAndLinks) {
        for (const Link* link : room->links)
            consider(link->OtherRoom(roomID), BestNeighbour::link);
    }
    return answer;
}
