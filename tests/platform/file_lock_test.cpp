#include "platform/file_lock.h"

#include <gtest/gtest.h>

#include <optional>

#include "support/temporary_folder.h"

TEST(FileLock, IsFreeWhenItsOwnerHasGone) {
    const TemporaryFolder folder;
    const std::string file = folder.Path("lock");
    std::optional<FileLock> first(std::in_place);
    FileLock second;
    EXPECT_TRUE(first->Take(file));
    EXPECT_FALSE(second.Take(file));
    first.reset();
    EXPECT_TRUE(second.Take(file));
    EXPECT_TRUE(FileLock().Take(folder.Path("missing/lock")));
}
