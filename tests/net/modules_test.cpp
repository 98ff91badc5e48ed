#include "net/modules.h"

#include <gtest/gtest.h>

namespace {

struct Plain : ModuleInterface {
    std::string GetName() const override { return "plain"; }
    std::int32_t GetVersion() const override { return 3; }
};

struct Network : NetworkInterface {
    std::string GetName() const override { return "net"; }
    std::int32_t GetVersion() const override { return 148; }
    void SetOutboxAndInbox(const std::string&, const std::string&) override {}
    std::string GetUserId() const override { return {}; }
    std::string GetUserName() const override { return {}; }
    void UploadHistory(LifeHistoryStore&) override {}
    void StampHistoryUser(LifeHistoryStore&) override {}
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
