#version 450
#extension GL_GOOGLE_include_directive : require

// Stands before the text of every shader of game content. The shader's main writes `result`, most
// often from spriteAt(uv), the picture as it would be drawn without it.
//
//     #define QVSHAD_BLEED 8     how many pixels it draws outside its sprite; or left, top, right,
//                                bottom
//     #define QVSHAD_SCENE       it reads the scene behind its sprite, with sceneAt

#define USER_SHADER
#include "sprite.glsl"

#define time drawing.x

// What the script gave, from 0 to 63.
float param(int index) {
    return params[index / 4][index % 4];
}
