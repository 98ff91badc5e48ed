#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "display/gpu/gpu_device.h"

// A large texture that many small pictures share, so that they can be drawn at once. They stand
// side by side on shelves; the place of one that is gone serves the next of the same size.
class AtlasPage {
public:
    AtlasPage(GPUTexture texture, int side) : texture(std::move(texture)), side(side) {}

    // The top-left corner, or none when there is no room.
    std::optional<Point> Place(Point size);
    // The place can be taken again after EndFrame, when it is no longer drawn from.
    void Free(const Rect& place);
    void Clear();
    void EndFrame();

    GPUTexture texture;
    int side;
    int users = 0;
    std::uint64_t lastFrame = 0;  // in which it was drawn from

private:
    Point next;  // on the lowest shelf
    int shelfHeight = 0;
    std::vector<Rect> free;
    std::vector<Rect> freed;
};
