#version 450

// Blending into an empty picture leaves colours multiplied by their alpha. This takes it out again.
// Transparent pixels get the colour of their neighbours: smooth drawing mixes it in.

layout(location = 1) in vec2 uv;
layout(location = 0) out vec4 result;
layout(set = 2, binding = 0) uniform sampler2D image;

void main() {
    vec4 c = texture(image, uv);
    vec4 sum = c;
    if (c.a == 0.0) {
        for (int i = 0; i < 9; ++i) {
            vec2 offset = vec2(i % 3 - 1, i / 3 - 1) / vec2(textureSize(image, 0));
            sum += textureLod(image, uv + offset, 0.0);
        }
    }
    result = vec4(sum.rgb / max(sum.a, 0.0001), c.a);
}
