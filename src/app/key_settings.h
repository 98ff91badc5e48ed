#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "platform/virtual_keys.h"

// The keys of a shortcut under Ctrl: any of three, as the codes that scripts know; 0 is no key.
struct KeySetting {
    const char* name;  // in user.cfg
    std::array<std::uint8_t, 3> keys;

    bool Matches(std::int32_t key) const;
    // Takes the one key that user.cfg names, if it names one.
    void Read();
    // The numbers with commas between them.
    std::string GetText() const;
};

struct KeySettings {
    KeySetting zoomIn{"ZoomKeyIn", {Key::equals, '+', Key::padPlus}};
    KeySetting zoomOut{"ZoomKeyOut", {Key::minus, Key::padMinus}};
    KeySetting zoomReset{"ZoomKeyReset", {'0', Key::backspace}};
    KeySetting speedFaster{"SpeedKeyFaster", {Key::pageUp}};
    KeySetting speedSlower{"SpeedKeySlower", {Key::pageDown}};
    KeySetting speedReset{"SpeedKeyReset", {Key::home}};

    std::array<KeySetting*, 6> All() {
        return {&zoomIn, &zoomOut, &zoomReset, &speedFaster, &speedSlower, &speedReset};
    }
};
extern KeySettings keySettings;

// Takes the next of the speeds that the player can choose.
void StepGameSpeed(bool faster);
