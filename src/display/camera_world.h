#pragma once

#include <functional>

class Map;

// The world that the cameras look at. Whoever loads a world fills it in, and empties it before the
// world goes; without one the cameras see empty space.
struct CameraWorld {
    Map* map = nullptr;
    // Takes the main camera to another metaroom.
    std::function<void(int metaRoom, int transition, int x, int y, bool centre)> setMetaRoom;
};

extern CameraWorld cameraWorld;
