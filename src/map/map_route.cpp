/*
 * Searches ways between rooms and remembers the answers. SearchRooms does all the searching and
 * leaves its trail in searchQueue, from which FindRoute reads the way backwards. AskForRoute puts
 * the cache in front of that and serves the next room and the length, while GetRoute strings
 * cached steps together. The queue and the stamps are shared, so a test given to a search must not
 * start another one.
 */
#include <algorithm>

#include "map/map.h"

// Ways from room to room: breadth first through the doors, so that the first way found has the
// fewest rooms. Among equals, the order of the neighbours decides.

template <class Test>
int Map::SearchRooms(int from, int permeability, const RoomTypes& avoid, Test isGoal) const {
    const Room* start = GetRoom(from);
    if (!start) return -1;
    // Returns before the queue is filled, so a caller that reads the queue must deal with this
    // case itself, as FindRoute does.
    if (isGoal(from)) return from;
    // A fresh stamp makes all older marks void without a pass over the rooms.
    const std::uint64_t stamp = ++lastStamp;
    start->visited = stamp;
    searchQueue.assign(1, {from, -1});
    // Goes by index because the queue grows meanwhile. Nothing is removed, so cameFrom stays a
    // valid position.
    for (std::size_t taken = 0; taken < searchQueue.size(); ++taken) {
        const Room& room = rooms[searchQueue[taken].room];
        for (const int id : room.neighbours) {
            const Room* next = GetRoom(id);
            // The types to avoid also bar the goal, but not the start.
            if (!next || next->visited == stamp || avoid[next->type]) continue;
            // Only the first door between two rooms counts.
            const auto door =
                std::find_if(room.doors.begin(), room.doors.end(),
                             [&](const Door* candidate) { return candidate->Joins(room.id, id); });
            // The room stays unmarked, so a way through another room can still reach it.
            if (door == room.doors.end() || (*door)->permeability < permeability) continue;
            next->visited = stamp;
            searchQueue.push_back({id, static_cast<int>(taken)});
            if (isGoal(id)) return id;
        }
    }
    return -1;
}

int Map::FindNearestRoom(int from, int permeability, const RoomTypes& avoid,
                         const std::function<bool(int)>& test) const {
    return SearchRooms(from, permeability, avoid, test);
}

std::vector<int> Map::FindRoute(int from, int to, int permeability, const RoomTypes& avoid) const {
    std::vector<int> route;
    if (!GetRoom(to)) return route;
    if (from == to) return {from};
    if (SearchRooms(from, permeability, avoid, [to](int id) { return id == to; }) < 0) return route;
    // The search ends with the goal at the end of the queue.
    for (int step = static_cast<int>(searchQueue.size()) - 1; step >= 0;
         step = searchQueue[step].cameFrom) {
        route.push_back(searchQueue[step].room);
    }
    std::reverse(route.begin(), route.end());
    return route;
}

// The length counts rooms, both ends included, so a room to itself is 1.
RouteCache::Answer Map::AskForRoute(int from, int to, int permeability,
                                    const RoomTypes& avoid) const {
    if (!GetRoom(from) || !GetRoom(to)) return {};
    if (from == to) return {from, 1};
    const RouteCache::Question question{from, to, permeability, avoid};
    if (const RouteCache::Answer* known = routeCache.Find(question)) return *known;
    const std::vector<int> route = FindRoute(from, to, permeability, avoid);
    routeCache.Store(question, route);
    if (route.empty()) return {};
    // The ends differ here, so a way that was found has at least two rooms.
    return {route[1], static_cast<int>(route.size())};
}

int Map::GetNextRoom(int from, int to, int permeability, const RoomTypes& avoid) const {
    return AskForRoute(from, to, permeability, avoid).next;
}

int Map::GetRouteLength(int from, int to, int permeability, const RoomTypes& avoid) const {
    return AskForRoute(from, to, permeability, avoid).length;
}

std::vector<int> Map::GetRoute(int from, int to, int permeability, const RoomTypes& avoid) const {
    const RouteCache::Answer first = AskForRoute(from, to, permeability, avoid);
    if (first.next < 0) return {};
    std::vector<int> route{from};
    // The rooms on the way know their next step too. If some of that was pruned, search again.
    RouteCache::Answer step = first;
    while (from != to && step.next != to) {
        route.push_back(step.next);
        const RouteCache::Answer* known = routeCache.Find({step.next, to, permeability, avoid});
        // Each step must be exactly one room shorter than the last: after 4 comes 3. That rules
        // out mixing ways that don't fit together, and going round in circles.
        if (!known || known->length != step.length - 1) {
            return FindRoute(from, to, permeability, avoid);
        }
        step = *known;
    }
    if (from != to) route.push_back(to);
    return route;
}
