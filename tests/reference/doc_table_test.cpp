#include "reference/doc_table.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>
#include <string_view>

#include "foundation/archive.h"
#include "script/description.h"

namespace {

// Anyone may add a row; one with a cell too few shifts what readers see.
TEST(DocTables, RowsFitTheirHeadings) {
    EXPECT_EQ(12u, GetDocTables().size());
    for (const DocTable* table : GetDocTables()) {
        for (const DocTable::Row& row : table->rows) {
            if (row.empty()) continue;
            EXPECT_EQ(table->headings.size(), row.size()) << table->title << ": " << row[0];
            for (const std::string_view cell : row) {
                EXPECT_EQ(0, std::count(cell.begin(), cell.end(), '@') % 2) << cell;
            }
        }
    }
}

TEST(SyntaxFile, TellsEditorsAboutTheLanguage) {
    const VEXODescription language(Dialect::Standard);
    std::stringstream file;
    language.SaveSyntax(file);
    VivarionsArchive archive(file);
    EXPECT_EQ(ArchiveVersion{VivarionsArchive::compatibleVersion}, archive.GetVersion());
    EXPECT_EQ(6, archive.ReadInt());
    archive.ReadString();
    ASSERT_EQ(24, archive.ReadInt());
    for (int i = 0; i < 24; ++i)
        archive.ReadString();
    ASSERT_EQ(256, archive.ReadInt());
    std::vector<std::string> names;
    for (int i = 0; i < 256; ++i)
        names.push_back(archive.ReadString());
    EXPECT_EQ("Activate 1", names[1]);
    EXPECT_EQ("", names[11]);
    EXPECT_EQ("Agent Exception", names[255]);
    EXPECT_EQ(static_cast<std::int32_t>(language.GetTables().size()), archive.ReadInt());
    EXPECT_LE(302, archive.ReadInt());
    EXPECT_EQ(0, archive.ReadInt());
    EXPECT_EQ("DOIF", archive.ReadString());
    EXPECT_EQ("-c", archive.ReadString());

    std::ostringstream companion;
    language.SaveQVOnlyCommands(companion);
    const std::string lines = companion.str();
    EXPECT_LE(135 + 5, std::count(lines.begin(), lines.end(), '\n'));
    for (const char* line : {"\ncmd C qorl\n", "\ncmd V pray size\n", "\ncmd S ltos\n"}) {
        EXPECT_NE(std::string::npos, lines.find(line)) << line;
    }
}

}  // namespace
