#pragma once

#include <optional>
#include <vector>

#include "display/drawable.h"
#include "foundation/geometry.h"

class Background;

// A view, as the draw list knows it; it handles nothing. The view's camera keeps it up to date.
struct DrawableObjectHandler {
    DrawableObjectHandler(const DrawableObject& picture, Background& background)
        : picture(picture), background(&background) {}

    // World pixels.
    Rect viewRect;
    // The metaroom in view repeats: its left edge and the width after which it does.
    bool wraps = false;
    int wrapLeft = 0;
    int wrapWidth = 0;
    // A picture inside the world, not the window.
    bool remote = false;
    // The drawable that shows this view elsewhere: the view never shows it itself.
    const DrawableObject& picture;
    Background* background;
    // The window only: its size in pixels of the interface, and where the pointer agent is.
    Point interfaceSize;
    std::optional<Vector2> pointer;
};

// All drawables of the world and the order in which they are drawn: by plane and, on one plane, in
// the order in which they were added. All views share the list; each draws what it can see.
//
// Drawables that move or change tell the list themselves, and it looks only at those again.
class DrawList {
public:
    // A drawable that is already listed keeps its place.
    static void Add(DrawableObject& drawable);
    // False when it was not listed.
    static bool Remove(DrawableObject& drawable);

    // Draws the world as the view sees it.
    static void RenderPass(const DrawableObjectHandler& view);
    // Draws what floats on the screen over it. For the window only.
    static void RenderSprites(const DrawableObjectHandler& view);
    // A number that is another one when the window's view would draw something else than before.
    static std::uint64_t GetLook(const DrawableObjectHandler& view);

private:
    friend class DrawableObject;
    using Drawables = std::vector<DrawableObject*>;
    struct Tables;

    static Tables& Get();
    static void Changed(DrawableObject& drawable);
    static void File(Tables& tables, DrawableObject& drawable);
    static void Unfile(Tables& tables, DrawableObject& drawable);
    static void Refresh(Tables& tables);
    // In the order of drawing.
    static Drawables Sorted(const Drawables& drawables);
    static Drawables FindInView(const DrawableObjectHandler& view);
};
