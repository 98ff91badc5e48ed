#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "foundation/geometry.h"
#include "map/door_index.h"
#include "map/emission_comparison.h"
#include "map/id_table.h"
#include "map/meta_room.h"
#include "map/room.h"
#include "map/room_grid.h"
#include "map/route_cache.h"
#include "map/spread_smell.h"

// How fast rooms of one type take up and lose a property, and how readily it spreads.
struct CARates {
    float gain = 0;
    float loss = 0;
    float diffusion = 0;
    float rootOfDiffusion = 0;
};

// A room as seen from somewhere in a metaroom that wraps: what lies in the room lies there at
// x + offset. Elsewhere the offset is 0.
struct RoomCopy {
    const Room* room;
    float offset;
};

// Where a mover first meets a barrier.
struct SweepHit {
    float best = std::numeric_limits<float>::max();  // squared length of the move
    Vector2 move;                                    // how far it may go
    Vector2 position;                                // where its touching point is after that move
    const Door* barrier = nullptr;  // null when the end of a barrier met an edge of the mover
    bool endHit = false;
    Vector2 endPoint;  // that end of the barrier
};

struct BoxHit : SweepHit {
    bool edgeInterior = false;  // the end met the edge between its corners
    Vector2 axis;               // the edge of the mover that takes part
};

struct FeetHit : SweepHit {
    bool landing = false;  // a foot came down on a floor
    int foot = 0;          // which one: 0 for A, 1 for B
};

// A creature as the map sees it: two feet, and a top above both.
struct Feet {
    Vector2 a;
    Vector2 b;
    float top = 0;
};

// Where a mover first meets the inside of a vehicle's cabin.
struct CabinHit {
    enum Side { left = 0, right = 1, top = 2, bottom = 3 };
    float best = std::numeric_limits<float>::max();
    Vector2 move;
    Vector2 position;
    Vector2 sideVector;
    int side = left;
    bool landing = false;
    int foot = 0;
};

struct Bounce {
    Vector2 velocity;
    const Door* barrier = nullptr;  // null, to be taken for a side wall, when none ends there
    bool single = true;             // only one barrier ends there
};

// Which way leads to the room with the most or the least of something.
struct BestNeighbour {
    enum Way { none = 0, door = 1, link = 2, here = 3 };
    Way way = none;  // none for a bad room or property
    int room = -1;
};

struct FloorBelow {
    Vector2 point;
    const Door* floor = nullptr;  // null when neither foot has one
    bool footB = false;           // the point is that of foot B
};

// The geometry of a world: metarooms, their rooms, the doors and walls between these, and the
// properties of the rooms. It knows no agents: whoever moves in it brings boxes and feet.
//
// Movers, rays and routes have a permeability of 0 to 100. Barriers to them are all doors and walls
// whose own is lower; walls have 0. Ids count from 0, -1 stands for none. What is refused changes
// nothing and answers false, -1 or null. Only questions about navigable properties may throw: a
// Catalogue::Err when the content doesn't say which these are. Main thread only.
class Map : public PersistentObject {
public:
    static constexpr int maxMetaRooms = 5000;
    static constexpr int maxRooms = 50000;
    static constexpr int caCount = 256;
    static constexpr int roomTypeCount = 256;
    // The same in old worlds.
    static constexpr int oldCACount = 20;
    static constexpr int oldRoomTypeCount = 16;

    Map();
    ~Map() override;
    Map(const Map&) = delete;
    Map& operator=(const Map&) = delete;

    // That of the world, or null.
    static Map* Current() { return current; }
    static void SetCurrent(Map* map) { current = map; }

    // Removes all metarooms and rooms, and goes back to the size of a new map. Keeps the rates.
    void Reset();

    // --- Building ---

    bool SetSize(float width, float height, float cellSize);
    float GetWidth() const { return grid.Width(); }
    float GetHeight() const { return grid.Height(); }
    float GetCellSize() const { return grid.CellSize(); }
    // The furthest edges of any metaroom; -1 without one.
    float GetMetaRoomRight() const { return metaRoomRight; }
    float GetMetaRoomBottom() const { return metaRoomBottom; }
    // New metarooms and rooms get the first free id from here on.
    bool SetIDBases(int metaRoomBase, int roomBase);

    int AddMetaRoom(int x, int y, int width, int height, const std::string& background);
    bool RemoveMetaRoom(int id);  // only without rooms
    int AddRoom(int metaRoomID, int xLeft, int xRight, int yLeftCeiling, int yRightCeiling,
                int yLeftFloor, int yRightFloor);
    bool RemoveRoom(int id);
    bool SetDoorPermeability(int roomA, int roomB, int permeability);
    int GetDoorPermeability(int roomA, int roomB) const;  // -1 when they share no door
    bool SetLink(int roomA, int roomB, int strength);     // 0 removes it
    int GetLinkStrength(int roomA, int roomB) const;      // -1 for a bad room
    // Joins the left and right edges of a metaroom, or closes them again. False when the rooms at
    // the edges overlap.
    bool SetWraps(int metaRoomID, bool wraps);
    bool ValidateSeams(int metaRoomID) const;

    // --- Contents ---

    const MetaRoom* GetMetaRoom(int id) const { return metaRooms.Find(id); }
    MetaRoom* GetMetaRoom(int id) { return metaRooms.Find(id); }
    const Room* GetRoom(int id) const { return rooms.Find(id); }
    Room* GetRoom(int id) { return rooms.Find(id); }
    // In the order of adding.
    const std::vector<int>& GetMetaRoomIDs() const { return metaRooms.Order(); }
    const std::vector<int>& GetRoomIDs() const { return rooms.Order(); }
    int GetHighestMetaRoomID() const { return metaRooms.HighestID(); }
    const std::vector<std::unique_ptr<Door>>& GetDoors() const { return doors; }
    bool AnyMetaRoomWraps() const { return wrappingMetaRooms > 0; }
    // The metaroom that the main camera shows.
    int GetCurrentMetaRoom() const { return currentMetaRoom; }
    void SetCurrentMetaRoom(int id) { currentMetaRoom = id; }
    // Changes with every change of rooms or doors, and is never 0: a stamp for remembered lookups.
    std::uint32_t GetGeometryGeneration() const { return geometryGeneration; }

    bool GetMetaRoomBounds(int id, int& x, int& y, int& width, int& height) const;
    bool GetBackgrounds(int metaRoomID, std::set<std::string>& names) const;
    bool AddBackground(int metaRoomID, const std::string& name);
    bool SetBackground(int metaRoomID, const std::string& name);
    bool GetBackground(int metaRoomID, std::string& name) const;
    // A bad id leaves the name alone.
    void GetMetaRoomMusicTrack(int metaRoomID, std::string& name) const;
    void GetRoomMusicTrack(int roomID, std::string& name) const;

    // --- What lies where ---

    // False outside the map. Between the metarooms the id is -1.
    bool GetMetaRoomIDForPoint(Vector2 point, int& id) const;
    int GetMetaRoomIDForPoint(Vector2 point) const;  // -1 for both
    // Edges belong to the rooms on both sides; the room to the left of the point is preferred.
    int GetRoomIDForPoint(Vector2 point) const;
    // Folds x into a metaroom that wraps. Of several rooms, the one with the lowest id.
    int GetRoomIDForPointInMetaRoom(int metaRoomID, Vector2 point) const;
    // The room at a point, and up to two rooms on each side that its floor leads to.
    void CollectFloorNeighbours(Vector2 point, std::vector<RoomCopy>& found) const;

    // The way from one x to another; in a metaroom that wraps, the shortest.
    float GetWrappedDeltaX(int metaRoomID, float from, float to) const;
    // The same for things at two points: folded only when both are in the same metaroom.
    float ShortestDeltaX(Vector2 pointA, Vector2 pointB, float from, float to) const;
    // By how much the range a..b must move to meet the range c..d: in a metaroom that wraps, all
    // multiples of its width that do.
    bool GetWrapOffsets(int metaRoomID, float a, float b, float c, float d,
                        std::vector<float>& offsets) const;

    // --- Where movers may be. The metaroom is theirs; it matters when it wraps. ---

    // The rooms that a box touches, in a metaroom that wraps; else nothing.
    void CollectWallsInBox(int metaRoomID, const Box& box, std::vector<RoomCopy>& found) const;
    // Whether a box (by the diamond in it) or a creature fits where it is.
    bool TestMotionAgainstWalls(Vector2 position, float width, float height, int permeability,
                                int metaRoomID) const;
    bool TestMotionAgainstWalls(const Feet& feet, int permeability, int metaRoomID) const;
    // Looks for a free place nearby: above, then to the sides, then below. Finds the new position
    // of the box, or that of one foot.
    bool TestPointMotionAgainstWalls(Vector2 position, float width, float height, int permeability,
                                     int metaRoomID, Vector2& found) const;
    bool TestCreatureMotionAgainstWalls(const Feet& feet, bool chooseFootB, int permeability,
                                        int metaRoomID, Vector2& found) const;

    // --- Motion: true, and the nearest hit, when a barrier is in the way ---

    bool TestAgentBoxMotion(Vector2 position, float width, float height, Vector2 velocity,
                            int permeability, int metaRoomID, BoxHit& hit) const;
    bool TestCreatureBoxMotion(const Feet& feet, Vector2 velocity, int permeability, int metaRoomID,
                               FeetHit& hit) const;
    static bool TestBoxMotionInCabin(Vector2 position, float width, float height, Vector2 motion,
                                     const Box& cabin, CabinHit& hit);
    static bool TestFeetMotionInCabin(const Feet& feet, Vector2 motion, const Box& cabin,
                                      CabinHit& hit);
    // How a mover bounces off a point where barriers end. The axis, if given, is the edge with
    // which it touches the point.
    Bounce CollectWallsAtPoint(Vector2 point, Vector2 velocity, std::optional<Vector2> axis,
                               int permeability, int metaRoomID) const;

    // --- Walking, through the rooms of CollectWallsInBox or CollectFloorNeighbours ---

    static FloorBelow FindFloorUnderFeet(Vector2 footA, Vector2 footB,
                                         const std::vector<RoomCopy>& near, int permeability,
                                         bool facingRight);
    // How far the span from xMin to xMax must shift to clear the side walls in it.
    static bool GetSideWallCorrection(const std::vector<RoomCopy>& near, int permeability,
                                      float xMin, float xMax, float yA, float yB, bool rightward,
                                      float& correction);

    // --- Sight and ways ---

    // The distance to the first wall, or door less permeable than this, on the way; or -1.
    float CastRay(Vector2 from, Vector2 to, int permeability) const;

    // How far one gets from a point straight to the left, right, up or down (0 to 3) through doors
    // of at least that permeability. The largest float stands for more than the range, and for bad
    // input.
    float GetFreeDistance(Vector2 from, int direction, float range, int permeability) const;
    // The room that lies in that direction of the one at the point, at the point's height or below
    // or above it; or -1.
    int GetAdjoiningRoom(Vector2 point, int direction) const;

    // Ways through doors, avoiding rooms of some types: the next room, the number of rooms with
    // both ends, all of them. Remembered until rooms, types or doors change.
    using RoomTypes = RouteCache::RoomTypes;
    int GetNextRoom(int from, int to, int permeability, const RoomTypes& avoid) const;
    int GetRouteLength(int from, int to, int permeability, const RoomTypes& avoid) const;
    std::vector<int> GetRoute(int from, int to, int permeability, const RoomTypes& avoid) const;
    // The search itself, without remembering.
    std::vector<int> FindRoute(int from, int to, int permeability, const RoomTypes& avoid) const;
    // The nearest room that the test accepts, the first one included. The test must not ask for
    // ways.
    int FindNearestRoom(int from, int permeability, const RoomTypes& avoid,
                        const std::function<bool(int)>& test) const;

    // --- Properties of the rooms ---

    bool SetRoomType(int roomID, int type);
    bool SetRates(int roomType, int ca, float gain, float loss, float diffusion);
    const CARates* GetRates(int roomType, int ca) const;
    bool SetRoomCA(int roomID, int ca, float value);
    // Navigable properties have no limit, and read as 1 - 1 / (value + 1).
    bool GetRoomCA(int roomID, int ca, float& value) const;
    // A navigable property without what one agent in that room has emitted.
    bool GetRoomCAWithoutEmitter(int roomID, int ca, float amount, float& value) const;
    RoomCA GetRoomCASlot(int roomID, int ca) const;  // as it is kept
    // Taken up by the room with the next update.
    bool AddRoomEmission(int roomID, int ca, float amount);
    // Advances one property in all rooms, each time the next one.
    void UpdateCAs();
    int GetCurrentCA() const { return currentCA; }

    enum class Directions { leftAndRight = 0, any = 1, anyAndLinks = 2 };
    // "Here" when no neighbour has more, or less.
    BestNeighbour GetNeighbourWithHighestCA(int roomID, int ca, Directions directions) const;
    BestNeighbour GetNeighbourWithLowestCA(int roomID, int ca, Directions directions) const;

    // What agents emit of a navigable property spreads at once, so that creatures can follow it.
    // Whoever takes back only for a moment may emit the negative amount.
    bool IsNavigable(int ca) const;
    // Throws when the game's texts don't list the navigable ones: for scripts, whose author is to
    // hear of it. For all others there are none then.
    void RequireNavigableCAs() const;
    SpreadSmell EmitCA(int roomID, int ca, float amount);
    void TakeBack(const SpreadSmell& smell);
    void ClearNavigableCAs();

    // --- Saving ---

    const char* GetClassName() const override { return "Map"; }
    bool Write(VivarionsArchive& archive) override;
    // Replaces an empty map. When it fails, the map is empty and the archive of no use any more.
    bool Read(VivarionsArchive& archive) override;

    // For whoever wants to compare: see map_ray.cpp and emission_comparison.h.
    void SetDoorIndexUse(bool use) { useDoorIndex = use; }
    void SetEmissionSettings(const EmissionSettings& settings) { emissionSettings = settings; }

private:
    struct Outline;
    struct Record;
    struct SeamEdges;
    class Emission;
    enum class Side { leftWall, rightWall, ceiling, floor };
    struct SeamRecord {
        int firstRoom, secondRoom;
        float top, bottom;
        int permeability;
    };
    struct Barrier {
        Vector2 start;
        Vector2 direction;
        float top, bottom;
    };
    struct SearchStep {
        int room;
        int cameFrom;  // place in the queue, -1 for the start
    };
    // Rooms are in the order of their slots here, and each has its flows in a row.
    struct Flow {
        int neighbour;  // slot
        float weight;   // the part of the room's property that flows there
    };
    struct FlowRoom {
        std::size_t flowsEnd;
        int type;
    };
    struct Mixture {
        float value;
        float root;  // of the diffusion rate
    };
    struct NavigableCAs {
        std::bitset<caCount> all;
        std::bitset<caCount> super;  // those that spread through every door
    };

    void RoomsChanged();
    void DoorsChanged();
    void MetaRoomsChanged();
    void IncludeMetaRoom(std::size_t place);

    std::vector<Room*> FindRoomsNear(const Room& room, const MetaRoom& metaRoom) const;
    void DeriveDoors(Room& room, Side side, Vector2 a, Vector2 b, const std::vector<Room*>& near);
    Door& AddDoor(Door::Orientation orientation);
    Door& AddWall(Door::Orientation orientation, int firstRoom, int secondRoom, Vector2 start,
                  Vector2 end);
    static void CloseDoor(Door& door, Room& owner);
    void DeleteDoors();
    void UpdateNeighboursOf(const Room& room);
    void UpdateFloorNeighbours(Room& room);
    const Door* FindDoor(int roomA, int roomB) const;
    Link* FindLink(int roomA, int roomB) const;
    void RemoveLink(Link& link);

    bool FindSeamEdges(const MetaRoom& metaRoom, Room* more, SeamEdges& edges) const;
    bool AllowsSeam(const MetaRoom& metaRoom, Room& more) const;
    bool BuildSeams(MetaRoom& metaRoom, bool build);
    void RememberSeams(const MetaRoom& metaRoom);
    int RecallSeam(int metaRoomID, int firstRoom, int secondRoom, float y) const;
    void RemoveEdgeSegments(const MetaRoom& metaRoom);
    void RebuildNeighbourLists(const MetaRoom& metaRoom);

    bool Wraps(int metaRoomID) const;
    bool IsInRoom(Vector2 point) const;
    void CollectRoomsAtPoint(Vector2 point, std::vector<const Room*>& found) const;
    void CollectRoomsAtPoint(Vector2 point, int metaRoomID, std::vector<const Room*>& found) const;
    static bool IsBoxInsideOneRoom(const Box& box, const std::vector<const Room*>& candidates);
    void CollectBarriers(int metaRoomID, const Box& box, int permeability) const;
    bool Fits(const Outline& outline, int metaRoomID) const;
    template <class OutlineAt>
    bool FindFreePlace(OutlineAt outlineAt, int permeability, int metaRoomID,
                       Vector2& offset) const;
    template <class Sweep>
    bool SweepThroughMap(const Sweep& sweep, int metaRoomID, typename Sweep::Hit& hit) const;

    static bool IsDoorIndexWanted();
    float CastRayNoWrap(Vector2 from, Vector2 to, int permeability) const;
    template <class Test>
    int SearchRooms(int from, int permeability, const RoomTypes& avoid, Test isGoal) const;
    RouteCache::Answer AskForRoute(int from, int to, int permeability,
                                   const RoomTypes& avoid) const;

    static bool IsCA(int ca) { return ca >= 0 && ca < caCount; }
    const NavigableCAs& GetNavigableCAs() const;
    RoomCA& CASlot(const Room& room, int ca);
    void AddCASlot(Room& room);
    void RemoveCASlot(const Room& room);
    void ComputeDiffusionWeights(Room& room);
    void CollectFlows();
    void UpdateCA(int ca);
    template <class IsBetter>
    BestNeighbour FindBestNeighbour(int roomID, int ca, Directions directions,
                                    IsBetter isBetter) const;
    void AddSmell(const Room& room, int ca, std::int64_t units);
    SpreadSmell CompareEmissions(const Room& room, int ca, float strength);

    bool TakeOver(Record& record, ArchiveVersion version);
    void AdoptRoom(Room& room);
    void RestoreGridOrder(const Record& record);
    void FindActiveCAs();

    static inline Map* current = nullptr;

    // Metarooms
    IdTable<MetaRoom> metaRooms;
    int currentMetaRoom = -1;
    float metaRoomRight = -1, metaRoomBottom = -1;
    int wrappingMetaRooms = 0;
    bool metaRoomsDisjoint = true;
    mutable int lastMetaRoomFound = -1;
    std::map<int, std::vector<SeamRecord>> seamRecords;  // by metaroom; not saved

    // Rooms and what joins them, in the order of adding
    IdTable<Room> rooms;
    std::vector<std::unique_ptr<Door>> doors;
    std::vector<std::unique_ptr<Link>> links;
    RoomGrid grid;
    int metaRoomIDBase = 0, roomIDBase = 0;
    std::uint32_t geometryGeneration = 0;
    // Read from archives, and written again.
    std::vector<PersistentObject*> carriedObjects;
    std::vector<std::unique_ptr<PersistentObject>> strays;  // read, but no part of the map

    // Properties: for each, the rooms by slot; nothing as long as no room has any.
    std::array<std::vector<RoomCA>, caCount> cas;
    // The values of navigable properties without rounding, in units of SpreadSmell.
    std::array<std::vector<std::int64_t>, caCount> smells;
    std::vector<Room*> roomsBySlot;
    std::uint64_t newestRoomNumber = 0;
    std::vector<CARates> rates;  // by property, then type
    std::bitset<caCount> activeCAs;
    int currentCA = 0;
    std::vector<Flow> flows;
    std::vector<FlowRoom> flowRooms;
    std::vector<Mixture> mixtures;
    bool flowsValid = false;
    mutable std::optional<NavigableCAs> navigableCAs;
    EmissionSettings emissionSettings;

    // Rays and ways
    bool useDoorIndex;
    mutable bool doorIndexValid = false;
    mutable DoorIndex doorIndex;
    mutable RouteCache routeCache;

    // Scratch of searches
    mutable std::uint64_t lastStamp = 0;
    mutable std::vector<const Room*> candidates;
    mutable std::vector<const Room*> roomsAtPoint;
    mutable std::vector<RoomCopy> nearRooms;
    mutable std::vector<float> wrapOffsets;
    mutable std::vector<Barrier> barriers;
    mutable std::vector<SearchStep> searchQueue;
};
