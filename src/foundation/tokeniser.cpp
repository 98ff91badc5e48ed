#include "foundation/tokeniser.h"

#include "foundation/strings.h"

namespace {

constexpr int endOfStream = std::istream::traits_type::eof();

bool IsGraphic(int c) {
    return c >= 33 && c <= 126;
}

}  // namespace

// False at the end of the stream.
bool Tokeniser::SkipBlanks() {
    for (;;) {
        int c = stream.peek();
        if (c == endOfStream) return false;
        if (c == '#' || c == '*') {
            while (c != endOfStream && c != '\n')
                c = stream.get();
            if (c == '\n') ++line;
        } else if (IsWhiteSpace(static_cast<char>(c))) {
            stream.get();
            if (c == '\n') ++line;
        } else {
            return true;
        }
    }
}

Tokeniser::Kind Tokeniser::Next(std::string& text) {
    text.clear();
    if (!SkipBlanks()) return stream.bad() || !stream.eof() ? Error : End;
    int c = stream.peek();
    if (c == '"') return NextString(text);
    const bool isNumber = IsDigit(static_cast<char>(c));
    while (c != endOfStream && (isNumber ? IsDigit(static_cast<char>(c)) : IsGraphic(c))) {
        text += static_cast<char>(c);
        stream.get();
        c = stream.peek();
    }
    if (stream.bad()) return Error;
    return isNumber ? Number : Symbol;
}

Tokeniser::Kind Tokeniser::NextString(std::string& text) {
    stream.get();
    for (;;) {
        const int c = stream.get();
        if (c == endOfStream) return Error;
        if (c == '"') return String;
        if (c == '\n') {
            ++line;
            return Error;
        }
        if (c != '\\') {
            text += static_cast<char>(c);
            continue;
        }
        switch (stream.get()) {
            case '"':
                text += '"';
                break;
            case '\'':
                text += '\'';
                break;
            case '0':
                text += '\0';
                break;
            case '\\':
                text += '\\';
                break;
            case 'n':
                text += '\n';
                break;
            case 'r':
                text += '\r';
                break;
            case 't':
                text += '\t';
                break;
            default:
                return Error;
        }
    }
}
