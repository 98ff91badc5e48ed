/*
 * Gathers the input events of a tick and remembers where the mouse was in earlier ones. Add fills
 * the queue, and EndTick empties it and records the mouse, so questions about events have to come
 * before EndTick.
 */
#include "display/input_event_queue.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>

#include "display/display_engine.h"

InputEventQueue inputEventQueue;

void InputEventQueue::Add(const Event& event) {
    events.push_back(event);
    pendingKinds |= event.kind;
    if (event.kind == character) lastCharacter = event.x;
    if (event.kind == keyDown || event.kind == buttonDown) hasPlayerActed = true;
}

// Looks only at events since the last EndTick; a key held down without a new event isn't found.
bool InputEventQueue::WasPressed(std::int32_t key) const {
    return std::ranges::any_of(
        events, [key](const Event& event) { return event.isPressed && event.x == key; });
}

void InputEventQueue::EndTick() {
    events.clear();
    pendingKinds = 0;
    newest = (newest + 1) % mouseHistory.size();
    mouseHistory[newest] = mousePosition;
}

Vector2 InputEventQueue::GetMouseVelocity() const {
    // The entry after the newest is the oldest, the one EndTick overwrites next. 12 pixels since
    // then give 4.
    const Vector2 way = mousePosition - mouseHistory[(newest + 1) % mouseHistory.size()];
    return {way.x / 3, way.y / 3};
}

void InputEventQueue::ScaleMousePositions(float factor) {
    const auto scale = [factor](Vector2& place) {
        place = {std::trunc(place.x * factor), std::trunc(place.y * factor)};
    };
    scale(mousePosition);
    // The history is scaled too, or the velocity would jump.
    for (Vector2& place : mouseHistory)
        scale(place);
}

void InputEventQueue::WarpMouse(Vector2 position) {
    mousePosition = position;
    const DisplayEngine* engine = DisplayEngine::Current();
    SDL_Window* window = engine ? engine->GetWindow() : nullptr;
    constexpr SDL_WindowFlags ours = SDL_WINDOW_INPUT_FOCUS | SDL_WINDOW_MOUSE_FOCUS;
    // The position above counts even if the real cursor stays put.
    if (!window || (SDL_GetWindowFlags(window) & ours) != ours) return;
    float x = 0;
    float y = 0;
    engine->RenderToWindowCoords(position.x * engine->GetZoom(), position.y * engine->GetZoom(), x,
                                 y);
    SDL_WarpMouseInWindow(window, x, y);
    ++warps;
}
