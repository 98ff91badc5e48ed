#include "display/window_display_engine.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <sstream>
#include <utility>

#include "display/console.h"
#include "display/window_geometry.h"
#include "foundation/app_requests.h"
#include "foundation/numbers.h"
#include "foundation/this_game.h"
#include "images/bitmap.h"
#include "images/shared_gallery.h"
#include "platform/window_opening.h"

namespace {

float PositiveOrOne(float scale) {
    return scale > 0 ? scale : 1;
}

// Scales that are all but 1 become it, so that nothing is resampled for their sake.
float SnapToOne(float scale) {
    return std::abs(scale - 1) < 0.01f ? 1 : scale;
}

bool IsWindowFullscreen(SDL_Window* window) {
    return (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) != 0;
}

// Once for every change of the display or its modes.
void LogFullscreenModes(SDL_DisplayID display, const std::vector<SDL_DisplayMode>& modes) {
    static std::string lastLine;
    const char* name = SDL_GetDisplayName(display);
    std::ostringstream line;
    line << "  Available fullscreen modes [display " << display << " \"" << (name ? name : "?")
         << "\" scale " << std::setprecision(2) << SDL_GetDisplayContentScale(display) << ", "
         << modes.size() << " modes]: ";
    for (const SDL_DisplayMode& mode : modes) {
        line << mode.w << 'x' << mode.h << ' ';
    }
    if (line.str() == lastLine) return;
    lastLine = line.str();
    PrintInfo(lastLine);
}

}  // namespace

WindowDisplayEngine::WindowDisplayEngine() = default;

WindowDisplayEngine::~WindowDisplayEngine() = default;

bool WindowDisplayEngine::Start(const std::string& sprite, bool wantFullScreen) {
    if (!SDL_WasInit(SDL_INIT_VIDEO)) {
        PrintError("DisplayEngine::Start called before SDL video init");
        return false;
    }
    RefreshFullscreenModes();
    transitionSprite = sprite;
    settings = DisplaySettings::Read();
    selectedMode = -1;
    for (std::size_t i = 0; i < modes.size(); ++i) {
        if (Point{modes[i].w, modes[i].h} == settings.fullscreenResolution) {
            selectedMode = static_cast<int>(i);
        }
    }
    const float primaryScale = PositiveOrOne(SDL_GetDisplayContentScale(SDL_GetPrimaryDisplay()));
    contentScale = primaryScale;
    if (settings.displayScale != 1 || contentScale != 1) {
        PrintInfo("Window scale: user ", settings.displayScale, " x DPI ", contentScale);
    }
    if (SetInterfaceScale(settings.interfaceScale) != 1) {
        PrintInfo("Using interface scale ", interfaceScale);
    }
    lockedSize = {800, 600};
    windowSize = {800, 600};
    rememberGeometry = ClearSavedWindowGeometry();

    WindowGeometry geometry;
    WindowPlacement placement;
    const bool isSaved = rememberGeometry && LoadWindowGeometry(geometry);
    // A game may bring the size of its first window, which was on no display yet: it is the
    // picture's, and grows with the scale.
    if (isSaved && geometry.displayBounds.Width() == 1) {
        const Point size =
            ToWindow({static_cast<float>(geometry.width), static_cast<float>(geometry.height)});
        geometry.width = size.x;
        geometry.height = size.y;
    }
    const bool placed = isSaved && ChooseWindowDisplay(geometry, placement);
    if (placed) {
        const float scale = SDL_GetDisplayContentScale(placement.display);
        if (scale > 0) contentScale = scale;
        const Vector2 saved = ToLogical(geometry.width, geometry.height);
        constexpr float smallestSide = 64;
        if (saved.x >= smallestSide) windowSize.x = saved.x;
        if (saved.y >= smallestSide) windowSize.y = saved.y;
    }
    if (wantFullScreen) {
        contentScale = primaryScale;  // it opens there; the size is for later
        started = EnterFullscreen(selectedMode);
        return started;
    }
    if (!OpenWindow(windowSize, false)) return false;
    if (placed) {
        PutWindowBack();
        int width = 0, height = 0;
        SDL_GetWindowSize(window, &width, &height);
        windowSize = ToLogical(width, height);
    }
    Layout();
    ClearWindow();
    started = true;
    return true;
}

void WindowDisplayEngine::Shutdown() {
    PersistWindowGeometry();
    started = false;
    progress = {};
    progressImage.reset();
    shownBitmaps.clear();
    SharedGallery::Release(std::exchange(transitionGallery, nullptr));
    CloseRenderer();
    currentView = nullptr;
    transitionSize = {};
    if (window) SDL_DestroyWindow(std::exchange(window, nullptr));
    fullScreen = isSwitching = false;
}

// --- Window ---

float WindowDisplayEngine::GetWindowScale() const {
    const float scale = settings.displayScale * contentScale;
    // No graphics card draws into a window of any size.
    constexpr float largest = 8;
    return scale < 0.1f ? 1 : std::min(scale, largest);
}

Point WindowDisplayEngine::ToWindow(Vector2 logical) const {
    const float scale = GetWindowScale();
    return {RoundToInt32(logical.x * scale), RoundToInt32(logical.y * scale)};
}

Vector2 WindowDisplayEngine::ToLogical(int width, int height) const {
    const float scale = GetWindowScale();
    return {static_cast<float>(width) / scale, static_cast<float>(height) / scale};
}

bool WindowDisplayEngine::OpenWindow(Vector2 logical, bool wantFullScreen) {
    // SDL may make the window anew for its renderer: one that is shown would lose its place.
    SDL_WindowFlags flags =
        SDL_WINDOW_RESIZABLE | SDL_WINDOW_HIGH_PIXEL_DENSITY | SDL_WINDOW_HIDDEN;
    if (wantFullScreen) flags |= SDL_WINDOW_FULLSCREEN;
    const Point size = ToWindow(logical);
    window = SDL_CreateWindow(thisGame.name.c_str(), size.x, size.y, flags);
    if (!window) {
        PrintError("SDL_CreateWindow failed: ", SDL_GetError());
        return false;
    }
    appRequests.refreshTitle = true;
    if (!OpenRenderer()) {
        SDL_DestroyWindow(std::exchange(window, nullptr));
        return false;
    }
    const WindowOpening opening;
    SDL_ShowWindow(window);
    UpdateVSync();
    if (wantFullScreen) {
        SDL_SetWindowFullscreenMode(window, nullptr);
        SDL_SyncWindow(window);
    }
    ExpectFullscreen(wantFullScreen);
    return true;
}

// Full screen always takes the desktop's mode: a selected mode only sets the size of the picture.
bool WindowDisplayEngine::SwitchMode(bool wantFullScreen) {
    if (!window) return OpenWindow(windowSize, wantFullScreen);
    if ((wantFullScreen && !SDL_SetWindowFullscreenMode(window, nullptr)) ||
        !SDL_SetWindowFullscreen(window, wantFullScreen)) {
        PrintError("Window mode change failed: ", SDL_GetError());
        return false;
    }
    SDL_SyncWindow(window);
    if (!wantFullScreen) PutWindowBack();
    ExpectFullscreen(wantFullScreen);
    return true;
}

// To its last place. Some window managers have moved, resized or maximised it before SDL listens to
// them: it learns of that only from what changes afterwards.
void WindowDisplayEngine::PutWindowBack() {
    if (SDL_GetWindowFlags(window) & SDL_WINDOW_MAXIMIZED) {
        SDL_RestoreWindow(window);
        SDL_SyncWindow(window);
        SDL_MaximizeWindow(window);
        SDL_SyncWindow(window);
        return;
    }
    const Point size = ToWindow(windowSize);
    WindowGeometry geometry;
    WindowPlacement place;
    const bool hasPlace =
        rememberGeometry && LoadWindowGeometry(geometry) && ChooseWindowDisplay(geometry, place);
    if (hasPlace) SDL_SetWindowPosition(window, place.x + 1, place.y);
    SDL_SetWindowSize(window, size.x - 1, size.y - 1);
    SDL_SyncWindow(window);
    if (hasPlace) {
        place.width = size.x;
        place.height = size.y;
        ApplyWindowGeometry(window, place);
    } else {
        SDL_SetWindowSize(window, size.x, size.y);
        SDL_SyncWindow(window);
    }
}

void WindowDisplayEngine::ExpectFullscreen(bool wanted) {
    fullScreen = wanted;
    isSwitching = IsWindowFullscreen(window) != wanted;
}

void WindowDisplayEngine::OnFullscreenReported() {
    if (!window) return;
    const bool reported = IsWindowFullscreen(window);
    // Before the window is there, a report can only be about an earlier wish.
    if (isSwitching && reported != fullScreen) return;
    isSwitching = false;
    if (reported == fullScreen) return;
    // The player has asked the window manager.
    fullScreen = reported;
    if (!fullScreen) PutWindowBack();
    Layout();
    appRequests.refreshView = true;
}

bool WindowDisplayEngine::EnterFullscreen(int mode) {
    selectedMode = mode >= 0 && mode < static_cast<int>(modes.size()) ? mode : -1;
    PersistWindowGeometry();
    if (!SwitchMode(true)) return false;
    Layout();
    ClearWindow();
    return true;
}

bool WindowDisplayEngine::ToggleFullscreen() {
    if (!fullScreen) return EnterFullscreen(selectedMode);
    if (!SwitchMode(false)) return false;
    Layout();
    ClearWindow();
    return true;
}

void WindowDisplayEngine::NextFullscreenMode() {
    EnterFullscreen(fullScreen ? selectedMode + 1 : selectedMode);
}

void WindowDisplayEngine::SuspendFullscreen() {
    if (!started || !fullScreen) return;
    fullScreenSuspended = ToggleFullscreen();
}

void WindowDisplayEngine::ResumeFullscreen() {
    if (std::exchange(fullScreenSuspended, false)) EnterFullscreen(selectedMode);
}

void WindowDisplayEngine::OnWindowResized(int width, int height) {
    if (!fullScreen && !isSwitching) windowSize = ToLogical(width, height);
    Layout();
    ClearWindow();
    PersistWindowGeometry();
}

void WindowDisplayEngine::PersistWindowGeometry() {
    if (rememberGeometry && window && !fullScreen && !isSwitching) SaveWindowGeometry(window);
}

void WindowDisplayEngine::RefreshFullscreenModes() {
    SDL_DisplayID display = window ? SDL_GetDisplayForWindow(window) : 0;
    if (display == 0) display = SDL_GetPrimaryDisplay();
    int count = 0;
    SDL_DisplayMode** all = SDL_GetFullscreenDisplayModes(display, &count);
    modes.clear();
    for (int i = 0; all && i < count; ++i) {
        const SDL_DisplayMode& mode = *all[i];
        const bool known = std::any_of(modes.begin(), modes.end(), [&](const SDL_DisplayMode& m) {
            return m.w == mode.w && m.h == mode.h;
        });
        if (!known) modes.push_back(mode);
    }
    SDL_free(all);
    LogFullscreenModes(display, modes);
}

bool WindowDisplayEngine::HasDisplay() const {
    int width = 0, height = 0;
    return window && !(SDL_GetWindowFlags(window) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED)) &&
           SDL_GetWindowSizeInPixels(window, &width, &height) && width > 0 && height > 0 &&
           SDL_GetDisplayForWindow(window) != 0;
}

bool WindowDisplayEngine::CanRender() const {
    return HasDisplay() && SDL_GetTicks() >= settledAt;
}

// --- Sizes and scales ---

void WindowDisplayEngine::Layout() {
    int width = 0, height = 0;
    if (window) SDL_GetWindowSize(window, &width, &height);
    bool letterbox = true;
    if (settings.lockResolution) {
        logicalSize = lockedSize;
    } else if (fullScreen && selectedMode >= 0 && selectedMode < static_cast<int>(modes.size())) {
        logicalSize = {modes[selectedMode].w, modes[selectedMode].h};
    } else {
        // What division leaves out must not cost a pixel.
        constexpr float rest = 0.001f;
        const Vector2 size = ToLogical(width, height);
        logicalSize = {static_cast<int>(size.x + rest), static_cast<int>(size.y + rest)};
        letterbox = false;
    }
    logicalSize = {std::max(logicalSize.x, 1), std::max(logicalSize.y, 1)};
    ApplyLayout(letterbox);
    zoom = ClampZoom(zoom);
    SetWorldViewSize();
}

void WindowDisplayEngine::SetWorldViewSize() {
    const auto seen = [this](int length) {
        return std::max(static_cast<int>(std::ceil(static_cast<float>(length) / zoom)), 1);
    };
    worldViewSize = {seen(logicalSize.x), seen(logicalSize.y)};
    viewRect = {0, 0, worldViewSize.x, worldViewSize.y};
}

float WindowDisplayEngine::ClampZoom(float wanted) const {
    if (!std::isfinite(wanted)) return zoom;
    // Zoomed out, the world is drawn into a picture that is larger than the window.
    float lowest = 0.25f;
    const auto width = static_cast<float>(logicalSize.x);
    const auto height = static_cast<float>(logicalSize.y);
    if (const int largest = GetMaxTextureSize(); largest > 0) {
        lowest = std::max(lowest, std::max(width, height) / static_cast<float>(largest));
    }
    lowest = std::max(lowest, std::sqrt(width * height * 4 / static_cast<float>(zoomSurfaceCap)));
    return SnapToOne(std::min(std::max(std::min(lowest, 1.0f), wanted), 8.0f));
}

float WindowDisplayEngine::SetZoom(float wanted) {
    const float applied = ClampZoom(wanted);
    if (applied == zoom) return zoom;
    zoom = applied;
    SetWorldViewSize();
    appRequests.refreshTitle = true;
    return zoom;
}

float WindowDisplayEngine::SetInterfaceScale(float wanted) {
    if (!std::isfinite(wanted)) return interfaceScale;
    const float applied = SnapToOne(std::clamp(wanted, 0.5f, 8.0f));
    if (applied != interfaceScale) appRequests.refreshTitle = true;
    interfaceScale = applied;
    return interfaceScale;
}

int WindowDisplayEngine::GetInterfaceWidth() const {
    return static_cast<int>(static_cast<float>(logicalSize.x) / interfaceScale);
}

int WindowDisplayEngine::GetInterfaceHeight() const {
    return static_cast<int>(static_cast<float>(logicalSize.y) / interfaceScale);
}

void WindowDisplayEngine::SetVideoMemory(const VideoMemory& found) {
    memory = found;
    constexpr std::uint64_t mib = 1 << 20;
    const std::uint64_t free = memory.budget == 0             ? memory.capacity
                               : memory.budget > memory.usage ? memory.budget - memory.usage
                                                              : 0;
    if (settings.zoomSurfaceCap > 0) {
        zoomSurfaceCap = settings.zoomSurfaceCap;
    } else if (free > 0) {
        zoomSurfaceCap = std::clamp(free / 4, 32 * mib, 1024 * mib);
    } else {
        zoomSurfaceCap = (memory.budget > 0 ? 32 : 256) * mib;
    }
}

// --- Pacing ---

void WindowDisplayEngine::UpdateVSync() {
    const bool wanted = settings.vsync && !vsyncPaused;
    pacing.SetVSync(HasRenderer() && SwitchVSync(wanted) && wanted);
}

float WindowDisplayEngine::GetMeasuredFPS() const {
    return pacing.MeasureFPS(SDL_GetTicksNS());
}

std::uint64_t WindowDisplayEngine::GetRefreshIntervalNs() const {
    const SDL_DisplayMode* mode =
        window ? SDL_GetCurrentDisplayMode(SDL_GetDisplayForWindow(window)) : nullptr;
    if (!mode || mode->refresh_rate <= 0) return 16666667;
    return static_cast<std::uint64_t>(std::ceil(1e9 / static_cast<double>(mode->refresh_rate)));
}

void WindowDisplayEngine::CheckVSyncPacing(bool presented, std::uint64_t elapsedNs,
                                           std::uint64_t refreshNs) {
    if (!presented || !pacing.CheckVSync(elapsedNs, refreshNs)) return;
    const auto perSecond = [](std::uint64_t ns) {
        return ns > 0 ? (1'000'000'000 + ns / 2) / ns : 0;
    };
    PrintError(
        "[display] VSync is enabled and the ", UsesGPU() ? "swapchain" : "renderer",
        " accepted it, but we're unable to limit the frame rate (frames complete in ~",
        static_cast<double>(elapsedNs) / 1e6, "ms, ~", perSecond(elapsedNs),
        " fps uncapped, on a ~", perSecond(refreshNs),
        "Hz display). Capping to the refresh rate instead. Check the GPU driver / compositor VSync "
        "setting or set MaxFPS in user.cfg.");
}

void WindowDisplayEngine::OnPresent(bool succeeded, const char* failure) {
    if (succeeded) {
        pacing.OnPresented(SDL_GetTicksNS());
        firstPresentFailure = 0;
        return;
    }
    const std::uint64_t now = std::max<std::uint64_t>(SDL_GetTicks(), 1);
    if (firstPresentFailure == 0) {
        firstPresentFailure = now;
        PrintError(failure, SDL_GetError());
    } else if (now - firstPresentFailure > 999) {
        deviceLost = true;
    }
}

// --- Lost devices and changed displays ---

void WindowDisplayEngine::PollDeviceRecovery() {
    if (!deviceLost || !WindowDisplayEngine::CanRender() || SDL_GetTicks() < nextRecovery) return;
    const bool recovered = RecoverFromDeviceLoss();
    // A device that is lost again and again must not take all the time there is.
    nextRecovery = SDL_GetTicks() + (recovered ? 1000 : 250);
    if (!recovered) return;
    deviceLost = false;
    firstPresentFailure = 0;
    appRequests.refreshView = true;
}

void WindowDisplayEngine::OnDisplayChanged() {
    RefreshFullscreenModes();
    if (window) {
        contentScale = PositiveOrOne(SDL_GetDisplayContentScale(SDL_GetDisplayForWindow(window)));
    }
    if (HasRenderer()) {
        const Point before = logicalSize;
        Layout();
        if (logicalSize != before) appRequests.refreshView = true;
    }
    constexpr std::uint64_t settling = 250;
    settledAt = SDL_GetTicks() + settling;
}
