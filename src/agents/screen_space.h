#pragma once

#include <cstdint>

#include "foundation/geometry.h"

// The world is drawn in the scale of the main camera's zoom, the interface in its own. Agents that
// belong to the interface have positions in interface points: where the world would be under them
// if it were not zoomed. Both are the same while the scales are.
Vector2 WorldToInterfacePoint(Vector2 point);
Vector2 InterfaceToWorldPoint(Vector2 point);
Box ConvertRectToLayer(const Box& box, bool toInterface);

// Where x lies in a metaroom that wraps: the copy between its edges. Elsewhere, and for -1, x.
float FoldIntoMetaRoom(std::int32_t metaRoom, float x);
// The same for the metaroom in view.
float FoldIntoView(float x);

// The place of a world point on the screen, and back: what floating agents keep.
Vector2 WorldToViewOffset(Vector2 point);
Vector2 ViewOffsetToWorld(Vector2 offset);
