/*
 * Fills the one shared set of choices from the player's settings.
 */
#include "foundation/player_choices.h"

#include <algorithm>

#include "foundation/player_settings.h"

// Its constructor calls Read before main begins, so Read has to run again once user.cfg is loaded.
PlayerChoices playerChoices;

void PlayerChoices::Read() {
    maxFramesPerSecond = std::max(ReadIntegerSetting("MaxFPS"), 0);
    screenTransitions = IsSettingOn("ScreenTransitions");
    // 0 or less gives the default, 150, and not 1.
    screenTransitionTime = ReadIntegerSetting("ScreenTransitionTime", 1);
    windowedEdgeScrolling = IsSettingOn("WindowedEdgeScrolling");
    itOverrideScripts = IsSettingOn("ItOverrideScripts");
    offScreenSounds = ReadFloatSetting("OffScreenSounds", 0);
    zoomSounds = ReadIntegerSetting("ZoomSounds", 0, 2);
    resumeSounds = IsSettingOn("ResumeSounds");
}
