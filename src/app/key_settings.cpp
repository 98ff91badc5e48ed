#include "app/key_settings.h"

#include <algorithm>
#include <iterator>

#include "foundation/app_requests.h"
#include "foundation/configurator.h"
#include "foundation/game_time.h"

KeySettings keySettings;

bool KeySetting::Matches(std::int32_t key) const {
    return key != 0 && std::find(keys.begin(), keys.end(), key) != keys.end();
}

void KeySetting::Read() {
    std::int32_t key = -1;
    Configurator::User().GetInteger(name, key);
    if (key >= 0 && key <= 255) keys = {std::uint8_t(key), 0, 0};
}

std::string KeySetting::GetText() const {
    std::string text;
    for (const std::uint8_t key : keys) {
        if (key != 0) text += (text.empty() ? "" : ",") + std::to_string(key);
    }
    return text.empty() ? "(disabled)" : text;
}

void StepGameSpeed(bool faster) {
    constexpr std::int32_t speeds[] = {5, 10, 20, 25, 40, 50, 75, 100, 200};
    std::int32_t& speed = gameTime.worldSpeed;
    if (faster) {
        const auto slower = std::lower_bound(std::begin(speeds), std::end(speeds), speed);
        if (slower == std::begin(speeds)) return;
        speed = *(slower - 1);
    } else {
        const auto next = std::upper_bound(std::begin(speeds), std::end(speeds), speed);
        if (next == std::end(speeds)) return;
        speed = *next;
    }
    appRequests.refreshTitle = true;
}
