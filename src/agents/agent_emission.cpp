// What an agent emits into its room, such as a smell.

#include <utility>

#include "agents/agent.h"
#include "map/map.h"

void Agent::SetEmission(std::int32_t ca, float amount) {
    emission.ca = ca;
    emission.amount = amount;
    emission.navigable = ca >= 0 && Map::Current()->IsNavigable(ca);
    emission.state = Emission::changed;
    emits = true;
}

void Agent::UpdateCAEmission() {
    Map& map = *Map::Current();
    const auto withdraw = [&] {
        map.TakeBack(std::exchange(emission.spread, {}));
        emission.appliedRoom = -1;
    };
    const auto apply = [&](std::int32_t room) {
        emission.appliedRoom = room;
        if (room < 0) return;
        emission.spread = map.EmitCA(room, emission.appliedCA, emission.appliedAmount);
    };
    const auto findRoom = [this] {
        std::int32_t room = -1;
        return FindCurrentRoom(room) ? room : -1;
    };

    if (emission.state == Emission::changed) {
        withdraw();
        emission.appliedNavigable = emission.navigable;
        emission.appliedAmount = emission.amount;
        emission.appliedCA = emission.ca;
        emission.state = emission.ca == -1 ? Emission::none : Emission::applied;
        emits = emission.ca != -1;
        if (emits && emission.navigable) apply(findRoom());
    } else if (emission.state == Emission::applied && emission.appliedNavigable) {
        const std::int32_t room = findRoom();
        if (room == emission.appliedRoom) return;
        withdraw();
        apply(room);
    } else if (emission.state == Emission::applied) {
        // Rooms take it up with the next update of the property, one of the next thirteen.
        const int wait = (emission.appliedCA + Map::caCount - map.GetCurrentCA()) % Map::caCount;
        if (wait > 12) return;
        if (const std::int32_t room = findRoom(); room >= 0) {
            map.AddRoomEmission(room, emission.appliedCA, emission.appliedAmount);
        }
    }
}
