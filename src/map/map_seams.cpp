/*
 * Joins the two side edges of a wrapping metaroom. FindSeamEdges cuts the edges into stretches,
 * and BuildSeams replaces what lies there by twin doors or walls, then renews the neighbour lists
 * that are derived from the doors. SetWraps switches the state and falls back to walls when seams
 * can't be built. The permeability of seams survives in seamRecords, which must be written before
 * the old doors are removed. ValidateSeams checks the outcome against doors, rooms and lists.
 */
#include <algorithm>
#include <cmath>
#include <map>

#include "map/map.h"
#include "map/map_geometry.h"

// Metarooms that wrap. For each stretch of height at which one room touches the right edge and
// another the left one, a pair of doors is made: one on each edge, with the same seam id. Whoever
// goes through one of them comes out of the other.

namespace {

// Serves for positions, heights and widths alike, so rooms may miss an edge or each other by this
// much.
constexpr float onTheEdge = 0.1f;

bool AreClose(float a, float b) {
    return std::abs(a - b) <= onTheEdge;
}

// The ends of all intervals, or nothing when two of them overlap.
std::optional<std::vector<float>> CollectEnds(std::vector<std::pair<float, float>> intervals) {
    std::vector<float> ends;
    std::sort(intervals.begin(), intervals.end());
    for (std::size_t i = 0; i < intervals.size(); ++i) {
        const auto [low, high] = intervals[i];
        // After sorting, a look at the predecessor is enough. 0 to 50 and 50 to 80 fit together, 0
        // to 50 and 40 to 80 don't.
        if (i > 0 && low < intervals[i - 1].second - onTheEdge) return std::nullopt;
        ends.push_back(low);
        ends.push_back(high);
    }
    return ends;
}

}  // namespace

// The rooms at both edges of a metaroom, each with the heights between which it touches the edge.
// The breaks are all those heights; between two of them, no room begins or ends.
struct Map::SeamEdges {
    struct EdgeRoom {
        Room* room;
        float top;
        float bottom;
    };
    std::vector<EdgeRoom> left;
    std::vector<EdgeRoom> right;
    std::vector<float> breaks;

    // Both ends count, so at a joint the first room in the list would win. BuildSeams asks for the
    // middle of a stretch to keep away from joints.
    static Room* FindAt(const std::vector<EdgeRoom>& edge, float y) {
        const auto found = std::find_if(edge.begin(), edge.end(), [y](const EdgeRoom& candidate) {
            return candidate.top <= y && y <= candidate.bottom;
        });
        return found == edge.end() ? nullptr : found->room;
    }
};

// False when rooms overlap there, so that a seam would be ambiguous. Takes one more room into
// account, if given.
bool Map::FindSeamEdges(const MetaRoom& metaRoom, Room* more, SeamEdges& edges) const {
    if (!IsPeriod(metaRoom.width)) return false;
    const auto add = [&](Room& room) {
        const auto touch = [&](std::vector<SeamEdges::EdgeRoom>& edge, float a, float b) {
            edge.push_back({&room, std::min(a, b), std::max(a, b)});
        };
        // Two separate tests, as a room as wide as the metaroom touches both edges and is then
        // joined to itself.
        if (AreClose(room.bounds.left, metaRoom.left)) {
            touch(edges.left, room.ceilingLeft.y, room.floorLeft.y);
        }
        if (AreClose(room.bounds.right, metaRoom.left + metaRoom.width)) {
            touch(edges.right, room.ceilingRight.y, room.floorRight.y);
        }
    };
    for (const int id : metaRoom.rooms)
        add(rooms[id]);
    // This room must not be in the metaroom's list yet, or it would overlap itself.
    if (more) add(*more);

    std::vector<float>& breaks = edges.breaks;
    // Overlaps are sought on each edge by itself, but the breaks go into one list. One room from 0
    // to 100 on the left and two on the right that meet at 40 give 0, 40, 100, so two seams.
    for (const auto* edge : {&edges.left, &edges.right}) {
        std::vector<std::pair<float, float>> intervals;
        for (const auto& touching : *edge)
            intervals.emplace_back(touching.top, touching.bottom);
        const auto ends = CollectEnds(std::move(intervals));
        if (!ends) return false;
        breaks.insert(breaks.end(), ends->begin(), ends->end());
    }
    std::sort(breaks.begin(), breaks.end());
    // Merges heights that nearly agree, such as 40 and 40.05, which would otherwise make a sliver
    // of a seam.
    breaks.erase(std::unique(breaks.begin(), breaks.end(), AreClose), breaks.end());
    return true;
}

// Only asks whether the rooms would still be unambiguous with one more; the edges found are thrown
// away.
bool Map::AllowsSeam(const MetaRoom& metaRoom, Room& more) const {
    SeamEdges edges;
    return FindSeamEdges(metaRoom, &more, edges);
}

// Replaces all that lies on the edges of a metaroom: by seams where both edges have a room, and by
// walls elsewhere, or everywhere. False, with nothing changed, when the rooms allow no seam.
bool Map::BuildSeams(MetaRoom& metaRoom, bool build) {
    SeamEdges edges;
    // Comes before any change, so a refusal here leaves the doors as they were.
    if (!FindSeamEdges(metaRoom, nullptr, edges)) return false;
    // Reads the seams that the next call removes, so the two can't trade places.
    RememberSeams(metaRoom);
    RemoveEdgeSegments(metaRoom);

    // One above the highest in the whole map, not just this metaroom, since ValidateSeams finds
    // twins by their id alone.
    int seamID = 0;
    for (const auto& door : doors)
        seamID = std::max(seamID, door->seamID + 1);
    const float left = metaRoom.left;
    const float right = metaRoom.left + metaRoom.width;
    for (std::size_t i = 1; i < edges.breaks.size(); ++i) {
        const float top = edges.breaks[i - 1];
        const float bottom = edges.breaks[i];
        // No room begins or ends within a stretch, so its middle speaks for all of it.
        const float middle = (top + bottom) / 2;
        Room* atLeft = SeamEdges::FindAt(edges.left, middle);
        Room* atRight = SeamEdges::FindAt(edges.right, middle);
        if (build && atLeft && atRight) {
            const int permeability = RecallSeam(metaRoom.id, atRight->id, atLeft->id, middle);
            // Twins share rooms, id and permeability and differ in place and offset. In a metaroom
            // from 0 to 1000, the right one stands at 1000 with offset -1000, the left one at 0
            // with +1000. Elsewhere, a negative offset is how the right twin is told.
            const auto addTwin = [&](Room& owner, float x, float offset) {
                Door& twin = AddDoor(Door::vertical);
                twin.kind = Door::door;
                twin.permeability = permeability;
                twin.firstRoom = atRight->id;
                twin.secondRoom = atLeft->id;
                twin.SetEnds({x, top}, {x, bottom});
                twin.seamID = seamID;
                twin.seamOffset = offset;
                owner.doors.push_back(&twin);
            };
            addTwin(*atRight, right, -metaRoom.width);
            addTwin(*atLeft, left, metaRoom.width);
            ++seamID;
            continue;
        }
        // Reached when only one edge has a room here, or when no seams are wanted. Where neither
        // has one, nothing is made.
        if (atLeft) AddWall(Door::vertical, -1, atLeft->id, {left, top}, {left, bottom});
        if (atRight) AddWall(Door::vertical, atRight->id, -1, {right, top}, {right, bottom});
    }
    DoorsChanged();
    // Reads the doors, so it must follow the loop that makes them.
    RebuildNeighbourLists(metaRoom);
    // A failure here comes after the change, unlike the one at the top. SetWraps answers it by
    // building walls.
    return !build || ValidateSeams(metaRoom.id);
}

// Seams come and go with every change of the rooms; how permeable they are stays.
void Map::RememberSeams(const MetaRoom& metaRoom) {
    std::vector<SeamRecord> records;
    for (const auto& door : doors) {
        // Only the right twin has a negative offset, so each seam is recorded once.
        const Room* room =
            door->IsSeam() && door->seamOffset < 0 ? GetRoom(door->firstRoom) : nullptr;
        if (room && room->metaRoomID == metaRoom.id) {
            records.push_back({door->firstRoom, door->secondRoom, door->extent.top,
                               door->extent.bottom, door->permeability});
        }
    }
    // Without seams the old records stay. So a metaroom that stops wrapping and later wraps again
    // gets its permeabilities back.
    if (!records.empty()) seamRecords[metaRoom.id] = std::move(records);
}

// Prefers the record of the same two rooms at this height. Failing that, the first record at this
// height serves, so a seam keeps its value when a room there is replaced; without either it is
// 100.
int Map::RecallSeam(int metaRoomID, int firstRoom, int secondRoom, float y) const {
    const auto records = seamRecords.find(metaRoomID);
    if (records == seamRecords.end()) return 100;
    const SeamRecord* answer = nullptr;
    for (const SeamRecord& record : records->second) {
        if (record.top > y || record.bottom < y) continue;
        if (record.firstRoom == firstRoom && record.secondRoom == secondRoom) {
            return record.permeability;
        }
        if (!answer) answer = &record;
    }
    return answer ? answer->permeability : 100;
}

// Seams go wherever they stand, other upright segments only when both their ends are on an edge.
// Floors and ceilings that merely reach the edge stay.
void Map::RemoveEdgeSegments(const MetaRoom& metaRoom) {
    const float right = metaRoom.left + metaRoom.width;
    const auto isOnEdge = [&](const Door* door, float x) {
        return AreClose(door->start.x, x) && AreClose(door->end.x, x);
    };
    for (const int id : metaRoom.rooms) {
        std::erase_if(rooms[id].doors, [&](Door* door) {
            if (door->orientation != Door::vertical ||
                !(door->IsSeam() || isOnEdge(door, metaRoom.left) || isOnEdge(door, right))) {
                return false;
            }
            // Marks the door for DeleteDoors, which runs only after the rooms have dropped their
            // pointers to it.
            door->kind = Door::none;
            return true;
        });
    }
    DeleteDoors();
}

// Derives all lists of neighbours from the doors, so the doors of each room must be complete by
// now.
void Map::RebuildNeighbourLists(const MetaRoom& metaRoom) {
    const auto addOnce = [](std::vector<int>& list, int id) {
        if (std::find(list.begin(), list.end(), id) == list.end()) list.push_back(id);
    };
    for (const int id : metaRoom.rooms) {
        Room& room = rooms[id];
        for (auto* list : {&room.neighbours, &room.leftNeighbours, &room.rightNeighbours,
                           &room.neighboursAbove, &room.neighboursBelow}) {
            list->clear();
        }
        for (const Door* door : room.doors) {
            if (door->IsWall()) continue;
            const int other = door->OtherRoom(id);
            // The first room lies to the left of an upright door and above a level one. For a seam
            // the offset decides, because a room joined to itself is the first room of both twins,
            // and would otherwise never become its own left neighbour.
            const bool isFirst = door->IsSeam() ? door->seamOffset < 0 : door->firstRoom == id;
            addOnce(room.neighbours, other);
            if (door->orientation == Door::horizontal) {
                addOnce(isFirst ? room.neighboursBelow : room.neighboursAbove, other);
            } else {
                addOnce(isFirst ? room.rightNeighbours : room.leftNeighbours, other);
            }
        }
    }
    // A second pass, so that these steps run only when the lists of the whole metaroom are
    // renewed.
    for (const int id : metaRoom.rooms) {
        rooms[id].CollectSegments();
        UpdateFloorNeighbours(rooms[id]);
        ComputeDiffusionWeights(rooms[id]);
    }
    RoomsChanged();
}

bool Map::SetWraps(int metaRoomID, bool wraps) {
    MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    if (!metaRoom) return false;
    // Nothing is rebuilt when the state stays the same, but existing seams are still checked.
    if (metaRoom->wraps == wraps) return !wraps || ValidateSeams(metaRoomID);
    // Must be set before building: ValidateSeams accepts a metaroom that doesn't wrap without
    // looking at its seams.
    metaRoom->wraps = wraps;
    const bool done = BuildSeams(*metaRoom, wraps);
    if (!done && wraps) {
        metaRoom->wraps = false;
        // Clears away seams that were built but failed the check. If the rooms overlap at an edge,
        // this call refuses as well and the doors stay untouched.
        BuildSeams(*metaRoom, false);
    }
    MetaRoomsChanged();
    return done;
}

// Whether every seam of a metaroom still joins two of its rooms, as only a damaged archive lets
// fail.
bool Map::ValidateSeams(int metaRoomID) const {
    const MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    if (!metaRoom) return false;
    if (!metaRoom->wraps) return true;

    // The count reveals a third door with the same id, which the two pointers alone would hide.
    struct Twins {
        const Door* right = nullptr;
        const Door* left = nullptr;
        int count = 0;
    };
    std::map<int, Twins> seams;
    for (const int id : metaRoom->rooms) {
        for (const Door* door : rooms[id].doors) {
            // Only creates the entry. The twins are then sought among all doors of the map, so one
            // that is missing from its room's list is found too.
            if (door->IsSeam()) seams[door->seamID];
        }
    }
    for (const auto& door : doors) {
        const auto seam = seams.find(door->seamID);
        if (seam == seams.end()) continue;
        (door->seamOffset < 0 ? seam->second.right : seam->second.left) = door.get();
        ++seam->second.count;
    }
    const auto holdsOnce = [](const std::vector<Door*>& list, const Door* door) {
        return std::count(list.begin(), list.end(), door) == 1;
    };
    const auto holds = [](const std::vector<int>& list, int id) {
        return std::find(list.begin(), list.end(), id) != list.end();
    };
    // A wrapping metaroom without a single seam passes.
    return std::all_of(seams.begin(), seams.end(), [&](const auto& seam) {
        const auto [right, left, count] = seam.second;
        if (count != 2 || !right || !left) return false;
        // Both twins must name the same rooms in the same order, so the right one's rooms serve
        // for both. Their offsets must fit the present width, so seams from before a change of
        // width fail.
        const Room* first = GetRoom(right->firstRoom);
        const Room* second = GetRoom(right->secondRoom);
        if (!first || !second || first->metaRoomID != metaRoomID ||
            second->metaRoomID != metaRoomID || left->firstRoom != first->id ||
            left->secondRoom != second->id || left->permeability != right->permeability ||
            !AreClose(right->seamOffset, -metaRoom->width) ||
            !AreClose(left->seamOffset, metaRoom->width)) {
            return false;
        }
        // Moves the right end of one floor across the seam and compares exactly: in a width of
        // 1000, (1000, 80) must meet (0, 80). Only then must the twins also be the floor doors of
        // their rooms.
        const bool floorsMeet =
            second->floorLeft ==
            Vector2{first->floorRight.x + right->seamOffset, first->floorRight.y};
        // Each twin belongs to the room on its own edge only, and must be listed there exactly
        // once as a door and once as a piece of the wall.
        return holdsOnce(first->doors, right) && holdsOnce(second->doors, left) &&
               holdsOnce(first->rightWallSegments, right) &&
               holdsOnce(second->leftWallSegments, left) &&
               holds(first->rightNeighbours, second->id) &&
               holds(second->leftNeighbours, first->id) &&
               (!floorsMeet || (first->rightFloorDoor == right && second->leftFloorDoor == left));
    });
}
