#version 450

// Pixel art and pictures that shrink.

#extension GL_GOOGLE_include_directive : require
#include "sprite.glsl"

void main() {
    result = spriteAt(uv);
    if (!isInsideSprite(uv)) discard;
}
