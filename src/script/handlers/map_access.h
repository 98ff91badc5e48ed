#pragma once

#include "display/main_camera.h"
#include "display/remote_camera.h"
#include "map/map.h"

// The views may show rooms and doors, and cameras may stand where there is nothing any more.
inline void ShowMapChange() {
    MainCamera* mainCamera = MainCamera::Current();
    if (!mainCamera) return;
    constexpr auto putInside = [](Camera& camera) { camera.MoveBy(0, 0); };
    for (RemoteCamera* camera : mainCamera->remoteCameras) {
        putInside(*camera);
        camera->needsRedraw = true;
    }
    putInside(*mainCamera);
    mainCamera->Refresh();
}

// Whether the picture of that name is wide enough to run round the metaroom.
bool BackgroundFits(const std::string& name, const MetaRoom& metaRoom);
