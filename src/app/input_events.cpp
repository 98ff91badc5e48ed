#include "app/input_events.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cctype>
#include <cmath>
#include <string_view>

#include "app/app.h"
#include "app/debug_keys.h"
#include "app/key_settings.h"
#include "display/display_engine.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "foundation/app_requests.h"
#include "foundation/game_time.h"
#include "platform/system_text.h"
#include "platform/virtual_keys.h"
#include "world/world.h"

namespace {

using Queue = InputEventQueue;

constexpr float zoomStep = 1.25f;

// As they were with the event: by the time it is handled, a quick player has let go of them.
SDL_Keymod modifiers = SDL_KMOD_NONE;

bool With(SDL_Keymod modifier) {
    return (modifiers & modifier) != 0;
}

// From the window to the pixels of the view. Without a screen to keep it, the mouse may be as far
// away as a script has sent the hand, but records hold whole numbers.
Vector2 ViewPosition(float x, float y) {
    const DisplayEngine& engine = DisplayEngine::Instance();
    engine.WindowToRenderCoords(x, y, x, y);
    const auto place = [&engine](float value) {
        constexpr float farthest = 1e9f;
        return std::clamp(std::trunc(value / engine.GetZoom()), -farthest, farthest);
    };
    return {place(x), place(y)};
}

void AddMouseEvent(Queue::Kind kind, Vector2 position, std::int32_t button = 0) {
    inputEventQueue.SetMousePosition(position);
    inputEventQueue.Add({kind, std::int32_t(position.x), std::int32_t(position.y), button});
}

void ScaleInterface(float factor) {
    DisplayEngine& engine = DisplayEngine::Instance();
    const float before = engine.GetInterfaceScale();
    const float after = engine.SetInterfaceScale(factor == 0 ? 1 : before * factor);
    // The window now has room for more of the interface or less: scripts lay it out anew.
    if (after != before) appRequests.refreshView = true;
}

void ToggleMouseGrab() {
    if (SDL_Window* const window = DisplayEngine::Instance().GetWindow())
        SDL_SetWindowMouseGrab(window, !SDL_GetWindowMouseGrab(window));
}

bool MayToggleFullScreen() {
    World* const world = World::Current();
    if (!world) return true;
    const VEXOVar& allowed = world->GetGameVar("engine_full_screen_toggle");
    return allowed.GetKind() != VEXOVar::Kind::Integer || allowed.GetInteger() != 0;
}

// The shortcuts of the player's own choice. They go by the place of a key, not by what it writes.
bool HandleShortcut(const SDL_KeyboardEvent& event) {
    const std::int32_t key =
        ToVirtualKey(SDL_GetKeyFromScancode(event.scancode, SDL_KMOD_NONE, true));
    const bool forInterface = With(SDL_KMOD_SHIFT);
    const auto zoom = [forInterface](float factor) {
        if (forInterface) {
            ScaleInterface(factor);
        } else {
            MainCamera::Instance().ZoomBy(factor, -1, -1);
        }
    };
    if (keySettings.speedFaster.Matches(key)) {
        if (!event.repeat) StepGameSpeed(true);
    } else if (keySettings.speedSlower.Matches(key)) {
        if (!event.repeat) StepGameSpeed(false);
    } else if (keySettings.speedReset.Matches(key)) {
        gameTime.worldSpeed = 50;
        appRequests.refreshTitle = true;
    } else if (keySettings.zoomIn.Matches(key)) {
        zoom(zoomStep);
    } else if (keySettings.zoomOut.Matches(key)) {
        zoom(1 / zoomStep);
    } else if (keySettings.zoomReset.Matches(key)) {
        if (forInterface) {
            ScaleInterface(0);
        } else {
            MainCamera::Instance().ZoomTo(1, -1, -1);
        }
    } else {
        return false;
    }
    return true;
}

void HandleKeyDown(const SDL_KeyboardEvent& event) {
    const bool hasCtrl = With(SDL_KMOD_CTRL), hasShift = With(SDL_KMOD_SHIFT),
               hasAlt = With(SDL_KMOD_ALT);
    if (hasCtrl && HandleShortcut(event)) return;

    const std::int32_t key = ToVirtualKey(event.key);
    if (key == Key::tab && hasAlt) return;
    const bool isPunctuation =
        event.key > SDLK_SPACE && event.key < SDLK_DELETE && !std::isalnum(int(event.key));
    if (key == Key::pause && (hasAlt || (hasCtrl && hasShift))) {
        appRequests.quit = true;
    } else if (!isPunctuation) {
        HandleDebugKeyAtOnce(key, hasShift, event.repeat);
    }
    if (key == 'G' && hasCtrl && !hasShift) ToggleMouseGrab();
    if (!event.repeat && key == Key::enter && hasAlt && MayToggleFullScreen())
        App::ToggleFullScreen();

    Queue::Event record{Queue::keyDown, key};
    record.isPunctuation = isPunctuation;
    record.withCtrl = hasCtrl;
    record.withShift = hasShift;
    record.isPressed = true;
    inputEventQueue.Add(record);
    if (!hasCtrl &&
        (key == Key::backspace || key == Key::tab || key == Key::enter || key == Key::escape))
        inputEventQueue.Add({Queue::character, key});
}

void HandleText(std::string_view text) {
    constexpr std::int32_t deleteCharacter = 127;
    for (const char c : FromUtf8(text)) {
        const std::int32_t character = static_cast<unsigned char>(c);
        if (character >= 32 && character != deleteCharacter)
            inputEventQueue.Add({Queue::character, character});
    }
}

// The mouse is there, in the window.
void ZoomAbout(float x, float y, float factor) {
    const Vector2 position = ViewPosition(x, y);
    MainCamera::Instance().ZoomBy(factor, int(position.x), int(position.y));
    // Else it would be rounded down once more with each step.
    inputEventQueue.SetMousePosition(ViewPosition(x, y));
}

void HandleWheel(const SDL_MouseWheelEvent& event) {
    const float sign = event.direction == SDL_MOUSEWHEEL_FLIPPED ? -1 : 1;
    const float horizontal = event.x * sign, vertical = event.y * sign;
    if (With(SDL_KMOD_CTRL)) {
        const float amount = vertical != 0 ? vertical : horizontal;
        if (amount == 0) return;
        if (With(SDL_KMOD_SHIFT)) {
            ScaleInterface(amount > 0 ? zoomStep : 1 / zoomStep);
        } else {
            ZoomAbout(event.mouse_x, event.mouse_y, std::pow(zoomStep, amount));
        }
    } else if (vertical != 0 || horizontal != 0) {
        constexpr float notch = 120;
        const Vector2 position = ViewPosition(event.mouse_x, event.mouse_y);
        inputEventQueue.Add({Queue::wheel, std::int32_t(position.x), std::int32_t(position.y),
                             std::int32_t(vertical * notch), std::int32_t(horizontal * notch)});
    }
}

#if SDL_VERSION_ATLEAST(3, 4, 0)
void HandlePinch(float scale) {
    if (!(scale > 0) || scale == 1) return;
    float x = 0, y = 0;
    SDL_GetMouseState(&x, &y);
    ZoomAbout(x, y, scale);
}
#endif

std::int32_t ButtonBit(std::uint8_t button) {
    switch (button) {
        case SDL_BUTTON_LEFT:
            return Queue::left;
        case SDL_BUTTON_RIGHT:
            return Queue::right;
        case SDL_BUTTON_MIDDLE:
            return Queue::middle;
        default:
            return 0;
    }
}

}  // namespace

void HandleSDLEvent(const SDL_Event& event) {
    DisplayEngine& engine = DisplayEngine::Instance();
    switch (event.type) {
        // The scripts of the game decide what closing the window means, as they do for Escape. They
        // can't while the game is paused.
        case SDL_EVENT_QUIT:
            gameTime.running = true;
            inputEventQueue.Add({Queue::keyDown, Key::escape});
            inputEventQueue.Add({Queue::character, Key::escape});
            inputEventQueue.Add({Queue::keyUp, Key::escape});
            break;
        case SDL_EVENT_WINDOW_DISPLAY_CHANGED:
        case SDL_EVENT_WINDOW_DISPLAY_SCALE_CHANGED:
            engine.OnDisplayChanged();
            break;
        case SDL_EVENT_WINDOW_MOVED:
            appRequests.windowMoved = true;
            break;
        case SDL_EVENT_WINDOW_ENTER_FULLSCREEN:
        case SDL_EVENT_WINDOW_LEAVE_FULLSCREEN:
            engine.OnFullscreenReported();
            break;
        case SDL_EVENT_WINDOW_RESIZED:
            appRequests.newWidth = event.window.data1;
            appRequests.newHeight = event.window.data2;
            appRequests.resizeTime = SDL_GetTicks();
            break;
        case SDL_EVENT_KEY_DOWN:
            modifiers = event.key.mod;
            HandleKeyDown(event.key);
            break;
        case SDL_EVENT_KEY_UP:
            modifiers = event.key.mod;
            inputEventQueue.Add({Queue::keyUp, ToVirtualKey(event.key.key)});
            break;
        case SDL_EVENT_TEXT_INPUT:
            if (!With(SDL_KMOD_CTRL)) HandleText(event.text.text);
            break;
        case SDL_EVENT_MOUSE_MOTION:
            AddMouseEvent(Queue::mouseMove, ViewPosition(event.motion.x, event.motion.y));
            break;
        case SDL_EVENT_MOUSE_BUTTON_DOWN:
        case SDL_EVENT_MOUSE_BUTTON_UP:
            if (const std::int32_t button = ButtonBit(event.button.button)) {
                AddMouseEvent(event.button.down ? Queue::buttonDown : Queue::buttonUp,
                              ViewPosition(event.button.x, event.button.y), button);
            }
            break;
        case SDL_EVENT_MOUSE_WHEEL:
            HandleWheel(event.wheel);
            break;
#if SDL_VERSION_ATLEAST(3, 4, 0)
        case SDL_EVENT_PINCH_UPDATE:
            HandlePinch(event.pinch.scale);
            break;
#endif
        case SDL_EVENT_RENDER_TARGETS_RESET:
            engine.OnRenderTargetsReset(false);
            break;
        case SDL_EVENT_RENDER_DEVICE_RESET:
            engine.OnRenderTargetsReset(true);
            break;
        case SDL_EVENT_RENDER_DEVICE_LOST:
            engine.MarkDeviceLost();
            break;
        default:
            if (event.type >= SDL_EVENT_DISPLAY_FIRST && event.type <= SDL_EVENT_DISPLAY_LAST)
                engine.OnDisplayChanged();
    }
}
