#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/geometry.h"

// What the player did since the last tick, in order. The window adds to it, the next tick hands it
// to the agents, and the main loop empties it. Positions are pixels of the view.
class InputEventQueue {
public:
    enum Kind : std::int32_t {
        keyDown = 1,
        keyUp = 2,
        mouseMove = 4,
        buttonDown = 8,
        buttonUp = 16,
        wheel = 32,
        character = 64
    };
    enum Button : std::int32_t { left = 1, right = 2, middle = 4 };

    struct Event {
        std::int32_t kind = 0;
        std::int32_t x = 0;  // or the code of the key or character
        std::int32_t y = 0;
        std::int32_t button = 0;  // of the wheel: its vertical way, 120 for one notch up
        std::int32_t horizontal = 0;
        // A key whose code is the number of its character, which may also be that of an editing
        // key: no text must take a full stop for Delete.
        bool isPunctuation = false;
        // What was held with a key. By the time of the tick it may have been let go.
        bool withCtrl = false;
        bool withShift = false;
        bool isPressed = false;  // on the keyboard; a window that closes sends Escape by itself
    };

    void Add(const Event& event);
    const std::vector<Event>& GetEvents() const { return events; }
    std::int32_t GetPendingKinds() const { return pendingKinds; }
    // Whether the player has pressed a key since the last tick, if only for a moment.
    bool WasPressed(std::int32_t key) const;
    // Ends a tick: forgets the events and remembers where the mouse was.
    void EndTick();

    Vector2 GetMousePosition() const { return mousePosition; }
    void SetMousePosition(Vector2 position) { mousePosition = position; }
    // The way of the mouse over the last ticks, for one tick.
    Vector2 GetMouseVelocity() const;
    // After a change of the zoom, which gives the same place another number.
    void ScaleMousePositions(float factor);
    // Moves the system's mouse as well, when the window has it.
    void WarpMouse(Vector2 position);

    std::int32_t lastCharacter = 0;
    int warps = 0;  // how often the game has moved the system's mouse
    // Whether the player has done anything since the start: pressed a key or a button, closed the
    // window, or run a script of his own. What happens then may be his wish.
    bool hasPlayerActed = false;

private:
    std::vector<Event> events;
    std::int32_t pendingKinds = 0;
    Vector2 mousePosition;
    std::array<Vector2, 3> mouseHistory{};
    std::size_t newest = 0;
};

extern InputEventQueue inputEventQueue;
