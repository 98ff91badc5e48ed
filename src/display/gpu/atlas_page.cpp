#include "display/gpu/atlas_page.h"

#include <algorithm>

std::optional<Point> AtlasPage::Place(Point size) {
    const auto same = std::find_if(free.begin(), free.end(), [size](const Rect& place) {
        return place.Width() == size.x && place.Height() == size.y;
    });
    if (same != free.end()) {
        const Point corner = {same->left, same->top};
        *same = free.back();
        free.pop_back();
        ++users;
        return corner;
    }
    if (size.x > side || size.y > side) return {};
    const bool fits = next.x + size.x <= side;
    const Point corner = fits ? next : Point{0, next.y + shelfHeight};
    if (corner.y + size.y > side) return {};
    shelfHeight = fits ? std::max(shelfHeight, size.y) : size.y;
    next = {corner.x + size.x, corner.y};
    ++users;
    return corner;
}

void AtlasPage::Free(const Rect& place) {
    --users;
    freed.push_back(place);
}

void AtlasPage::Clear() {
    users = 0;
    next = {};
    shelfHeight = 0;
    free.clear();
    freed.clear();
}

void AtlasPage::EndFrame() {
    if (freed.empty()) return;
    if (users == 0) return Clear();
    free.insert(free.end(), freed.begin(), freed.end());
    freed.clear();
}
