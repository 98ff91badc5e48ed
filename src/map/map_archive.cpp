/*
 * Carries a map between its live form and a flat Record that mirrors the archive. Record::Describe
 * names the fields in stream order, and the same code writes or reads depending on the stream it
 * is given. Write fills a Record from the map and describes it. Read describes into an empty
 * Record, puts the new map objects into strays so that they have an owner, checks the whole with
 * IsSound, and only then lets TakeOver build the map. If one of these steps fails, Reset follows.
 */
#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <type_traits>
#include <unordered_set>

#include "foundation/record.h"
#include "map/map.h"

// The map in a saved world. Files come from anywhere and from every version of the engine, so what
// is read is checked as a whole before the map takes it over.

// All that the archive holds of a map, in its order.
struct Map::Record {
    int roomCount = 0, metaRoomCount = 0;
    int highestRoomID = -1, highestMetaRoomID = -1;
    int currentMetaRoom = -1;
    float width = 0, height = 0, cellSize = 0;
    float metaRoomRight = -1, metaRoomBottom = -1;
    int columns = 0, rows = 0;
    int currentCA = 0;
    std::vector<Room*> rooms;  // by id
    std::vector<int> roomIDs;
    std::vector<MetaRoom*> metaRooms;  // by id
    std::vector<int> metaRoomIDs;
    std::vector<Door*> doors;
    // Most cells of a large map are empty, and only the others are kept.
    struct Cell {
        // Cells are counted along the rows, so place is row * columns + column. With 10 columns,
        // column 3 of row 2 is place 23, and RestoreGridOrder divides it apart again.
        int place;
        std::vector<int> rooms;
    };
    int cellCount = 0;
    std::vector<Cell> cells;
    std::vector<CARates> rates = std::vector<CARates>(caCount * roomTypeCount);
    std::vector<Link*> links;
    std::vector<PersistentObject*> carriedObjects;

    template <class Stream>
    void Describe(Stream& r);
    template <class Stream>
    void DescribeCells(Stream& r);
    template <class Stream>
    void DescribeRates(Stream& r);
    bool IsSound() const;
};

namespace {

template <class Stream, class Thing>
void DescribeTable(Stream& r, std::vector<Thing*>& table, int highestID, int limit) {
    // The number may come straight from an archive, so it is checked before it sets the size of
    // the table. A highest id of 4 gives 5 entries, and -1 gives none.
    if (highestID < -1 || highestID >= limit) {
        throw VivarionsArchive::Exception("A map in the archive has too many rooms");
    }
    table.resize(static_cast<std::size_t>(highestID + 1));
    for (Thing*& thing : table)
        r.Object(thing);
}

template <class Stream>
void DescribeIDs(Stream& r, std::vector<int>& ids) {
    r.List(ids, [](auto& each, int& id) { each.Int(id); });
}

template <class Stream, class Thing>
void DescribeObjects(Stream& r, std::vector<Thing*>& things) {
    r.List(things, [](auto& each, Thing*& thing) { each.Object(thing); });
}

bool IsFinite(std::initializer_list<Vector2> points) {
    return std::all_of(points.begin(), points.end(),
                       [](Vector2 p) { return std::isfinite(p.x) && std::isfinite(p.y); });
}

bool HasFiniteShape(const Room& room) {
    return IsFinite({room.floorLeft, room.floorRight, room.floorVector, room.ceilingLeft,
                     room.ceilingRight, room.ceilingVector, room.centre}) &&
           IsFinite({{room.bounds.left, room.bounds.top}, {room.bounds.right, room.bounds.bottom}});
}

// The table and the list of ids name the same things.
template <class Thing>
bool Agree(const std::vector<Thing*>& table, const std::vector<int>& ids) {
    // Every id must name an entry, and both sizes must match the number of entries that are not
    // null. For a table {A, null, B}, the ids {2, 0} agree; {0, 0} fails because one entry was
    // never named, and {0, 2, 2} because the list is too long.
    std::size_t count = 0;
    for (std::size_t id = 0; id < table.size(); ++id) {
        if (!table[id]) continue;
        if (table[id]->id != static_cast<int>(id)) return false;
        ++count;
    }
    std::unordered_set<int> seen;
    for (const int id : ids) {
        if (id < 0 || static_cast<std::size_t>(id) >= table.size() || !table[id]) return false;
        seen.insert(id);
    }
    return seen.size() == count && ids.size() == count;
}

}  // namespace

template <class Stream>
void Map::Record::Describe(Stream& r) {
    const bool isOld = r.Version() < ArchiveVersion::MoreCAs;
    r.Int(roomCount);
    r.Int(metaRoomCount);
    r.Int(highestRoomID);
    r.Int(highestMetaRoomID);
    r.Int(currentMetaRoom);
    r.Float(width);
    r.Float(height);
    r.Float(cellSize);
    r.Float(metaRoomRight);
    r.Float(metaRoomBottom);
    r.Int(columns);
    r.Int(rows);
    if (!r.Reading() && isOld) currentCA %= oldCACount;
    r.Int(currentCA);
    if (!IsCA(currentCA)) currentCA = 0;
    DescribeTable(r, rooms, highestRoomID, maxRooms);
    DescribeIDs(r, roomIDs);
    DescribeTable(r, metaRooms, highestMetaRoomID, maxMetaRooms);
    DescribeIDs(r, metaRoomIDs);
    DescribeObjects(r, doors);
    DescribeCells(r);
    DescribeRates(r);
    DescribeObjects(r, links);
    DescribeObjects(r, carriedObjects);
}

template <class Stream>
void Map::Record::DescribeCells(Stream& r) {
    r.Int(cellCount);
    // When writing, the sparse list is merged back into the full count of places. This needs cells
    // in ascending order of place, which Write provides by walking row by row. Cells at places 2
    // and 5 of 7 come out as 0, 0, list, 0, 0, list, 0, each 0 being an empty list.
    auto next = cells.begin();
    for (int place = 0; place < cellCount; ++place) {
        if constexpr (Stream::Reading()) {
            std::vector<int> ids;
            DescribeIDs(r, ids);
            if (!ids.empty()) cells.push_back({place, std::move(ids)});
        } else if (next != cells.end() && next->place == place) {
            DescribeIDs(r, (next++)->rooms);
        } else {
            r.Int(0);
        }
    }
}

template <class Stream>
void Map::Record::DescribeRates(Stream& r) {
    // Archives from before these versions don't state how many types and CAs they hold, so the old
    // counts are the starting values, and newer archives bring their own.
    int types = r.Version() < ArchiveVersion::MoreRoomTypes ? oldRoomTypeCount : roomTypeCount;
    int count = r.Version() < ArchiveVersion::MoreCAs ? oldCACount : caCount;
    r.Since(ArchiveVersion::MoreRoomTypes).Int(types);
    r.Since(ArchiveVersion::MoreCAs).Int(count);
    types = std::min(types, roomTypeCount);
    count = std::min(count, caCount);
    for (int type = 0; type < types; ++type) {
        for (int ca = 0; ca < count; ++ca) {
            // The archive runs through the CAs of one type after another, while rates keeps the
            // types of one CA together. Were there 16 types, CA 2 and type 3 would be entry 35.
            CARates& rate = rates[ca * roomTypeCount + type];
            r.Float(rate.gain);
            r.Float(rate.loss);
            r.Float(rate.diffusion);
            r.Float(rate.rootOfDiffusion);
        }
    }
}

bool Map::Record::IsSound() const {
    // This has to come first: it proves that the id of each object is its place in the table,
    // which the indexing below relies on.
    if (!Agree(rooms, roomIDs) || !Agree(metaRooms, metaRoomIDs)) return false;
    const auto isRoom = [&](int id) {
        return id >= 0 && static_cast<std::size_t>(id) < rooms.size() && rooms[id];
    };
    // A door listed twice would get two owners in TakeOver, so a failed insertion refuses the
    // record. The set also serves below to recognise the doors that rooms refer to.
    std::unordered_set<const Door*> known;
    for (const Door* door : doors) {
        if (!door || !known.insert(door).second || !IsFinite({door->start, door->end}))
            return false;
        const bool first = isRoom(door->firstRoom);
        const bool second = isRoom(door->secondRoom);
        // A door joins two existing rooms, and only a seam may join a room to itself. A wall has
        // exactly one room: with rooms 4 and -1 it passes, while two rooms or none make first and
        // second equal and fail.
        if (door->kind == Door::door) {
            if (!first || !second || (door->firstRoom == door->secondRoom && !door->IsSeam())) {
                return false;
            }
        } else if (door->kind != Door::wall || first == second || door->IsSeam()) {
            return false;
        }
    }
    // Marks the rooms found in the list of a meta room. Each must turn up once, in the meta room
    // that it names itself. A second mention fails here, a missing one in the loop over the rooms.
    std::vector<bool> placed(rooms.size());
    for (const MetaRoom* metaRoom : metaRooms) {
        if (!metaRoom) continue;
        if (!IsFinite({{metaRoom->left, metaRoom->top}, {metaRoom->width, metaRoom->height}})) {
            return false;
        }
        for (const int id : metaRoom->rooms) {
            if (!isRoom(id) || rooms[id]->metaRoomID != metaRoom->id || placed[id]) return false;
            placed[id] = true;
        }
    }
    for (const Room* room : rooms) {
        if (!room) continue;
        if (!placed[room->id] || !HasFiniteShape(*room)) return false;
        for (const Door* door : room->doors) {
            // The lookup comes before the door is followed, so a null or unlisted pointer is
            // refused without being read.
            if (!known.contains(door) ||
                (door->firstRoom != room->id && door->secondRoom != room->id))
                return false;
            if (door->IsSeam() && !metaRooms[room->metaRoomID]->wraps) return false;
        }
    }
    return true;
}

bool Map::Write(VivarionsArchive& archive) {
    Record record;
    record.roomCount = rooms.Count();
    record.metaRoomCount = metaRooms.Count();
    record.highestRoomID = rooms.HighestID();
    record.highestMetaRoomID = metaRooms.HighestID();
    record.currentMetaRoom = currentMetaRoom;
    record.width = grid.Width();
    record.height = grid.Height();
    record.cellSize = grid.CellSize();
    record.metaRoomRight = metaRoomRight;
    record.metaRoomBottom = metaRoomBottom;
    record.columns = grid.Columns();
    record.rows = grid.Rows();
    record.currentCA = currentCA;
    for (int id = 0; id <= rooms.HighestID(); ++id)
        record.rooms.push_back(rooms.Find(id));
    record.roomIDs = rooms.Order();
    for (int id = 0; id <= metaRooms.HighestID(); ++id) {
        record.metaRooms.push_back(metaRooms.Find(id));
    }
    record.metaRoomIDs = metaRooms.Order();
    for (const auto& door : doors)
        record.doors.push_back(door.get());
    for (int row = 0; row < grid.Rows(); ++row) {
        for (int column = 0; column < grid.Columns(); ++column, ++record.cellCount) {
            const std::vector<const Room*>& here = grid.RoomsIn(column, row);
            if (here.empty()) continue;
            std::vector<int>& ids =
                record.cells.emplace_back(Record::Cell{record.cellCount, {}}).rooms;
            for (const Room* room : here)
                ids.push_back(room->id);
        }
    }
    record.rates = rates;
    for (const auto& link : links)
        record.links.push_back(link.get());
    record.carriedObjects = carriedObjects;
    SaveRecord r(archive);
    record.Describe(r);
    return true;
}

bool Map::Read(VivarionsArchive& archive) {
    if (archive.GetVersion() < ArchiveVersion::Oldest) return false;
    const std::size_t firstObject = archive.GetObjects().size();
    // The archive owns nothing that it makes, so the map takes all of its own kind at once.
    const auto claim = [&] {
        const auto& objects = archive.GetObjects();
        for (std::size_t i = firstObject; i < objects.size(); ++i) {
            PersistentObject* object = objects[i];
            if (dynamic_cast<Door*>(object) || dynamic_cast<Room*>(object) ||
                dynamic_cast<MetaRoom*>(object) || dynamic_cast<Link*>(object)) {
                strays.emplace_back(object);
            }
        }
    };
    Record record;
    try {
        LoadRecord r(archive);
        record.Describe(r);
    } catch (...) {
        // What was made before the error has no owner yet, so it is claimed before the exception
        // goes on.
        claim();
        Reset();
        throw;
    }
    claim();
    if (record.IsSound() && TakeOver(record, archive.GetVersion())) return true;
    Reset();
    return false;
}

// Moves what the record names out of the strays. Others stay there, for the archive may still refer
// to them.
bool Map::TakeOver(Record& record, ArchiveVersion version) {
    if (!grid.Resize(record.width, record.height, record.cellSize)) return false;
    std::unordered_set<const PersistentObject*> taken;
    const auto take = [&taken](auto* object) {
        taken.insert(object);
        return std::unique_ptr<std::remove_pointer_t<decltype(object)>>(object);
    };
    for (const int id : record.metaRoomIDs)
        metaRooms.Add(take(record.metaRooms[id]));
    for (const int id : record.roomIDs)
        rooms.Add(take(record.rooms[id]));
    for (Door* door : record.doors) {
        door->SetEnds(door->start, door->end);
        doors.push_back(take(door));
    }
    // The rooms are already in the map here, so GetRoom can tell which links still have both ends.
    // A link listed twice is taken once, as a second unique_ptr would delete it again.
    for (Link* link : record.links) {
        // Older engines kept links to rooms that were gone.
        if (link && GetRoom(link->firstRoom) && GetRoom(link->secondRoom) &&
            link->firstRoom != link->secondRoom && !taken.contains(link)) {
            links.push_back(take(link));
        }
    }
    // Each taken object still has its stray as a second owner. release lets go of it without
    // deleting, and the emptied strays are then erased.
    for (auto& stray : strays) {
        if (taken.contains(stray.get())) stray.release();
    }
    std::erase(strays, nullptr);
    carriedObjects = std::move(record.carriedObjects);
    std::erase(carriedObjects, nullptr);

    currentMetaRoom = GetMetaRoom(record.currentMetaRoom) ? record.currentMetaRoom : -1;
    currentCA = record.currentCA;
    rates = std::move(record.rates);
    // All rooms are in the table by now, which AdoptRoom needs to tell living neighbours from gone
    // ones. If the grid can't hold a room, Read resets what was built so far.
    for (const int id : rooms.Order()) {
        if (!grid.CanHold(rooms[id].bounds)) return false;
        grid.Add(rooms[id]);
        AdoptRoom(rooms[id]);
    }
    RestoreGridOrder(record);
    for (const auto& link : links) {
        for (const int id : {link->firstRoom, link->secondRoom}) {
            rooms[id].links.push_back(link.get());
        }
    }
    for (const int id : rooms.Order()) {
        rooms[id].CollectSegments();
        UpdateFloorNeighbours(rooms[id]);
        ComputeDiffusionWeights(rooms[id]);
    }
    FindActiveCAs();
    ClearNavigableCAs();
    MetaRoomsChanged();
    RoomsChanged();
    DoorsChanged();
    return version < ArchiveVersion::Seams ||
           std::all_of(metaRooms.Order().begin(), metaRooms.Order().end(),
                       [&](int id) { return ValidateSeams(id); });
}

// Takes a room's properties over, and drops what refers to nothing any more.
void Map::AdoptRoom(Room& room) {
    AddCASlot(room);
    for (const auto& [ca, values] : room.loadedCAs)
        CASlot(room, ca) = values;
    room.loadedCAs = {};
    // The perimeter includes the length of each link, so that of a link to a gone room has to come
    // off: 500 with a lost link of 30 becomes 470. The pointers are still good here, because links
    // that were not taken stay in strays.
    for (const Link* link : room.links) {
        if (link && !(GetRoom(link->firstRoom) && GetRoom(link->secondRoom))) {
            room.perimeter -= link->length;
        }
    }
    room.links.clear();
    for (auto* ids : {&room.neighbours, &room.leftNeighbours, &room.rightNeighbours,
                      &room.neighboursAbove, &room.neighboursBelow}) {
        std::erase_if(*ids, [&](int id) { return !GetRoom(id); });
    }
}

// Where several rooms lie at a point, the order in the grid may decide. A cell that doesn't hold
// the rooms that belong there is not believed.
void Map::RestoreGridOrder(const Record& record) {
    // With another grid size, the same place would mean another cell. Equal counts also keep each
    // place within the grid, as places lie below cellCount.
    if (record.columns != grid.Columns() || record.rows != grid.Rows() ||
        record.cellCount != grid.Columns() * grid.Rows()) {
        return;
    }
    for (const auto& [place, ids] : record.cells) {
        const int column = place % grid.Columns();
        const int row = place / grid.Columns();
        std::vector<const Room*> stored;
        for (const int id : ids)
            stored.push_back(GetRoom(id));
        const std::vector<const Room*>& here = grid.RoomsIn(column, row);
        // Only the order is taken from the archive. If the grid has {A, B}, a stored {B, A}
        // replaces it, while {A, C} or a null from an unknown id leaves the cell as it is.
        if (stored != here &&
            std::is_permutation(stored.begin(), stored.end(), here.begin(), here.end())) {
            grid.Reorder(column, row, std::move(stored));
        }
    }
}

void Map::FindActiveCAs() {
    activeCAs.reset();
    for (int ca = 0; ca < caCount; ++ca) {
        // The rates of one CA lie next to each other, one for each type. Entries in cas make a CA
        // active too, so this has to run after the rooms are adopted.
        const auto ofTypes = rates.begin() + ca * roomTypeCount;
        const bool hasRates = std::any_of(ofTypes, ofTypes + roomTypeCount, [](const CARates& r) {
            return r.gain != 0 || r.loss != 0 || r.diffusion != 0;
        });
        if (hasRates || !cas[ca].empty()) activeCAs.set(static_cast<std::size_t>(ca));
    }
}
