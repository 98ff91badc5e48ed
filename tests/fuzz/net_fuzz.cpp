#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>

#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "foundation/catalogue.h"
#include "net/game/net_manager.h"
#include "net/network_module.h"
#include "script/request.h"
#include "support/game_folder.h"
#include "world/world.h"

// Sends a game what may come from the online service, over a real line: from there it goes the
// whole way to scripts and files. The first byte says what the others are: all that the service
// sends after the login, with it, or one packet of which only the header's first word is right.
// Some of these answer questions that scripts have asked. It works in a folder of its own: name
// files by their whole path.

namespace {

// Agents that hear messages, ask the service and wait for it
constexpr const char* requests[] = {
    R"(execute
new: simp 2 45 1 "ball" 1 0 1 net: hear "" net: hear "garden"
new: simp 2 45 2 "ball" 1 0 1
new: simp 2 45 3 "ball" 1 0 1
new: simp 2 45 4 "ball" 1 0 1)",
    R"(scrp 2 45 0 1000
adds game "heard" vtos _p1_)",
    R"(scrp 2 45 1 1000
sets va00 vtos game "user" adds va00 "+0" net: unik va00 game "answer")",
    R"(scrp 2 45 2 1000
net: ruso game "answer")",
    R"(scrp 2 45 3 1000
net: stat va00 va01 va02 va03)",
    R"(scrp 2 45 4 1000
net: whon "7+0")",
};

void Request(const std::string& request) {
    if (const RequestAnswer answer = RunRequest(request); answer.code != 0) {
        std::fputs(answer.text.c_str(), stderr);
        std::abort();
    }
}

class Game {
public:
    Game() : listener(socket(AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        const auto place = reinterpret_cast<sockaddr*>(&address);
        if (bind(listener, place, size) != 0 || listen(listener, 8) != 0 ||
            getsockname(listener, place, &size) != 0) {
            std::abort();
        }
        folder.Write("server.cfg", "\"Override Server\" 127.0.0.1\n\"Override Port\" " +
                                       std::to_string(ntohs(address.sin_port)) + "\n");
        std::filesystem::create_directories(folder.Path("Images"));
        for (const char* picture : {"Images/ball.s16", "Images/hand.s32"})
            std::filesystem::copy(SOURCE_DIR "/content/starter/" + std::string(picture),
                                  folder.Path(picture));
        Catalogue::Instance().Load({SOURCE_DIR "/content/starter/Catalogue"}, "en");
        ModuleRegistry::Instance().Register(network);
        PointerAgentHandle = AgentManager::Instance().CreatePointer();
        for (const char* request : requests)
            Request(request);
        NetManager::Instance().SetUser("Ann", "secret");
    }

    void Receive(const std::string& loginReply, const std::string& packets) {
        NetManager& manager = NetManager::Instance();
        manager.GoOnline();
        int line;
        do {
            line = accept(listener, nullptr, nullptr);  // the fuzzer's clock interrupts it
        } while (line < 0);
        Send(line, loginReply);
        if (packets.empty()) shutdown(line, SHUT_WR);
        while (manager.client.GetLinkState() == CParlixClient::LinkState::Connecting) {
            std::this_thread::yield();
            manager.client.Update();
        }
        Request(R"(execute
addv game "user" 1 sets game "heard" ""
enum 2 45 0 mesg wrt+ targ 1000 0 0 0 next)");
        Tick();
        Send(line, packets);
        shutdown(line, SHUT_WR);
        while (manager.client.IsOnline())
            Tick();
        Tick();
        close(line);
        for (const auto& file : std::filesystem::directory_iterator(folder.Path("ann/Warp In")))
            std::filesystem::remove(file);
    }

private:
    static void Send(int line, const std::string& bytes) {
        send(line, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    }
    void Tick() {
        network.Update(++tick);
        AgentManager::Instance().Update();
        world.DeliverMessages();
    }

    const GameFolder folder;
    const int listener;
    World world;
    NetworkImplementation& network = NetworkImplementation::Instance();
    std::uint32_t tick = 0;
};

std::string MakeLoginReply() {
    std::string reply(loginReplySize, '\0');
    reply[0] = char(PacketType::LoginReply);
    reply[4] = reply[12] = 1;
    return reply;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static Game& game = *new Game;
    if (size == 0) return 0;
    std::string bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
    const int choice = data[0] % 16;
    if (choice == 0) {
        game.Receive(bytes, "");
    } else if (choice < 4) {
        game.Receive(MakeLoginReply(), bytes);
    } else {
        constexpr PacketType pushed[] = {PacketType::UserMessage, PacketType::UserOnline,
                                         PacketType::UserOffline, PacketType::Ping};
        PacketHeader header{pushed[choice % 4]};
        if (choice >= 12) header.transaction = choice - 11;
        header.bodyLength = std::int32_t(bytes.size());
        if (choice >= 8 && choice < 12) {
            // A payload in a message that is sound
            bytes = WriteUserMessage({}, {7, 0}, {1, 0}, bytes).substr(sizeof header + 8);
            header = {PacketType::UserMessage};
            header.bodyLength = std::int32_t(bytes.size());
        }
        game.Receive(MakeLoginReply(), WriteHeader(header) + bytes);
    }
    return 0;
}
