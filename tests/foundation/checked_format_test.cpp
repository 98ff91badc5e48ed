#include "foundation/checked_format.h"

#include <gtest/gtest.h>

namespace {

TEST(CheckedFormat, FillsWhatFits) {
    EXPECT_EQ(FormatText("%s has %d of %5.2f%%", std::string("Ada"), -3, 12.345),
              "Ada has -3 of 12.35%");
    EXPECT_EQ(FormatText("%u %x %ld %c|%-4d|%04i", -1, 255u, INT64_MIN, 'x', 7, 8),
              "4294967295 ff -9223372036854775808 x|7   |0008");
    EXPECT_EQ(FormatText("no placeholders", 1, "x"), "no placeholders");
    EXPECT_EQ(FormatText("%.3s|%6s", "abcdef", "g"), "abc|     g");
    EXPECT_EQ(FormatText("%g", 3), "3");
    EXPECT_EQ(FormatText("%s", "100%s").size(), 5u);
    EXPECT_EQ(FormatText(std::string(5000, 'a') + "%s", "b").size(), 4095u);
}

TEST(CheckedFormat, RefusesWhatDoesNot) {
    const std::string failure = "Error message formatting failed";
    EXPECT_EQ(FormatText("%s", 1), failure);
    EXPECT_EQ(FormatText("%d", "text"), failure);
    EXPECT_EQ(FormatText("%d", 1.5), failure);
    EXPECT_EQ(FormatText("%d %d", 1), failure);
    EXPECT_EQ(FormatText("%n", 1), failure);
    EXPECT_EQ(FormatText("%*d", 5, 1), failure);
    EXPECT_EQ(FormatText("%1$s", "x"), failure);
    EXPECT_EQ(FormatText("%99999d", 1), failure);
    EXPECT_EQ(FormatText("100%"), failure);
}

}  // namespace
