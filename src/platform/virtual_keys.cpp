#include "platform/virtual_keys.h"

#include <SDL3/SDL_keyboard.h>

namespace {

// Keys whose codes follow each other on both sides.
struct KeyRange {
    std::int32_t virtualKey;
    SDL_Keycode key;
    std::uint32_t count = 1;
};

constexpr KeyRange keyRanges[] = {
    {12, SDLK_CLEAR},         {19, SDLK_PAUSE},        {33, SDLK_PAGEUP},      {34, SDLK_PAGEDOWN},
    {35, SDLK_END},           {36, SDLK_HOME},         {37, SDLK_LEFT},        {38, SDLK_UP},
    {39, SDLK_RIGHT},         {40, SDLK_DOWN},         {42, SDLK_PRINTSCREEN}, {45, SDLK_INSERT},
    {46, SDLK_DELETE},        {47, SDLK_HELP},         {65, SDLK_A, 26},       {96, SDLK_KP_0},
    {97, SDLK_KP_1, 9},       {106, SDLK_KP_MULTIPLY}, {107, SDLK_KP_PLUS},    {109, SDLK_KP_MINUS},
    {110, SDLK_KP_PERIOD},    {111, SDLK_KP_DIVIDE},   {112, SDLK_F1, 12},     {124, SDLK_F13, 3},
    {144, SDLK_NUMLOCKCLEAR}, {145, SDLK_SCROLLLOCK},  {160, SDLK_LSHIFT},     {161, SDLK_RSHIFT},
    {162, SDLK_LCTRL},        {163, SDLK_RCTRL},       {164, SDLK_LALT},       {165, SDLK_RALT},
    {187, SDLK_EQUALS},       {189, SDLK_MINUS}};

// Keys that games can't tell from another one, or not at all.
constexpr KeyRange lesserKeys[] = {{13, SDLK_KP_ENTER}, {61, SDLK_KP_EQUALS}, {18, SDLK_MENU},
                                   {0, SDLK_CAPSLOCK},  {0, SDLK_POWER},      {0, SDLK_SYSREQ},
                                   {0, SDLK_LGUI},      {0, SDLK_RGUI},       {0, SDLK_MODE}};

// Keys that are on neither list have the same number on both sides.
SDL_Keycode ToKeycode(std::int32_t virtualKey) {
    for (const KeyRange& range : keyRanges) {
        const std::uint32_t offset = std::uint32_t(virtualKey - range.virtualKey);
        if (offset < range.count) return range.key + offset;
    }
    return static_cast<SDL_Keycode>(virtualKey);
}

}  // namespace

std::int32_t ToVirtualKey(std::uint32_t key) {
    for (const KeyRange& range : keyRanges) {
        if (key - range.key < range.count) return range.virtualKey + std::int32_t(key - range.key);
    }
    for (const KeyRange& lesser : lesserKeys) {
        if (key == lesser.key) return lesser.virtualKey;
    }
    return static_cast<std::int32_t>(key);
}

bool IsKeyDown(std::int32_t virtualKey) {
    int count = 0;
    const bool* held = SDL_GetKeyboardState(&count);
    const auto isHeld = [&](SDL_Scancode code) {
        return code != SDL_SCANCODE_UNKNOWN && code < count && held[code];
    };
    switch (virtualKey) {
        case Key::shift:
            return isHeld(SDL_SCANCODE_LSHIFT) || isHeld(SDL_SCANCODE_RSHIFT);
        case Key::ctrl:
            return isHeld(SDL_SCANCODE_LCTRL) || isHeld(SDL_SCANCODE_RCTRL);
        case Key::alt:
            return isHeld(SDL_SCANCODE_LALT) || isHeld(SDL_SCANCODE_RALT);
        default:
            return isHeld(SDL_GetScancodeFromKey(ToKeycode(virtualKey), nullptr));
    }
}
