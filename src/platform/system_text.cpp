#include "platform/system_text.h"

#include <iconv.h>
#include <langinfo.h>
#include <locale.h>

#include <algorithm>
#include <optional>

namespace {

unsigned char Code(char c) {
    return static_cast<unsigned char>(c);
}

bool IsFollower(char c) {
    return (Code(c) & 0xC0) == 0x80;
}

// The length of the character in UTF-8 with which the text begins; 0 when it is none.
std::size_t GetSequence(std::string_view text) {
    const unsigned char lead = Code(text[0]);
    if (lead < 0x80) return 1;
    const std::size_t length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    if (lead < 0xC2 || lead > 0xF4 || text.size() < length) return 0;
    return std::ranges::all_of(text.substr(1, length - 1), IsFollower) ? length : 0;
}

// None for characters that Latin-1 doesn't have.
std::optional<char> ToLatin1(std::string_view character) {
    const unsigned char lead = Code(character[0]);
    if (lead < 0x80) return character[0];
    if (lead > 0xC3) return std::nullopt;  // the lead of character 255
    return static_cast<char>((lead & 3) << 6 | (character[1] & 0x3F));
}

// Finds what comes nearest to a character: "l" for "ł", "-" for a dash.
class NearestSigns {
public:
    NearestSigns() = default;
    ~NearestSigns() {
        if (converter != iconv_t(-1)) iconv_close(converter);
        uselocale(before);
        if (locale) freelocale(locale);
    }
    NearestSigns(const NearestSigns&) = delete;
    NearestSigns& operator=(const NearestSigns&) = delete;

    std::string Find(std::string_view character) const {
        char signs[64];
        char* from = const_cast<char*>(character.data());
        char* to = signs;
        std::size_t left = character.size(), room = sizeof signs;
        if (iconv(converter, &from, &left, &to, &room) == std::size_t(-1)) return "?";
        // In a script or a catalogue, a quotation mark of a text must not end it.
        std::replace_if(
            signs, to, [](char c) { return c == '"' || c == '\\' || c == '\n'; }, '\'');
        return std::string(signs, to);
    }

private:
    // The system keeps them with the languages.
    const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    const locale_t before = uselocale(locale);
    const iconv_t converter = iconv_open("ISO-8859-1//TRANSLIT", "UTF-8");
};

}  // namespace

bool IsAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return Code(c) < 0x80; });
}

std::string_view WithoutMark(std::string_view text) {
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    return text.substr(text.starts_with(mark) ? mark.size() : 0);
}

std::string DecodeText(std::string_view text) {
    std::string_view rest = WithoutMark(text);
    const bool isMarked = rest.size() != text.size();
    std::string result;
    std::optional<NearestSigns> nearest;
    while (!rest.empty()) {
        const std::size_t length = GetSequence(rest);
        if (length == 0 && !isMarked) return std::string(text);
        const std::string_view character = rest.substr(0, std::max<std::size_t>(length, 1));
        if (length == 0) {
            result += character;
        } else if (const std::optional<char> known = ToLatin1(character)) {
            result += *known;
        } else {
            if (!nearest) nearest.emplace();
            result += nearest->Find(character);
        }
        rest.remove_prefix(character.size());
    }
    return result;
}

std::string FromUtf8(std::string_view text) {
    std::string result;
    while (!text.empty()) {
        const std::size_t length = GetSequence(text);
        const std::optional<char> known = length > 0 ? ToLatin1(text) : std::nullopt;
        if (known) result += *known;
        text.remove_prefix(std::max<std::size_t>(length, 1));
    }
    return result;
}

std::string FromUtf8IfWhole(const std::string& text) {
    std::string converted = FromUtf8(text);
    return ToUtf8(converted) == text ? converted : text;
}

std::string ToUtf8(std::string_view text) {
    std::string result;
    while (!text.empty()) {
        const std::size_t length = GetSequence(text);
        if (length == 0) {
            result += static_cast<char>(0xC0 | Code(text[0]) >> 6);
            result += static_cast<char>(0x80 | (Code(text[0]) & 0x3F));
        } else {
            result += text.substr(0, length);
        }
        text.remove_prefix(std::max<std::size_t>(length, 1));
    }
    return result;
}

bool IsTerminalInLatin1() {
    const locale_t user = newlocale(LC_CTYPE_MASK, "", nullptr);
    if (!user) return false;
    const std::string_view characters = nl_langinfo_l(CODESET, user);
    const bool isLatin1 = characters.starts_with("ISO-8859");
    freelocale(user);
    return isLatin1;
}
