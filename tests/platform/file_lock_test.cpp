#include "platform/file_lock.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <optional>

#include "support/temporary_folder.h"

TEST(FileLock, IsFreeWhenItsOwnerHasGone) {
    const TemporaryFolder folder;
    const std::string file = folder.Path("lock");
    std::optional<FileLock> first(std::in_place);
    FileLock second;
    EXPECT_TRUE(first->Take(file));
    EXPECT_FALSE(second.Take(file));
    std::filesystem::create_hard_link(file, folder.Path("backup"));
    EXPECT_FALSE(FileLock().Take(file));
    first.reset();
    EXPECT_TRUE(second.Take(file));
    EXPECT_TRUE(FileLock().Take(folder.Path("missing/lock")));
}

// Another user of the machine could keep it, and the player out of his game.
TEST(FileLock, IsForThoseWhoCanWriteThere) {
    const TemporaryFolder folder;
    folder.Write("lock", "of an older version, which anybody can read");
    for (const auto& [rights, expected] : {std::pair(0755, 0600), {0775, 0660}, {0777, 0666}}) {
        std::filesystem::permissions(folder.Path(), std::filesystem::perms(rights));
        EXPECT_TRUE(FileLock().Take(folder.Path("lock")));
        EXPECT_EQ(std::filesystem::perms(expected),
                  std::filesystem::status(folder.Path("lock")).permissions());
    }
}

// Whoever else can write in the folder could open up any file of the player by it.
TEST(FileLock, ChangesNoFileElsewhere) {
    const TemporaryFolder folder;
    folder.Write("secret", "");
    std::filesystem::permissions(folder.Path("secret"), std::filesystem::perms(0600));
    std::filesystem::permissions(folder.Path(), std::filesystem::perms(0777));
    const std::filesystem::path secret = folder.Path("secret"), lock = folder.Path("lock");
    for (const bool isLink : {false, true}) {
        std::filesystem::remove(lock);
        isLink ? create_symlink(secret, lock) : create_hard_link(secret, lock);
        FileLock first;
        EXPECT_TRUE(first.Take(lock.string()));
        EXPECT_FALSE(FileLock().Take(lock.string()));
        EXPECT_EQ(std::filesystem::perms(0600), status(secret).permissions());
    }
}
