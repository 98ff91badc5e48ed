#pragma once

#include <cstdint>
#include <vector>

#include "display/display_settings.h"
#include "display/transition_step.h"

// Pictures that an engine lays over its finished output, computed pixel by pixel for one size of
// the window.

// The window's pixels, and the part of them that the picture takes.
struct OutputGeometry {
    int width = 0;
    int height = 0;
    FloatRect picture;
};

// What each pixel is to be multiplied by so that it looks like one of a picture tube. Rows of the
// tube are as high as those of the scene.
std::vector<std::uint32_t> MakeTubeMask(const OutputGeometry& output, float rowHeight,
                                        const DisplaySettings& settings);

// Dark strands that grow in from both sides of the world's part of the picture. The same for the
// same geometry.
std::vector<std::uint32_t> MakeStrands(const OutputGeometry& output, float worldWidth,
                                       float worldHeight);
