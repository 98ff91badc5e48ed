#include "foundation/strings.h"

#include <gtest/gtest.h>

#include <limits>
#include <sstream>

#include "foundation/numbers.h"
#include "foundation/random.h"
#include "foundation/word_filter.h"

namespace {

TEST(Strings, ReadLineSkipsEmptyLinesAndLeadingBlanks) {
    std::istringstream stream("\n\r\n \t\r\n \tabc \r\n\nd\re\r");
    std::string line;
    for (const char* expected : {"abc ", "d\re", ""}) {
        ReadLine(stream, line);
        EXPECT_EQ(line, expected);
    }
}

TEST(Strings, FileNames) {
    EXPECT_EQ(GetFileExtension("a.b.s16"), "s16");
    EXPECT_EQ(GetFileExtension("readme"), "");
    EXPECT_EQ(GetFileExtension("name."), "");
    EXPECT_EQ(GetFileExtension("a.b/c"), "b/c");
    const char* cases[][2] = {
        {"a?b", "a_b"}, {" .. . ", ""}, {"..\\..\\x", "_.._x"}, {" .My World. ", "My World"}};
    for (const auto& [text, expected] : cases) {
        std::string name = text;
        MakeSafeFileName(name);
        EXPECT_EQ(name, expected);
    }
}

TEST(Strings, WordFilterKeepsTheCase) {
    const char* cases[][2] = {{"FUCK", "KISSPOP"},
                              {"Fuck", "Kisspop"},
                              {"fUCK", "kisspop"},
                              {"unfuckly fuck.", "unkisspoply kisspop."},
                              {"fine", "fine"}};
    for (const auto& [text, expected] : cases) {
        std::string filtered = text;
        WordFilter::Apply(filtered);
        EXPECT_EQ(filtered, expected);
    }
}

TEST(Numbers, ConvertEveryInput) {
    using Limits = std::numeric_limits<std::int32_t>;
    EXPECT_EQ(RoundToInt32(0.5), 0);
    EXPECT_EQ(RoundToInt32(2.5), 2);
    EXPECT_EQ(RoundToInt32(-1.5), -2);
    EXPECT_EQ(TruncToInt32(-2.7), -2);
    for (const double value : {std::nan(""), 2147483648.0, -1e30, HUGE_VAL}) {
        EXPECT_EQ(TruncToInt32(value), Limits::min()) << value;
    }
    EXPECT_EQ(TruncToInt32(2147483647.5), Limits::max());
    EXPECT_EQ(ToInt32(1e30), Limits::max());
    EXPECT_EQ(ToInt32(-1e30), Limits::min());
    EXPECT_EQ(ToInt32(std::nan("")), 0);
    EXPECT_EQ(ToInt32(std::uint64_t{1} << 40), Limits::max());
    const struct {
        const char* text;
        std::int32_t value;
    } integers[] = {{" \t+12x", 12},
                    {"-7", -7},
                    {"", 0},
                    {"x1", 0},
                    {"+-5", 0},
                    {"-", 0},
                    {"99999999999", Limits::max()},
                    {"-99999999999", Limits::min()}};
    for (const auto& c : integers)
        EXPECT_EQ(ToInt32(c.text), c.value) << c.text;
    const struct {
        const char* text;
        double value;
    } reals[] = {{" 1.5e2z", 150},    {"-.5", -0.5},         {"+3", 3},     {"", 0},     {"1,5", 1},
                 {"1e999", HUGE_VAL}, {"-1e999", -HUGE_VAL}, {"1e-999", 0}, {"0.0e5", 0}};
    for (const auto& c : reals)
        EXPECT_EQ(ToDouble(c.text), c.value) << c.text;
}

TEST(RandomGenerator, DrawsTheKnownOrder) {
    const std::uint32_t before = RandomGenerator::GetState();
    RandomGenerator::Seed(0);
    EXPECT_EQ(RandomGenerator::Next(), 1013904223u);
    EXPECT_EQ(RandomGenerator::Next(), 1196435762u);
    for (int i = 0; i < 2000; ++i) {
        EXPECT_EQ(RandomGenerator::InRange(5, 5), 5);
        const std::int32_t small = RandomGenerator::InRange(10, 1);
        EXPECT_TRUE(small >= 1 && small <= 10);
        RandomGenerator::InRange(std::numeric_limits<std::int32_t>::min(),
                                 std::numeric_limits<std::int32_t>::max());
        const std::int32_t below = RandomGenerator::Below(3);
        EXPECT_TRUE(below >= 0 && below < 3);
        const float real = RandomGenerator::FloatInRange(2, -1);
        EXPECT_TRUE(real >= -1 && real < 2);
    }
    EXPECT_EQ(RandomGenerator::FloatInRange(1, 1), 1.0f);
    RandomGenerator::Seed(before);
}

}  // namespace
