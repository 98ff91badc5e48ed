#pragma once

#include <string>

#include "foundation/rect.h"

class Gallery;

// The picture behind everything in a view: a grid of tiles that scrolls with the camera and repeats
// in a metaroom that wraps. Its owner sets the place and the size rules, then calls UpdateSize.
class Background {
public:
    static constexpr int TileSize = 128;

    Background() = default;
    ~Background();
    Background(const Background&) = delete;
    Background& operator=(const Background&) = delete;

    // Takes the full path of a gallery. False when it cannot be loaded: the old picture stays.
    bool SetGallery(const std::string& path);
    void ReleaseGallery();
    Gallery* GetGallery() const { return gallery; }
    bool HasImages() const;

    // To be called after the gallery, its images or the size rules have changed.
    void UpdateSize();
    int Width() const { return width; }
    int Height() const { return height; }
    int TileColumns() const { return tileColumns; }
    int TileRows() const { return tileRows; }
    // The part of the drawing area that the background covers.
    Point GetViewSize() const;
    // The same for a view of another size than the drawing area.
    Point LimitView(Point size) const;

    void Render();

    // The view's top-left corner, seen from the origin.
    Point viewPosition;
    // The world position of the background's top-left corner.
    Point origin;

    // --- Size rules ---

    bool sizeFromGallery = true;
    // Where the size is not the gallery's:
    int requestedWidth = 0;
    int requestedHeight = 0;
    bool limitToGallery = false;

    bool wrap = false;
    // Pixels after which a wrapping background repeats; 0 is its width.
    int period = 0;

private:
    Gallery* gallery = nullptr;
    int tileColumns = 0;
    int tileRows = 0;
    int width = 0;
    int height = 0;
};
