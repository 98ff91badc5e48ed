#pragma once

#include "display/drawable.h"

class Background;

// What the draw list knows of one view. The camera keeps it up to date.
class DrawableObjectHandler {
public:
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
    // Set at shutdown: nothing is added, removed or drawn any more.
    bool frozen = false;
    // The drawable that shows this view elsewhere: the view never shows it itself.
    const DrawableObject& picture;
    Background* background;
};

// All drawables of the world and the order in which they are drawn: by plane and, on one plane, in
// the order in which they were added. All views share the list; each draws what it can see.
//
// Drawables that move or change tell the list themselves, and it looks only at those again.
class DrawList {
public:
    // A drawable that is already listed keeps its place.
    static void Add(DrawableObjectHandler& view, DrawableObject& drawable);
    // False when it was not listed.
    static bool Remove(DrawableObjectHandler& view, DrawableObject& drawable);

    // Once before the view is drawn.
    static void UpdateView(DrawableObjectHandler& view);
    // Draws the world as the view sees it.
    static void RenderPass(DrawableObjectHandler& view);
    // Draws what floats on the screen over it.
    static void RenderSprites(DrawableObjectHandler& view);

private:
    friend class DrawableObject;

    static void Changed(DrawableObject& drawable);
    static void Forget(DrawableObject& drawable);
};
