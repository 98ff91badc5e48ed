#pragma once

#include <cstdint>

// What helps whoever looks for a fault in a game.
struct DebugAids {
    bool autoKill = false;  // an agent whose script fails is killed instead of reported
    bool skeletonDoubleSpeed = false;
    bool attentionHighlight = false;  // frames what creatures have in mind
    std::int32_t permissionHighlight = 0;
    std::int32_t mapLinePlane = 9998;
};

inline DebugAids debugAids;
