#version 450

// Thin dark strands that wave in from both sides of the world's part of the picture. They are the
// same for the same size.

layout(location = 0) out vec4 result;
layout(set = 3, binding = 0) uniform StripesUBO {
    vec4 content;
    vec4 params;
};

// A random number from 0 to 1 for each seed.
float hash01(uint n) {
    n = (n ^ (n >> 16)) * 2146121005u;
    n = (n ^ (n >> 15)) * 2221713035u;
    n ^= n >> 16;
    return float(n & 16777215u) / 16777216.0;
}

void main() {
    float left = content.x, top = content.y, width = content.z, height = content.w;
    int ix = int(gl_FragCoord.x);
    float x = float(ix), y = float(int(gl_FragCoord.y));
    float merged = 0.0;
    for (uint side = 0u; side < 2u; ++side) {
        uint sideSeed = side * 2654435769u + 19088743u;
        uint count = 3u + uint(hash01(sideSeed) * 4.0);
        float band = height / float(count);
        for (uint s = 0u; s < count; ++s) {
            uint seed = (sideSeed + s * 2654435761u) ^ ((s + 1u) * 40503u);
            float h0 = hash01(seed);
            float reach = 0.18 * width * (0.45 + 0.55 * h0);
            if (hash01(seed * 5u + 11u) < 0.12) reach *= 0.4;
            int first = int(side == 0u ? left : left + width - reach);
            int end = int(side == 0u ? left + reach : left + width);
            if (reach < 4.0 || ix < first || ix >= end) continue;
            float t = (side == 0u ? x - left : left + width - x) / reach;
            if (t < 0.0 || t > 1.0) continue;

            float h1 = hash01(seed ^ 2654435769u), h2 = hash01(seed * 3u + 7u);
            float centre = top + (float(s) + 0.15 + 0.7 * hash01(seed * 7u + 13u)) * band;
            float wave = height * (0.02 + 0.05 * h1) * sin(t * (4.0 + 6.0 * h0) + h2 * 6.28318530718);
            float thickness = height * (0.01 + 0.008 * h1) * sqrt(max(0.0, 1.0 - t));
            float fade = 0.5 * (1.0 - clamp((t - 0.6) / 0.4, 0.0, 1.0));
            float a = fade * clamp(thickness - abs(y - centre - wave) + 0.5, 0.0, 1.0);
            if (a <= 0.0) continue;
            merged = floor(clamp((merged + a * (1.0 - merged)) * 255.0 + 0.5, 0.0, 255.0)) / 255.0;
        }
    }
    result = vec4(vec3(10.0, 3.0, 16.0) / 255.0, merged);
}
