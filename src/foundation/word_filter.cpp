#include "foundation/word_filter.h"

#include <algorithm>

#include "foundation/strings.h"

void WordFilter::Apply(std::string& text) {
    constexpr std::string_view word = "fuck";
    constexpr std::string_view replacement = "kisspop";
    for (std::size_t at; (at = LowerCased(text).find(word)) != std::string::npos;) {
        const bool firstIsUpper = IsUpperCase(text[at]);
        const bool secondIsUpper = IsUpperCase(text[at + 1]);
        text.replace(at, word.size(), replacement);
        const std::size_t capitals = !firstIsUpper ? 0 : secondIsUpper ? replacement.size() : 1;
        const auto begin = text.begin() + static_cast<std::ptrdiff_t>(at);
        std::transform(begin, begin + static_cast<std::ptrdiff_t>(capitals), begin, ToUpperCase);
    }
}
