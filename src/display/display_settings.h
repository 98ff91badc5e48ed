#pragma once

#include <cstddef>
#include <cstdint>

#include "foundation/rect.h"

// How a picture of one size is shown at another.
enum class ScaleMethod { Nearest = 0, Linear = 1, PixelArt = 2 };

// What user.cfg says about the display. Every engine goes by it once it has started.
struct DisplaySettings {
    static DisplaySettings Read();

    Point fullscreenResolution;  // 0, 0: the desktop's
    float displayScale;
    ScaleMethod scaleMethod;
    float interfaceScale;
    Point interfaceMinimum;
    bool lockResolution;
    bool vsync;
    bool hardware;
    std::uint64_t zoomSurfaceCap;   // bytes; 0: by the memory there is
    std::uint64_t evictionTimeout;  // milliseconds until an unused texture goes; 0: never

    // What only the engine of the graphics card does
    bool fullQualityZoom;  // draws every sprite at its final size, not the picture of all
    std::size_t mostAtlasPages;
    bool fullscreenShaders;
    std::size_t mostFullscreenShaders;

    // Repairs made to old images when they become textures
    bool undither;
    bool defringe;

    // The look of a picture tube: each value from 0 to 1
    struct {
        bool on;
        float scanlines;
        float mask;
        float vignette;
        float gain;  // makes up for what the others darken
    } crt;
};
