#pragma once

#include "foundation/app_requests.h"
#include "foundation/debug_aids.h"
#include "foundation/game_time.h"
#include "foundation/player_choices.h"
#include "foundation/this_game.h"

// What the whole program shares, as it was when this was made.
struct SharedState {
    void Restore() const {
        thisGame = game;
        gameTime = time;
        appRequests = requests;
        playerChoices = choices;
        debugAids = aids;
    }

    ThisGame game = thisGame;
    GameTime time = gameTime;
    AppRequests requests = appRequests;
    PlayerChoices choices = playerChoices;
    DebugAids aids = debugAids;
};

// The same for a test, after which all of it is as before.
class KeptState {
public:
    KeptState() = default;
    ~KeptState() { before.Restore(); }
    KeptState(const KeptState&) = delete;
    KeptState& operator=(const KeptState&) = delete;

private:
    const SharedState before{};
};
