#pragma once

#include <array>
#include <cstdint>
#include <string>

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
    KeySetting zoomIn{"ZoomKeyIn", {187, 43, 107}};
    KeySetting zoomOut{"ZoomKeyOut", {189, 109, 0}};
    KeySetting zoomReset{"ZoomKeyReset", {48, 8, 0}};
    KeySetting speedFaster{"SpeedKeyFaster", {33, 0, 0}};
    KeySetting speedSlower{"SpeedKeySlower", {34, 0, 0}};
    KeySetting speedReset{"SpeedKeyReset", {36, 0, 0}};

    std::array<KeySetting*, 6> All() {
        return {&zoomIn, &zoomOut, &zoomReset, &speedFaster, &speedSlower, &speedReset};
    }
};
extern KeySettings keySettings;

// Takes the next of the speeds that the player can choose.
void StepGameSpeed(bool faster);
