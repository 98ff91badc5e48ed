#include "agents/impact.h"

#include <algorithm>
#include <cmath>

Impact FindImpact(Vector2 velocity, Vector2 pull, Vector2 wanted, Vector2 travelled,
                  float distance) {
    if (distance < atContact) return {velocity, 0};
    const auto arrival = [](float speed, float force, float way, float direction) {
        if (force == 0) return speed;
        // Against the pull it may never get there by this formula: then it is at its turn.
        const float squared = std::max(0.0f, speed * speed + 2 * force * way);
        return std::copysign(std::sqrt(squared), direction);
    };
    const Vector2 reached{arrival(velocity.x, pull.x, travelled.x, wanted.x),
                          arrival(velocity.y, pull.y, travelled.y, wanted.y)};
    if (pull.x != 0) return {reached, (reached.x - velocity.x) / pull.x};
    if (pull.y != 0) return {reached, (reached.y - velocity.y) / pull.y};
    if (velocity.x != 0) return {reached, travelled.x / velocity.x};
    return {reached, velocity.y != 0 ? travelled.y / velocity.y : 0};
}
