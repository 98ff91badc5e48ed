#include "app/app.h"
#include "app/app_state.h"
#include "foundation/log.h"

void App::UpdateApp() {
    if (appState.quitRequested) {
        FlightRecorder::Log(FlightRecorder::Shutdown, "Signalling termination...\n");
        appState.quitRequested = false;
        appState.quit = true;
    }
    ++appState.tickCount;
}

// There is no world yet that could allow them.
bool App::DebugKeysEnabled() {
    return false;
}
