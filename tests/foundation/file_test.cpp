#include "foundation/file.h"

#include <gtest/gtest.h>

#include "foundation/mapped_file.h"
#include "support/temporary_folder.h"

namespace {

std::string ErrorOf(const std::function<void()>& action) {
    try {
        action();
        return "";
    } catch (const NumberedException& error) {
        return error.what();
    }
}

TEST(File, ReadsAtItsPosition) {
    const TemporaryFolder folder;
    folder.Write("Data.bin", "0123456789");
    File file;
    EXPECT_EQ(file.Open(folder.Path("data.BIN")), 10u);
    char buffer[20] = {};
    EXPECT_EQ(file.Read(buffer, 4), 4u);
    EXPECT_TRUE(file.Seek(2));
    EXPECT_EQ(file.Read(buffer, 20), 8u);
    EXPECT_EQ(std::string(buffer), "23456789");
    EXPECT_EQ(file.Create(folder.Path("new")), 0u);  // closes the first
    EXPECT_EQ(file.Read(buffer, 1), 0u);
    EXPECT_TRUE(folder.Has("new"));
}

TEST(File, TellsWhyItCantBeOpened) {
    const TemporaryFolder folder;
    folder.Write("empty", "");
    File file;
    EXPECT_EQ(ErrorOf([&] { file.Open(folder.Path("missing")); }),
              "File::Open\n\nThe file \"" + folder.Path("missing") +
                  "\" can't be opened: No such file or directory");
    EXPECT_EQ(ErrorOf([&] { file.Open(folder.Path("empty")); }),
              "File::Open\n\nThe file \"" + folder.Path("empty") + "\" is empty");
    const auto countOpen = [] {
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
    };
    const auto before = countOpen();
    EXPECT_NE(ErrorOf([&] { File refused(folder.Path("empty")); }), "");
    EXPECT_EQ(countOpen(), before);
    EXPECT_NE(ErrorOf([&] { file.Create(folder.Path("no/folder")); }), "");
    EXPECT_NE(ErrorOf([&] { file.Open(folder.Path()); }), "");
    EXPECT_EQ(file.Create(folder.Path("empty")), 0u);
}

TEST(MemoryMappedFile, LeavesOutWhatDoesNotFit) {
    const TemporaryFolder folder;
    MemoryMappedFile file;
    EXPECT_NE(ErrorOf([&] { file.Open(folder.Path("a")); }), "");
    file.Open(folder.Path("a"), 10);
    EXPECT_TRUE(file.Write("12345678", 8));
    EXPECT_FALSE(file.Write("1234", 4));
    file.Seek(11);  // no way back inside
    EXPECT_FALSE(file.Write("x", 1));
    EXPECT_FALSE(file.Write("x", UINT32_MAX));  // the cursor must not come round to the beginning
    EXPECT_FALSE(file.Write("x", 1));
    file.Close();
    EXPECT_EQ(folder.Read("a"), std::string("12345678\0\0", 10));
    file.Open(folder.Path("a"));
    EXPECT_EQ(file.GetSize(), 10u);
    EXPECT_EQ(file.GetData()[0], std::byte{'1'});
}

}  // namespace
