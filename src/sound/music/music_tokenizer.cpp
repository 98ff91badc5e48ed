/*
 * Walks through the script with a single position and turns what it finds there into the current
 * token. Next() skips blanks, looks at one or two characters to choose the kind, and lets TakeName
 * or TakeNumber move the position to the token's end; text is what was passed over. Unknown
 * characters become Error tokens instead of exceptions, which leaves the complaint to the caller.
 */
#include "sound/music/music_tokenizer.h"

#include <algorithm>

#include "foundation/strings.h"

namespace {

constexpr std::string_view lineEnd = "\r\n";

bool IsLetter(char c) {
    return IsLowerCase(ToLowerCase(c));
}

}  // namespace

// The zero beyond the end is neither a letter, a digit nor a sign, so the loops stop there without
// a check of their own.
char MusicTokenizer::Peek(std::size_t ahead) const {
    return position + ahead < source.size() ? source[position + ahead] : '\0';
}

int MusicTokenizer::GetLine() const {
    const std::string_view before = source.substr(0, position);
    return static_cast<int>(std::count(before.begin(), before.end(), '\n')) + 1;
}

void MusicTokenizer::SkipBlanks() {
    for (;;) {
        const std::string_view rest = source.substr(position);
        if (rest.starts_with(' ') || rest.starts_with('\t') || rest.starts_with('\n')) {
            ++position;
        } else if (rest.starts_with(lineEnd)) {
            position += lineEnd.size();
        } else if (rest.starts_with("//")) {
            // Stops before the line end, which the next turn skips. Without one, npos is cut down
            // to the size of the script.
            position = std::min(source.find(lineEnd, position), source.size());
        } else {
            return;
        }
    }
}

void MusicTokenizer::Next() {
    SkipBlanks();
    value = 0;
    const std::size_t start = position;
    if (position == source.size()) {
        kind = Kind::End;
    } else if (IsLetter(Peek())) {
        kind = TakeName();
    } else if (IsDigit(Peek()) || (Peek() == '-' && IsDigit(Peek(1)))) {
        kind = TakeNumber();
    } else {
        constexpr std::string_view signs = "(){},=";
        kind = signs.find(Peek()) == std::string_view::npos ? Kind::Error : Kind::Sign;
        // Moves on even for an unknown character, so a caller that skips tokens can't get stuck.
        ++position;
    }
    text = source.substr(start, position - start);
}

MusicTokenizer::Kind MusicTokenizer::TakeName() {
    const auto skipWord = [this] {
        while (IsLetter(Peek()) || IsDigit(Peek()))
            ++position;
    };
    skipWord();
    if (Peek() != '_') return Kind::Name;
    ++position;
    if (!IsLetter(Peek())) return Kind::Error;
    skipWord();
    return Kind::QualifiedName;
}

MusicTokenizer::Kind MusicTokenizer::TakeNumber() {
    const bool isNegative = Peek() == '-';
    if (isNegative) ++position;
    float weight = 0;  // of the next digit behind the point; 0: there was none yet
    for (; IsDigit(Peek()) || Peek() == '.'; ++position) {
        if (Peek() == '.') {
            // "12.5" gives 12 and then adds 5 * 0.1. A second point, or one without a digit behind
            // it, is an error.
            if (weight != 0 || !IsDigit(Peek(1))) {
                ++position;
                return Kind::Error;
            }
            weight = 0.1f;
        } else if (weight == 0) {
            value = value * 10 + static_cast<float>(Peek() - '0');
        } else {
            value += static_cast<float>(Peek() - '0') * weight;
            weight *= 0.1f;
        }
    }
    if (isNegative) value = -value;
    return Kind::Number;
}
