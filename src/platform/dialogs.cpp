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
int (*testAnswer)(const Dialog&) = nullptr;

std::string_view Environment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

void PrintToErrors(const Dialog& dialog) {
    std::fprintf(stderr, "%s\n", ToUtf8(dialog.title + ": " + dialog.text).c_str());
}

}  // namespace

std::string FitIntoDialog(std::string text) {
    // The system has no picture for a tab.
    for (std::size_t tab = 0; (tab = text.find('\t', tab)) != std::string::npos;)
        text.replace(tab, 1, "    ");
    constexpr std::size_t mostLines = 40;
    constexpr std::size_t longest = 100;
    std::string fitted;
    std::size_t begin = 0;
    for (std::size_t line = 0; begin < text.size(); ++line) {
        if (line > 0) fitted += '\n';
        if (line == mostLines) return fitted + "...";
        std::size_t end = std::min(text.find('\n', begin), text.size());
        std::size_t next = end + 1;
        if (end - begin > longest) {
            const std::size_t space = text.find_last_of(' ', begin + longest);
            const bool hasWords = space != std::string::npos && space > begin;
            end = hasWords ? space : begin + longest;
            next = text.find_first_not_of(' ', end);
        }
        fitted.append(text, begin, end - begin);
        begin = next;
    }
    return fitted;
}

bool CanShowDialogs() {
    if (testAnswer) return true;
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
    if (testAnswer) return testAnswer(dialog);
    if (!CanShowDialogs()) {
        PrintToErrors(dialog);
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
    const std::string text = ToUtf8(FitIntoDialog(dialog.text));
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
            PrintToErrors(dialog);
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

void SetDialogAnswers(int (*answer)(const Dialog&)) {
    testAnswer = answer;
}

void OpenInBrowser(const std::string& address) {
    if (CanShowDialogs()) {
        SDL_OpenURL(address.c_str());
    } else {
        std::fprintf(stderr, "Not opened: %s\n", address.c_str());
    }
}
