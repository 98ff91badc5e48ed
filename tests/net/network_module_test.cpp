#include "net/network_module.h"

#include <dlfcn.h>

#include "net/game/net_manager.h"
#include "script/agent_command_test.h"
#include "service/stand_in_service.h"
#include "support/opened_archive.h"

namespace {

class NetworkModule : public AgentCommandTest {
protected:
    ~NetworkModule() override { module.WorldClosing(); }

    NetworkImplementation& module = NetworkImplementation::Instance();
};

TEST_F(NetworkModule, ReadsWorldsOfEveryAge) {
    const struct {
        int version;
        const char* user;
        const char* id;
    } cases[] = {{28, "", ""}, {29, "Ann", ""}, {32, "Ann", "7+0"}};
    for (const auto& [version, user, id] : cases) {
        std::stringstream saved;
        VivarionsArchive writer(saved, version);
        writer.WriteInt(0);  // nobody waits for a user
        writer.WriteInt(0);  // nor listens to a channel
        for (const std::string text : {user, id})
            if (!text.empty()) writer.WriteString(text);
        writer.WriteString("what follows");
        writer.Finish();
        VivarionsArchive reader(saved);
        module.Read(reader);
        EXPECT_EQ(reader.ReadString(), "what follows") << version;
        EXPECT_EQ(module.GetUserName(), user) << version;
        EXPECT_EQ(module.GetUserId(), id) << version;
        module.WorldClosing();
    }
}

// Other editions read these worlds too.
TEST_F(NetworkModule, SavesScriptsThatWait) {
    StandInService service;
    service.stalled = true;
    game.Write("server.cfg", "\"Override Server\" 127.0.0.1\n\"Override Port\" " +
                                 std::to_string(service.GetPort()));
    InstallScript({2, 7, 1, 10}, "net: line 1");
    CheckScripts({{"net: pass \"Ann\" \"secret\"", ""}, {ball, ""}});
    Tick();
    std::stringstream saved;
    VivarionsArchive writer(saved, VivarionsArchive::currentVersion);
    AgentManager::Instance().Write(writer);
    writer.Finish();
    // The stack of integers: the operand, and the number of the command
    const std::int32_t stack[] = {2, 1, 0};
    const std::string bytes(reinterpret_cast<const char*>(stack), sizeof stack);
    EXPECT_NE(OpenedArchive(saved.str()).values.find(bytes), std::string::npos);
}

TEST_F(NetworkModule, IsFoundByLibraries) {
    const auto find = [](const char* name) { return dlsym(RTLD_DEFAULT, name); };
    const auto getVersion =
        reinterpret_cast<std::int32_t (*)()>(find("VivarionsEngineModuleInterfaceVersion"));
    ASSERT_TRUE(getVersion);
    EXPECT_EQ(getVersion(), 6);
    const auto getModule =
        reinterpret_cast<ModuleInterface* (*)()>(find("VivarionsEngineModuleInterface"));
    ASSERT_TRUE(getModule);
    EXPECT_EQ(getModule(), &module);
}

}  // namespace
