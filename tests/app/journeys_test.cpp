// Creatures travel between two games while these and the online service are killed.

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <random>
#include <set>
#include <sstream>

#include "platform/paths.h"
#include "service/stand_in_service.h"
#include "support/online_game.h"
#include "support/places.h"

namespace {

// The ferry lets in who comes, sends somebody away now and then, and saves the world sometimes.
const std::string ferry = R"(
new: simp 2 45 9 "ball" 1 0 1 mvto 200 300 tick 2
scrp 2 45 9 9
    sets va00 net: pass
    doif net: line eq 0 and va00 ne ""
        net: line 1
    endi
    inst
    pray refr
    sets va00 pray fore "WARP" ""
    doif va00 ne ""
        setv va01 pray impo va00 1 0
        doif targ ne null
            mvft 300 400
        endi
    elif game "rest" eq 0 and rand 0 2 eq 0
        rtar 4 0 0
        doif targ ne null
            setv va01 net: expo "WARP" game "friend"
        endi
    endi
    doif rand 0 9 eq 0
        save
    endi
endm
)";

// The stand-in as a program of its own, which can be killed.
class ServiceProgram {
public:
    ServiceProgram() { Start(); }
    ~ServiceProgram() { Kill(); }
    // A copy would kill and wait for the same process a second time.
    ServiceProgram(const ServiceProgram&) = delete;
    ServiceProgram& operator=(const ServiceProgram&) = delete;

    // Each start uses the same port and the same folder, so the games find the service again and
    // what it held is still there. It returns without waiting until the service listens.
    void Start() {
        const std::string program =
            std::filesystem::path(EngineProgram()).replace_filename("vivarions_service");
        process = fork();
        if (process != 0) return;
        execl(program.c_str(), program.c_str(), std::to_string(port).c_str(),
              folder.Path("held").c_str(), nullptr);
        // Reached only if the program couldn't be run. Unlike exit, this doesn't run the test
        // program's own exit handlers in the child.
        _exit(127);
    }
    // Nothing can be tidied up on SIGKILL, which is the point. Waiting for the process makes sure
    // that it is gone before another takes over its port and folder.
    void Kill() const {
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
    // Whatever lies there besides the list of users is still on its way to somebody.
    bool HoldsFiles() const {
        for (const auto& file : std::filesystem::directory_iterator(folder.Path("held")))
            if (file.path().filename() != "users.txt") return true;
        return false;
    }

    // The temporary service is destroyed as soon as its port is read, which leaves the port to the
    // program. This is done before the constructor's body calls Start.
    const int port = StandInService().GetPort();  // one that is free

private:
    const TemporaryFolder folder;
    int process = 0;
};

class Home : public OnlineGame {
public:
    // Signs in with passwords saved, so that the ferry can go online again by itself after the
    // game was killed. The world remembers the friend's address in a game variable.
    Home(const ServiceProgram& service, const std::string& name, const std::string& friendId)
        : OnlineGame(service.port, ferry), outbox(name + "/Warp Out"), inbox(name + "/Warp In") {
        Ask("sets game \"friend\" \"" + friendId +
            "\" setv game \"engine_dodurovid_save_passwords\" 1 net: pass \"" + name +
            "\" \"secret\"");
        EXPECT_EQ(Await("outv net: line", "1\n"), "1\n");
    }
    // Returns when the world is on the disk as it is now. The first save may have begun before.
    void Save() {
        const std::string archive = Path("My Worlds/Startup/SpaceAndAllThatIsOutThere");
        for (int saves = 0; saves < 2; ++saves) {
            const FileStamp before = GetFileStamp(archive);
            Ask("save");
            ::Await([&] { return GetFileStamp(archive) != before; });
        }
    }

    const std::string outbox;
    const std::string inbox;
};

// A multiset, because a creature that is there twice must be listed twice.
std::multiset<std::string> ListCreatures(Home& home) {
    std::istringstream names(home.Ask("enum 4 0 0 outs gtos 0 outs \" \" next"));
    return {std::istream_iterator<std::string>(names), {}};
}

}  // namespace

TEST(Journeys, NobodyIsLostOrTwiceWhoeverIsKilled) {
    ServiceProgram service;
    // The order gives the addresses: Ann signs in first and is 1+0, Ben is 2+0, and each is told
    // the other's.
    Home ann(service, "ann", "2+0"), ben(service, "ben", "1+0");
    // Keeps the ferry from sending anybody away until all three are born and listed.
    ann.Ask("setv game \"rest\" 1");
    for (int i = 0; i < 3; ++i) {
        ann.Ask(
            "gene load pntr 1 \"mirl coral\" new: crea 4 pntr 1 1 1 attr 192 born "
            "mvft 300 400");
    }
    const std::multiset<std::string> before = ListCreatures(ann);
    EXPECT_EQ(before.size(), 3);
    ann.Ask("setv game \"rest\" 0");
    // A killed game goes on from its last save, so the creatures and the sign-in must be on the
    // disk before the first kill.
    for (Home* home : {&ann, &ben})
        home->Save();

    // Starts from its default seed, so a single run has the same pauses and victims each time.
    static std::minstd_rand random;  // goes on when the test is repeated
    for (int round = 0; round < 6; ++round) {
        // Up to 999 milliseconds, so that the kills strike at different stages of a journey.
        std::this_thread::sleep_for(std::chrono::milliseconds(random() % 1000));
        const unsigned victim = random() % 3;
        if (victim == 0) {
            service.Kill();
            service.Start();
        } else {
            Home& home = victim == 1 ? ann : ben;
            home.End(SIGKILL);
            home.Start();
        }
    }

    // Rest is set again at each try, since a restarted game may have loaded a world that was saved
    // while it was 0. All stops on the way must be empty: outboxes, then the service, then
    // inboxes.
    const auto isSettled = [&] {
        for (Home* home : {&ann, &ben})
            home->Ask("setv game \"rest\" 1");
        // In the direction of the journeys, so that nobody slips through
        return ann.CountFiles(ann.outbox) + ben.CountFiles(ben.outbox) == 0 &&
               !service.HoldsFiles() && ann.CountFiles(ann.inbox) + ben.CountFiles(ben.inbox) == 0;
    };
    EXPECT_TRUE(Await(isSettled, std::chrono::milliseconds(100)));
    std::multiset<std::string> creatures = ListCreatures(ann);
    // Merging multisets keeps equal names, so a creature that lives in both games makes the
    // comparison fail just as a lost one does.
    creatures.merge(ListCreatures(ben));
    EXPECT_EQ(creatures, before);
}
