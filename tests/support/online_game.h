#pragma once

#include "support/await.h"
#include "support/game_with_room.h"

// A game that finds its online service on this machine.
class OnlineGame : public GameWithRoom {
public:
    OnlineGame(int port, const std::string& scripts, bool starts = true)
        : GameWithRoom(scripts, starts) {
        Write("server.cfg",
              "\"Override Server\" 127.0.0.1\n\"Override Port\" " + std::to_string(port) + "\n");
    }
    // What a script answers once it is this, or at last.
    std::string Await(const std::string& script, const std::string& answer) {
        std::string last;
        ::Await([&] { return (last = Ask(script)) == answer; }, std::chrono::milliseconds(50));
        return last;
    }
    // Those that travel to other users, or have come from them.
    int CountFiles(const std::string& folder) const {
        int count = 0;
        std::error_code ignored;
        for (const auto& file : std::filesystem::directory_iterator(Path(folder), ignored))
            count += file.path().extension() == ".warp";
        return count;
    }
};
