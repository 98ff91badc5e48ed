#include "foundation/numbers.h"

#include <charconv>

#include "foundation/strings.h"

namespace {

// from_chars takes neither white space nor a plus sign.
std::string_view NumberStart(std::string_view text) {
    while (!text.empty() && IsWhiteSpace(text.front()))
        text.remove_prefix(1);
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    return text;
}

}  // namespace

std::int32_t ToInt32(std::string_view text) {
    text = NumberStart(text);
    std::int32_t value = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    if (result.ec != std::errc::result_out_of_range) return value;
    return text.front() == '-' ? std::numeric_limits<std::int32_t>::min()
                               : std::numeric_limits<std::int32_t>::max();
}

double ToDouble(std::string_view text) {
    text = NumberStart(text);
    // from_chars also takes words that begin with "inf" or "nan".
    if (text.find_first_of("0123456789.") > text.starts_with('-')) return 0;
    double value = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    if (result.ec != std::errc::result_out_of_range) return value;
    // Too large or too small: the two differ in the sign of the exponent.
    const std::string_view number(text.data(), static_cast<std::size_t>(result.ptr - text.data()));
    const std::size_t exponent = number.find_first_of("eE");
    const bool tiny = exponent != std::string_view::npos
                          ? number.substr(exponent + 1, 1) == "-"
                          : number.find_first_of("123456789") > number.find('.');
    const double magnitude = tiny ? 0.0 : std::numeric_limits<double>::infinity();
    return text.front() == '-' ? -magnitude : magnitude;
}
