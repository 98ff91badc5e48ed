/*
 * Keeps walls, doors, links and the values derived from them in step while the set of rooms
 * changes. AddRoom lays each side of the new room along the facing walls nearby, where DeriveDoors
 * splits those walls and turns the common parts into doors. RemoveRoom goes the other way and
 * closes its doors to walls of the neighbours. Both then refresh the rooms around, and call
 * BuildSeams where the meta room wraps. The rest looks up and changes doors and links between two
 * rooms, and recomputes the diffusion weights of both.
 */
#include <algorithm>
#include <array>
#include <limits>

#include "map/map.h"

// Adds and removes rooms, and finds the doors between them.

namespace {

// Old walls may lie a little outside the bounds of their room, where doors took over the edge of a
// neighbour a pixel off.
constexpr float wallDrift = 16;

bool AreNear(const Box& a, const Box& b) {
    return a.left <= b.right + wallDrift && b.left <= a.right + wallDrift &&
           a.top <= b.bottom + wallDrift && b.top <= a.bottom + wallDrift;
}

// All that a room covers, even if its ceiling lies below its floor.
Box Hull(const Room& room) {
    const std::array ys{room.ceilingLeft.y, room.ceilingRight.y, room.floorLeft.y,
                        room.floorRight.y};
    const auto [top, bottom] = std::minmax_element(ys.begin(), ys.end());
    return {std::min(room.bounds.left, room.bounds.right), *top,
            std::max(room.bounds.left, room.bounds.right), *bottom};
}

// Whether p lies on the segment, or up to a pixel above or below its line.
bool LiesOn(Vector2 p, Vector2 a, Vector2 b) {
    // An upright segment has no slope to divide by, so it is handled apart and wants the exact x.
    // From (0, 0) to (100, 50) the line is at 25 for x = 50, so y = 26 lies on it and 27 does not.
    if (a.x == b.x) return p.x == a.x && p.y >= std::min(a.y, b.y) && p.y <= std::max(a.y, b.y);
    return p.x >= std::min(a.x, b.x) && p.x <= std::max(a.x, b.x) &&
           std::abs((p.x - a.x) * (b.y - a.y) / (b.x - a.x) + a.y - p.y) <= 1;
}

struct Piece {
    Vector2 start;
    Vector2 end;
    bool shared;
};

// How an old wall from s to e divides where a new side from a to b runs along it, in order.
std::vector<Piece> DivideWall(Vector2 s, Vector2 e, Vector2 a, Vector2 b) {
    // The shared part starts at a if a lies on the wall, otherwise at s, and ends in the same way
    // at b or e. A wall from y = 0 to 200 beside a new side from 50 to 120 gives 0-50 unshared,
    // 50-120 shared and 120-200 unshared. A side from 150 to 300 gives 0-150 unshared and 150-200
    // shared.
    const bool startsAtA = s == a;
    const bool holdsA = !startsAtA && LiesOn(a, s, e);
    if (!startsAtA && !holdsA && !LiesOn(s, a, b)) return {};
    const Vector2 start = holdsA ? a : s;
    const bool holdsB = e != b && LiesOn(b, s, e);
    if (e != b && !holdsB && !LiesOn(e, a, b)) return {};
    const Vector2 end = holdsB ? b : e;
    // Rooms that touch at a corner share nothing.
    if (s.x == e.x ? end.y <= start.y : end.x <= start.x) return {};

    std::vector<Piece> pieces;
    if (holdsA) pieces.push_back({s, a, false});
    pieces.push_back({start, end, true});
    if (holdsB) pieces.push_back({b, e, false});
    return pieces;
}

void EraseOne(std::vector<int>& list, int id) {
    const auto found = std::find(list.begin(), list.end(), id);
    if (found != list.end()) list.erase(found);
}

}  // namespace

Door& Map::AddDoor(Door::Orientation orientation) {
    // The map owns the door, and rooms keep plain pointers to it. These stay good when doors
    // grows, because only the unique_ptr moves. The kind is left to the caller.
    doors.push_back(std::make_unique<Door>());
    doors.back()->orientation = orientation;
    return *doors.back();
}

Door& Map::AddWall(Door::Orientation orientation, int firstRoom, int secondRoom, Vector2 start,
                   Vector2 end) {
    Door& wall = AddDoor(orientation);
    wall.kind = Door::wall;
    wall.firstRoom = firstRoom;
    wall.secondRoom = secondRoom;
    wall.SetEnds(start, end);
    rooms[firstRoom >= 0 ? firstRoom : secondRoom].doors.push_back(&wall);
    return wall;
}

// Makes doors where a side of a new room runs along facing walls of other rooms, and walls of the
// rest of it.
void Map::DeriveDoors(Room& room, Side side, Vector2 a, Vector2 b, const std::vector<Room*>& near) {
    const bool upright = side == Side::leftWall || side == Side::rightWall;
    const auto orientation = upright ? Door::vertical : Door::horizontal;
    // The first room of a door lies to its left or above it, the second to its right or below. The
    // new room is therefore the second at its left wall and ceiling, and the pointers to members
    // let one body serve all four sides.
    const bool isSecond = side == Side::leftWall || side == Side::ceiling;
    const auto owner = isSecond ? &Door::secondRoom : &Door::firstRoom;
    const auto other = isSecond ? &Door::firstRoom : &Door::secondRoom;
    struct Lists {
        std::vector<int> Room::*ofRoom;
        std::vector<int> Room::*ofNeighbour;
    };
    static constexpr std::array<Lists, 4> lists{{{&Room::leftNeighbours, &Room::rightNeighbours},
                                                 {&Room::rightNeighbours, &Room::leftNeighbours},
                                                 {&Room::neighboursAbove, &Room::neighboursBelow},
                                                 {&Room::neighboursBelow, &Room::neighboursAbove}}};
    const Lists& neighbourLists = lists[static_cast<std::size_t>(side)];
    const auto along = [upright](Vector2 point) { return upright ? point.y : point.x; };

    std::vector<Piece> shared;
    for (Room* neighbour : near) {
        // A copy, because new pieces are added to the list of the neighbour while its walls are
        // gone through.
        const std::vector<Door*> oldDoors = neighbour->doors;
        for (Door* wall : oldDoors) {
            // Only a wall that the neighbour holds from the opposite side can face the new one:
            // for a new left wall, that is a right wall of the neighbour.
            if (!wall->IsWall() || wall->orientation != orientation ||
                wall->*other != neighbour->id) {
                continue;
            }
            Door* segment = wall;  // the first piece stays the old wall, the others are new
            for (const Piece& piece : DivideWall(wall->start, wall->end, a, b)) {
                if (!segment) {
                    segment = &AddDoor(orientation);
                    segment->kind = Door::wall;
                    segment->*other = neighbour->id;
                    neighbour->doors.push_back(segment);
                }
                segment->SetEnds(piece.start, piece.end);
                if (piece.shared) {
                    segment->kind = Door::door;
                    segment->permeability = 100;
                    segment->*owner = room.id;
                    room.doors.push_back(segment);
                    // One entry for each shared piece, even for the same neighbour. RemoveRoom
                    // counts on this when it takes out one entry for each door.
                    room.neighbours.push_back(neighbour->id);
                    (room.*neighbourLists.ofRoom).push_back(neighbour->id);
                    neighbour->neighbours.push_back(room.id);
                    (neighbour->*neighbourLists.ofNeighbour).push_back(room.id);
                    shared.push_back(piece);
                }
                segment = nullptr;
            }
        }
    }

    // The pieces came in the order of the neighbours, but the gaps between them can only be found
    // in order along the side.
    std::stable_sort(shared.begin(), shared.end(), [&](const Piece& x, const Piece& y) {
        return along(x.start) < along(y.start);
    });
    const auto addWall = [&](Vector2 start, Vector2 end) {
        AddWall(orientation, isSecond ? -1 : room.id, isSecond ? room.id : -1, start, end);
    };
    if (shared.empty()) {
        if (a != b) addWall(a, b);
        return;
    }
    // The point up to which the side has its doors and walls. Each gap before the next piece
    // becomes a wall: a side from 0 to 100 with doors at 20-40 and 60-100 gets walls at 0-20 and
    // 40-60.
    Vector2 covered = a;
    const auto closeUpTo = [&](Vector2 end) {
        if (along(end) > along(covered)) addWall(covered, end);
    };
    for (const Piece& piece : shared) {
        closeUpTo(piece.start);
        // Where old rooms overlap, so do their pieces.
        if (along(piece.end) > along(covered)) covered = piece.end;
    }
    closeUpTo(b);
}

// In the order in which they came, which decides that of the doors.
std::vector<Room*> Map::FindRoomsNear(const Room& room, const MetaRoom& metaRoom) const {
    const Box hull = Hull(room);
    std::vector<Room*> near;
    if (grid.HoldsWholeRooms()) {
        std::vector<const Room*> found;
        grid.Collect({hull.left - wallDrift, hull.top - wallDrift, hull.right + wallDrift,
                      hull.bottom + wallDrift},
                     ++lastStamp, found);
        for (const Room* other : found) {
            if (other->metaRoomID == metaRoom.id) near.push_back(&rooms[other->id]);
        }
        std::ranges::sort(near, {}, &Room::number);
    } else {
        for (const int id : metaRoom.rooms)
            near.push_back(&rooms[id]);
    }
    std::erase_if(near, [&](const Room* other) { return !AreNear(hull, Hull(*other)); });
    return near;
}

int Map::AddRoom(int metaRoomID, int xLeft, int xRight, int yLeftCeiling, int yRightCeiling,
                 int yLeftFloor, int yRightFloor) {
    MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    const int id = rooms.FirstFreeID(roomIDBase);
    if (!metaRoom || id >= maxRooms) return -1;
    auto added = std::make_unique<Room>();
    added->id = id;
    added->metaRoomID = metaRoomID;
    added->SetShape(xLeft, xRight, yLeftCeiling, yRightCeiling, yLeftFloor, yRightFloor);
    if (!grid.CanHold(added->bounds)) return -1;
    if (metaRoom->wraps && !AllowsSeam(*metaRoom, *added)) return -1;

    // Gathered before the room enters the map, so that it can't be found as its own neighbour. The
    // checks above come before the room is added, so a refusal there has nothing to undo.
    const std::vector<Room*> near = FindRoomsNear(*added, *metaRoom);
    Room& room = *added;
    rooms.Add(std::move(added));
    metaRoom->rooms.push_back(id);
    DeriveDoors(room, Side::leftWall, room.ceilingLeft, room.floorLeft, near);
    DeriveDoors(room, Side::rightWall, room.ceilingRight, room.floorRight, near);
    DeriveDoors(room, Side::ceiling, room.ceilingLeft, room.ceilingRight, near);
    DeriveDoors(room, Side::floor, room.floorLeft, room.floorRight, near);
    grid.Add(room);
    AddCASlot(room);

    ComputeDiffusionWeights(room);
    UpdateFloorNeighbours(room);
    room.CollectSegments();
    UpdateNeighboursOf(room);
    RoomsChanged();
    DoorsChanged();
    // By now the room is part of the map, so if the seams fail it has to be removed in full.
    if (metaRoom->wraps && !BuildSeams(*metaRoom, true)) {
        RemoveRoom(id);
        return -1;
    }
    return id;
}

// After the boundary of a room changed, the facing sides of its neighbours did too.
void Map::UpdateNeighboursOf(const Room& room) {
    // The flag beside is for the rooms to the left and right. Floor neighbours lie beyond upright
    // doors, so those of a room above or below are not affected.
    const auto update = [&](const std::vector<int>& ids, void (Room::*collect)(), bool beside) {
        for (const int id : ids) {
            Room& neighbour = rooms[id];
            if (beside) UpdateFloorNeighbours(neighbour);
            (neighbour.*collect)();
            ComputeDiffusionWeights(neighbour);
        }
    };
    update(room.neighboursAbove, &Room::CollectFloorSegments, false);
    update(room.neighboursBelow, &Room::CollectCeilingSegments, false);
    update(room.leftNeighbours, &Room::CollectRightWallSegments, true);
    update(room.rightNeighbours, &Room::CollectLeftWallSegments, true);
}

// The neighbour at an end of the floor is the room beyond the lowest door in that wall.
void Map::UpdateFloorNeighbours(Room& room) {
    room.leftFloorDoor = room.rightFloorDoor = nullptr;
    room.leftFloorNeighbour = room.rightFloorNeighbour = -1;
    // y grows downwards, so the lowest door is the one with the greatest start: of doors at 100
    // and 180, the one at 180 wins.
    float bestLeft = std::numeric_limits<float>::lowest();
    float bestRight = bestLeft;
    for (Door* door : room.doors) {
        if (door->orientation != Door::vertical || door->IsWall()) continue;
        const Room& other = rooms[door->OtherRoom(room.id)];
        const float start = door->start.y;
        const float offset = door->seamOffset;
        // The first room of an ordinary door has it in its right wall. For a seam the offset
        // decides: a negative one leads from the right end back to the left, as from x = 1000 to 0
        // with an offset of -1000.
        if (door->IsSeam() ? offset < 0 : door->firstRoom == room.id) {
            if (start > bestRight) {
                bestRight = start;
                room.rightFloorNeighbour = other.id;
            }
            // The two floors have to meet in the same point here, so a step between them leaves a
            // floor neighbour without a floor door.
            if (other.floorLeft == Vector2{room.floorRight.x + offset, room.floorRight.y}) {
                room.rightFloorDoor = door;
            }
        } else {
            if (start > bestLeft) {
                bestLeft = start;
                room.leftFloorNeighbour = other.id;
            }
            if (other.floorRight == Vector2{room.floorLeft.x + offset, room.floorLeft.y}) {
                room.leftFloorDoor = door;
            }
        }
    }
}

// Deletes the doors and walls that were given up by taking their kind away.
void Map::DeleteDoors() {
    const auto isGone = [](const auto& door) { return door->kind == Door::none; };
    // This list comes first, as its pointers to doors can't be followed once the doors are
    // deleted.
    std::erase_if(carriedObjects, [&](const PersistentObject* object) {
        const auto* door = dynamic_cast<const Door*>(object);
        return door && isGone(door);
    });
    std::erase_if(doors, isGone);
    DoorsChanged();
}

// A door to a room that goes becomes a wall again, one with the walls above and below it. In a room
// without width, those of the other side lie there too.
void Map::CloseDoor(Door& door, Room& owner) {
    (door.firstRoom == owner.id ? door.secondRoom : door.firstRoom) = -1;
    door.kind = Door::wall;
    door.permeability = 0;
    // Undoes what DivideWall did: walls at 0-50 and 120-200 and the door at 50-120 become one wall
    // from 0 to 200. Merged walls leave the list of the owner here and are marked for DeleteDoors.
    // The ends grow on the way, so a later wall can join what was merged before.
    std::erase_if(owner.doors, [&](Door* other) {
        if (other == &door || !other->IsWall() || other->orientation != door.orientation ||
            other->firstRoom != door.firstRoom) {
            return false;
        }
        const bool before = other->end == door.start;
        const bool behind = other->start == door.end;
        if (before) door.start = other->start;
        if (behind) door.end = other->end;
        if (before || behind) other->kind = Door::none;
        return before || behind;
    });
    door.SetEnds(door.start, door.end);
}

bool Map::RemoveRoom(int id) {
    Room* room = GetRoom(id);
    if (!room) return false;
    MetaRoom& metaRoom = metaRooms[room->metaRoomID];
    if (metaRoom.wraps) BuildSeams(metaRoom, false);

    while (!room->links.empty())
        RemoveLink(*room->links.back());
    for (Door* door : room->doors) {
        if (door->IsWall()) {
            door->kind = Door::none;
            continue;
        }
        Room& other = rooms[door->OtherRoom(id)];
        CloseDoor(*door, other);
        EraseOne(other.neighbours, id);
        // The search stops at the first of the four lists that had the id, which matches one door.
        // Rooms with two doors between them lose one entry on each pass.
        for (auto list : {&Room::leftNeighbours, &Room::rightNeighbours, &Room::neighboursAbove,
                          &Room::neighboursBelow}) {
            const std::size_t before = (other.*list).size();
            EraseOne(other.*list, id);
            if ((other.*list).size() < before) break;
        }
    }
    DeleteDoors();
    // Needs the neighbour lists of the room, so it runs while the room still exists. The room's
    // own list of doors must not be followed any more, as DeleteDoors has freed its walls.
    UpdateNeighboursOf(*room);

    grid.Remove(*room);
    RemoveCASlot(*room);
    std::erase(metaRoom.rooms, id);
    rooms.Remove(id);
    RoomsChanged();
    // False means that the seams failed; the room is gone all the same.
    return !metaRoom.wraps || BuildSeams(metaRoom, true);
}

// Doors and links between two rooms

const Door* Map::FindDoor(int roomA, int roomB) const {
    const Room* room = GetRoom(roomA);
    if (!room) return nullptr;
    const auto found = std::find_if(room->doors.begin(), room->doors.end(),
                                    [&](const Door* door) { return door->Joins(roomA, roomB); });
    return found == room->doors.end() ? nullptr : *found;
}

int Map::GetDoorPermeability(int roomA, int roomB) const {
    const Door* door = FindDoor(roomA, roomB);
    return door ? door->permeability : -1;
}

bool Map::SetDoorPermeability(int roomA, int roomB, int permeability) {
    const Door* door = FindDoor(roomA, roomB);
    if (!door || permeability < 0 || permeability > 100) return false;
    const int seamID = door->seamID;
    // The doors of a seam may stand in the lists of either room, so both are searched. The test
    // for seamID >= 0 keeps other doors from matching by a shared negative id.
    for (const int id : {roomA, roomB}) {
        for (Door* candidate : rooms[id].doors) {
            // Both ends of a seam open and close together.
            if (candidate == door || (seamID >= 0 && candidate->seamID == seamID)) {
                candidate->permeability = permeability;
            }
        }
    }
    ComputeDiffusionWeights(rooms[roomA]);
    ComputeDiffusionWeights(rooms[roomB]);
    routeCache.Clear();
    return true;
}

Link* Map::FindLink(int roomA, int roomB) const {
    const Room* room = GetRoom(roomA);
    if (!room) return nullptr;
    const auto found = std::find_if(room->links.begin(), room->links.end(),
                                    [&](const Link* link) { return link->Joins(roomA, roomB); });
    return found == room->links.end() ? nullptr : *found;
}

int Map::GetLinkStrength(int roomA, int roomB) const {
    if (!GetRoom(roomA) || !GetRoom(roomB)) return -1;
    const Link* link = FindLink(roomA, roomB);
    // 0 can stand for no link, because SetLink removes a link instead of giving it strength 0. A
    // missing room gives -1.
    return link ? link->strength : 0;
}

bool Map::SetLink(int roomA, int roomB, int strength) {
    Room* a = GetRoom(roomA);
    Room* b = GetRoom(roomB);
    if (!a || !b || a == b || strength < 0 || strength > 100) return false;
    Link* link = FindLink(roomA, roomB);
    if (strength == 0) {
        if (link) RemoveLink(*link);
        return true;
    }
    if (!link) {
        const auto height = [](const Room& room) {
            return (room.floorLeft.y - room.ceilingLeft.y) +
                   (room.floorRight.y - room.ceilingRight.y);
        };
        links.push_back(std::make_unique<Link>());
        link = links.back().get();
        link->firstRoom = roomA;
        link->secondRoom = roomB;
        // The mean of the four side heights: sides of 100 and 120 in one room and 80 and 100 in
        // the other give 400 * 0.25 = 100. RemoveLink takes the stored length off the perimeters
        // again, so it must not change while the link exists.
        link->length = (height(*a) + height(*b)) * 0.25f;
        for (Room* room : {a, b}) {
            room->links.push_back(link);
            room->perimeter += link->length;
        }
    }
    link->strength = strength;
    ComputeDiffusionWeights(*a);
    ComputeDiffusionWeights(*b);
    return true;
}

void Map::RemoveLink(Link& link) {
    // The rooms are looked up first, because the link itself is deleted before their weights are
    // computed.
    const std::array ends{&rooms[link.firstRoom], &rooms[link.secondRoom]};
    for (Room* room : ends) {
        room->perimeter -= link.length;
        std::erase(room->links, &link);
    }
    std::erase_if(links, [&](const auto& candidate) { return candidate.get() == &link; });
    for (Room* room : ends)
        ComputeDiffusionWeights(*room);
}
