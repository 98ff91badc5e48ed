#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "support/await.h"
#include "support/places.h"
#include "support/running_game.h"

// The game that a player starts first, whole.
class StarterGame : public RunningGame {
public:
    StarterGame() {
        const std::filesystem::path content = SourceFolder() + "/content/starter";
        for (const char* part : {"Backgrounds", "Body Data", "Bootstrap", "Genetics", "Images",
                                 "Sounds", "user.cfg"}) {
            std::filesystem::copy(content / part, Path(part),
                                  std::filesystem::copy_options::recursive |
                                      std::filesystem::copy_options::overwrite_existing);
        }
        // Only errors, so that a log means that there was one. In the smallest window the hand is
        // near whatever is in the middle.
        Write("user.cfg",
              Read("user.cfg") + "Renderer sdl\nFlightRecorderMask 1\nRememberWindowGeometry 0\n");
    }

    // The condition may have commands behind it, which run as soon as it holds.
    void WaitUntil(const std::string& condition, const std::string& target = "") {
        const std::string question = target + "doif " + condition + " outv 1 endi";
        EXPECT_TRUE(Await([&] { return Ask(question) == "1\n"; })) << condition << "\n"
                                                                   << GetOutput();
    }

    void ExpectNoErrors() {
        EXPECT_EQ("", Read("vivarions_engine_logfile.txt"));
        const std::string output = GetOutput();
        for (const char* complaint : {"rror", "ailed", "can't", "SDL: "})
            EXPECT_EQ(std::string::npos, output.find(complaint)) << output;
    }
};
