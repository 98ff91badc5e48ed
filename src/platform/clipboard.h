#pragma once

#include <string>

// The text that programs hand to each other, in UTF-8. Empty when there is none.
std::string GetClipboardText();
void SetClipboardText(const std::string& text);
