#pragma once

#include <memory>
#include <vector>

#include "display/line.h"

// Shows the doors of the room map as coloured lines over the world: closed ones red, open ones
// green, those in between yellow, the seams of wrapping metarooms cyan.
class MapImage {
public:
    // Once for each tick. The lines are made again only when the doors or the view have changed.
    void Update();

    bool shown = false;

private:
    struct Segment {
        int x1 = 0;
        int y1 = 0;
        int x2 = 0;
        int y2 = 0;
        uint8_t red = 0;
        uint8_t green = 0;
        uint8_t blue = 0;

        bool operator==(const Segment&) const = default;
    };

    std::vector<std::unique_ptr<Line>> lines;
    std::vector<Segment> segments;
    Rect lastViewRect;
    int lastPlane = 0;
};
