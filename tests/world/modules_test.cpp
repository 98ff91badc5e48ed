#include "world/modules.h"

#include <gtest/gtest.h>

#include "platform/paths.h"
#include "support/game_folder.h"
#include "world/warp_in.h"

namespace {

struct Plain : ModuleInterface {
    std::string GetName() const override { return "plain"; }
    std::int32_t GetVersion() const override { return 3; }
};

struct Network : NetworkInterface {
    std::string GetName() const override { return "net"; }
    std::int32_t GetVersion() const override { return 148; }
    std::string GetUserId() const override { return {}; }
    std::string GetUserName() const override { return user; }
    void UploadHistory(HistoryStore&) override {}
    bool StampHistoryUser(HistoryStore&, const std::string&) override { return true; }
    std::string user;
};

}  // namespace

TEST(ModuleRegistry, HasPlaceForOneNetworkModule) {
    ModuleRegistry registry;
    EXPECT_EQ("", registry.Describe());
    Plain plain;
    Network network, second;
    EXPECT_TRUE(registry.Register(plain));
    EXPECT_TRUE(registry.Register(network));
    EXPECT_FALSE(registry.Register(second));
    EXPECT_EQ(&network, registry.GetNetwork());
    EXPECT_EQ("plain 3, net 148", registry.Describe());
}

TEST(WarpIn, StaysInTheFolderOfUsers) {
    const GameFolder game;
    EXPECT_EQ("./None/Warp In/", GetWarpInDirectory());
    static Network network;
    ASSERT_TRUE(ModuleRegistry::Instance().Register(network));
    const struct {
        const char* user;
        const char* folder;
    } cases[] = {{"Alice", "./alice/Warp In/"},
                 {"../../x", "./____x/Warp In/"},
                 {"..", "./None/Warp In/"},
                 {"user.cfg.tmp", "./user_cfg_tmp/Warp In/"},
                 {"My Worlds", "./my worlds_/Warp In/"}};
    for (const auto& c : cases) {
        network.user = c.user;
        EXPECT_EQ(c.folder, GetWarpInDirectory());
        EXPECT_TRUE(FolderExists(c.folder));
    }
    ModuleRegistry::Instance() = {};
    game.Write("alice/Warp Out/1T1-2+0.warp", "");
    game.Write("My Worlds/Warp Out/1T1-2+0.warp", "a friend's world");
    EXPECT_EQ(std::vector<std::string>{"./alice/Warp Out/"}, ListFoldersOfUsers("Warp Out"));
}

// Who has waited for a login moves to the inbox that knows him. Two files may have the same name.
TEST(WarpIn, LosesNobodyOnTheWayToHisInbox) {
    const std::string name = "1T1-2+0.warp", waiting = "None/Warp In/" + name;
    const std::string inbox = "ann/Warp In/";
    for (const char* there : {"", "fern", "moss"}) {
        const GameFolder game;
        game.Write(waiting, "fern");
        game.Write(inbox + "received.txt", MakeArrivalLine(name, "fern"));
        if (*there) game.Write(inbox + name, there);
        FetchWaitingTravellers();
        EXPECT_EQ(game.Has(waiting), there == std::string("moss"));
        EXPECT_EQ(game.Read(inbox + name), *there ? there : "fern");
    }
}
