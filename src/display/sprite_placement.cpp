#include "display/sprite_placement.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

float HalfOfWhole(float length) {
    return static_cast<float>(static_cast<int>(std::ceil(length)) / 2);
}

}  // namespace

std::uint8_t AlphaFor(int transparency) {
    return static_cast<std::uint8_t>((256 - std::clamp(transparency, 0, 256)) * 255 / 256);
}

SpritePlacement::SpritePlacement(const DrawOptions& options, float width, float height)
    : size{width, height}, box(size), degrees(options.Rotation % 360) {
    if (options.UseSize && options.Width > 0 && options.Height > 0) {
        size = {static_cast<float>(options.Width), static_cast<float>(options.Height)};
    } else if (options.UseScale && options.Scale > 0) {
        size = size * options.Scale;
    }
    box = size;
    if (degrees == 0) return;

    const double angle = degrees * std::numbers::pi / 180;
    cosine = static_cast<float>(std::cos(angle));
    sine = static_cast<float>(std::sin(angle));
    const float across = std::abs(cosine), along = std::abs(sine);
    box = {across * size.x + along * size.y, across * size.y + along * size.x};
    keepsPivot = options.KeepPivotInPlace && width > 0 && height > 0;
    if (keepsPivot) {
        const Vector2 arm = {options.PivotX * size.x / width - size.x / 2,
                             options.PivotY * size.y / height - size.y / 2};
        shift = {(1 - cosine) * arm.x + sine * arm.y, (1 - cosine) * arm.y - sine * arm.x};
    }
}

Vector2 SpritePlacement::BoxCorner(float width, float height) const {
    return {std::floor(width / 2 + shift.x) - HalfOfWhole(box.x),
            std::floor(height / 2 + shift.y) - HalfOfWhole(box.y)};
}

Vector2 SpritePlacement::ImageCorner(float width, float height) const {
    if (degrees == 0) return {};
    if (!keepsPivot) return (box - size) * 0.5f;
    return (Vector2{width, height} - size) * 0.5f + shift - BoxCorner(width, height);
}

Vector2 SpritePlacement::TurnedCorner(float width, float height) const {
    const Vector2 half = size * 0.5f;
    return ImageCorner(width, height) + half -
           Vector2{cosine * half.x - sine * half.y, sine * half.x + cosine * half.y};
}

Rect FindOutlineArea(Point position, Vector2 box, int radius, const Rect& target) {
    const int margin = radius + 2;
    const int right = position.x + static_cast<int>(std::ceil(box.x));
    const int bottom = position.y + static_cast<int>(std::ceil(box.y));
    return {std::max(position.x, target.left) - margin, std::max(position.y, target.top) - margin,
            std::min(right, target.right) + margin, std::min(bottom, target.bottom) + margin};
}
