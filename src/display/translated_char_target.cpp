#include "display/translated_char_target.h"

#include <utility>

TranslatedCharTarget* TranslatedCharTarget::focus = nullptr;

void TranslatedCharTarget::MoveFocus(TranslatedCharTarget* target) {
    TranslatedCharTarget* const previous = std::exchange(focus, target);
    if (previous) previous->LoseFocus();
    if (focus) focus->GainFocus();
}
