#pragma once

#include <cmath>

// A place or a displacement in world pixels: x grows to the right, y downwards. The world is single
// precision, and saved worlds depend on it: don't widen these.
struct Vector2 {
    float x = 0;
    float y = 0;

    friend bool operator==(const Vector2&, const Vector2&) = default;
    Vector2 operator+(Vector2 other) const { return {x + other.x, y + other.y}; }
    Vector2 operator-(Vector2 other) const { return {x - other.x, y - other.y}; }
    Vector2 operator-() const { return {-x, -y}; }
    Vector2 operator*(float factor) const { return {x * factor, y * factor}; }
    Vector2& operator+=(Vector2 other) { return *this = *this + other; }

    float Dot(Vector2 other) const { return x * other.x + y * other.y; }
    float Cross(Vector2 other) const { return x * other.y - y * other.x; }
    float SquaredLength() const { return Dot(*this); }
    float Length() const { return std::sqrt(SquaredLength()); }
};

// The mirror image of a velocity in a wall along the axis. Without an axis, straight back.
inline Vector2 Reflect(Vector2 velocity, Vector2 axis) {
    const float length = axis.SquaredLength();
    return length > 0 ? axis * (2 * velocity.Dot(axis) / length) - velocity : -velocity;
}

// An upright rectangle in world pixels. Whether its right and bottom edges belong to it is the
// matter of whoever holds it.
struct Box {
    float left = 0;
    float top = 0;
    float right = 0;
    float bottom = 0;

    // Edges included.
    bool Contains(Vector2 point) const {
        return point.x >= left && point.x <= right && point.y >= top && point.y <= bottom;
    }
    friend bool operator==(const Box&, const Box&) = default;
};
