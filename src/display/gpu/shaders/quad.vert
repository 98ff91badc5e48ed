#version 450

// Places the corners of every quad: pixels of the target, y downwards.

layout(location = 0) in vec2 a_pos;
layout(location = 1) in vec2 a_uv;
layout(location = 2) in vec4 a_color;
layout(location = 3) in uvec4 a_extra;
layout(location = 4) in vec4 a_spriteRect;

layout(set = 1, binding = 0) uniform VertUBO {
    vec4 transform;  // scale, then offset
    vec2 targetSize;
    vec2 pad;
};

layout(location = 0) out vec4 color;
layout(location = 1) out vec2 uv;
layout(location = 2) flat out uvec2 extra;
layout(location = 3) flat out vec4 rect;

void main() {
    vec2 ndc = (a_pos * transform.xy + transform.zw) / targetSize * 2.0 - 1.0;
    gl_Position = vec4(ndc.x, -ndc.y, 0.0, 1.0);
    color = a_color;
    uv = a_uv;
    extra = a_extra.xy;
    rect = a_spriteRect;
}
