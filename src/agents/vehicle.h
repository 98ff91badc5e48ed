#pragma once

#include "agents/compound_agent.h"

// A compound agent with a cabin, in which other agents ride: they go where it goes, bump into the
// sides of the cabin instead of the walls of the world, and are drawn between its parts.
class Vehicle : public CompoundAgent {
public:
    Vehicle();  // for the archive
    // Doesn't throw: what goes wrong stands in constructionError.
    Vehicle(const Classifier& type, std::uint32_t id, const FilePath& gallery,
            std::int32_t imageCount, std::int32_t firstImage, std::int32_t plane);

    void BreakLinks() override;
    void Trash() override;
    void Update() override;
    bool SetAttributes(std::int32_t word) override;

    // Place
    void MoveTo(Vector2 corner) override;
    void MoveByVector(Vector2 way) override;
    void MoveDependants(Vector2 way, AgentSet& visited) override;

    // Carrying
    AgentHandle GetCarried() override;  // one at random
    bool CanCarry(const Agent& other) const override;
    void PickUp(const AgentHandle& other) override;
    void Drop(const AgentHandle& other) override;
    Cabin GetCabin() const override;

    // Picture
    void SetCameraShy(bool on) override;
    void ApplyPlane(std::int32_t plane) override;
    std::int32_t GetCarriedAgentPlane() const override;
    void RefreshDependantScreenLayers() override;

    PERSISTENT_MEMBERS(Vehicle)
    void DropBadLinks() override;

    Box cabin;                       // relative to its position
    std::int32_t cabinPlane = 1;     // of the passengers, from its own
    std::int32_t cabinCapacity = 0;  // 0: as many as want to, all on one plane
    std::int32_t cabinRoom = -1;     // where passengers say that they are; -1: where they are seen
    std::vector<AgentHandle> passengers;  // in the order in which they came

private:
    template <class Visit>
    void ForPassengers(Visit visit) const;
    void PlacePassenger(Agent& passenger);
    void ApplyPassengerPlanes(std::size_t first);
};
