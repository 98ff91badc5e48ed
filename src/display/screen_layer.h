#pragma once

// Where something is drawn: in the world; on the screen, at the scale of the interface; in the hand
// of the pointer, which took it from there. The last two move like these, but scale with the world.
enum class ScreenLayer { World, Screen, Pointer, ScaledScreen, ScaledPointer };

constexpr bool ScalesWithWorld(ScreenLayer layer) {
    return layer >= ScreenLayer::ScaledScreen;
}
