#include "platform/virtual_keys.h"

#include <SDL3/SDL_keyboard.h>

namespace {

struct KeyPair {
    std::int32_t virtualKey;
    SDL_Keycode key;
};

constexpr KeyPair keyPairs[] = {
    {12, SDLK_CLEAR},    {19, SDLK_PAUSE},     {33, SDLK_PAGEUP},      {34, SDLK_PAGEDOWN},
    {35, SDLK_END},      {36, SDLK_HOME},      {37, SDLK_LEFT},        {38, SDLK_UP},
    {39, SDLK_RIGHT},    {40, SDLK_DOWN},      {42, SDLK_PRINTSCREEN}, {45, SDLK_INSERT},
    {46, SDLK_DELETE},   {47, SDLK_HELP},      {96, SDLK_KP_0},        {106, SDLK_KP_MULTIPLY},
    {107, SDLK_KP_PLUS}, {109, SDLK_KP_MINUS}, {110, SDLK_KP_PERIOD},  {111, SDLK_KP_DIVIDE},
};

// Keys that are on neither list have the same number on both sides.
SDL_Keycode ToKeycode(std::int32_t virtualKey) {
    for (const KeyPair& pair : keyPairs) {
        if (pair.virtualKey == virtualKey) return pair.key;
    }
    const auto offset = [virtualKey](std::int32_t first) {
        return static_cast<SDL_Keycode>(virtualKey - first);
    };
    if (virtualKey >= 'A' && virtualKey <= 'Z') return SDLK_A + offset('A');
    if (virtualKey >= 97 && virtualKey <= 105) return SDLK_KP_1 + offset(97);
    if (virtualKey >= 112 && virtualKey <= 123) return SDLK_F1 + offset(112);
    return static_cast<SDL_Keycode>(virtualKey);
}

}  // namespace

bool IsKeyDown(std::int32_t virtualKey) {
    int count = 0;
    const bool* held = SDL_GetKeyboardState(&count);
    const auto isHeld = [&](SDL_Scancode code) {
        return code != SDL_SCANCODE_UNKNOWN && code < count && held[code];
    };
    switch (virtualKey) {
        case 16:
            return isHeld(SDL_SCANCODE_LSHIFT) || isHeld(SDL_SCANCODE_RSHIFT);
        case 17:
            return isHeld(SDL_SCANCODE_LCTRL) || isHeld(SDL_SCANCODE_RCTRL);
        case 18:
            return isHeld(SDL_SCANCODE_LALT) || isHeld(SDL_SCANCODE_RALT);
        default:
            return isHeld(SDL_GetScancodeFromKey(ToKeycode(virtualKey), nullptr));
    }
}
