#pragma once

#include <cstdint>

#include "display/screen_layer.h"
#include "foundation/rect.h"

// Something that a view shows. Its owner adds it to the draw list; the draw list decides when it is
// drawn and where on the screen, and forgets it when it is destroyed.
class DrawableObject {
public:
    DrawableObject() = default;
    virtual ~DrawableObject();
    DrawableObject(const DrawableObject&) = delete;
    DrawableObject& operator=(const DrawableObject&) = delete;

    virtual void Draw() = 0;
    // A number that is another one when Draw shows something else than before at the same place.
    virtual std::uint64_t GetLook() const = 0;
    // Where the next Draw puts the top-left corner of the bounds.
    void SetScreenPosition(Point position) { screenPosition = position; }
    // Places the object in the world. Sprites turn the box of their image into the box that they
    // draw in.
    virtual void UpdateBounds(const Rect& box);
    // The bounds and all that the object draws outside them.
    virtual Rect GetBounds() const { return bounds; }

    // World pixels.
    const Rect& Bounds() const { return bounds; }

    ScreenLayer GetScreenLayer() const { return screenLayer; }
    void SetScreenLayer(ScreenLayer layer);

    // Lower planes are drawn first. The draw list looks at it only when the object is added: to
    // change the plane of an object on screen, take it off the list and add it again.
    int plane = 0;
    bool cameraShy = false;
    bool hiddenFromRemoteViews = false;
    bool isCameraSprite = false;

protected:
    // Whatever changes what GetBounds answers calls this.
    void BoundsChanged();

    Rect bounds;
    Point screenPosition;

private:
    friend class DrawList;

    // The draw list's own notes. Objects on one plane are drawn in the order of their serials.
    struct Listing {
        enum class Filed { Nowhere, InCells, Large };

        std::uint64_t serial = 0;
        int plane = 0;
        std::uint32_t lastQuery = 0;
        Rect box;  // what GetBounds answered last
        bool listed = false;
        bool changed = false;
        bool onScreen = false;
        Filed filed = Filed::Nowhere;
        std::uint32_t index = 0;
        std::uint32_t changedIndex = 0;
        Rect cells;
    };

    ScreenLayer screenLayer = ScreenLayer::World;
    Listing listing;
};
