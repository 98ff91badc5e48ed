/*
 * Remembers where the window stood, and on which display, and finds a fitting place for it later.
 * SaveWindowGeometry sets a group of user settings that LoadWindowGeometry accepts only when
 * complete. ChooseWindowDisplay turns the loaded geometry into a placement on a display that is
 * present now, and ApplyWindowGeometry fits that placement between the window's borders.
 * ClearSavedWindowGeometry returns whether remembering is on and removes the saved values when it
 * is off.
 */
#include "display/window_geometry.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "display/console.h"
#include "foundation/configurator.h"
#include "foundation/numbers.h"
#include "foundation/player_settings.h"
#include "platform/system_text.h"

namespace {

// A window with a shorter side is not saved, loaded or placed.
constexpr int smallestSide = 64;

// SaveWindowGeometry pairs these keys with its values by index, so the two lists must keep the
// same order.
constexpr std::array geometryKeys = {"WindowGeometryX",
                                     "WindowGeometryY",
                                     "WindowGeometryWidth",
                                     "WindowGeometryHeight",
                                     "WindowGeometryDisplayName",
                                     "WindowGeometryDisplayX",
                                     "WindowGeometryDisplayY",
                                     "WindowGeometryDisplayWidth",
                                     "WindowGeometryDisplayHeight"};

struct Display {
    SDL_DisplayID id;
    Rect bounds;
    std::string name;
};

bool GetUsableBounds(SDL_DisplayID display, Rect& bounds) {
    SDL_Rect usable;
    if (!SDL_GetDisplayUsableBounds(display, &usable) || usable.w <= 0 || usable.h <= 0) {
        return false;
    }
    // SDL gives a corner and a size, while the right and bottom here lie just past the last pixel.
    bounds = {usable.x, usable.y, usable.x + usable.w, usable.y + usable.h};
    return true;
}

std::string GetName(SDL_DisplayID display) {
    const char* name = SDL_GetDisplayName(display);
    return name ? FromUtf8IfWhole(name) : "";  // as it comes back from the settings
}

std::vector<Display> GetDisplays() {
    std::vector<Display> displays;
    int count = 0;
    SDL_DisplayID* ids = SDL_GetDisplays(&count);
    // A failed query gives no list and so no displays. A display without a usable area is left out
    // and can never be chosen.
    for (int i = 0; ids && i < count; ++i) {
        Rect bounds;
        if (GetUsableBounds(ids[i], bounds)) displays.push_back({ids[i], bounds, GetName(ids[i])});
    }
    SDL_free(ids);
    return displays;
}

std::int64_t Overlap(const Rect& a, const Rect& b) {
    const std::int64_t width = std::min(a.right, b.right) - std::max(a.left, b.left);
    const std::int64_t height = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
    // Rectangles that lie apart both ways have two negative lengths, whose product would look like
    // an overlap, so each is tested first.
    return width > 0 && height > 0 ? width * height : 0;
}

// Into the range; the lower limit gives way when there is no room.
int Fit(std::int64_t wanted, std::int64_t lowest, std::int64_t highest) {
    // With a wish of 50 between 100 and 80 the result is 80.
    return ToInt32(std::min(highest, std::max(lowest, wanted)));
}

// The part of the display that is left for the window's inside.
Rect WithoutBorders(SDL_Window* window, const Rect& bounds) {
    int top = 0, left = 0, bottom = 0, right = 0;
    // A window with a frame whose borders are not known yet gets a generous guess. A borderless
    // one keeps zeros.
    if (!SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right) &&
        !(SDL_GetWindowFlags(window) & SDL_WINDOW_BORDERLESS)) {
        top = 64;
        left = bottom = right = 16;
    }
    return {bounds.left + std::max(left, 0), bounds.top + std::max(top, 0),
            bounds.right - std::max(right, 0), bounds.bottom - std::max(bottom, 0)};
}

Point Resize(SDL_Window* window, Point size) {
    SDL_SetWindowSize(window, size.x, size.y);
    // The size change may still be pending, so it is waited for before the size is read back. The
    // caller gets the size that the window really has, which may differ from the one it asked for.
    SDL_SyncWindow(window);
    SDL_GetWindowSize(window, &size.x, &size.y);
    return size;
}

}  // namespace

bool ClearSavedWindowGeometry() {
    Configurator& user = Configurator::User();
    for (const char* obsolete : {"WindowLeft", "WindowTop", "WindowRight", "WindowBottom"}) {
        user.Remove(obsolete);
    }
    // When remembering is on, the obsolete keys are removed but nothing is written here.
    if (ReadIntegerSetting("RememberWindowGeometry") != 0) return true;
    for (const char* key : geometryKeys) {
        user.Remove(key);
    }
    if (!user.Write()) {
        PrintError("Could not remove saved window geometry from ", user.GetFileName());
    }
    return false;
}

bool LoadWindowGeometry(WindowGeometry& geometry) {
    const Configurator& user = Configurator::User();
    // An incomplete group is refused before the geometry is touched.
    for (const char* key : geometryKeys) {
        if (!user.Contains(key)) return false;
    }
    int displayWidth = 0, displayHeight = 0;
    user.GetInteger("WindowGeometryX", geometry.x);
    user.GetInteger("WindowGeometryY", geometry.y);
    user.GetInteger("WindowGeometryWidth", geometry.width);
    user.GetInteger("WindowGeometryHeight", geometry.height);
    geometry.displayName = user.GetString("WindowGeometryDisplayName");
    user.GetInteger("WindowGeometryDisplayX", geometry.displayBounds.left);
    user.GetInteger("WindowGeometryDisplayY", geometry.displayBounds.top);
    user.GetInteger("WindowGeometryDisplayWidth", displayWidth);
    user.GetInteger("WindowGeometryDisplayHeight", displayHeight);
    // The settings can hold numbers whose sum does not fit in an int, so the sum is made in 64
    // bits.
    geometry.displayBounds.right =
        ToInt32(std::int64_t{geometry.displayBounds.left} + displayWidth);
    geometry.displayBounds.bottom =
        ToInt32(std::int64_t{geometry.displayBounds.top} + displayHeight);
    // The geometry is already filled in at this point, so callers must go by the result before
    // they use it.
    return geometry.width >= smallestSide && geometry.height >= smallestSide && displayWidth > 0 &&
           displayHeight > 0;
}

void SaveWindowGeometry(SDL_Window* window) {
    // Where there is no display the next one's window stays as the player had it.
    if (SDL_GetCurrentVideoDriver() == std::string_view("offscreen")) return;
    // In these states the window does not have its normal place and size, so what was saved before
    // stays.
    constexpr SDL_WindowFlags notNormal =
        SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MINIMIZED | SDL_WINDOW_MAXIMIZED;
    int x = 0, y = 0, width = 0, height = 0;
    if ((SDL_GetWindowFlags(window) & notNormal) || !SDL_GetWindowPosition(window, &x, &y) ||
        !SDL_GetWindowSize(window, &width, &height) || width < smallestSide ||
        height < smallestSide) {
        return;
    }
    const SDL_DisplayID display = SDL_GetDisplayForWindow(window);
    Rect bounds;
    // The saved position has a meaning only in relation to a display, so without one nothing is
    // saved.
    if (display == 0 || !GetUsableBounds(display, bounds)) return;

    const std::array values = {std::to_string(x),
                               std::to_string(y),
                               std::to_string(width),
                               std::to_string(height),
                               GetName(display),
                               std::to_string(bounds.left),
                               std::to_string(bounds.top),
                               std::to_string(bounds.Width()),
                               std::to_string(bounds.Height())};
    for (std::size_t i = 0; i < geometryKeys.size(); ++i) {
        // The values are only set here; this function does not write the settings out.
        Configurator::User().Set(geometryKeys[i], values[i]);
    }
}

bool ChooseWindowDisplay(const WindowGeometry& geometry, WindowPlacement& placement) {
    const std::vector<Display> displays = GetDisplays();
    if (displays.empty() || geometry.width < smallestSide || geometry.height < smallestSide) {
        return false;
    }
    const SDL_DisplayID primaryId = SDL_GetPrimaryDisplay();
    const Display* primary = nullptr;
    const Display* exact = nullptr;
    const Display* named = nullptr;
    std::int64_t bestOverlap = 0;
    for (const Display& display : displays) {
        if (display.id == primaryId) primary = &display;
        if (display.bounds == geometry.displayBounds) exact = &display;
        // An unnamed geometry can match by bounds alone.
        if (geometry.displayName.empty() || display.name != geometry.displayName) continue;
        const std::int64_t overlap = Overlap(display.bounds, geometry.displayBounds);
        // Two displays of the same name are told apart by their overlap with the saved bounds, and
        // a tie goes to the primary one. The first match is taken even without any overlap, since
        // the display may have been moved.
        if (!named || overlap > bestOverlap ||
            (overlap == bestOverlap && display.id == primaryId)) {
            named = &display;
            bestOverlap = overlap;
        }
    }
    // A matching name counts for more than matching bounds; then come the primary display and the
    // first in the list.
    const Display& chosen = named ? *named : exact ? *exact : primary ? *primary : displays.front();
    const Rect& bounds = chosen.bounds;
    placement.display = chosen.id;
    placement.bounds = bounds;
    placement.width = std::min(bounds.Width(), geometry.width);
    placement.height = std::min(bounds.Height(), geometry.height);
    // On a display that is only a substitute, or for a window that had to be cut down, the old
    // position means nothing.
    placement.centre =
        (!named && !exact) || geometry.width > bounds.Width() || geometry.height > bounds.Height();
    std::int64_t x = bounds.left + (bounds.Width() - placement.width) / 2;
    std::int64_t y = bounds.top + (bounds.Height() - placement.height) / 2;
    if (!placement.centre) {
        // The distance from the display's corner is kept. A window at x 2020 on a display that
        // began at 1920 goes to 100 when that display now begins at 0.
        x = std::int64_t{geometry.x} - geometry.displayBounds.left + bounds.left;
        y = std::int64_t{geometry.y} - geometry.displayBounds.top + bounds.top;
    }
    // The size was cut to the bounds above, so there is a position that holds all of the window's
    // inside.
    placement.x = Fit(x, bounds.left, bounds.right - placement.width);
    placement.y = Fit(y, bounds.top, bounds.bottom - placement.height);
    return true;
}

void ApplyWindowGeometry(SDL_Window* window, const WindowPlacement& placement) {
    if (!window || placement.width < smallestSide || placement.height < smallestSide) return;
    Rect area = WithoutBorders(window, placement.bounds);
    // With too little room between the borders the window stays as it is.
    if (area.Width() < smallestSide || area.Height() < smallestSide) return;
    const auto limited = [&](Point size) {
        return Point{std::min(size.x, area.Width()), std::min(size.y, area.Height())};
    };
    const Point wanted = {placement.width, placement.height};
    Point size = limited(wanted);
    // A window 1900 wide on a display 1920 wide with borders of 16 on each side is cut to 1888 and
    // then centred.
    bool centre = placement.centre || size != wanted;

    // The window system tells the true borders only once the window has its size.
    size = Resize(window, size);
    const Rect newArea = WithoutBorders(window, placement.bounds);
    if (newArea.Width() >= smallestSide && newArea.Height() >= smallestSide) {
        // The new borders are used only if they leave enough room; otherwise the first area
        // stands.
        area = newArea;
        if (limited(size) != size) {
            size = Resize(window, limited(size));
            // A window that still does not fit after the second cut has refused the size, and is
            // centred as well.
            centre = centre || limited(size) != size;
        }
    }
    std::int64_t x = placement.x, y = placement.y;
    if (centre) {
        x = area.left + (area.Width() - size.x) / 2;
        y = area.top + (area.Height() - size.y) / 2;
    }
    // A saved position can be inside the display and still put a border outside, so it is fitted
    // to the area within the borders.
    SDL_SetWindowPosition(window, Fit(x, area.left, area.right - size.x),
                          Fit(y, area.top, area.bottom - size.y));
    SDL_SyncWindow(window);
}
