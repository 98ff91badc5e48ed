#pragma once

#include <array>
#include <set>
#include <string>
#include <vector>

#include "foundation/geometry.h"
#include "foundation/record.h"
#include "foundation/rect.h"

// A part of the world that a camera shows at a time: a rectangle with a background and rooms. The
// map keeps its place, its rooms and whether it wraps; the rest is for whoever shows it.
class MetaRoom : public PersistentObject {
public:
    int id = -1;
    float left = 0, top = 0, width = 0, height = 0;
    float rightEdge = 0, bottomEdge = 0;  // of the last pixel inside
    std::vector<int> rooms;
    bool wraps = false;  // its right edge continues at its left edge

    Vector2 cameraPosition;  // where the main camera last looked; not saved
    std::set<std::string> backgrounds;
    std::string background;
    std::string music;
    std::string shader;  // in lower case; empty for none
    std::array<float, 64> shaderParameters{};

    // The right and bottom edges lie outside.
    bool Contains(Vector2 point) const {
        return point.x >= left && point.y >= top && point.x < left + width &&
               point.y < top + height;
    }

    // What cameras show. The last row and column never do: the background may lack them.
    Rect GetShownArea() const;

    PERSISTENT_MEMBERS(MetaRoom)
};
