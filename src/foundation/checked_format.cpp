#include "foundation/checked_format.h"

#include <algorithm>
#include <cstdio>

#include "foundation/strings.h"

namespace {
constexpr std::size_t lengthLimit = 4095;
constexpr std::string_view failureText = "Error message formatting failed";

bool IsRealConversion(char c) {
    return std::string_view("fFeEgGaA").find(c) != std::string_view::npos;
}

}  // namespace

class CheckedFormatter {
public:
    CheckedFormatter(std::string& result, std::string_view format,
                     std::initializer_list<FormatArgument> arguments)
        : result(result), format(format), next(arguments.begin()), end(arguments.end()) {}

    bool Run() {
        while (position < format.size() && result.size() < lengthLimit) {
            const std::size_t percent = std::min(format.find('%', position), format.size());
            result += format.substr(position, percent - position);
            position = percent + 1;
            if (percent == format.size()) break;
            if (position < format.size() && format[position] == '%') {
                result += '%';
                ++position;
            } else if (!Placeholder()) {
                return false;
            }
        }
        if (result.size() > lengthLimit) result.resize(lengthLimit);
        return true;
    }

private:
    bool Placeholder() {
        // What snprintf gets is put together anew, from parts that were looked at.
        std::string specification = "%";
        while (position < format.size() &&
               std::string_view("-+ #0").find(format[position]) != std::string_view::npos) {
            specification += format[position++];
        }
        if (!Digits(specification)) return false;
        if (position < format.size() && format[position] == '.') {
            specification += format[position++];
            if (!Digits(specification)) return false;
        }
        // The length is known from the argument.
        while (position < format.size() &&
               std::string_view("hlLqjzt").find(format[position]) != std::string_view::npos) {
            ++position;
        }
        if (position == format.size() || next == end) return false;
        const char conversion = format[position++];
        const FormatArgument& argument = *next++;
        switch (argument.kind) {
            case FormatArgument::Kind::Integer:
                return Integer(specification, conversion, argument);
            case FormatArgument::Kind::Real:
                if (!IsRealConversion(conversion)) break;
                return Print(specification + conversion, argument.real);
            case FormatArgument::Kind::Text:
                if (conversion != 's') break;
                if (specification == "%") {
                    result += argument.text.substr(0, argument.text.find('\0'));
                    return true;
                }
                return Print(specification + conversion, std::string(argument.text).c_str());
        }
        return false;
    }

    bool Integer(const std::string& specification, char conversion,
                 const FormatArgument& argument) {
        if (IsRealConversion(conversion)) {
            return Print(specification + conversion, static_cast<double>(argument.integer));
        }
        if (conversion == 'c') {
            return Print(specification + conversion, static_cast<int>(argument.integer));
        }
        if (conversion == 'd' || conversion == 'i') {
            const long long value =
                argument.wide ? argument.integer : static_cast<std::int32_t>(argument.integer);
            return Print(specification + "ll" + conversion, value);
        }
        if (std::string_view("uxXo").find(conversion) == std::string_view::npos) return false;
        const unsigned long long value = argument.wide
                                             ? static_cast<std::uint64_t>(argument.integer)
                                             : static_cast<std::uint32_t>(argument.integer);
        return Print(specification + "ll" + conversion, value);
    }

    bool Digits(std::string& specification) {
        const std::size_t begin = position;
        while (position < format.size() && IsDigit(format[position]))
            ++position;
        specification += format.substr(begin, position - begin);
        return position - begin <= 3;
    }

    template <class Value>
    bool Print(const std::string& specification, Value value) {
        char buffer[lengthLimit + 1];
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
#pragma GCC diagnostic ignored "-Wformat-security"
        const int length = std::snprintf(buffer, sizeof buffer, specification.c_str(), value);
#pragma GCC diagnostic pop
        if (length < 0) return false;
        result.append(buffer, std::min<std::size_t>(static_cast<std::size_t>(length), lengthLimit));
        return true;
    }

    std::string& result;
    std::string_view format;
    std::size_t position = 0;
    const FormatArgument* next;
    const FormatArgument* end;
};

bool FormatChecked(std::string& result, std::string_view format,
                   std::initializer_list<FormatArgument> arguments) {
    result.clear();
    if (CheckedFormatter(result, format, arguments).Run()) return true;
    result = failureText;
    return false;
}
