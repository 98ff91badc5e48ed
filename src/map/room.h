#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <utility>
#include <vector>

#include "foundation/geometry.h"
#include "foundation/record.h"

class Map;

// A property of one room: heat, light, the smell of food. There are 256 of them in every room,
// and the map keeps them, one property of all rooms side by side.
struct RoomCA {
    float value = 0;
    float previous = 0;
    float beforePrevious = 0;
    float emission = 0;  // what agents have given since the last update

    friend bool operator==(const RoomCA&, const RoomCA&) = default;
};

// A straight piece of the boundary of a room. With a room on one side only it is a wall, shared by
// two rooms it is a door. Every boundary is covered by its pieces without gaps, top to bottom and
// left to right. The map owns it; each room that it names lists it.
class Door : public PersistentObject {
public:
    enum Orientation { vertical = 0, horizontal = 1 };
    enum Kind { none = 0, wall = 1, door = 2 };

    int orientation = vertical;
    int permeability = 0;  // 0 to 100; stops whoever has a higher one
    int kind = none;
    int firstRoom = -1;   // on the left or upper side; of a seam, the room at the right edge
    int secondRoom = -1;  // on the right or lower side
    Vector2 start;        // the upper or left end
    Vector2 end;
    Vector2 direction;  // end - start
    float length = 0;
    Box extent;
    float firstWeight = 0;  // share of the first room's properties that flows through
    float secondWeight = 0;
    // A metaroom that wraps continues at its other edge through pairs of doors, one on each edge.
    int seamID = -1;
    float seamOffset = 0;  // added to x by going through: below 0 on the right edge

    void SetEnds(Vector2 newStart, Vector2 newEnd);
    bool IsWall() const { return kind != door; }
    bool IsSeam() const { return seamID >= 0; }
    bool Joins(int a, int b) const {
        return kind == door &&
               ((firstRoom == a && secondRoom == b) || (firstRoom == b && secondRoom == a));
    }
    int OtherRoom(int room) const { return firstRoom == room ? secondRoom : firstRoom; }

    PERSISTENT_MEMBERS(Door)
};

// Lets the properties of two rooms mix that share no door. Movement, rays and routes ignore it.
class Link : public PersistentObject {
public:
    int firstRoom = -1;
    int secondRoom = -1;
    int strength = 0;  // 0 to 100
    float length = 0;  // counts in the perimeter of both rooms
    float firstWeight = 0;
    float secondWeight = 0;

    bool Joins(int a, int b) const {
        return (firstRoom == a && secondRoom == b) || (firstRoom == b && secondRoom == a);
    }
    int OtherRoom(int room) const { return firstRoom == room ? secondRoom : firstRoom; }

    PERSISTENT_MEMBERS(Link)
};

// A room: its side walls are vertical, its floor and its ceiling straight, but they may slope.
// Everything here is kept by the map; outside it, only the music is for writing.
class Room : public PersistentObject {
public:
    int id = -1;
    int metaRoomID = -1;
    int type = 0;  // 0 to 255: chooses the rates of its properties

    // Shape
    Box bounds;
    // Between which heights the pieces of the ceiling lie, and those of the floor: what is far from
    // both needs no closer look.
    float ceilingTop = 0, ceilingBottom = 0, floorTop = 0, floorBottom = 0;
    Vector2 floorLeft, floorRight, floorVector;
    Vector2 ceilingLeft, ceilingRight, ceilingVector;
    Vector2 centre;

    std::string music;

    // Boundary: all pieces in the order in which they came, and the same by side.
    std::vector<Door*> doors;
    std::vector<Door*> floorSegments, ceilingSegments, leftWallSegments, rightWallSegments;
    int lowestDoorPermeability = std::numeric_limits<int>::max();

    // Rooms beyond the doors, one entry for each door.
    std::vector<int> leftNeighbours, rightNeighbours, neighboursAbove, neighboursBelow;
    std::vector<int> neighbours;
    // Where one gets by walking on over the end of the floor, and the door there when the floor
    // goes on without a step.
    int leftFloorNeighbour = -1;
    int rightFloorNeighbour = -1;
    Door* leftFloorDoor = nullptr;
    Door* rightFloorDoor = nullptr;

    // Properties
    float totalFlowWeight = 0;
    float perimeter = 0;  // of the room, and of its links
    std::vector<Link*> links;

    // Heights of the floor and ceiling lines at x, beyond the room's ends too.
    float FloorAt(float x) const;
    float CeilingAt(float x) const;

    PERSISTENT_MEMBERS(Room)

private:
    friend class Map;
    friend class RoomGrid;

    void SetShape(int xLeft, int xRight, int yLeftCeiling, int yRightCeiling, int yLeftFloor,
                  int yRightFloor);
    template <class Record>
    void DescribeProperties(Record& record);
    void CollectSegments();
    void CollectFloorSegments();
    void CollectCeilingSegments();
    void CollectLeftWallSegments();
    void CollectRightWallSegments();

    const Map* map = nullptr;
    int slot = -1;             // its place in the map's tables of properties
    std::uint64_t number = 0;  // unlike the id, no other room ever gets it
    // The last search that met this room. Searches count up, so nothing needs to be cleared.
    mutable std::uint64_t visited = 0;
    // Properties read from an archive, until the map takes them over: index and values.
    std::vector<std::pair<int, RoomCA>> loadedCAs;
};
