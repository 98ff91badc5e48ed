#version 450

// Blending into an empty picture leaves colours multiplied by their alpha. This takes it out again.

layout(location = 1) in vec2 uv;
layout(location = 0) out vec4 result;
layout(set = 2, binding = 0) uniform sampler2D image;

void main() {
    vec4 c = texture(image, uv);
    result = c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c;
}
