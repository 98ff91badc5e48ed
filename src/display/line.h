#pragma once

#include <cstdint>
#include <memory>

#include "display/drawable.h"

struct LineStyle {
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;
    // Both 0: solid.
    std::uint8_t dashOn = 0;
    std::uint8_t dashOff = 0;
    std::uint32_t phase = 0;

    bool operator==(const LineStyle&) const = default;
};

// A line between two points of the world, seen by the main camera only.
class Line : public DrawableObject {
public:
    // Adds the line to the main camera's draw list, cut to what the camera shows at the moment.
    // Null when none of it is in view.
    static std::unique_ptr<Line> Create(int x1, int y1, int x2, int y2, const LineStyle& style,
                                        int plane);

    void Draw() override;
    std::uint64_t GetLook() const override { return 0; }  // it never changes

private:
    Line(Point start, Point end, const LineStyle& style, int plane);

    Point start;
    Point end;
    LineStyle style;
};
