#pragma once

#include <cstddef>
#include <cstdint>

#include "foundation/rect.h"

// How a picture of one size is shown at another.
enum class ScaleMethod { Nearest = 0, Linear = 1, PixelArt = 2 };

// What user.cfg says about the display. Every engine goes by it.
struct DisplaySettings {
    static DisplaySettings Read();

    Point fullscreenResolution;  // 0, 0: the desktop's
    float displayScale = 1;
    ScaleMethod scaleMethod = ScaleMethod::PixelArt;
    float interfaceScale = 1;
    Point interfaceMinimum{800, 600};
    bool lockResolution = false;
    bool vsync = true;
    bool hardware = true;
    std::uint64_t zoomSurfaceCap = 0;   // bytes; 0: by the memory there is
    std::uint64_t evictionTimeout = 0;  // milliseconds until an unused texture goes; 0: never

    // What only the engine of the graphics card does
    bool fullQualityZoom = true;  // draws every sprite at its final size, not the picture of all
    std::size_t mostAtlasPages = 16;
    bool fullscreenShaders = true;
    std::size_t mostFullscreenShaders = 10;

    // Repairs made to old images when they become textures
    bool undither = false;
    bool defringe = false;

    // The look of a picture tube: each value from 0 to 1
    struct {
        bool on = false;
        float scanlines = 0.22f;
        float mask = 0.10f;
        float vignette = 0.16f;
        float gain = 0;  // makes up for what the others darken
    } crt;
};
