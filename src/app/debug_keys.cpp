#include "app/debug_keys.h"

#include "app/app.h"
#include "display/main_camera.h"
#include "foundation/app_requests.h"
#include "foundation/debug_aids.h"
#include "foundation/game_time.h"
#include "map/map.h"
#include "platform/virtual_keys.h"
#include "reference/debug_keys.h"
#include "world/world.h"

namespace {

// To the next metaroom in one direction that there is, round the end if need be.
void StepMetaRoom(World& world, int step) {
    const int start = Map::Current()->GetCurrentMetaRoom();
    const int highest = Map::Current()->GetHighestMetaRoomID();
    int id = start;
    for (int tries = 0; tries <= highest; ++tries) {
        id += step;
        if (id < 0) id = highest;
        if (id > highest) id = 0;
        if (world.SetMetaRoom(id, 0, -1, -1, false) || id == start) return;
    }
}

void ToggleMapLines() {
    MainCamera& camera = MainCamera::Instance();
    camera.showDebugMap = !camera.showDebugMap;
    if (!camera.showDebugMap) camera.UpdateView(true);
}

bool AreDebugKeysEnabled() {
    World* const world = World::Current();
    if (!world) return false;
    const VEXOVar& allowed = world->GetGameVar("engine_debug_keys");
    return allowed.GetKind() == VEXOVar::Kind::Integer && allowed.GetInteger() == 1;
}

// The digits of the number pad: one permission of creatures each, and 6 for none
void HighlightPermission(std::int32_t digit) {
    debugAids.permissionHighlight = digit == 6 ? 0 : 1 << digit;
}

}  // namespace

void HandleDebugKey(std::int32_t virtualKey, bool withShift) {
    if (!AreDebugKeysEnabled() || !IsDebugKey(virtualKey, withShift)) return;
    switch (virtualKey) {
        case Key::pageUp:
            StepMetaRoom(*World::Current(), -1);
            break;
        case Key::pageDown:
            StepMetaRoom(*World::Current(), 1);
            break;
        case Key::end:
            debugAids.skeletonDoubleSpeed = !debugAids.skeletonDoubleSpeed;
            break;
        case Key::insert:
            ToggleMapLines();
            break;
        case Key::del:
            debugAids.attentionHighlight = !debugAids.attentionHighlight;
            break;
        default:
            if (virtualKey >= Key::pad0) HighlightPermission(virtualKey - Key::pad0);
    }
}

void HandleDebugKeyAtOnce(std::int32_t virtualKey, bool withShift, bool isRepeat) {
    if (!IsDebugKey(virtualKey, withShift)) return;
    switch (virtualKey) {
        case Key::pause:
            if (AreDebugKeysEnabled()) gameTime.running = !gameTime.running;
            break;
        case Key::space:
            if (!gameTime.running) gameTime.singleStep = true;
            break;
        case Key::home:
            if (isRepeat) break;
            App::NextDisplayResolution();
            appRequests.refreshView = true;
            break;
    }
}
