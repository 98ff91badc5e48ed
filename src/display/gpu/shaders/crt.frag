#version 450

// What each pixel is multiplied by so that it looks like one of a picture tube.

layout(location = 0) out vec4 result;
layout(set = 3, binding = 0) uniform CRTUBO {
    vec4 content;
    vec4 params;  // height of a scan line; strength of scan lines, mask and vignette
};

void main() {
    float d = abs(fract((gl_FragCoord.y - content.y) / params.x) - 0.5) * 2.0;
    float scan = 1.0 - params.y * d * d;
    vec3 grille = vec3(1.0 - params.z);
    grille[int(gl_FragCoord.x) % 3] = 1.0;
    vec2 n = (gl_FragCoord.xy - content.xy) / content.zw * 2.0 - 1.0;
    float corner = clamp(dot(n, n) * 0.5, 0.0, 1.0);
    result = vec4(grille * scan * (1.0 - params.w * corner * corner), 1.0);
}
