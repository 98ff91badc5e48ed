/*
 * Sets a map up empty, exchanges its grid, and keeps what is derived from rooms, doors and
 * metarooms in step with them. RoomsChanged and DoorsChanged only mark or drop what is stale,
 * while MetaRoomsChanged works out its summary anew at once. Adding a metaroom merely extends that
 * summary; removing one needs the full pass. The remaining methods look up an id and leave the
 * caller's variables alone when it is bad.
 */
#include "map/map.h"

#include <algorithm>

#include "foundation/numbers.h"

// The map as a whole, its metarooms, and how others reach what it holds.

Map::Map() : rates(caCount * roomTypeCount), useDoorIndex(IsDoorIndexWanted()) {
    Reset();
}

Map::~Map() {
    EmissionComparison::Instance().PrintReport();
}

void Map::Reset() {
    EmissionComparison::Instance().PrintReport();
    metaRooms.Clear();
    currentMetaRoom = -1;
    metaRoomIDBase = roomIDBase = 0;
    // Must come after the clearing, as it walks the metarooms still listed. With none left, the
    // edges become -1.
    MetaRoomsChanged();

    grid.Resize(100, 100, 100);
    rooms.Clear();
    links.clear();
    doors.clear();
    carriedObjects.clear();
    strays.clear();
    seamRecords.clear();

    for (std::vector<RoomCA>& values : cas)
        values.clear();
    roomsBySlot.clear();
    activeCAs.reset();
    currentCA = 0;
    // Undoes what SetEmissionSettings chose.
    emissionSettings = EmissionSettings::Instance();
    RoomsChanged();
    DoorsChanged();
}

// Fills a second grid with all rooms and swaps it in only when each one fits, so a refusal at any
// point leaves the old grid whole.
bool Map::SetSize(float width, float height, float cellSize) {
    RoomGrid next;
    if (!next.Resize(width, height, cellSize)) return false;
    for (int id = 0; id <= rooms.HighestID(); ++id) {
        const Room* room = rooms.Find(id);
        if (!room) continue;
        if (!next.CanHold(room->bounds)) return false;
        next.Add(*room);
    }
    grid = std::move(next);
    RoomsChanged();
    return true;
}

// What was remembered of rooms and doors holds no more.
void Map::RoomsChanged() {
    // The counter wraps from its largest value to 0, which is no valid stamp, so it then moves on
    // to 1.
    if (++geometryGeneration == 0) ++geometryGeneration;
    routeCache.Clear();
    flowsValid = false;
}

void Map::DoorsChanged() {
    doorIndexValid = false;
    flowsValid = false;
}

void Map::MetaRoomsChanged() {
    lastMetaRoomFound = -1;
    metaRoomRight = metaRoomBottom = -1;
    wrappingMetaRooms = 0;
    metaRoomsDisjoint = true;
    // Each metaroom is compared only with earlier ones, so every pair is looked at once.
    for (std::size_t place = 0; place < metaRooms.Order().size(); ++place)
        IncludeMetaRoom(place);
}

// Compares the metaroom at a place of the list with those before it.
void Map::IncludeMetaRoom(std::size_t place) {
    const std::vector<int>& order = metaRooms.Order();
    const MetaRoom& a = metaRooms[order[place]];
    metaRoomRight = std::max(metaRoomRight, a.rightEdge);
    metaRoomBottom = std::max(metaRoomBottom, a.bottomEdge);
    wrappingMetaRooms += a.wraps;
    // One overlap settles the matter and ends the search. Only MetaRoomsChanged can set the flag
    // to true again.
    for (std::size_t i = 0; i < place && metaRoomsDisjoint; ++i) {
        const MetaRoom& b = metaRooms[order[i]];
        // Touching is no overlap: with a at 0, 100 wide, and b at 100, b.left < a.left + a.width
        // is 100 < 100, which fails.
        metaRoomsDisjoint = !(a.left < b.left + b.width && b.left < a.left + a.width &&
                              a.top < b.top + b.height && b.top < a.top + a.height);
    }
}

// Metarooms

bool Map::SetIDBases(int metaRoomBase, int roomBase) {
    // Too high a base is refused, but a negative one is taken as 0.
    if (metaRoomBase >= maxMetaRooms || roomBase >= maxRooms) return false;
    metaRoomIDBase = std::max(metaRoomBase, 0);
    roomIDBase = std::max(roomBase, 0);
    return true;
}

int Map::AddMetaRoom(int x, int y, int width, int height, const std::string& background) {
    // Fills gaps from the base upwards: with ids 0, 1 and 3 in use and base 0, this gives 2.
    const int id = metaRooms.FirstFreeID(metaRoomIDBase);
    if (id >= maxMetaRooms) return -1;
    auto metaRoom = std::make_unique<MetaRoom>();
    metaRoom->id = id;
    metaRoom->left = static_cast<float>(x);
    metaRoom->top = static_cast<float>(y);
    metaRoom->width = static_cast<float>(width);
    metaRoom->height = static_cast<float>(height);
    // The edges are inclusive: left 100 and width 50 give 149.
    metaRoom->rightEdge = metaRoom->left + metaRoom->width - 1;
    metaRoom->bottomEdge = metaRoom->top + metaRoom->height - 1;
    metaRoom->cameraPosition = {metaRoom->left, metaRoom->top};
    metaRoom->background = background;
    // Keeps the current background among the listed ones, which SetBackground also insists on.
    metaRoom->backgrounds.insert(background);
    metaRooms.Add(std::move(metaRoom));
    lastMetaRoomFound = -1;
    // Relies on Add having just put the new metaroom last in the order.
    IncludeMetaRoom(metaRooms.Order().size() - 1);
    return id;
}

bool Map::RemoveMetaRoom(int id) {
    const MetaRoom* metaRoom = GetMetaRoom(id);
    if (!metaRoom || !metaRoom->rooms.empty()) return false;
    // Ids are given again, so a later metaroom with this one would otherwise inherit these
    // records.
    seamRecords.erase(id);
    if (currentMetaRoom == id) currentMetaRoom = -1;
    metaRooms.Remove(id);
    // A maximum can't be taken back by subtraction, so the edges and the overlap flag are found
    // afresh.
    MetaRoomsChanged();
    return true;
}

bool Map::GetMetaRoomBounds(int id, int& x, int& y, int& width, int& height) const {
    const MetaRoom* metaRoom = GetMetaRoom(id);
    if (!metaRoom) return false;
    x = ToInt32(RoundEven(metaRoom->left));
    y = ToInt32(RoundEven(metaRoom->top));
    width = ToInt32(RoundEven(metaRoom->width));
    height = ToInt32(RoundEven(metaRoom->height));
    return true;
}

bool Map::GetBackgrounds(int metaRoomID, std::set<std::string>& names) const {
    const MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    if (metaRoom) names = metaRoom->backgrounds;
    return metaRoom != nullptr;
}

// Adding a name twice changes nothing and still answers true.
bool Map::AddBackground(int metaRoomID, const std::string& name) {
    MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    if (metaRoom) metaRoom->backgrounds.insert(name);
    return metaRoom != nullptr;
}

bool Map::SetBackground(int metaRoomID, const std::string& name) {
    MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    if (!metaRoom || !metaRoom->backgrounds.contains(name)) return false;
    metaRoom->background = name;
    return true;
}

bool Map::GetBackground(int metaRoomID, std::string& name) const {
    const MetaRoom* metaRoom = GetMetaRoom(metaRoomID);
    if (metaRoom) name = metaRoom->background;
    return metaRoom != nullptr;
}

// An unchanged name is the only hint of a bad id, as nothing is returned.
void Map::GetMetaRoomMusicTrack(int metaRoomID, std::string& name) const {
    if (const MetaRoom* metaRoom = GetMetaRoom(metaRoomID)) name = metaRoom->music;
}

void Map::GetRoomMusicTrack(int roomID, std::string& name) const {
    if (const Room* room = GetRoom(roomID)) name = room->music;
}
