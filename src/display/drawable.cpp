#include "display/drawable.h"

#include "display/draw_list.h"

DrawableObject::~DrawableObject() {
    DrawList::Remove(*this);
}

void DrawableObject::UpdateBounds(const Rect& box) {
    bounds = box;
    BoundsChanged();
}

void DrawableObject::SetScreenLayer(ScreenLayer layer) {
    screenLayer = layer;
    BoundsChanged();
}

void DrawableObject::BoundsChanged() {
    DrawList::Changed(*this);
}
