#version 450

// Squeezes every row of the picture between the edges of the window and those of a circle.

layout(location = 0) out vec4 result;
layout(set = 2, binding = 0) uniform sampler2D snapshot;
layout(set = 3, binding = 0) uniform RoundUBO {
    vec4 content;
    vec4 params;  // height of the picture; from 0, the whole window, to 100
};

void main() {
    vec2 size = content.zw;
    vec2 f = floor(gl_FragCoord.xy - content.xy);
    vec2 middle = floor(size / 2.0);
    float side = min(size.x, size.y), y = f.y - middle.y;
    float square = floor(side * side / 4.0) - y * y;
    float chord = square > 0.0 ? floor(sqrt(square)) : 0.0;
    if (params.y < 100.0) chord += floor((middle.x - chord) * (100.0 - params.y) / 100.0);
    float start = middle.x - chord, width = 2.0 * chord;
    vec2 at = vec2((f.x - start + 0.5) / width,
                   (floor(f.y * params.x / size.y) + 0.5) / params.x);
    bool outside = chord < 1.0 || f.x < start || f.x >= start + width;
    result = outside ? vec4(0.0, 0.0, 0.0, 1.0) : vec4(textureLod(snapshot, at, 0.0).rgb, 1.0);
}
