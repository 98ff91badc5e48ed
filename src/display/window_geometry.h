#pragma once

#include <SDL3/SDL_video.h>

#include <string>

#include "foundation/rect.h"

// Where the window was when the program last ran, kept in user.cfg. A display is told by its name
// and its usable bounds, for its number changes from run to run.
struct WindowGeometry {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    std::string displayName;
    Rect displayBounds;
};

// Where it is to go among the displays of today.
struct WindowPlacement {
    SDL_DisplayID display = 0;
    Rect bounds;  // the display's usable part
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    bool centre = false;
};

// Forgets the old geometry when the player doesn't want it remembered. True when it is wanted.
bool ClearSavedWindowGeometry();
// False when nothing usable is saved.
bool LoadWindowGeometry(WindowGeometry& geometry);
// While the window is full screen, minimised or maximised, what was saved before stays.
void SaveWindowGeometry(SDL_Window* window);
bool ChooseWindowDisplay(const WindowGeometry& geometry, WindowPlacement& placement);
// Sizes and moves the window so that it lies inside the display with its borders.
void ApplyWindowGeometry(SDL_Window* window, const WindowPlacement& placement);
