#include "foundation/rect.h"

namespace {

enum Side { Below = 1, Above = 2, Right = 4, Left = 8 };

int SidesOf(const Rect& r, Point p) {
    return (p.y >= r.bottom ? Below
            : p.y < r.top   ? Above
                            : 0) |
           (p.x >= r.right ? Right
            : p.x < r.left ? Left
                           : 0);
}

}  // namespace

bool Rect::ClipLine(Point& from, Point& to) const {
    if (IsEmpty()) return false;
    int fromSides = SidesOf(*this, from), toSides = SidesOf(*this, to);
    while ((fromSides | toSides) != 0) {
        if ((fromSides & toSides) != 0) return false;
        const int sides = fromSides != 0 ? fromSides : toSides;
        const std::int64_t dx = std::int64_t{to.x} - from.x, dy = std::int64_t{to.y} - from.y;
        const auto atRow = [&](int row) {
            return Point{static_cast<int>(from.x + (std::int64_t{row} - from.y) * dx / dy), row};
        };
        const auto atColumn = [&](int column) {
            return Point{column,
                         static_cast<int>(from.y + (std::int64_t{column} - from.x) * dy / dx)};
        };
        const Point inside = sides & Below   ? atRow(bottom - 1)
                             : sides & Above ? atRow(top)
                             : sides & Right ? atColumn(right - 1)
                                             : atColumn(left);
        if (fromSides != 0) {
            from = inside;
            fromSides = SidesOf(*this, from);
        } else {
            to = inside;
            toSides = SidesOf(*this, to);
        }
    }
    return true;
}
