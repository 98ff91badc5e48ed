/*
 * Hands made-up SDL events to HandleSDLEvent and checks what comes of them: records in
 * inputEventQueue for the next tick, or immediate changes to the game's speed, its pause or the
 * display. Records turns one event into text and empties the queue, and tests that press keys
 * without it call EndTick themselves, so nothing is left for the next test. Much of this state
 * belongs to the whole process, so tests that change it hold a KeptState or run in a process of
 * their own. Two more tests check the key codes and the speed presets on their own.
 */
#include "app/input_events.h"

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include "app/app.h"
#include "app/key_settings.h"
#include "display/display_engine.h"
#include "display/input_event_queue.h"
#include "foundation/app_requests.h"
#include "foundation/debug_aids.h"
#include "foundation/game_time.h"
#include "platform/virtual_keys.h"
#include "support/kept_state.h"
#include "support/own_process.h"
#include "world/world.h"

namespace {

// The records that an event leaves, as "kind x y button horizontal;".
std::string Records(const SDL_Event& event) {
    // The queue must be empty beforehand, since all that it holds is printed, not just what this
    // event added.
    HandleSDLEvent(event);
    std::string text;
    for (const InputEventQueue::Event& record : inputEventQueue.GetEvents()) {
        text += std::to_string(record.kind);
        for (const std::int32_t value : {record.x, record.y, record.button, record.horizontal})
            text += " " + std::to_string(value);
        text += ";";
    }
    inputEventQueue.EndTick();
    return text;
}

// The event keeps the pointer and not the text, so the text must live as long as the event. The
// literals used here do.
SDL_Event TypedText(const char* text) {
    SDL_Event event{};
    event.type = SDL_EVENT_TEXT_INPUT;
    event.text.text = text;
    return event;
}

// Leaves the scancode and the modifiers at zero. Tests of key combinations fill them in.
SDL_Event PressedKey(SDL_Keycode key) {
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    event.key.key = key;
    return event;
}

}  // namespace

TEST(InputEvents, BecomeRecordsForTheNextTick) {
    // The braces zero the events, so coordinates that aren't set below come out as 0.
    SDL_Event quit{}, move{}, leap{}, button{}, wheel{};
    quit.type = SDL_EVENT_QUIT;
    move.type = SDL_EVENT_MOUSE_MOTION;
    move.motion.x = 10.7f;
    move.motion.y = 20;
    leap = move;  // the hand followed a script
    // Too large for a 32-bit integer, whose limit is 2147483647. The record holds 1000000000
    // instead.
    leap.motion.y = 3e9f;
    button.type = SDL_EVENT_MOUSE_BUTTON_DOWN;
    button.button.button = SDL_BUTTON_MIDDLE;
    button.button.down = true;
    button.button.x = 3;
    wheel.type = SDL_EVENT_MOUSE_WHEEL;
    // A flipped wheel has its signs turned round, and one notch counts 120: y goes from -1 to 120,
    // x from 0.5 to -60.
    wheel.wheel.direction = SDL_MOUSEWHEEL_FLIPPED;
    wheel.wheel.y = -1;
    wheel.wheel.x = 0.5f;
    // Closing the window becomes a stroke of Escape, code 27, and no request to quit. Return gives
    // a key and a character record, while A gives just the key, as its character comes with the
    // text event. Of the typed text, the euro sign and the delete character are dropped, and 97,
    // 233 and 46 remain.
    const struct {
        SDL_Event event;
        const char* records;
    } cases[] = {
        {quit, "1 27 0 0 0;64 27 0 0 0;2 27 0 0 0;"},
        {move, "4 10 20 0 0;"},
        {leap, "4 10 1000000000 0 0;"},
        {button, "8 3 0 4 0;"},
        {wheel, "32 0 0 120 -60;"},
        {PressedKey(SDLK_A), "1 65 0 0 0;"},
        {PressedKey(SDLK_RETURN), "1 13 0 0 0;64 13 0 0 0;"},
        {TypedText("a\u00e9\u20ac.\x7f"), "64 97 0 0 0;64 233 0 0 0;64 46 0 0 0;"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.records, Records(c.event));
    EXPECT_FALSE(appRequests.quit);
}

// Both keys of a pair have the same virtual key, 46 or 96, so the isPunctuation mark is all that
// tells them apart.
TEST(InputEvents, TellPunctuationFromEditingKeys) {
    const struct {
        SDL_Keycode punctuation, other;
        int virtualKey;
    } pairs[] = {{SDLK_PERIOD, SDLK_DELETE, 46}, {SDLK_GRAVE, SDLK_KP_0, 96}};
    for (const auto& pair : pairs) {
        HandleSDLEvent(PressedKey(pair.punctuation));
        HandleSDLEvent(PressedKey(pair.other));
        const auto& events = inputEventQueue.GetEvents();
        // Stops here if a record is missing, as the lines below read both by index.
        ASSERT_EQ(2u, events.size());
        EXPECT_EQ(pair.virtualKey, events[0].x);
        EXPECT_TRUE(events[0].isPunctuation);
        EXPECT_EQ(pair.virtualKey, events[1].x);
        EXPECT_FALSE(events[1].isPunctuation);
        inputEventQueue.EndTick();
    }
}

// On a German keyboard ":" is Shift with the full stop.
TEST(InputEvents, HaveNoDebugKeysAmongPunctuation) {
    const KeptState before;
    World world;
    world.GetGameVar("engine_debug_keys") = VEXOVar(1);
    // The full stop goes first, while the highlight is still off. Delete with the same code 46
    // then switches it on, which shows that the debug keys were allowed all along.
    for (const SDL_Keycode key : {SDLK_PERIOD, SDLK_DELETE}) {
        SDL_Event press = PressedKey(key);
        press.key.mod = SDL_KMOD_LSHIFT;
        HandleSDLEvent(press);
        // Reads the queued records, so EndTick may empty the queue only afterwards.
        App::UpdateApp();
        inputEventQueue.EndTick();
        EXPECT_EQ(key == SDLK_DELETE, debugAids.attentionHighlight);
    }
}

// A world that is paused has no ticks in which keys could be handled.
TEST(InputEvents, PauseAndStepAtOnce) {
    const KeptState before;
    World world;
    // The rows build on one another. Shift with Pause does nothing while debug keys are forbidden,
    // nor do the keys without Shift, until the fourth row pauses the game. Shift with Space then
    // asks for a single step even though debug keys are forbidden, and the right Shift serves as
    // well as the left to go on.
    const struct {
        SDL_Keycode key;
        SDL_Keymod modifiers;
        int allowed;
        bool running, singleStep;
    } presses[] = {
        {SDLK_PAUSE, SDL_KMOD_LSHIFT, 0, true, false},
        {SDLK_SPACE, SDL_KMOD_NONE, 1, true, false},
        {SDLK_PAUSE, SDL_KMOD_NONE, 1, true, false},
        {SDLK_PAUSE, SDL_KMOD_LSHIFT, 1, false, false},
        {SDLK_SPACE, SDL_KMOD_LSHIFT, 0, false, true},
        {SDLK_PAUSE, SDL_KMOD_RSHIFT, 1, true, true},
    };
    for (const auto& c : presses) {
        world.GetGameVar("engine_debug_keys") = VEXOVar(c.allowed);
        SDL_Event press = PressedKey(c.key);
        press.key.mod = c.modifiers;
        HandleSDLEvent(press);
        // The difference of the pointers is the number of the row, printed when a check fails.
        EXPECT_EQ(c.running, gameTime.running) << &c - presses;
        EXPECT_EQ(c.singleStep, gameTime.singleStep) << &c - presses;
    }
    EXPECT_FALSE(appRequests.quit);
    inputEventQueue.EndTick();
}

// By the time the events are handled, the player has let go of both keys.
TEST(InputEvents, GoByTheModifiersOfTheirTime) {
    const KeptState before;
    // 33 is the virtual key of Page Up, as the record at the end of the test shows.
    keySettings.speedFaster.keys = {33, 0, 0};
    SDL_Event press = PressedKey(SDLK_PAGEUP);
    press.key.scancode = SDL_SCANCODE_PAGEUP;
    // Control is given only in the event, and no real key is held. A handler that asked the
    // keyboard instead would miss the combination.
    press.key.mod = SDL_KMOD_LCTRL;
    EXPECT_EQ("", Records(press));
    // One step faster than 50 in the presets. The combination was used up by this and left no
    // record, while the same key without Control below is an ordinary one.
    EXPECT_EQ(40, gameTime.worldSpeed);
    press.key.mod = SDL_KMOD_NONE;
    EXPECT_EQ("1 33 0 0 0;", Records(press));
}

// A window opens for it, and stays.
TEST(InputEvents, SwitchTheScreenUnlessTheGameForbidsIt) {
    InProcessOfItsOwn([] {
        World world;
        SDL_Event event = PressedKey(SDLK_RETURN);
        event.key.mod = SDL_KMOD_LALT;
        // The records are the same in both rounds, so only refreshView tells whether the switch
        // took place. It is cleared each time.
        for (const std::int32_t allowed : {0, 1}) {
            world.GetGameVar("engine_full_screen_toggle") = VEXOVar(allowed);
            appRequests.refreshView = false;
            EXPECT_EQ("1 13 0 0 0;64 13 0 0 0;", Records(event));
            EXPECT_EQ(allowed != 0, appRequests.refreshView);
        }
    });
}

// Else what stands at the right edge of the window would lie outside it.
TEST(InputEvents, HaveTheInterfaceLaidOutInItsNewScale) {
    const KeptState before;
    // 187 is the virtual key of SDLK_EQUALS. The combination includes Shift, with which that key
    // types a plus on many keyboards.
    keySettings.zoomIn.keys = {187, 0, 0};
    SDL_Event press = PressedKey(SDLK_EQUALS);
    press.key.scancode = SDL_SCANCODE_EQUALS;
    press.key.mod = SDL_KMOD_LCTRL | SDL_KMOD_LSHIFT;
    EXPECT_EQ("", Records(press));
    EXPECT_EQ(1.25f, DisplayEngine::Instance().GetInterfaceScale());
    EXPECT_TRUE(appRequests.refreshView);
    // The scale belongs to the one DisplayEngine of the process, so it is put back by hand.
    DisplayEngine::Instance().SetInterfaceScale(1);
    // The next test begins with no key held.
    press.type = SDL_EVENT_KEY_UP;
    press.key.mod = SDL_KMOD_NONE;
    HandleSDLEvent(press);
}

// Letters go by their capitals, so Z is 90 and not 122. Different keys may share a code, as both
// Enter keys share 13, and a key without a code gives 0, as Caps Lock does.
TEST(VirtualKeys, FollowTheCodesOfTheGames) {
    const struct {
        SDL_Keycode key;
        int virtualKey;
    } cases[] = {{SDLK_Z, 90},        {SDLK_MINUS, 189}, {SDLK_EQUALS, 187},  {SDLK_F15, 126},
                 {SDLK_KP_9, 105},    {SDLK_KP_0, 96},   {SDLK_KP_ENTER, 13}, {SDLK_MENU, 18},
                 {SDLK_CAPSLOCK, 0},  {SDLK_RALT, 165},  {SDLK_PERIOD, 46},   {SDLK_5, 53},
                 {SDLK_PAGEDOWN, 34}, {SDLK_SPACE, 32}};
    for (const auto& c : cases)
        EXPECT_EQ(c.virtualKey, ToVirtualKey(c.key)) << c.key;
}

// Smaller numbers are faster. A speed between two presets goes to the nearest one on the wanted
// side, 60 to 50 or 75. Beyond the last preset it stays as it is: 3 gets no faster and 300 no
// slower.
TEST(GameSpeed, GoesFromPresetToPreset) {
    const struct {
        int speed, faster, slower;
    } cases[] = {{50, 40, 75}, {60, 50, 75},    {5, 5, 10},
                 {3, 3, 5},    {200, 100, 200}, {300, 200, 300}};
    const KeptState before;
    for (const auto& c : cases) {
        gameTime.worldSpeed = c.speed;
        StepGameSpeed(true);
        EXPECT_EQ(c.faster, gameTime.worldSpeed);
        // The step above has changed the speed, so the second direction needs its start value
        // again.
        gameTime.worldSpeed = c.speed;
        StepGameSpeed(false);
        EXPECT_EQ(c.slower, gameTime.worldSpeed);
    }
}
