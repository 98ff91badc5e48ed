#include "display/translated_char_target.h"

TranslatedCharTarget* TranslatedCharTarget::focus = nullptr;
