#pragma once

#include <cstdint>

// The events that the engine itself runs. Scripts are installed under these numbers, and any other
// number is free for them.
namespace ScriptEvent {
enum : std::int32_t {
    deactivate = 0,
    activate1 = 1,
    activate2 = 2,
    hit = 3,
    pickup = 4,
    drop = 5,
    collision = 6,
    bump = 7,  // a creature into a wall
    impact = 8,
    timer = 9,
    constructor = 10,
    eat = 12,
    startHoldingHands = 13,
    stopHoldingHands = 14,
    // What creatures do, one for each decision: alone or with an ordinary agent, or to a creature
    firstAction = 16,
    firstActionOnCreature = 32,
    firstInvoluntaryAction = 64,
    death = 72,
    rawKeyDown = 73,
    rawKeyUp = 74,
    rawMouseMove = 75,
    rawMouseDown = 76,
    rawMouseUp = 77,
    rawMouseWheel = 78,
    rawTranslatedChar = 79,
    pointerActivate1 = 101,
    pointerActivate2 = 102,
    pointerDeactivate = 103,
    pointerPickup = 104,
    pointerDrop = 105,
    pointerPortSelect = 110,
    pointerPortConnect = 111,
    pointerPortDisconnect = 112,
    pointerPortCancel = 113,
    pointerPortError = 114,
    pointerClickedBackground = 116,
    pointerActionDispatch = 117,
    connectionBreak = 118,
    selectedCreatureChanged = 120,
    vehiclePickup = 121,
    vehicleDrop = 122,
    windowResized = 123,
    gotCarriedAgent = 124,
    lostCarriedAgent = 125,
    creatureSpeaks = 126,
    lifeEvent = 127,
    worldLoaded = 128,
    metaRoomChanged = 129,
    approachIt = 150,
    approachFailed = 151,  // and, from here on, the ways that lead to a smell
    lifeStageChanged = 160,
    agentException = 255
};
}
