#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "agents/agent_handle.h"
#include "script/vexo_var.h"
#include "world/calendar.h"
#include "world/world_message.h"

class Map;
class Scriptorium;

// Named script values. References to them stay good until they are deleted.
using GameVariables = std::map<std::string, VEXOVar, std::less<>>;

// Those that scripts call ZIDA: they stay for the whole run and are never saved.
extern GameVariables engineVariables;

// All that belongs to one saved world: its scripts, its map, its clock, its variables and the
// messages on their way. The agents belong to the agent manager, and go with the world.
class World {
public:
    World();
    ~World();
    World(const World&) = delete;
    World& operator=(const World&) = delete;

    // The world that was made last, or null.
    static World* Current() { return current; }

    Map& GetMap() { return *map; }
    Scriptorium& GetScriptorium() { return *scriptorium; }
    std::uint32_t GetTick() const { return tick; }
    void SetTick(std::uint32_t value) { tick = value; }
    Calendar calendar;

    // ---- Name and folder ------------------------------------------------------------------------

    // The world's folder is called so.
    const std::string& GetName() const { return name; }
    void SetName(const std::string& newName);
    std::string uniqueIdentifier;  // stays with the world for life
    std::string password;
    // What a script wants as the password of the next world that is loaded.
    static inline std::optional<std::string> passwordOfNextWorld;

    // The worlds that the player has, in the order of their names; the one that games start with
    // doesn't count.
    static std::vector<std::string> ScanWorlds();
    static const char* GetWorldArchiveName();
    static constexpr const char* olderArchiveName = "KfyFbcyqXpiRrakwrvxarDaQk";

    // ---- Time and place -------------------------------------------------------------------------

    // The end of a tick: the clock goes on, and with every second step the properties of the rooms.
    void AdvanceTime();
    // Shows another metaroom, with one of the transitions 1 to 6 or at once. Negative places stand
    // for where the camera last looked there. False when there is no such metaroom.
    bool SetMetaRoom(int id, int transition, int x, int y, bool centre);
    bool paused = false;  // WPAU: time and rooms stand still, agents go on

    // ---- Variables ------------------------------------------------------------------------------

    // Makes the variable when there is none. Throws for an empty name.
    VEXOVar& GetGameVar(const std::string& name);
    GameVariables& GetGameVariables() { return gameVariables; }

    // ---- Messages -------------------------------------------------------------------------------

    // Delivered after the agents of this tick, or that many ticks later.
    void WriteMessage(const AgentHandle& from, const AgentHandle& to, std::int32_t number,
                      const VEXOVar& p1, const VEXOVar& p2, std::int32_t delay);
    void DeliverMessages();

    // ---- The creature that the player has selected ----------------------------------------------

    const AgentHandle& GetSelectedCreature() const { return selectedCreature; }
    void SetSelectedCreature(const AgentHandle& creature);

private:
    void Deliver(const WorldMessage& message);

    static inline World* current = nullptr;

    std::unique_ptr<Map> map;
    std::unique_ptr<Scriptorium> scriptorium;
    std::string name;
    std::uint32_t tick = 0;
    GameVariables gameVariables;
    AgentHandle selectedCreature;
    std::deque<WorldMessage> messages;
    std::multimap<std::uint32_t, WorldMessage> delayedMessages;  // by the tick when they are due
};
