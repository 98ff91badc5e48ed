#pragma once

#include "foundation/geometry.h"

// When a mover arrives at what stops it in the middle of a tick, and how fast it is then.

constexpr float atContact = 1e-4f;  // squared distance: already touching what it hits

struct Impact {
    Vector2 velocity;
    float time = 0;  // the part of the tick that it took to get there
};

// From the velocity at the start and the pull on the way. The mover wanted to go one way and got as
// far as the other, whose squared length is the distance.
Impact FindImpact(Vector2 velocity, Vector2 pull, Vector2 wanted, Vector2 travelled,
                  float distance);
