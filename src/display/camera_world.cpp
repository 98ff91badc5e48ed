#include "display/camera_world.h"

namespace {

CameraWorld* current = nullptr;

}  // namespace

CameraWorld& CameraWorld::Instance() {
    static CameraWorld empty;
    return current ? *current : empty;
}

void CameraWorld::Show(CameraWorld* world) {
    current = world;
}
