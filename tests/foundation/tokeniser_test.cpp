#include "foundation/tokeniser.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

using namespace std::string_literals;

TEST(Tokeniser, SplitsTexts) {
    using T = Tokeniser;
    const struct {
        std::string text;
        std::vector<std::pair<T::Kind, std::string>> tokens;
        int lines;
    } cases[] = {
        {"", {{T::End, ""}, {T::End, ""}}, 0},
        {" \t# comment\n* another", {{T::End, ""}}, 1},
        {"\"a\\tb\\\"\\'\\\\\\0\\n\\r\"", {{T::String, "a\tb\"'\\\0\n\r"s}, {T::End, ""}}, 0},
        {"\"\\q\"", {{T::Error, ""}}, 0},
        {"\"a\n\"", {{T::Error, "a"}}, 1},
        {"\"a", {{T::Error, "a"}}, 0},
        {"TAG\"x y\" 1", {{T::Symbol, "TAG\"x"}, {T::Symbol, "y\""}, {T::Number, "1"}}, 0},
        {"12abc", {{T::Number, "12"}, {T::Symbol, "abc"}, {T::End, ""}}, 0},
        {"-5 1.5", {{T::Symbol, "-5"}, {T::Number, "1"}, {T::Symbol, ".5"}, {T::End, ""}}, 0},
        {"a#b", {{T::Symbol, "a#b"}, {T::End, ""}}, 0},
        {"\xEF\xBB\xBF", {{T::Symbol, ""}, {T::Symbol, ""}}, 0},
    };
    for (const auto& c : cases) {
        std::istringstream stream(c.text);
        Tokeniser tokens(stream);
        for (const auto& [kind, text] : c.tokens) {
            std::string found;
            EXPECT_EQ(tokens.Next(found), kind) << c.text;
            if (kind != T::Error) {
                EXPECT_EQ(found, text) << c.text;
            }
        }
        EXPECT_EQ(tokens.line, c.lines) << c.text;
    }
}

}  // namespace
