#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "platform/virtual_keys.h"

// What the player, and scripts for him, have chosen, as far as several parts of the engine go by
// it. Only the main thread uses it.
struct PlayerChoices {
    PlayerChoices() { Read(); }

    // From user.cfg: the defaults, until it has been read
    void Read();
    std::int32_t maxFramesPerSecond;    // 0: no cap
    bool screenTransitions;             // rooms change with an effect
    std::int32_t screenTransitionTime;  // milliseconds for each phase of it
    bool windowedEdgeScrolling;         // not only in full screen
    bool itOverrideScripts;             // creatures act on an agent by its own scripts
    float offScreenSounds;              // how loud agents outside the view are
    std::int32_t zoomSounds;            // 0 to 2: what zooming out does to sounds
    bool resumeSounds;

    // Scrolling
    std::array<std::uint8_t, 4> scrollKeys = {Key::left, Key::right, Key::up, Key::down};
    std::int32_t scrollMask = 15;  // 1 window edges, 2 keyboard, 4 middle button, 8 wheel
    std::vector<std::uint8_t> scrollSpeedsUp = {1, 2, 4, 8, 16, 32, 64};
    std::vector<std::uint8_t> scrollSpeedsDown = {0, 1, 2, 4, 8, 16, 32};

    // Copies of GAME variables, made after a world is loaded and when scripts ask for it
    float wireWarnDistance = 600;  // how long a wire can get before it turns red, and breaks
    float wireSnapDistance = 800;
    bool soundsAtMaximumLevel = false;
    bool midiMusic = false;  // in place of generated music
};

extern PlayerChoices playerChoices;
