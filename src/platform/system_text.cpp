#include "platform/system_text.h"

#include <langinfo.h>
#include <locale.h>

#include <algorithm>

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

}  // namespace

std::string FromUtf8(std::string_view text) {
    std::string result;
    while (!text.empty()) {
        const std::size_t length = std::max<std::size_t>(GetSequence(text), 1);
        const unsigned char lead = Code(text[0]);
        if (lead < 0x80) {
            result += text[0];
        } else if (length == 2 && lead < 0xC4) {  // the two leads of characters 128 to 255
            result += static_cast<char>((lead & 3) << 6 | (text[1] & 0x3F));
        }
        text.remove_prefix(length);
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
