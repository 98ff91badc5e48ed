#include "foundation/catalogue.h"

#include <gtest/gtest.h>

#include "support/temporary_folder.h"

namespace {

// The message of the error that reading a folder with this one file ends in, without the path.
std::string ErrorOf(const std::string& content) {
    const TemporaryFolder folder;
    folder.Write("a.catalogue", content);
    Catalogue catalogue;
    try {
        catalogue.AddDir(folder.Path(), "en");
        return "";
    } catch (const Catalogue::Err& error) {
        std::string text = error.what();
        const std::size_t path = text.find(folder.Path());
        return path == std::string::npos ? text : text.erase(path, folder.Path().size());
    }
}

TEST(Catalogue, ReadsTagsAndArrays) {
    const TemporaryFolder folder;
    folder.Write("A.Catalogue",
                 "\"lost\" TAG \"a\" \"x\" \"y\"\n# ARRAY\nARRAY \"b\" 2 \"p\" \"q\\n\"");
    folder.Write("b.catalogue", "\xEF\xBB\xBFTAG \"c\" \"„Größe“\"");
    Catalogue catalogue;
    catalogue.AddDir(folder.Path(), "en");
    EXPECT_EQ(catalogue.FindTag("a"), 2);
    EXPECT_EQ(catalogue.Get("b", 1), "q\n");
    EXPECT_EQ(catalogue.Get("c", 0), ",,Gr\xf6\xdf\x65'");
    EXPECT_FALSE(catalogue.FindTag("lost"));
    const struct {
        const char* tag;
        int index;
        const char* message;
    } cases[] = {{"b", 2, "Catalogue Error: CLE0012: Index 2 out of range 0 to 1 for tag b"},
                 {"b", -1, "Catalogue Error: CLE0012: Index -1 out of range 0 to 1 for tag b"},
                 {"d", 0, "Catalogue Error: CLE0016: Couldn't find Tag \"d\""}};
    for (const auto& c : cases) {
        try {
            catalogue.Get(c.tag, c.index);
            ADD_FAILURE() << c.message;
        } catch (const Catalogue::Err& error) {
            EXPECT_STREQ(error.what(), c.message);
        }
    }
}

TEST(Catalogue, TellsWhereAFileIsWrong) {
    const struct {
        const char* content;
        const char* message;
    } cases[] = {
        {"ARRAY \"b\" 3 \"p\" \"q\"",
         "CLE0010: Number of strings doesn't match array count (tag b in \"a.catalogue\", line 0)"},
        {"ARRAY \"b\" 3 \"p\" \"q\"\nTAG \"c\"",
         "CLE0011: Number of strings doesn't match array count (tag b in \"a.catalogue\", line 1)"},
        {"TAG\n5", "CLE0005: Expecting string or OVERRIDE (in \"a.catalogue\", line 1)"},
        {"TAG OVERRIDE x", "CLE0005: Expecting string or OVERRIDE (in \"a.catalogue\", line 0)"},
        {"TAG \"a\" TAG \"a\"", "CLE0006: Tag identifier clash (tag a in \"a.catalogue\", line 0)"},
        {"ARRAY \"a\" \"b\"", "CLE0007: Expecting number (in \"a.catalogue\", line 0)"},
        {"tag \"a\"", "CLE0008: Syntax error (\"a.catalogue\", line 0)"},
        {"TAG \"a\" \"never ends\n", "CLE0009: Error parsing file (\"a.catalogue\", line 1)"},
        {"TAG \"a\" 7", "CLE0014: Unexpected number (\"a.catalogue\", line 0)"},
        {"TAG \"a\" TAG OVERRIDE \"a\" \"b\"", ""},
    };
    for (const auto& c : cases) {
        const std::string expected = *c.message ? std::string("Catalogue Error: ") + c.message : "";
        EXPECT_EQ(ErrorOf(c.content), expected) << c.content;
    }
    EXPECT_THROW(Catalogue().AddDir("/nowhere", "en"), Catalogue::Err);
}

TEST(Catalogue, MergesDirectories) {
    const struct {
        const char* first;
        const char* second;
        const char* expected;  // the strings of the tag, or an error
    } cases[] = {
        {"TAG \"t\" \"x\" \"y\"", "TAG \"t\" \"x\" \"y\" \"z\"", "xyz"},
        {"TAG \"t\" \"x\" \"y\" \"z\"", "TAG \"t\" \"x\" \"y\"", "xyz"},
        {"TAG \"t\" \"x\" \"y\"", "TAG \"t\" \"x\" \"w\"",
         "Catalogue Error: CLE0019: Two tags with the same name \"t\" but different contents at "
         "item 1"},
        {"TAG \"t\" \"x\" \"y\"", "TAG OVERRIDE \"t\" \"o\"", "o"},
        {"TAG OVERRIDE \"t\" \"o\"", "TAG \"t\" \"x\" \"y\"", "o"},
        {"TAG OVERRIDE \"t\" \"o\"", "TAG OVERRIDE \"t\" \"p\"", "p"},
    };
    for (const auto& c : cases) {
        const TemporaryFolder folder;
        folder.Write("1/a.catalogue", c.first);
        folder.Write("2/a.catalogue", c.second);
        Catalogue catalogue;
        std::string found;
        try {
            catalogue.Load({folder.Path("1"), folder.Path("2")}, "en");
            for (int i = 0; i < catalogue.GetCount("t"); ++i)
                found += catalogue.Get("t", i);
        } catch (const Catalogue::Err& error) {
            found = error.what();
        }
        EXPECT_EQ(found, c.expected);
    }
}

TEST(Catalogue, FindsTheTagOfAClassifier) {
    const TemporaryFolder folder;
    folder.Write("a.catalogue", "TAG \"H 3 7 0\" TAG \"H 3 0 0\" TAG \"H 0 0 0\"");
    Catalogue catalogue;
    catalogue.AddDir(folder.Path(), "en");
    EXPECT_EQ(catalogue.FindClassifierTag("H", 3, 7, 11), "H 3 7 0");
    EXPECT_EQ(catalogue.FindClassifierTag("H", 3, 8, 11), "H 3 0 0");
    EXPECT_EQ(catalogue.FindClassifierTag("H", 4, 7, 11), "");
}

// A catalogue that comes with an agent in the middle of a game must not take the game's texts away.
TEST(Catalogue, KeepsItsTextsWhenALoadFails) {
    const TemporaryFolder folder;
    folder.Write("1/a.catalogue", "TAG \"t\" \"x\"");
    Catalogue catalogue;
    catalogue.Load({folder.Path("1")}, "en");
    folder.Write("1/b.catalogue", "nonsense");
    EXPECT_THROW(catalogue.Load({folder.Path("1")}, "en"), Catalogue::Err);
    EXPECT_EQ(catalogue.Get("t", 0), "x");
}

// What comes with a gift or a friend's world takes nothing away, and some tags are the game's
// alone.
TEST(Catalogue, GuestsLeaveTheGameWhatItHas) {
    const struct {
        const char* guest;
        const char* tag;
        const char* expected;  // its number of strings, and all that can be read
    } cases[] = {
        {"TAG \"toy\" \"a\"", "toy", "1a"},
        {"TAG \"words\" \"a\" \"b\" \"c\"", "words", "2xy"},
        {"TAG OVERRIDE \"words\" \"a\"", "words", "1ay"},
        {"TAG OVERRIDE \"words\" \"\" \"b\"", "words", "2xb"},
        {"TAG OVERRIDE \"build_number\" \"a\"", "build_number", "17"},
        {"TAG \"pray_new\" \"a\"", "pray_new", ""},
        {"TAG OVERRIDE \"Agent Categories\" \"a\" \"b\"", "Agent Categories", "2ab"},
        {"TAG OVERRIDE \"Agent Categories\" \"a\"", "Agent Categories", "2xy"},
        {"TAG \"toy\" \"a\" TAG", "toy", ""},
    };
    const TemporaryFolder folder;
    folder.Write("a.catalogue",
                 "TAG \"words\" \"x\" \"y\" TAG \"Agent Categories\" \"x\" \"y\" "
                 "TAG \"build_number\" \"7\"");
    const auto read = [&](const std::string& tag, const std::string& language) {
        Catalogue catalogue;
        catalogue.AddDir(folder.Path(), language);
        catalogue.AddGuests(folder.Path("Gifts/"), language, folder.Path());
        const auto found = catalogue.GetTags().find(tag);
        if (found == catalogue.GetTags().end()) return std::string();
        std::string text = std::to_string(found->second.count);
        for (const std::string& string : found->second.strings)
            text += string;
        return text;
    };
    for (const auto& c : cases) {
        folder.Write("Gifts/b.catalogue", c.guest);
        EXPECT_EQ(read(c.tag, "en"), c.expected) << c.guest;
    }
    // A newer version of a file needs no OVERRIDE, nor does a translation. What that lacks is read
    // in the first language.
    folder.Write("Gifts/a.catalogue", "TAG \"words\" \"new\"");
    folder.Write("Gifts/b.catalogue", "TAG \"toy\" \"one\" \"two\" TAG \"more\" \"three\"");
    folder.Write("Gifts/b-de.catalogue", "TAG \"toy\" \"eins\"");
    EXPECT_EQ(read("words", "en"), "2newy");
    EXPECT_EQ(read("toy", "en") + read("toy", "de") + read("more", "de"), "2onetwo2einstwo1three");
    // Nobody can read all that, and the rest is read without it.
    folder.Write("Gifts/a.catalogue", "TAG \"words\" \"" + std::string(33 << 20, 'x') + "\"");
    EXPECT_EQ(read("words", "en") + read("toy", "en"), "2xy2onetwo");
}

// The texts with placeholders, and what the engine fills them with. All others have none.
TEST(Content, ErrorTextsFitTheirArguments) {
    using Arguments = std::vector<FormatArgument>;
    const FormatArgument i(7);
    const FormatArgument r(1.5);
    const FormatArgument s("x");
    const std::map<std::pair<std::string, int>, Arguments> filled = {
        {{"vexo", 13}, {i, i, i, i}},  {{"vexo", 14}, {i, i, i, i}},
        {{"vexo", 20}, {i}},           {{"vexo", 23}, {i}},
        {{"vexo", 24}, {r, r}},        {{"vexo", 25}, {r, r}},
        {{"vexo", 66}, {s}},           {{"vexo", 79}, {i}},
        {{"vexo", 80}, {i}},           {{"vexo", 88}, {i}},
        {{"vexo", 104}, {s}},          {{"vexo", 105}, {i, i}},
        {{"vexo", 106}, {i, i, i}},    {{"vexo", 107}, {i, i}},
        {{"vexo", 108}, {i}},          {{"vexo", 109}, {s, i, i}},
        {{"vexo", 114}, {r, r}},       {{"vexo", 115}, {i}},
        {{"vexo", 116}, {s}},          {{"vexo", 118}, {i}},
        {{"net_parlix", 2}, {s}},      {{"orderiser", 10}, {s, s}},
        {{"orderiser", 11}, {s}},      {{"script_error", 4}, {s}},
        {{"file_error", 0}, {s}},      {{"file_error", 1}, {s}},
        {{"file_error", 2}, {s, s}},   {{"file_error", 3}, {s}},
        {{"file_error", 4}, {s, s}},   {{"file_error", 5}, {s}},
        {{"display_engine", 1}, {s}},  {{"display_engine", 2}, {s}},
        {{"display_engine", 10}, {s}}, {{"display_engine", 11}, {s}},
        {{"display_engine", 12}, {s}}, {{"gallery_error", 1}, {s}},
        {{"app_error", 1}, {s}},       {{"module_error", 0}, {s}},
        {{"module_error", 1}, {s}},    {{"invalid_map_error", 0}, {i, i, i, i}},
        {{"creature_error", 0}, {s}},  {{"creature_head_sprite_out_of_range", 0}, {i, i}},
        {{"genome_error", 0}, {s}},    {{"creature_head_sprite_out_of_range", 1}, {i, i}},
        {{"genome_error", 2}, {s}},    {{"genome_error", 3}, {s, s}},
        {{"genome_old_dna", 0}, {s}},  {{"genome_too_long_gene", 0}, {i, i}},
    };
    int checked = 0;
    for (const auto& [name, tag] : Catalogue::Instance().GetTags()) {
        for (int index = 0; index < tag.count; ++index) {
            const auto found = filled.find({name, index});
            const std::string& text = tag.strings[static_cast<std::size_t>(index)];
            std::string result;
            if (found == filled.end()) {
                EXPECT_TRUE(FormatChecked(result, text, {})) << name << " " << index;
                continue;
            }
            ++checked;
            const Arguments& a = found->second;
            const FormatArgument& last = a.back();
            const bool good = a.size() == 1   ? FormatChecked(result, text, {a[0]})
                              : a.size() == 2 ? FormatChecked(result, text, {a[0], a[1]})
                              : a.size() == 3
                                  ? FormatChecked(result, text, {a[0], a[1], last})
                                  : FormatChecked(result, text, {a[0], a[1], a[2], last});
            EXPECT_TRUE(good) << name << " " << index;
        }
    }
    EXPECT_EQ(checked, static_cast<int>(filled.size()));
}

}  // namespace
