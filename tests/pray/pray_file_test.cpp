#include "pray/pray_file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstring>
#include <fstream>

#include "pray/pray_manager.h"
#include "pray/string_int_group.h"
#include "script/plain_catalogue.h"
#include "support/temporary_folder.h"

namespace {

// The header of a chunk, which a stranger may fill with anything.
std::string Header(const std::string& type, std::string name, std::int32_t packedSize,
                   std::int32_t size, std::int32_t flags) {
    name.resize(128);
    const std::int32_t numbers[] = {packedSize, size, flags};
    return type + name + std::string(reinterpret_cast<const char*>(numbers), sizeof numbers);
}

// What can't be packed.
std::string Noise(std::size_t size) {
    std::string noise;
    for (std::uint32_t x = 1; noise.size() < size;)
        noise += static_cast<char>((x = x * 1664525 + 1013904223) >> 24);
    return noise;
}

class PrayFileTest : public testing::Test {
protected:
    PrayFileTest() {
        files.folders = {folder.Path()};
        files.extensions = {"agent", "agents"};
    }

    // What the index answers for a chunk: its data, or the code of the fault.
    std::string Get(const std::string& name, const std::string& preferred = {}) {
        try {
            return *files.GetChunk(name, preferred);
        } catch (const PrayException& fault) {
            return std::to_string(fault.code);
        }
    }

    TemporaryFolder folder;
    PrayManager files;
};

TEST_F(PrayFileTest, KeepsWhatWasAdded) {
    const std::string longName(130, 'n');
    const std::pair<std::string, std::string> chunks[] = {{"empty", ""},
                                                          {"text", "hello"},
                                                          {"zeros", std::string(5000, '\0')},
                                                          {longName, Noise(1'000'000)}};
    for (const auto& [name, data] : chunks)
        files.AddChunkToFile(name, "ABCD", folder.Path("a.agent"), data);
    const std::string content = folder.Read("a.agent");
    EXPECT_EQ(content.substr(0, 13), std::string("PRAYABCDempty"));
    files.RescanFolders();
    for (const auto& [name, data] : chunks) {
        EXPECT_EQ(files.CheckChunk(name.substr(0, 128)), PrayManager::packedOnDisk);
        EXPECT_TRUE(Get(name.substr(0, 128)) == data) << name;
    }
    EXPECT_EQ(files.ListChunksOfType("ABCD"),
              (std::vector<std::string>{"empty", longName.substr(2), "text", "zeros"}));
    EXPECT_TRUE(files.ListChunksOfType("ABC").empty());
}

// Each file holds a sound chunk before the one that is tried.
TEST_F(PrayFileTest, BelievesNoHeader) {
    const PlainCatalogue catalogue{"TAG \"pray_uncompress_sanity_check agents\" \"500000\"\n"};
    const std::string good = "PRAY" + PackPrayChunk("good", "ABCD", "good");
    const std::string packed = PackPrayChunk("bad", "ABCD", "hello").substr(144);
    const auto size = static_cast<std::int32_t>(packed.size());
    constexpr std::int32_t huge = 2'000'000'000;
    struct Row {
        std::string chunk;
        std::string answer;
        const char* extension = "agent";
    };
    const Row rows[] = {
        {Header("ABCD", "bad", 5, 5, 0) + "plain", "plain"},
        {Header("ABCD", "bad", 5, 6, 0) + "plain", "6"},
        {Header("ABCD", "bad", -1, -1, 0), "12"},
        {Header("ABCD", "bad", huge, huge, 0), "12"},
        {Header("ABCD", "bad", 50, 50, 0) + "plain", "4"},
        {Header("ABCD", "bad", -5, 5, 1) + packed, "12"},
        {Header("ABCD", "bad", huge, 5, 1) + packed, "12"},
        {Header("ABCD", "bad", size, -1, 1) + packed, "12"},
        {Header("ABCD", "bad", size, 1'000'000, 1) + packed, "12", "agents"},
        {Header("ABCD", "bad", size + 20, 5, 1) + packed, "5"},
        {Header("ABCD", "bad", size, huge, 1) + packed, "6"},
        {Header("ABCD", "bad", size, 4, 1) + packed, "6"},
        {Header("ABCD", "bad", size, 6, 1) + packed, "6"},
        {Header("ABCD", "bad", size - 3, 5, 1) + packed, "6"},
        {Header("ABCD", "bad", size, 5, 1) + std::string(packed.size(), 'x'), "6"},
        {Header("ABCD", "bad", size, 5, 1).substr(0, 100), "0"},
    };
    for (const Row& row : rows) {
        const std::string name = std::string("a.") + row.extension;
        folder.Write(name, good + row.chunk);
        files.RescanFolders();
        EXPECT_EQ(Get("good"), "good");
        EXPECT_EQ(Get("bad"), row.answer);
        // Only a file that is broken goes.
        EXPECT_EQ(folder.Has(name), row.answer == "plain" || row.answer == "0") << row.answer;
        std::filesystem::remove(folder.Path(name));
        std::filesystem::remove(folder.Path(name + ".detected_broken"));
    }
}

// Players copy parcels from slow disks while the game looks for new ones.
TEST_F(PrayFileTest, WaitsForTheEndOfACopy) {
    const std::string whole = "PRAY" + PackPrayChunk("toy", "ABCD", Noise(1000));
    std::ofstream copy(folder.Path("a.agent"), std::ios::binary);
    copy << whole.substr(0, 500) << std::flush;
    files.RescanFolders();
    EXPECT_EQ(Get("toy"), "0");
    copy << whole.substr(500) << std::flush;
    files.RescanFolders();
    copy.close();
    files.RescanFolders();
    EXPECT_EQ(Get("toy"), Noise(1000));
}

// A small file that unpacks to hundreds of megabytes would fill memories and disks.
TEST_F(PrayFileTest, UnpacksToWhatHonestFilesNeed) {
    const std::string zeros = PackPrayChunk("0", "ABCD", std::string(32 << 20, '\0'));
    std::string content = "PRAY";
    for (const char* name : {"1", "2", "3", "4", "5", "6", "7", "8", "9"}) {
        folder.Write("a.agent", content);
        content += std::string(zeros).replace(4, 1, name);
    }
    files.RescanFolders();
    EXPECT_EQ(files.CheckChunk("8"), PrayManager::packedOnDisk);
    for (const char* name : {"1", "2", "3", "4"})
        EXPECT_NE(Get(name), "");
    EXPECT_EQ(files.CheckChunk("1"), PrayManager::packedOnDisk) << "all together fill the memory";
    folder.Write("a.agent", content);
    files.RescanFolders();
    EXPECT_EQ(files.CheckChunk("8"), PrayManager::absent);
    EXPECT_TRUE(folder.Has("a.agent.detected_broken"));
    // What an agent says of itself is read again and again. A file may be huge on paper only.
    constexpr std::int32_t size = 300 << 20;
    folder.Write("b.agent", "PRAY" + std::string(zeros).replace(0, 4, "AGNT"));
    for (const char* type : {"AGNT", "FILE"}) {
        const std::string file = std::string(type) + ".agent";
        folder.Write(file, "PRAY" + Header(type, type, size, size, 0));
        std::filesystem::resize_file(folder.Path(file), 148 + size);
    }
    files.RescanFolders();
    for (const char* name : {"0", "AGNT", "FILE"})
        EXPECT_EQ(files.CheckChunk(name), PrayManager::absent) << name;
}

TEST_F(PrayFileTest, TheLastFileCounts) {
    for (const char* file : {"a.agent", "b.agent"})
        files.AddChunkToFile("ball", "ABCD", folder.Path(file), file);
    files.AddChunkToFile("ball", "ABCD", folder.Path("a.agent"), "later");
    files.RescanFolders();
    EXPECT_EQ(Get("ball"), "b.agent");
    EXPECT_EQ(Get("ball", ResolvePath(folder.Path()) + "a.agent"), "later");
    EXPECT_EQ(files.GetChunkParentFile("ball"), ResolvePath(folder.Path()) + "b.agent");
    EXPECT_THROW(files.AddChunkToFile("ball", "ABCD", folder.Path("c.agent"), ""), PrayException);
    EXPECT_FALSE(folder.Has("c.agent"));

    // Data stay with those who hold them, and are read again when the files have changed.
    const PrayChunkData held = files.GetChunk("ball");
    files.PurgeCache(false);
    EXPECT_EQ(files.CheckChunk("ball"), PrayManager::inMemory);
    std::filesystem::remove(folder.Path("b.agent"));
    files.RescanFolders();
    EXPECT_EQ(files.CheckChunk("ball"), PrayManager::packedOnDisk);
    EXPECT_EQ(Get("ball"), "later");
    EXPECT_EQ(*held, "b.agent");
    files.PurgeCache(false);
    EXPECT_EQ(files.CheckChunk("ball"), PrayManager::packedOnDisk);
}

TEST_F(PrayFileTest, FilesMustBeWhatTheyAreCalled) {
    const PlainCatalogue catalogue{"TAG \"pray_allow_chunks agents\" \"GOOD\"\n"};
    const std::string good = "PRAY" + PackPrayChunk("good", "GOOD", "");
    folder.Write("a.agent", "PRAY");
    folder.Write("b.agent", "PRA");
    folder.Write("c.agent", "What?");
    folder.Write("d.agents", good + PackPrayChunk("other", "EVIL", ""));
    folder.Write("e.agent", "What?");
    folder.Write("e.agent.detected_broken", "in the way");
    files.RescanFolders();
    EXPECT_TRUE(folder.Has("a.agent"));
    EXPECT_TRUE(folder.Has("b.agent"));
    EXPECT_TRUE(folder.Has("c.agent.detected_broken"));
    EXPECT_TRUE(folder.Has("d.agents.detected_broken"));
    EXPECT_EQ(Get("good"), "0");
    EXPECT_FALSE(folder.Has("e.agent"));
    EXPECT_EQ(folder.Read("e.agent.detected_broken"), "in the way");
    for (const auto& [content, code] : {std::pair{"no", 8}, {"What?", 9}}) {
        folder.Write("f.agent", content);
        try {
            files.AddChunkToFile("new", "ABCD", folder.Path("f.agent"), "");
            ADD_FAILURE();
        } catch (const PrayException& fault) {
            EXPECT_EQ(fault.code, code);
        }
        std::filesystem::remove(folder.Path("f.agent.detected_broken"));
    }
}

// Neither a full disk nor a file that can't be written costs anything that was there.
TEST_F(PrayFileTest, IsWholeWhenTheDiskIsFull) {
    files.AddChunkToFile("first", "ABCD", folder.Path("a.agent"), "first");
    const std::string before = folder.Read("a.agent");
    for (const char* name : {"a.agent", "new.agent"}) {
        const pid_t child = fork();
        if (child == 0) {
            std::signal(SIGXFSZ, SIG_IGN);
            const rlimit limit{before.size() + 100, before.size() + 100};
            setrlimit(RLIMIT_FSIZE, &limit);
            try {
                files.AddChunkToFile("second", "ABCD", folder.Path(name), Noise(1000));
                _exit(99);
            } catch (const PrayException& fault) {
                _exit(fault.code);
            }
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_EQ(WEXITSTATUS(status), PrayException::cannotWrite);
    }
    EXPECT_EQ(folder.Read("a.agent"), before);
    EXPECT_FALSE(folder.Has("new.agent"));
}

// ---- Tags ---------------------------------------------------------------------------------------

TEST(StringIntGroupTest, ComesBack) {
    StringIntGroup group;
    group.integers = {{"Script Count", 2}, {"Agent Type", -7}, {"same", 1}};
    group.strings = {{"same", "text"}, {"binary", std::string("a\0b", 3)}, {"", ""}};
    const std::string data = group.Write();
    EXPECT_LT(data.find("Agent Type"), data.find("Script Count"));
    const StringIntGroup read = StringIntGroup::Read(data);
    EXPECT_EQ(read.integers, group.integers);
    EXPECT_EQ(read.strings, group.strings);
    EXPECT_EQ(StringIntGroup().Write(), std::string(8, '\0'));
    // Whatever is cut off, only whole tags are left.
    for (std::size_t size = 0; size < data.size(); ++size) {
        const StringIntGroup part = StringIntGroup::Read(data.substr(0, size));
        EXPECT_TRUE(std::includes(group.integers.begin(), group.integers.end(),
                                  part.integers.begin(), part.integers.end()));
        EXPECT_TRUE(std::includes(group.strings.begin(), group.strings.end(), part.strings.begin(),
                                  part.strings.end()));
        EXPECT_LT(part.integers.size() + part.strings.size(), 6u);
    }
}

}  // namespace
