#pragma once

#include <cstdint>

#include "foundation/geometry.h"
#include "foundation/rect.h"
#include "images/draw_options.h"

// From 0, which is opaque, to 256.
std::uint8_t AlphaFor(int transparency);

// What its options make of an image's size. The draw list's bounds and the engines' drawing both go
// by this, so that they agree to the pixel.
struct SpritePlacement {
    SpritePlacement(const DrawOptions& options, float width, float height);

    // As drawn, before it is rotated.
    Vector2 size;
    // What the rotated image covers.
    Vector2 box;
    // Clockwise, 0 to 359.
    int degrees = 0;
    float cosine = 1;
    float sine = 0;
    // How far rotation moves the centre: 0 unless the pivot is to stay where it is.
    Vector2 shift;
    bool keepsPivot = false;

    // The top-left corner of the whole pixels that the box covers, seen from that of the image.
    Vector2 BoxCorner(float width, float height) const;
    // The top-left corner of the image before rotation, seen from that of the box. Rotating it
    // about its centre then fills the box.
    Vector2 ImageCorner(float width, float height) const;
    // Where that corner is after rotation.
    Vector2 TurnedCorner(float width, float height) const;
};

// How much room the outline of a sprite takes, in the pixels around it: of all that the target
// shows only what can be seen, and a margin for what reaches in from outside.
Rect FindOutlineArea(Point position, Vector2 box, int radius, const Rect& target);
