#include "agents/screen_space.h"

#include "display/display_engine.h"
#include "display/main_camera.h"
#include "map/map.h"
#include "map/map_geometry.h"

namespace {

// Scales a point about the corner of the view, from the copy that is nearest to its centre.
Vector2 ScaleAboutView(Vector2 point, float factor) {
    const Camera& camera = MainCamera::Instance();
    const Rect& view = camera.GetViewRect();
    const auto left = static_cast<float>(view.left);
    const auto top = static_cast<float>(view.top);
    point.x = camera.WrapX(point.x, point.y);
    return {factor * (point.x - left) + left, factor * (point.y - top) + top};
}

}  // namespace

Vector2 WorldToInterfacePoint(Vector2 point) {
    const float zoom = DisplayEngine::Instance().GetZoom();
    const float scale = DisplayEngine::Instance().GetInterfaceScale();
    if (zoom == scale || scale == 0) return point;
    return ScaleAboutView(point, zoom / scale);
}

Vector2 InterfaceToWorldPoint(Vector2 point) {
    const float zoom = DisplayEngine::Instance().GetZoom();
    const float scale = DisplayEngine::Instance().GetInterfaceScale();
    if (zoom == scale || zoom == 0) return point;
    return ScaleAboutView(point, scale / zoom);
}

Box ConvertRectToLayer(const Box& box, bool toInterface) {
    const auto convert = toInterface ? WorldToInterfacePoint : InterfaceToWorldPoint;
    const Vector2 corner = convert({box.left, box.top});
    const Vector2 opposite = convert({box.right, box.bottom});
    const float centre = (corner.x + opposite.x) / 2;
    const float shift = FoldIntoView(centre) - centre;
    return {corner.x + shift, corner.y, opposite.x + shift, opposite.y};
}

float FoldIntoMetaRoom(std::int32_t id, float x) {
    const MetaRoom* metaRoom = Map::Current()->GetMetaRoom(id);
    return metaRoom && metaRoom->wraps ? FoldPosition(x, metaRoom->left, metaRoom->width) : x;
}

float FoldIntoView(float x) {
    return FoldIntoMetaRoom(MainCamera::Instance().GetMetaRoomID(), x);
}

Vector2 WorldToViewOffset(Vector2 point) {
    const Camera& camera = MainCamera::Instance();
    const Point origin = camera.GetPosition();
    return {camera.WrapX(point.x, point.y) - static_cast<float>(origin.x),
            point.y - static_cast<float>(origin.y)};
}

Vector2 ViewOffsetToWorld(Vector2 offset) {
    return MainCamera::Instance().ScreenToWorldX(offset);
}
