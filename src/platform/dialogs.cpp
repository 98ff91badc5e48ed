#include "platform/dialogs.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "platform/process.h"
#include "platform/system_text.h"

namespace {

void (*beforeDialog)() = nullptr;
void (*afterDialog)() = nullptr;

std::string_view Environment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

// Message boxes don't scroll, and one that is taller than the screen hides its buttons.
std::string Shortened(const std::string& text) {
    constexpr int lineLimit = 40;
    constexpr std::size_t lengthLimit = 4000;
    std::size_t end = 0;
    for (int line = 0; line < lineLimit && end < text.size(); ++line) {
        const std::size_t lineBreak = text.find('\n', end);
        if (lineBreak == std::string::npos)
            end = text.size();
        else
            end = lineBreak + 1;
    }
    end = std::min(end, lengthLimit);
    return end >= text.size() ? text : text.substr(0, end) + "\n...";
}

}  // namespace

bool CanShowDialogs() {
    if (Environment("K7Q_DIALOGS") == "0" || IsEndRequested()) return false;
    std::string_view driver;
    if (const char* current = SDL_GetCurrentVideoDriver()) {
        driver = current;
    } else {
        driver = Environment("SDL_VIDEO_DRIVER");
        if (driver.empty()) driver = Environment("SDL_VIDEODRIVER");
        if (Environment("DISPLAY").empty() && Environment("WAYLAND_DISPLAY").empty()) return false;
    }
    return driver != "dummy" && driver != "offscreen";
}

int ShowDialog(const Dialog& dialog) {
    if (!CanShowDialogs()) {
        std::fprintf(stderr, "%s: %s\n", dialog.title.c_str(), dialog.text.c_str());
        return dialog.answerUnseen;
    }
    std::vector<std::string> captions;
    std::ranges::transform(dialog.buttons, std::back_inserter(captions), ToUtf8);
    std::vector<SDL_MessageBoxButtonData> buttons;
    for (const std::string& text : captions) {
        const int id = static_cast<int>(buttons.size());
        const bool isDefault = id == dialog.defaultButton;
        buttons.push_back(
            {isDefault ? SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT : 0u, id, text.c_str()});
    }
    const std::string title = ToUtf8(dialog.title);
    const std::string text = ToUtf8(Shortened(dialog.text));
    SDL_MessageBoxData box{};
    box.flags = SDL_MESSAGEBOX_ERROR | SDL_MESSAGEBOX_BUTTONS_LEFT_TO_RIGHT;
    box.title = title.c_str();
    box.message = text.c_str();
    box.numbuttons = static_cast<int>(buttons.size());
    box.buttons = buttons.data();

    if (beforeDialog) beforeDialog();
    int pressed = -1;
    {
        const DialogScope scope;
        while (pressed < 0) {
            if (SDL_ShowMessageBox(&box, &pressed)) continue;
            std::fprintf(stderr, "%s: %s\n", dialog.title.c_str(), dialog.text.c_str());
            pressed = dialog.answerUnseen;
        }
    }
    if (afterDialog) afterDialog();
    return pressed;
}

void SetDialogHooks(void (*before)(), void (*after)()) {
    beforeDialog = before;
    afterDialog = after;
}

void OpenInBrowser(const std::string& address) {
    if (CanShowDialogs()) {
        SDL_OpenURL(address.c_str());
    } else {
        std::fprintf(stderr, "Not opened: %s\n", address.c_str());
    }
}
