#include "net/client/user_id.h"

#include <algorithm>
#include <charconv>

namespace {

// Digits alone; no sign, no space. False also when the number is too large for its type.
template <class Number>
bool ReadDigits(std::string_view text, Number& number) {
    if (!std::all_of(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; }))
        return false;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc();
}

}  // namespace

std::string FormatUserId(UserId id) {
    if (id == UserId{}) return "";
    return std::to_string(id.uid) + "+" + std::to_string(id.hid);
}

UserId ParseUserId(std::string_view text) {
    const std::size_t plus = text.find('+');
    if (plus == text.npos) return {};
    UserId id;
    const bool read =
        ReadDigits(text.substr(0, plus), id.uid) && ReadDigits(text.substr(plus + 1), id.hid);
    return read && id.IsValid() ? id : UserId{};
}
