#pragma once

#include <string>
#include <vector>

struct Dialog {
    std::string title;
    std::string text;
    std::vector<std::string> buttons;  // from left to right
    int defaultButton = 0;             // what Enter presses
    // The answer when nobody can give one: there is no display, K7Q_DIALOGS is 0, or the system
    // has asked the program to end.
    int answerUnseen = 0;
};

// Shows a dialog and waits for a button; closing the window or Escape doesn't answer. When nobody
// can answer, the text goes to standard error. Main thread only.
int ShowDialog(const Dialog& dialog);

// The text as a dialog shows it, which neither breaks long lines nor scrolls: one that is larger
// than the screen hides its buttons.
std::string FitIntoDialog(std::string text);

bool CanShowDialogs();

// Called around every dialog that is shown: a full-screen window has to make room for it.
void SetDialogHooks(void (*before)(), void (*after)());

// Tests answer in the player's place; null: nobody does.
void SetDialogAnswers(int (*answer)(const Dialog& dialog));

// Shows a page in the player's browser, or on standard error when nobody could see it.
void OpenInBrowser(const std::string& address);
