#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <string_view>

// What the player can choose in user.cfg. The list of these is the only place for their defaults:
// the reference page shows it, and whoever needs a setting reads it here.
struct PlayerSetting {
    const char* name;
    const char* type;
    // What holds while the player hasn't chosen. In parentheses it is no value, but tells what the
    // engine does then.
    const char* standard;
    const char* help;  // a cell of the reference page
};

std::span<const PlayerSetting> GetPlayerSettings();

// The player's choice, or else the default, which also takes the place of a number beyond the
// limits. The name must be in the list.
std::int32_t ReadIntegerSetting(std::string_view name,
                                std::int32_t lowest = std::numeric_limits<std::int32_t>::min(),
                                std::int32_t highest = std::numeric_limits<std::int32_t>::max());
bool IsSettingOn(std::string_view name);  // "1" and "true"
float ReadFloatSetting(std::string_view name, float lowest = std::numeric_limits<float>::lowest());
std::string ReadTextSetting(std::string_view name);  // empty where the default is no value

// A choice that language.cfg may have made in place of user.cfg
std::string ReadLanguageSetting(std::string_view name);
std::string ReadLanguage();  // such as "en"
