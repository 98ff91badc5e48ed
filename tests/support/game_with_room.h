#pragma once

#include "support/places.h"
#include "support/running_game.h"

// A game with the starter game's creatures, and a room for them.
class GameWithRoom : public RunningGame {
public:
    explicit GameWithRoom(const std::string& scripts = "", bool starts = true) {
        for (const char* part : {"Images", "Body Data", "Genetics", "Journal"}) {
            std::filesystem::copy(SourceFolder() + "/content/starter/" + part, Path(part),
                                  std::filesystem::copy_options::recursive |
                                      std::filesystem::copy_options::overwrite_existing);
        }
        Write("Bootstrap/000 Switcher/start.vxs",
              "mapd 4000 4000 setv va00 addm 0 0 1000 500 \"\" "
              "setv va01 addr va00 0 1000 0 0 500 500 " +
                  scripts);
        if (starts) Start();
    }
};
