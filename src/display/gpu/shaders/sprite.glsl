// What every shader that draws a picture is given, and how a plain sprite looks.

layout(location = 0) in vec4 color;
layout(location = 1) in vec2 uv;
layout(location = 2) flat in uvec2 extra;  // 1 for a silhouette; the number of the tint, 0 for none
layout(location = 3) flat in vec4 rect;    // the picture's part of its texture
layout(location = 0) out vec4 result;

layout(set = 2, binding = 0) uniform sampler2D image;
layout(set = 3, binding = 0) uniform FragUBO {
    vec4 texelSize;  // 1 / width, 1 / height, width, height
    vec4 tintA[32];  // what is added to the colours; whether they turn backwards
    vec4 tintB[32];  // the weights of turned and unturned, swapped and unswapped channels, in 128ths
    vec4 drawing;    // the time in seconds; 1; whether pixels stay sharp; whether pictures shrink
#ifdef USER_SHADER
    vec4 transform;  // scale, then offset: from the sprite's coordinates to pixels
    vec4 view;       // where the view is in the world; its zoom
    vec4 params[16];
#endif
};

// The mean of all texels that a pixel covers, up to 4 x 4, of a mipmap where those are too few.
// Transparent ones add no colour.
vec4 sampleBoxMinified(vec2 at, vec2 footprint) {
    ivec2 n = ivec2(clamp(ceil(footprint), 1.0, 4.0));
    vec2 span = footprint * texelSize.xy;
    float level = log2(max(max(footprint.x, footprint.y) / 4.0, 1.0));
    vec4 sum = vec4(0.0);
    for (int j = 0; j < n.y; ++j) {
        for (int i = 0; i < n.x; ++i) {
            vec2 offset = ((vec2(i, j) + 0.5) / vec2(n) - 0.5) * span;
            vec4 texel = textureLod(image, clamp(at + offset, rect.xy, rect.zw), level);
            sum += vec4(texel.rgb * texel.a, texel.a);
        }
    }
    return vec4(sum.rgb / max(sum.a, 0.0001), sum.a / float(n.x * n.y));
}

// Where texels stay sharp, with an edge between them that is one pixel of the screen wide.
vec2 sharpPlace(vec2 at, vec2 footprint) {
    vec2 box = clamp(footprint, 0.00001, 1.0);
    vec2 t = at * texelSize.zw - box * 0.5;
    return (floor(t) + 0.5 + smoothstep(1.0 - box, vec2(1.0), fract(t))) * texelSize.xy;
}

// The tint of sprites, exactly as it is calculated elsewhere in whole numbers.
vec4 applyTint(vec4 texel) {
    if (extra.y == 0u) return texel;
    vec4 A = tintA[extra.y], B = tintB[extra.y];
    vec3 c = clamp(floor(texel.rgb * 255.0 + 0.5) + A.rgb, 0.0, 255.0);
    vec3 turned = floor((B.x * (A.w > 0.5 ? c.brg : c.gbr) + B.y * c.rgb) / 128.0);
    float red = floor((B.z * turned.b + B.w * turned.r) / 128.0);
    float blue = floor((B.z * turned.r + B.w * turned.b) / 128.0);
    return vec4(clamp(vec3(red, turned.g, blue), 0.0, 255.0) / 255.0, texel.a);
}

bool isInsideSprite(vec2 at) {
    vec2 slack = texelSize.xy * 0.02;  // for what rounding does at the edges
    return all(greaterThanEqual(at, min(rect.xy, rect.zw) - slack)) &&
           all(lessThanEqual(at, max(rect.xy, rect.zw) + slack));
}

// The picture there, transparent outside of it. Call it before any discard and any branch: it looks
// at neighbouring pixels.
vec4 spriteAt(vec2 at) {
#ifdef SIMPLE_SPRITE
    vec4 texel = texture(image, at);
#else
    // A little more than 1, for textures that are drawn at their own size may seem larger.
    const float itsOwnSize = 1.001;
    vec2 footprint = fwidth(at) * texelSize.zw;
    // One place mixed from both: a choice between two samples costs Mesa's software device memory
    // with every frame.
    vec2 place = mix(at, sharpPlace(at, footprint), drawing.z);
    vec4 texel = textureGrad(image, place, dFdx(at), dFdy(at));
    if (drawing.w > 0.5 && max(footprint.x, footprint.y) > itsOwnSize) {
        texel = sampleBoxMinified(at, footprint);
    }
#endif
    if (!isInsideSprite(at)) return vec4(0.0);
    texel = applyTint(texel);
    return extra.x == 1u ? vec4(color.rgb, texel.a * color.a) : texel * color;
}
