#pragma once

#include <memory>
#include <vector>

#include "display/line.h"

// Shows the room map as coloured lines over the world: walls cyan, closed doors red, open ones
// green, those in between yellow. The main camera says whether it is to be seen.
class MapImage {
public:
    // Once for each tick. The lines are made again only when the map or the view has changed.
    void Update();

private:
    struct Segment {
        int x1 = 0;
        int y1 = 0;
        int x2 = 0;
        int y2 = 0;
        LineStyle style;

        bool operator==(const Segment&) const = default;
    };

    std::vector<std::unique_ptr<Line>> lines;
    std::vector<Segment> segments;
    Rect lastViewRect;
    int lastPlane = 0;
};
