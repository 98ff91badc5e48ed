#include "display/map_image.h"

#include "display/main_camera.h"
#include "foundation/debug_aids.h"
#include "foundation/numbers.h"
#include "map/map.h"

void MapImage::Update() {
    const MainCamera& camera = MainCamera::Instance();
    if (!camera.showDebugMap || !Map::Current()) {
        lines.clear();
        segments.clear();
        return;
    }
    std::vector<Segment> doors;
    for (const auto& door : Map::Current()->GetDoors()) {
        Segment segment = {RoundToInt32(door->start.x),
                           RoundToInt32(door->start.y),
                           RoundToInt32(door->end.x),
                           RoundToInt32(door->end.y),
                           {}};
        if (door->IsWall()) {
            segment.style = {0, 255, 255};
        } else {
            segment.style.red = door->permeability != 100 ? 255 : 0;
            segment.style.green = door->permeability != 0 ? 255 : 0;
        }
        doors.push_back(segment);
    }
    const Rect& view = camera.GetViewRect();
    const int plane = debugAids.mapLinePlane;
    if (doors == segments && view == lastViewRect && plane == lastPlane) return;
    segments = std::move(doors);
    lastViewRect = view;
    lastPlane = plane;
    lines.clear();
    for (const Segment& s : segments) {
        if (auto line = Line::Create(s.x1, s.y1, s.x2, s.y2, s.style, plane)) {
            lines.push_back(std::move(line));
        }
    }
}
