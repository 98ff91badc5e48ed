#pragma once

#include <cstdint>

#include "foundation/agent_handle.h"
#include "foundation/geometry.h"
#include "script/classifier.h"

class GenomeStore;
class VEXOVar;
class Voice;

// What came of the wish to run a script: it has begun, there is none, or the running one can't be
// interrupted.
enum class ScriptStart { Started, NoScript, Busy };

// An agent as the faculties of creatures see it: what it is, where it is, what it can be asked to
// do. Every agent has all of it.
class AgentFacultyInterface {
public:
    // Identity
    virtual AgentHandle GetSelfHandle() const = 0;
    virtual const Classifier& GetClassifier() const = 0;
    std::int32_t GetFamily() const { return static_cast<std::int32_t>(GetClassifier().family); }
    std::int32_t GetGenus() const { return static_cast<std::int32_t>(GetClassifier().genus); }
    virtual std::int32_t GetCategoryOverride() const = 0;  // -1 for none
    virtual GenomeStore& GetGenomeStore() = 0;
    virtual std::int32_t TestAttributes(std::int32_t mask) const = 0;

    // Place and movement. A position is that of the top-left corner.
    virtual Vector2 GetPosition() const = 0;
    virtual Vector2 GetCentre() const = 0;
    virtual Vector2 GetBottomCentre() const = 0;
    virtual float GetWidth() const = 0;
    virtual float GetHeight() const = 0;
    virtual float GetRange() const = 0;  // how far it sees and hears
    virtual bool FindCurrentRoom(std::int32_t& room) = 0;
    virtual std::int32_t GetMovementState() const = 0;
    virtual bool IsAtRest() const = 0;
    virtual float GetEmissionAmount() const = 0;

    // Others
    virtual AgentHandle GetCarrier() = 0;
    virtual AgentHandle GetCarried() = 0;  // of a vehicle, any of its passengers
    virtual bool CanSee(const AgentHandle& other) = 0;
    // Asks whoever carries the agent to let it go, if need be into a vehicle at that place. A
    // forced drop is never refused, and ends where the agent has room. The parameters go to the
    // agent's script.
    virtual bool DropFromCarrier(AgentHandle from, const VEXOVar& p1, const VEXOVar& p2,
                                 bool force) = 0;

    // Scripts. All of this may kill any agent, this one included.
    virtual ScriptStart ExecuteScriptForClassifierFromAgent(const Classifier& script,
                                                            const AgentHandle& from,
                                                            const VEXOVar& p1,
                                                            const VEXOVar& p2) = 0;
    virtual ScriptStart ExecuteScriptForEventFromAgent(std::int32_t event, const AgentHandle& from,
                                                       const VEXOVar& p1, const VEXOVar& p2) = 0;
    virtual bool IsRunningScript() const = 0;
    virtual void StopAllScripts() = 0;

    // Showing and speaking
    virtual bool SetPose(std::int32_t pose, std::int32_t part) = 0;
    virtual void SetHighlight(bool on, std::int32_t red, std::int32_t green, std::int32_t blue) = 0;
    virtual Voice& GetVoice() = 0;
    // The token is the sound's name, up to four characters from the lowest byte on.
    virtual void QueueSoundEffect(std::uint32_t token, std::int32_t delay) = 0;

protected:
    ~AgentFacultyInterface() = default;
};
