#pragma once

#include <vector>

class Bitmap;

// An upright rectangle as engines draw it.
struct FloatRect {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;
};

// One picture of the way from an old view to a new one: pieces of both laid over a black frame, one
// over the other, and then black bars. Sizes are in pixels of the view.
struct TransitionStep {
    struct Piece {
        enum Picture { OldView, NewView, Image } picture;
        FloatRect from;
        FloatRect to;
    };

    std::vector<Piece> pieces;
    std::vector<FloatRect> black{};
    Bitmap* image = nullptr;
};
