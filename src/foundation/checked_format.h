#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

// An argument for a text whose placeholders come from a file.
class FormatArgument {
public:
    template <class T>
    requires std::is_integral_v<T> || std::is_enum_v<T> FormatArgument(T value)
        : kind(Kind::Integer), integer(static_cast<std::int64_t>(value)), wide(sizeof(T) > 4) {}
    FormatArgument(double value) : kind(Kind::Real), real(value) {}
    FormatArgument(std::string_view value) : kind(Kind::Text), text(value) {}
    FormatArgument(const std::string& value) : kind(Kind::Text), text(value) {}
    FormatArgument(const char* value) : kind(Kind::Text), text(value ? value : "") {}

private:
    friend class CheckedFormatter;
    enum class Kind { Integer, Real, Text };
    Kind kind;
    std::int64_t integer = 0;
    bool wide = false;
    double real = 0;
    std::string_view text;
};

// Fills the printf placeholders of a text that the engine didn't write itself: catalogues come with
// installed agents. Each placeholder must fit its argument; there may be more arguments than
// placeholders. At most 4,095 characters are kept. False when the text asks for anything else, and
// the result is then "Error message formatting failed".
bool FormatChecked(std::string& result, std::string_view format,
                   std::initializer_list<FormatArgument> arguments);

template <class... Arguments>
std::string FormatText(std::string_view format, const Arguments&... arguments) {
    std::string result;
    FormatChecked(result, format, {FormatArgument(arguments)...});
    return result;
}
