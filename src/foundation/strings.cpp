#include "foundation/strings.h"

#include <algorithm>
#include <istream>

void LowerCase(std::string& text) {
    for (char& c : text)
        c = ToLowerCase(c);
}

std::string LowerCased(std::string text) {
    LowerCase(text);
    return text;
}

bool EqualsIgnoringCase(std::string_view a, std::string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return ToLowerCase(x) == ToLowerCase(y); });
}

int ReadLine(std::istream& stream, std::string& line) {
    line.clear();
    int lineEnds = 0;
    char c;
    while (stream.get(c)) {
        if (c == '\n') {
            ++lineEnds;
            if (!line.empty()) break;
        } else if (!line.empty() || (c != ' ' && c != '\t' && c != '\r')) {
            line += c;
        }
    }
    line.resize(std::min(line.size(), line.find('\0')));
    if (!line.empty() && line.back() == '\r') line.pop_back();
    return lineEnds;
}

std::string GetFileExtension(std::string_view fileName) {
    const std::size_t dot = fileName.find_last_of('.');
    return dot == std::string_view::npos ? "" : std::string(fileName.substr(dot + 1));
}

void MakeSafeFileName(std::string& text) {
    for (char& c : text) {
        const bool isControl = static_cast<unsigned char>(c) < ' ';
        if (isControl || std::string_view("\"*/:<>?\\|").find(c) != std::string_view::npos) c = '_';
    }
    text.erase(text.find_last_not_of(". ") + 1);
    text.erase(0, text.find_first_not_of(". "));
}
