#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <vector>

#include "agents/agent_categories.h"
#include "agents/agent_manager.h"
#include "map/map.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

// The first category of agents that takes in a class, or -1.
std::int32_t FindCategory(std::int32_t family, std::int32_t genus, std::int32_t species) {
    const auto& categories = AgentCategories::Instance().categories;
    const auto takes = [](std::int32_t own, std::int32_t given) {
        return own == 0 || own == given;
    };
    const auto found =
        std::find_if(categories.begin(), categories.end(), [&](const auto& category) {
            const Classifier& own = category.classifier;
            return takes(own.family, family) && takes(own.genus, genus) &&
                   takes(own.species, species);
        });
    return found == categories.end() ? -1 : static_cast<std::int32_t>(found - categories.begin());
}

using NeighbourSearch = BestNeighbour (Map::*)(int room, int ca, Map::Directions) const;

std::int32_t FetchNeighbour(VEXOMachine& machine, NeighbourSearch search, RunError error) {
    const std::int32_t room = machine.FetchInteger();
    const std::int32_t ca = machine.FetchInteger();
    const auto directions = static_cast<Map::Directions>(machine.FetchInteger());
    if (room < 0) return -1;
    const BestNeighbour best = (Map::Current()->*search)(room, ca, directions);
    if (best.way == BestNeighbour::none) VEXOMachine::ThrowRunError(error);
    return best.room;
}

}  // namespace

HELP(MapHandlers, Command_RTYP) =
    "Sets the type of a room, from 0 to 255.  The type decides how the room takes up, loses and "
    "passes on each room property, see @#RATE@.  What a type stands for depends on the game.";
void MapHandlers::Command_RTYP(VEXOMachine& machine) {
    const std::int32_t room = machine.FetchInteger();
    const std::int32_t type = machine.FetchInteger();
    if (!Map::Current()->SetRoomType(room, type))
        VEXOMachine::ThrowRunError(RunError::CantSetRoomType);
}

HELP(MapHandlers, IntegerRV_RTYP) =
    "Returns the type of a room, or -1 if there is no such room.  @#RTYP@ sets it.";
std::int32_t MapHandlers::IntegerRV_RTYP(VEXOMachine& machine) {
    const Room* room = Map::Current()->GetRoom(machine.FetchInteger());
    return room ? room->type : -1;
}

HELP(MapHandlers, Command_PROP) =
    "Sets the level of a CA (cellular automata) in a particular room.  There are 256 CAs, and "
    "their meaning depends on the game.  The level is between 0 and 1.";
void MapHandlers::Command_PROP(VEXOMachine& machine) {
    const std::int32_t room = machine.FetchInteger();
    const std::int32_t ca = machine.FetchInteger();
    const float value = machine.FetchFloat();
    if (!Map::Current()->SetRoomCA(room, ca, value))
        VEXOMachine::ThrowRunError(RunError::CantSetRoomProperty);
}

HELP(MapHandlers, FloatRV_PROP) =
    "Returns the level of a CA in the specified room, from 0 to 1.  A negative room_id gives 0.";
float MapHandlers::FloatRV_PROP(VEXOMachine& machine) {
    const std::int32_t room = machine.FetchInteger();
    const std::int32_t ca = machine.FetchInteger();
    if (room < 0) return 0;
    const Map& map = *Map::Current();
    map.RequireNavigableCAs();
    float value = 0;
    if (!map.GetRoomCA(room, ca, value)) VEXOMachine::ThrowRunError(RunError::NoRoomProperty);
    return value;
}

HELP(MapHandlers, Command_RATE) =
    "Sets how rooms of one type treat a CA.  With each update a room takes up gain of what agents "
    "emit into it, or loses loss of its own level, and diffusion decides how much it shares with "
    "its neighbours.  All three lie between 0 and 1.  There are 256 room types and 256 CAs.";
void MapHandlers::Command_RATE(VEXOMachine& machine) {
    const std::int32_t type = machine.FetchInteger();
    const std::int32_t ca = machine.FetchInteger();
    const float gain = machine.FetchFloat();
    const float loss = machine.FetchFloat();
    const float diffusion = machine.FetchFloat();
    if (!Map::Current()->SetRates(type, ca, gain, loss, diffusion))
        VEXOMachine::ThrowRunError(RunError::CantSetRates);
}

HELP(MapHandlers, StringRV_RATE) =
    "Returns the rates that @#RATE@ has set for a room type and a CA: gain, loss and diffusion, "
    "each after a space.";
void MapHandlers::StringRV_RATE(VEXOMachine& machine, std::string& result) {
    const std::int32_t type = machine.FetchInteger();
    const std::int32_t ca = machine.FetchInteger();
    const CARates* rates = Map::Current()->GetRates(type, ca);
    if (!rates) VEXOMachine::ThrowRunError(RunError::NoRates);
    for (const float rate : {rates->gain, rates->loss, rates->diffusion}) {
        std::array<char, 32> text;
        std::snprintf(text.data(), text.size(), " %g", static_cast<double>(rate));
        result += text.data();
    }
}

HELP(MapHandlers, Command_ALTR) =
    "Adds ca_delta to the level of a CA in a room, within 0 and 1.  Use a room_id of -1 for the "
    "room of @#TARG@.  CAs that creatures navigate by can't be changed like this; let an agent "
    "@#EMIT@ them.";
void MapHandlers::Command_ALTR(VEXOMachine& machine) {
    std::int32_t room = machine.FetchInteger();
    const std::int32_t ca = machine.FetchInteger();
    const float delta = machine.FetchFloat();
    if (room == -1 && !RequireTarg(machine).FindCurrentRoom(room))
        VEXOMachine::ThrowRunError(RunError::TargInNoRoom);
    Map& map = *Map::Current();
    map.RequireNavigableCAs();
    float value = 0;
    if (map.IsNavigable(ca) || !map.GetRoomCA(room, ca, value))
        VEXOMachine::ThrowRunError(RunError::CantAlterRoomProperty);
    map.SetRoomCA(room, ca, std::clamp(value + delta, 0.0f, 1.0f));
}

HELP(MapHandlers, IntegerRV_HIRP) =
    "Returns the id of the neighbouring room with the highest level of a CA, or room_id itself if "
    "none has more.  Use 0 for directions to look only at the rooms to the left and right, and 1 "
    "for any neighbour.  A negative room_id gives -1.";
std::int32_t MapHandlers::IntegerRV_HIRP(VEXOMachine& machine) {
    return FetchNeighbour(machine, &Map::GetNeighbourWithHighestCA, RunError::NoHighestNeighbour);
}

HELP(MapHandlers, IntegerRV_LORP) =
    "Returns the id of the neighbouring room with the lowest level of a CA, or room_id itself if "
    "none has less.  The parameters are those of @#HIRP@.";
std::int32_t MapHandlers::IntegerRV_LORP(VEXOMachine& machine) {
    return FetchNeighbour(machine, &Map::GetNeighbourWithLowestCA, RunError::NoLowestNeighbour);
}

HELP(MapHandlers, Command_EMIT) =
    "Lets @#TARG@ constantly emit an amount of a CA into the room that it is in.  An agent emits "
    "one CA at a time; use a ca_index of -1 to stop.";
void MapHandlers::Command_EMIT(VEXOMachine& machine) {
    RequireTarg(machine);
    const std::int32_t ca = machine.FetchInteger();
    const float amount = machine.FetchFloat();
    Agent& agent = machine.GetTarg().GetAgentReference();
    if (ca < -1 || ca >= Map::caCount) VEXOMachine::ThrowRunError(RunError::CantEmit);
    if (ca >= 0) Map::Current()->RequireNavigableCAs();
    if (agent.emission.ca != ca || agent.emission.amount != amount) agent.SetEmission(ca, amount);
}

HELP(MapHandlers, Command_CACL) =
    "Associates the classification with a CA: creatures take the smell of this CA for that of the "
    "category which the classification belongs to, and so find their way to such agents.  Of CAs "
    "that creatures navigate by, each needs a category of its own.";
void MapHandlers::Command_CACL(VEXOMachine& machine) {
    const std::int32_t family = machine.FetchInteger();
    const std::int32_t genus = machine.FetchInteger();
    const std::int32_t species = machine.FetchInteger();
    const std::int32_t ca = machine.FetchInteger();
    if (ca < 0 || ca >= Map::caCount || (family == 0 && genus == 0 && species == 0)) {
        VEXOMachine::ThrowRunError(RunError::CantSetCategory);
    }
    const std::int32_t category = FindCategory(family, genus, species);
    auto& categories = AgentManager::Instance().caCategories;
    for (std::int32_t other = 0; other < Map::caCount; ++other) {
        if (other != ca && categories[static_cast<std::size_t>(other)] == category &&
            Map::Current()->IsNavigable(other)) {
            VEXOMachine::ThrowRunError(RunError::CantSetCategory);
        }
    }
    categories[static_cast<std::size_t>(ca)] = category;
}

HELP(MapHandlers, Command_CALC) =
    "Works out the navigable CAs afresh, from what all agents emit.  Use it after you have changed "
    "rooms, doors or rates while agents were emitting.";
void MapHandlers::Command_CALC(VEXOMachine&) {
    Map::Current()->ClearNavigableCAs();
    for (AgentWalk walk; Agent* agent = walk.Next();) {
        if (!agent->emission.navigable) continue;
        // What was applied is gone with the old values, so there is nothing to take back.
        agent->emission.appliedCA = -1;
        agent->emission.appliedRoom = -1;
        agent->emission.appliedAmount = 0;
        agent->emission.appliedNavigable = false;
        agent->emission.spread = {};
        agent->emission.state = Agent::Emission::changed;
        agent->UpdateCAEmission();
    }
}

HELP(MapHandlers, Command_DOCA) =
    "Updates all CAs the specified number of times at once, as if that much time had passed.  "
    "Useful after you have set up a map, so that smells and temperatures can settle.";
void MapHandlers::Command_DOCA(VEXOMachine& machine) {
    const std::int32_t updates = machine.FetchInteger();
    struct Emitter {
        std::int32_t room;
        float amount;
    };
    // Nobody moves meanwhile.
    std::array<std::vector<Emitter>, Map::caCount> emitters;
    for (AgentWalk walk; Agent* agent = walk.Next();) {
        const Agent::Emission& emission = agent->emission;
        std::int32_t room = -1;
        if (emission.amount > 0 && emission.ca >= 0 && emission.ca < Map::caCount &&
            emission.state == Agent::Emission::applied && !emission.navigable &&
            agent->FindCurrentRoom(room)) {
            emitters[static_cast<std::size_t>(emission.ca)].push_back({room, emission.amount});
        }
    }
    Map& map = *Map::Current();
    for (std::int32_t update = 0; update < updates; ++update) {
        machine.CheckPatience();
        for (int step = 0; step < Map::caCount; ++step) {
            const int ca = map.GetCurrentCA();
            for (const Emitter& emitter : emitters[static_cast<std::size_t>(ca)]) {
                map.AddRoomEmission(emitter.room, ca, emitter.amount);
            }
            map.UpdateCAs();
        }
    }
}
