#pragma once

#include "agents/simple_agent.h"

// The player's hand: follows the mouse, clicks agents, carries them about, and tells its own
// scripts what the mouse did. There is one that the player moves; PointerAgentHandle names it.
//
// It always belongs to the interface, so its hotspot is at two places: one among the agents of the
// world, one among those on the screen.
class PointerAgent : public SimpleAgent {
public:
    PointerAgent();  // for the archive
    PointerAgent(const Classifier& type, std::uint32_t id, const FilePath& gallery,
                 std::int32_t imageCount, std::int32_t firstImage);

    Vector2 GetHotspot() const;
    Vector2 GetInterfaceHotspot() const;
    Vector2 GetHotspotForAgent(const AgentHandle& agent) const;
    AgentHandle FindAgentUnderPointer() const;
    // How far right of an agent the pointer is, the short way round.
    float GetXOffsetFrom(const Agent& agent) const;
    // When the view goes to another metaroom: what may not come along stays behind.
    void DropCarried();
    // For the creature that takes the hand, and lets go of it. Another one has to let go first.
    // Meanwhile the hand is where the creature holds it, and not at the mouse.
    void HoldHands(const AgentHandle& creature);
    void ComeFree();
    // The view scrolls when the player's own hand is at its edge; copies of it don't count.
    void ShowToCamera() const;
    const AgentHandle& GetHandHolder() const { return handHolder; }

    void Trash() override;
    void Update() override;
    void MoveTo(Vector2 corner) override;  // the mouse goes with it
    void MoveByVector(Vector2 way) override;
    void MoveDependants(Vector2 way, AgentSet& visited) override;
    void UpdateFloatingPosition() override;
    void HandlePickUp(const WorldMessage&) override {}
    void HandleDrop(const WorldMessage&) override {}
    Vector2 GetPickupPoint(std::int32_t pose, bool relative) const override;
    std::int32_t GetCarriedAgentPlane() const override;
    ScreenLayer ComputeScreenLayer() override { return ScreenLayer::Pointer; }
    bool CloneImage(bool onlyCurrentFrame) override;
    void UncloneImage(std::int32_t part) override;

    PERSISTENT_MEMBERS(PointerAgent)

    Vector2 hotspotOffset;  // from its position
    bool followsMouse = true;
    bool defaultBehaviour = true;  // clicks and carries by itself; PURE leaves that to scripts
    enum ButtonMapping : std::uint8_t { rightActsAsLeft = 1, leftActsAsRight = 2 };
    std::uint8_t buttonMapping = 0;         // MOUS
    bool canCarryBetweenMetaRooms = false;  // copy of a GAME variable
    std::string handName;                   // HAND: what creatures call it

private:
    void Register();
    void WarpMouseTo(Vector2 place);
    void FollowMouse();
    bool IsHeld();
    void LetGoOfCreature();
    void TellOfCreatureBelow();
    AgentHandle FindCreatureBelow() const;
    void HandleButtons();
    // These answer whether the other clicks of this tick still count.
    bool ActLeft();
    bool ActRight();
    AgentHandle FindClickTarget();
    void Click(Agent& target);
    void Send(const AgentHandle& to, std::int32_t message, const VEXOVar& p1, const VEXOVar& p2);

    // Wires
    Port* FindPortUnderPointer(const AgentHandle& agent) const;
    Port* GetWireStart();
    bool DragWire();
    void ClickPort(Port& port, const AgentHandle& owner);
    void TakeWire(Port& port, const AgentHandle& owner);
    void Unplug(InputPort& input);
    static bool Join(Port& from, Port& to);
    void EndWire(std::int32_t event);
    void GiveUpWire();
    template <class Record>
    void DescribeWire(Record& record);

    std::int16_t actionDispatchState = 0;  // what the last pointerActionDispatch was told

    bool isWiring = false;
    PortReference wireStart;  // the port on which the wire hangs
    AgentHandle wireOwner;    // the agent where the player took it

    bool isHoldingHands = false;
    AgentHandle handHolder;
};
