#include "platform/system_text.h"

#include <gtest/gtest.h>

TEST(SystemText, GoesToTheSystemAndBack) {
    const struct {
        const char* engine;
        const char* system;
    } rows[] = {
        {"5 Gr\xf6\xdf", "5 Größ"},
        {"\xc4\xd6", "ÄÖ"},
        {"\xe9", "é"},
        {"", ""},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(ToUtf8(row.engine), row.system);
        EXPECT_EQ(FromUtf8(row.system), row.engine);
        EXPECT_EQ(ToUtf8(row.system), row.system);  // the name of a file in an engine's text
    }
    EXPECT_EQ(FromUtf8IfWhole("Größe"),
              "Gr\xf6\xdf"
              "e");
    for (const char* other : {"5 € für",
                              "Gr\xf6\xdf"
                              "e"})
        EXPECT_EQ(FromUtf8IfWhole(other), other);
    EXPECT_EQ(FromUtf8("5 € \xf0\x9f\x90\xa3!"), "5  !");
}

TEST(SystemText, ReadsWhateverSomebodyWrote) {
    const struct {
        const char* text;
        const char* read;
    } rows[] = {
        {"Gr\xf6\xdf 5", "Gr\xf6\xdf 5"},  // in Latin-1 already
        {"Größ 5", "Gr\xf6\xdf 5"},
        {"\xEF\xBB\xBFGröß", "Gr\xf6\xdf"},
        {"\xEF\xBB\xBFGrö\xdf", "Gr\xf6\xdf"},  // the mark counts, not one stray byte
        {"\xEF\xBB\xBF", ""},
        {"Łódź – ș ệ … €",
         "L\xf3"
         "dz - s e ... EUR"},
        {"say “a”", "say 'a'"},  // which must not end a string
        {"я 日 \xf0\x9f\x90\xa3", "? ? ?"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(DecodeText(row.text), row.read);
}
