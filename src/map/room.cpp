/*
 * Builds the geometry of doors and rooms, sorts a room's doors into floor, ceiling and walls, and
 * describes doors, links and rooms for the archive. SetEnds and SetShape derive the lengths,
 * vectors and boxes from plain coordinates. CollectSegments relies on a room's doors, with their
 * orientation and room ids, being in place, so it has to run again when those change. One Describe
 * serves both reading and writing, which makes the order of its calls the layout of the record.
 */
#include "map/room.h"

#include <algorithm>
#include <array>
#include <limits>

#include "foundation/record.h"
#include "map/map.h"

namespace {

// Follows the endless line, so an x outside the segment gets an answer too. From (0, 100) along
// (50, 10), x 25 gives 105.
float HeightOnLine(Vector2 start, Vector2 vector, float x) {
    return vector.y == 0 ? start.y : start.y + (x - start.x) * (vector.y / vector.x);
}

template <class Record>
void DescribeBox(Record& r, Box& box) {
    for (float* side : {&box.left, &box.top, &box.right, &box.bottom})
        r.Float(*side);
}

// The heights between which all of a floor or ceiling lies; none at all without one.
void MeasureHeights(const std::vector<Door*>& segments, float& top, float& bottom) {
    top = std::numeric_limits<float>::max();
    bottom = std::numeric_limits<float>::lowest();
    for (const Door* segment : segments) {
        top = std::min(top, segment->extent.top);
        bottom = std::max(bottom, segment->extent.bottom);
    }
}

}  // namespace

// Keeps direction, length and extent in step with the ends. The extent takes its left from start
// and its right from end without sorting them, so start must not lie to the right of end.
void Door::SetEnds(Vector2 newStart, Vector2 newEnd) {
    start = newStart;
    end = newEnd;
    direction = end - start;
    length = direction.Length();
    extent = {start.x, std::min(start.y, end.y), end.x, std::max(start.y, end.y)};
}

template <class Record>
void Door::Describe(Record& r) {
    r.Int(orientation);
    r.Int(permeability);
    r.Int(kind);
    r.Int(firstRoom);
    r.Int(secondRoom);
    DescribePoint(r, start);
    DescribePoint(r, end);
    // Derived values are stored too and are not worked out again on reading.
    DescribePoint(r, direction);
    r.Float(length);
    DescribeBox(r, extent);
    r.Float(firstWeight);
    r.Float(secondWeight);
    r.Since(ArchiveVersion::Seams).Int(seamID);
    r.Since(ArchiveVersion::Seams).Float(seamOffset);
}
PERSISTENT_RECORD(Door)

template <class Record>
void Link::Describe(Record& r) {
    r.Int(firstRoom);
    r.Int(secondRoom);
    r.Int(strength);
    r.Float(length);
    r.Float(firstWeight);
    r.Float(secondWeight);
}
PERSISTENT_RECORD(Link)

void Room::SetShape(int xLeft, int xRight, int yLeftCeiling, int yRightCeiling, int yLeftFloor,
                    int yRightFloor) {
    const auto left = static_cast<float>(xLeft);
    const auto right = static_cast<float>(xRight);
    ceilingLeft = {left, static_cast<float>(yLeftCeiling)};
    ceilingRight = {right, static_cast<float>(yRightCeiling)};
    floorLeft = {left, static_cast<float>(yLeftFloor)};
    floorRight = {right, static_cast<float>(yRightFloor)};
    ceilingVector = ceilingRight - ceilingLeft;
    floorVector = floorRight - floorLeft;
    centre = {(left + right) * 0.5f,
              (ceilingLeft.y + ceilingRight.y + floorLeft.y + floorRight.y) * 0.25f};
    bounds = {left, std::min(ceilingLeft.y, ceilingRight.y), right,
              std::max(floorLeft.y, floorRight.y)};
    // Heights grow downwards, so floor minus ceiling is the length of a side. A room 100 wide with
    // its ceiling at 0 and its floor at 50 gets 100 + 100 + 50 + 50 = 300, and its centre is (50,
    // 25).
    perimeter = floorVector.Length() + ceilingVector.Length() + (floorLeft.y - ceilingLeft.y) +
                (floorRight.y - ceilingRight.y);
}

float Room::FloorAt(float x) const {
    return HeightOnLine(floorLeft, floorVector, x);
}

float Room::CeilingAt(float x) const {
    return HeightOnLine(ceilingLeft, ceilingVector, x);
}

// A horizontal door has the room above it as firstRoom and the one below as secondRoom, so the
// same door is floor to one and ceiling to the other.
void Room::CollectFloorSegments() {
    floorSegments.clear();
    for (Door* door : doors) {
        if (door->orientation == Door::horizontal && door->firstRoom == id) {
            floorSegments.push_back(door);
        }
    }
    MeasureHeights(floorSegments, floorTop, floorBottom);
}

void Room::CollectCeilingSegments() {
    ceilingSegments.clear();
    for (Door* door : doors) {
        if (door->orientation == Door::horizontal && door->secondRoom == id) {
            ceilingSegments.push_back(door);
        }
    }
    MeasureHeights(ceilingSegments, ceilingTop, ceilingBottom);
}

// An upright door names the room on its left first, which makes it the left wall of its second
// room. A seam goes by the sign of seamOffset instead: positive here, negative among the right
// walls.
void Room::CollectLeftWallSegments() {
    leftWallSegments.clear();
    for (Door* door : doors) {
        if (door->orientation == Door::vertical &&
            (door->IsSeam() ? door->seamOffset > 0 : door->secondRoom == id)) {
            leftWallSegments.push_back(door);
        }
    }
}

void Room::CollectRightWallSegments() {
    rightWallSegments.clear();
    for (Door* door : doors) {
        if (door->orientation == Door::vertical &&
            (door->IsSeam() ? door->seamOffset < 0 : door->firstRoom == id)) {
            rightWallSegments.push_back(door);
        }
    }
}

void Room::CollectSegments() {
    CollectFloorSegments();
    CollectCeilingSegments();
    CollectLeftWallSegments();
    CollectRightWallSegments();
}

// The map keeps the properties; a room in an archive carries its own along. Worlds before version
// 40 had 16 room types and 20 properties, and only one emission for each room.
template <class Record>
void Room::DescribeProperties(Record& r) {
    const bool isOld = r.Version() < ArchiveVersion::MoreCAs;
    std::array<RoomCA, Map::caCount> cas;
    int savedType = type;
    if (!r.Reading()) {
        // Writing takes the values from the map, so the map pointer has to be set by then.
        for (int ca = 0; ca < Map::caCount; ++ca)
            cas[ca] = map->GetRoomCASlot(id, ca);
        if (isOld) savedType = std::min(savedType, Map::oldRoomTypeCount - 1);
    }
    r.Int(savedType);
    int count = isOld ? Map::oldCACount : Map::caCount;
    r.Since(ArchiveVersion::MoreCAs).Int(count);
    // An archive without a count leaves the preset one in place. The clamp must follow the read,
    // because the count goes on to index an array of fixed size.
    count = std::clamp(count, 0, Map::caCount);
    for (int ca = 0; ca < count; ++ca) {
        r.Float(cas[ca].value);
        r.Float(cas[ca].previous);
        r.Float(cas[ca].beforePrevious);
    }
    // The last update's intermediate value, which the next one doesn't look at.
    float workingValue = 0;
    r.Float(workingValue);
    float allEmissions = 0;
    for (int ca = 0; ca < count; ++ca)
        allEmissions += cas[ca].emission;
    // An older archive gets the sum of the emissions. On reading, the sum is taken in to keep the
    // place in the record, but no property receives it.
    r.Before(ArchiveVersion::RoomEmissions).Float(allEmissions);
    for (int ca = 0; ca < count; ++ca)
        r.Since(ArchiveVersion::RoomEmissions).Float(cas[ca].emission);

    if (r.Reading()) {
        type = std::clamp(savedType, 0, Map::roomTypeCount - 1);
        for (int ca = 0; ca < count; ++ca) {
            // The values wait in loadedCAs as pairs of index and contents. Those equal to a fresh
            // RoomCA are left out, so a missing index stands for the defaults.
            if (cas[ca] != RoomCA{}) loadedCAs.emplace_back(ca, cas[ca]);
        }
    }
}

template <class Record>
void Room::Describe(Record& r) {
    const auto objects = [&](auto& list) {
        r.List(list, [](auto& each, auto& object) { each.Object(object); });
    };
    const auto ids = [&](std::vector<int>& list) {
        r.List(list, [](auto& each, int& element) { each.Int(element); });
    };
    r.Int(id);
    r.Int(metaRoomID);
    for (Vector2* point : {&floorLeft, &floorRight, &floorVector, &ceilingLeft, &ceilingRight,
                           &ceilingVector, &centre}) {
        DescribePoint(r, *point);
    }
    DescribeBox(r, bounds);
    r.Int(lowestDoorPermeability);
    objects(doors);
    // The sorted lists are stored beside the doors, but the height limits of floor and ceiling are
    // not; those come from collecting the segments.
    objects(floorSegments);
    objects(ceilingSegments);
    objects(leftWallSegments);
    objects(rightWallSegments);
    ids(leftNeighbours);
    ids(rightNeighbours);
    ids(neighboursAbove);
    ids(neighboursBelow);
    ids(neighbours);
    // Its place in the middle is part of the layout, and moving it would make existing archives
    // unreadable.
    DescribeProperties(r);
    r.Float(totalFlowWeight);
    r.Float(perimeter);
    r.Text(music);
    r.Int(leftFloorNeighbour);
    r.Int(rightFloorNeighbour);
    r.Object(leftFloorDoor);
    r.Object(rightFloorDoor);
    objects(links);
}
PERSISTENT_RECORD(Room)
