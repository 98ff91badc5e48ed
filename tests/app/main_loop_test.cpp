#include "app/main_loop.h"

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "foundation/app_requests.h"
#include "platform/dialogs.h"
#include "support/game_folder.h"
#include "support/own_process.h"
#include "world/world.h"

// Scripts have a second to save. Were it as many ticks as the machine can do, creatures would
// starve in it.
TEST(MainLoop, KeepsTheWorldsPaceToTheEnd) {
    const auto countLastTicks = [] {
        const GameFolder game;
        World world;
        world.SetName("Startup");
        MainLoop loop;
        MainLoop::RequestEnd();
        loop.Run();
        return gameTime.tickCount;
    };
    InProcessOfItsOwn([&] {
        const std::uint32_t ticks = countLastTicks();
        EXPECT_LE(5u, ticks);
        EXPECT_GE(21u, ticks);
    });
    InProcessOfItsOwn([&] {
        gameTime.running = false;
        EXPECT_EQ(0u, countLastTicks());
    });
}

// A second request ends the patience, but not the save that a script has asked for in that tick.
TEST(MainLoop, EndsWithTheSaveThatWasAskedFor) {
    struct Saver : Agent {
        void Update() override {
            if (SDL_GetTicks() < start + 400) return;
            appRequests.saveRequested = true;
            MainLoop::RequestEnd();
        }
        const std::uint64_t start = SDL_GetTicks();
    };
    InProcessOfItsOwn([] {
        const GameFolder game;
        World world;
        world.SetName("Home");
        AgentManager::Instance().AddAgent(new Saver);
        MainLoop loop;
        MainLoop::RequestEnd();
        loop.Run();
        EXPECT_TRUE(world.FinishSave());
        EXPECT_TRUE(game.Has("My Worlds/Home/SpaceAndAllThatIsOutThere"));
    });
}

// Whoever listens to Escape may be gone. An impatient player, who closes the window twice at once,
// has only pressed Escape twice. And each time may be the one that does it.
TEST(MainLoop, AsksWhoClosesTheWindowInVain) {
    InProcessOfItsOwn([] {
        const GameFolder game;
        World world;
        SDL_Init(SDL_INIT_EVENTS);
        static std::uint64_t asked = 0;
        SetDialogAnswers([](const Dialog& dialog) {
            asked = SDL_GetTicks();
            return int(std::ranges::find(dialog.buttons, "End without saving") -
                       dialog.buttons.begin());
        });
        const std::uint64_t start = SDL_GetTicks();
        std::jthread player([] {
            SDL_Event close{};
            close.type = SDL_EVENT_QUIT;
            for (const int pause : {0, 100, 1100}) {
                SDL_Delay(Uint32(pause));
                SDL_PushEvent(&close);
            }
        });
        MainLoop loop;
        loop.Run();
        EXPECT_LE(start + 2200, asked);
    });
}
