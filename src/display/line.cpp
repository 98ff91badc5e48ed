#include "display/line.h"

#include <algorithm>

#include "display/display_engine.h"
#include "display/draw_list.h"
#include "display/main_camera.h"
#include "foundation/numbers.h"
#include "map/map.h"

namespace {

// The metaroom that wraps and in which the line lies, or null.
const MetaRoom* FindWrappingMetaRoom(Point a, Point b) {
    const Map* map = Map::Current();
    const MetaRoom* room = map ? map->GetMetaRoom(MainCamera::Instance().GetMetaRoomID()) : nullptr;
    if (!room || !room->wraps) return nullptr;
    const int left = RoundToInt32(room->left), top = RoundToInt32(room->top);
    const bool inside = std::min(a.x, b.x) >= left && std::min(a.y, b.y) >= top &&
                        std::max(a.x, b.x) <= left + RoundToInt32(room->width) &&
                        std::max(a.y, b.y) <= top + RoundToInt32(room->height);
    return inside ? room : nullptr;
}

}  // namespace

std::unique_ptr<Line> Line::Create(int x1, int y1, int x2, int y2, const LineStyle& style,
                                   int plane) {
    Point start = {x1, y1}, end = {x2, y2};
    MainCamera& camera = MainCamera::Instance();
    const Rect& view = camera.GetViewRect();
    if (const MetaRoom* room = FindWrappingMetaRoom(start, end)) {
        // The shorter way, which may lead over the seam.
        end.x = start.x + RoundToInt32(Map::Current()->GetWrappedDeltaX(
                              room->id, static_cast<float>(start.x), static_cast<float>(end.x)));
        const Rect box = {std::min(start.x, end.x), std::min(start.y, end.y),
                          std::max(start.x, end.x), std::max(start.y, end.y)};
        if (!camera.IsRectVisible(box)) return nullptr;
    } else if (!view.ClipLine(start, end)) {
        return nullptr;
    }
    if (start == end) return nullptr;
    std::unique_ptr<Line> line(new Line(start, end, style, plane));
    DrawList::Add(*line);
    return line;
}

Line::Line(Point start, Point end, const LineStyle& style, int plane)
    : start(start), end(end), style(style) {
    this->plane = plane;
    hiddenFromRemoteViews = true;
    UpdateBounds({std::min(start.x, end.x), std::min(start.y, end.y), std::max(start.x, end.x) + 1,
                  std::max(start.y, end.y) + 1});
}

void Line::Draw() {
    const Point shift = {screenPosition.x - bounds.left, screenPosition.y - bounds.top};
    DisplayEngine::Instance().DrawLine(start.x + shift.x, start.y + shift.y, end.x + shift.x,
                                       end.y + shift.y, style.red, style.green, style.blue,
                                       style.dashOn, style.dashOff, style.phase);
}
