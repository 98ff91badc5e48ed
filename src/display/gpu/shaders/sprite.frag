#version 450
#extension GL_GOOGLE_include_directive : require

// Most of all that is drawn: the processors that play a graphics card take every branch.

#define SIMPLE_SPRITE
#include "sprite.glsl"

void main() {
    result = spriteAt(uv);
    if (!isInsideSprite(uv)) discard;
}
