// Stands behind user.glsl when the shader reads the scene.
layout(set = 2, binding = 1) uniform sampler2D scene;

// What has been drawn there so far, in pixels from the one that is being drawn.
vec4 sceneAt(vec2 offset) {
    return texture(scene, (gl_FragCoord.xy + offset) / vec2(textureSize(scene, 0)));
}
