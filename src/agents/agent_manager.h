#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "agents/slot_set.h"
#include "foundation/agent_handle.h"
#include "foundation/geometry.h"
#include "script/classifier.h"
#include "script/vexo_var.h"

class Agent;
class Creature;
struct CreatureOrigin;
class FilePath;
class Gallery;
struct NearAgent;
class VivarionsArchive;

// The agents of one class, oldest first, with null for the dead.
struct ClassGroup {
    std::vector<Agent*> agents;
    std::size_t deadCount = 0;
};

// Owns every agent of the running world: numbers them, updates them once in a tick, tells them what
// happens, and finds them. There is one manager; it outlives every world.
//
// Any script may make and kill agents, also in the middle of a walk over all of them. A killed
// agent is gone at once for everybody; its place in the list goes when no walk needs it any more.
class AgentManager {
public:
    static AgentManager& Instance();

    // ---- Life -----------------------------------------------------------------------------------

    void AddAgent(const AgentHandle& agent);
    // For an agent that already has a unique id, as creatures do when they are made.
    void AddCreature(const AgentHandle& creature);
    void KillAgent(AgentHandle agent);  // nothing for one that is dead, and for none
    void KillAllAgents();               // the pointer last
    void EndWorld();                    // and forgets what the world has set here
    std::uint32_t AllocateUniqueId();

    // One tick: the events that were queued, then every agent, newest first. What fails in one
    // agent is reported and costs only that agent.
    void Update();
    // An agent with nothing to do sleeps: ticks pass over it. Reaching for one through its handle
    // wakes it, and so does a walk over all.
    void Wake(Agent& agent);

    // ---- Events for everybody -------------------------------------------------------------------

    // Runs it now, on all agents that have a script for it.
    void ExecuteScriptOnAllAgents(std::int32_t event, const VEXOVar& from, const VEXOVar& p1,
                                  const VEXOVar& p2);
    // Runs it at the beginning of the next tick.
    void QueueGlobalEvent(std::int32_t event, const VEXOVar& from, const VEXOVar& p1,
                          const VEXOVar& p2);

    // ---- Searches -------------------------------------------------------------------------------

    // A pattern is a classifier in which 0 stands for any number. With zeros only at its end the
    // result is in the order of classes, and then of age; otherwise it is newest first. All of
    // these append.
    void FindByClassifier(const Classifier& pattern, std::vector<AgentHandle>& found) const;
    std::size_t CountByClassifier(const Classifier& pattern) const;
    // The one at that place of the result. Null behind its end.
    AgentHandle GetByClassifier(const Classifier& pattern, std::size_t place) const;
    // The match behind an agent or before it, round and round; the first when it is no match.
    AgentHandle FindNextByClassifier(const AgentHandle& from, const Classifier& pattern,
                                     bool backwards) const;
    void FindByClassifierInRect(const Classifier& pattern, const Box& box,
                                std::vector<AgentHandle>& found) const;
    void FindVisibleAgents(const AgentHandle& viewer, std::vector<AgentHandle>& found,
                           const Classifier& pattern) const;
    // All agents within the viewer's range and some beyond it, in no order, perhaps twice.
    void CollectNearAgents(const Agent& viewer, std::vector<NearAgent>& near) const;
    // The foremost agent at the point whose attributes, masked, are the value. The asker itself is
    // left out, and for the pointer also what lets clicks through, unless included.
    AgentHandle FindTopmostAgentAt(Vector2 point, const AgentHandle& asker, std::int32_t mask,
                                   std::int32_t value, bool includeClickThrough = false) const;
    std::vector<Agent*> FindVehicles() const;  // in no order
    AgentHandle FindAgentByUniqueId(std::uint32_t id) const;
    AgentHandle FindCreatureByMoniker(const std::string& moniker) const;
    AgentHandle FindAgentByMoniker(const std::string& moniker) const;  // eggs as well

    // In the order in which they were added. Scripts may end any of them while you look.
    const std::vector<AgentHandle>& GetCreatures() const { return creatures; }
    std::size_t GetAgentCount() const { return agents.size() - deadCount; }

    // ---- Making ---------------------------------------------------------------------------------

    // The agent that follows the mouse, as the catalogue describes it. Null when that fails.
    AgentHandle CreatePointer();
    // What NEW: makes. When that fails, these throw the reason.
    AgentHandle CreateSimpleAgent(const Classifier& type, const std::string& gallery,
                                  std::int32_t imageCount, std::int32_t firstImage,
                                  std::int32_t plane);
    AgentHandle CreateVehicle(const Classifier& type, const std::string& gallery,
                              std::int32_t imageCount, std::int32_t firstImage, std::int32_t plane);
    AgentHandle CreateCompoundAgent(const Classifier& type, const std::string& gallery,
                                    std::int32_t imageCount, std::int32_t firstImage,
                                    std::int32_t plane);
    // The kinds of creatures differ in the body that they begin with. The new creature is still to
    // be added. One that lacks something may live all the same, as the player is told. All of this
    // stands in creature/creature_creation.cpp.
    AgentHandle MakeCreature(CreatureOrigin origin,
                             const std::function<Creature*(std::uint32_t id)>& makeBody,
                             const char* context);
    AgentHandle CreateCreatureAgent(const CreatureOrigin& origin, const std::string& gallery,
                                    std::int32_t imageCount, std::int32_t firstImage,
                                    std::int32_t plane);
    // The same with a body of limbs, which is still to be built.
    AgentHandle CreateCreature(const CreatureOrigin& origin);
    // A plane for a creature, so that no two creatures are drawn through each other.
    std::int32_t ChooseCreaturePlane(const AgentHandle& creature) const;

    // ---- Agents that move with the view ---------------------------------------------------------

    void AddFloatingAgent(const AgentHandle& agent);
    void RemoveFloatingAgent(const HandledAgent* agent);
    // Before every picture: puts them where the view is now.
    void PlaceFloatingAgents();
    // After a zoom: those that float in the scale of the world keep their place in it.
    void KeepFloatingAgentsInPlace();
    // In every tick: their layers depend on much that scripts change.
    void UpdateFloatingLayers();

    // ---- After files have changed ---------------------------------------------------------------

    void RebindGalleryOnAllAgents(const Gallery* gallery);
    void GalleryReloaded(Gallery& gallery);
    // Pictures or joints of body parts, as the kind of their folder tells, and clothes.
    void ReloadBodyPartFileForCreatureAgents(const std::string& file, std::int32_t directoryKind);
    void ReloadOverlayFileForCreatureAgents(const std::string& file);

    // ---- Lists for others -----------------------------------------------------------------------

    void SetThreatening(std::uint32_t id, bool threatening);
    const std::unordered_set<std::uint32_t>& GetThreateningAgents() const { return threatening; }
    // Of those that bump into each other and are older than that serial, the newest whose circle
    // meets the agent's. With `anyX` only the heights count, for metarooms that wrap. Null for
    // none.
    Agent* FindPresence(const Agent& agent, std::uint64_t before, bool anyX) const;
    void PresenceMoved(const Agent& agent);
    void AttributesChanged(Agent& agent);
    void PictureChanged(Agent& agent);
    void GenomeChanged(Agent& agent, const std::string& before, const std::string& after);
    // CACL: the category of agents that a property of rooms smells of, or -1.
    std::array<std::int32_t, 256> caCategories;
    // How often each error of a script has come while nobody could answer, by the script, the place
    // and the text.
    std::map<std::string, std::uint32_t> unseenErrors;

    // ---- Saving ---------------------------------------------------------------------------------

    // Tells of every agent that is written.
    bool Write(VivarionsArchive& archive, const std::function<void()>& progress = {});
    bool Read(VivarionsArchive& archive);  // into an empty manager
    // After a failed read: ends all agents that the archive has made.
    void DiscardReadAgents(VivarionsArchive& archive);

    bool profiling = false;  // DBG: CPRO

private:
    friend class AgentWalk;

    // Where an agent bumps into others. These lie side by side, since each looks at all of them.
    struct Presence {
        std::uint64_t serial;
        Agent* agent;
        Vector2 centre;
        float radius;
    };

    struct PendingGlobalEvent {
        std::int32_t event = 0;
        VEXOVar from;
        VEXOVar p1;
        VEXOVar p2;
    };

    AgentManager();
    // The place in the list of the first presence that isn't older.
    std::size_t PlaceOfPresence(std::uint64_t serial) const;
    bool HasPresenceAt(std::size_t place, const Agent& agent) const {
        return place < presences.size() && presences[place].agent == &agent;
    }
    void RemovePresence(const Agent& agent);
    void Register(Agent& agent);
    void Unregister(Agent& agent);
    void UpdateAgent(Agent& agent);
    void LetSleep(Agent& agent);
    void WakeAll();
    bool AllSleepersHaveNothingToDo() const;
    void CollectGarbage();
    template <class Kind>
    AgentHandle Create(const char* kind, const char* context, const Classifier& type,
                       const std::string& gallery, std::int32_t imageCount, std::int32_t firstImage,
                       std::int32_t plane);
    void SettleReadAgents(const std::vector<AgentHandle>& order);
    template <class Visit>
    void VisitGroups(const Classifier& pattern, Visit visit) const;
    template <class Visit>
    void VisitMatches(const Classifier& pattern, Visit visit) const;
    template <class Test>
    void FindNear(Vector2 centre, float reach, const Classifier& pattern, Test test,
                  std::vector<AgentHandle>& found) const;

    // Oldest first, with null for the dead until nobody walks here.
    std::vector<AgentHandle> agents;
    std::size_t deadCount = 0;
    int walks = 0;
    SlotSet awake;
    std::size_t turn = 0;     // in a tick, the place of the agent whose turn it is
    std::uint32_t ticks = 0;  // so many there were
    std::unordered_map<std::uint32_t, Agent*> byId;
    std::map<Classifier, ClassGroup> byClass;
    std::unordered_multimap<std::string, Agent*> byMoniker;  // of any genome that they carry
    std::vector<Presence> presences;                         // oldest first
    // Those whose picture may reach beyond their box: all with parts, and all whose picture was
    // ever turned, scaled or the like.
    std::unordered_set<Agent*> sprawling;
    std::vector<AgentHandle> creatures;
    std::vector<AgentHandle> floatingAgents;
    std::unordered_set<std::uint32_t> threatening;
    std::vector<PendingGlobalEvent> pendingEvents;
    std::uint32_t lastUniqueId = 1;
    std::uint64_t lastSerial = 0;
};

// Visits all live agents, newest first, whatever becomes of them meanwhile. Those made during the
// walk are left out.
//
//     for (AgentWalk walk; Agent* agent = walk.Next();) ...
class AgentWalk {
public:
    enum Which { All, OnlyAwake };
    explicit AgentWalk(Which which = All);
    ~AgentWalk();
    AgentWalk(const AgentWalk&) = delete;
    AgentWalk& operator=(const AgentWalk&) = delete;

    // The agent keeps its memory until the next call.
    Agent* Next();
    // Where the agent stands in the list.
    std::size_t GetPlace() const { return place; }

private:
    AgentManager& manager;
    const bool onlyAwake;
    std::size_t place;
    AgentHandle current;
};
