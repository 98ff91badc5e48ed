#include "foundation/app_state.h"

#include <algorithm>
#include <numeric>

#include "foundation/player_settings.h"

AppState appState;

void AppState::ReadPlayerSettings() {
    maxFramesPerSecond = std::max(ReadIntegerSetting("MaxFPS"), 0);
    screenTransitions = IsSettingOn("ScreenTransitions");
    screenTransitionTime = ReadIntegerSetting("ScreenTransitionTime", 1);
    windowedEdgeScrolling = IsSettingOn("WindowedEdgeScrolling");
    itOverrideScripts = IsSettingOn("ItOverrideScripts");
    offScreenSounds = ReadFloatSetting("OffScreenSounds", 0);
    zoomSounds = ReadIntegerSetting("ZoomSounds", 0, 2);
    resumeSounds = IsSettingOn("ResumeSounds");
}

float AppState::GetPace() const {
    const std::int32_t sum = std::accumulate(tickDurations.begin(), tickDurations.end(), 0);
    const double period = tickLength * static_cast<double>(worldSpeed) / 50.0;
    return static_cast<float>(sum) / 10.0f / static_cast<float>(period);
}
