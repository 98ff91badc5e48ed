#pragma once

union SDL_Event;

// Takes in what happens to the window, the keyboard and the mouse. The engine's own shortcuts act
// at once; everything else waits in the input queue for the next tick.
void HandleSDLEvent(const SDL_Event& event);
