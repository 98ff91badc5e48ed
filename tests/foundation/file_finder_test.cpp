#include "foundation/file_finder.h"

#include <gtest/gtest.h>

#include "support/temporary_folder.h"

namespace {

TEST(FileFinder, PicksTheVariantThatFitsTheLanguage) {
    const struct {
        std::vector<const char*> files;
        const char* language;
        const char* chosen;
    } cases[] = {
        {{"a.catalogue", "a-en.catalogue", "a-de.catalogue"}, "en", "a-en.catalogue "},
        {{"a.catalogue", "a-en.catalogue", "a-de.catalogue"}, "fr", "a.catalogue "},
        {{"a-EN.catalogue", "a-de.catalogue"}, "fr", "a-EN.catalogue "},
        {{"a-EN-US.catalogue", "a-de.catalogue"}, "fr", "a-EN-US.catalogue "},
        {{"a-de.catalogue"}, "fr", "a-de.catalogue "},
        {{"b-pt.catalogue", "b-pt-BR.catalogue"}, "pt-BR", "b-pt-BR.catalogue "},
        {{"b-pt.catalogue", "b-pt-BR.catalogue"}, "pt-PT", "b-pt.catalogue "},
        {{"c.catalogue", "c.d-en.catalogue"}, "en", "c.catalogue c.d-en.catalogue "},
        {{"B.catalogue", "a.catalogue", "x.txt"}, "en", "a.catalogue B.catalogue "},
    };
    for (const auto& c : cases) {
        const TemporaryFolder folder;
        for (const char* file : c.files)
            folder.Write(file, "");
        std::vector<std::string> paths;
        EXPECT_TRUE(FileFinder::FindLocalised(folder.Path(), c.language, paths, "*.catalogue"));
        std::string names;
        for (const std::string& path : paths)
            names += path.substr(folder.Path().size()) + " ";
        EXPECT_EQ(names, c.chosen) << c.language;
    }
}

TEST(FileFinder, TellsAnEmptyFolderFromOneOfFolders) {
    const TemporaryFolder folder;
    std::vector<std::string> paths;
    EXPECT_FALSE(FileFinder::FindLocalised(folder.Path(), "en", paths, "*.catalogue"));
    EXPECT_FALSE(FileFinder::FindLocalised(folder.Path("missing"), "en", paths, "*"));
    folder.Write("x.catalogue/inner", "");
    EXPECT_TRUE(FileFinder::FindLocalised(folder.Path(), "en", paths, "*.catalogue"));
    EXPECT_TRUE(paths.empty());
}

}  // namespace
