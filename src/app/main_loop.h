#pragma once

#include <cstdint>

#include "app/pacer.h"
#include "foundation/rect.h"

union SDL_Event;

// Runs the game between its start and its end. Every round takes in what the player did, lets the
// world tick as often as real time asks for, serves a request, draws a frame when something has
// changed, and sleeps until the next one is due.
class MainLoop {
public:
    MainLoop();

    // Until appRequests.quit is set.
    void Run();

    // Ends the sleep, from any thread.
    static void Wake();
    // Ends the loop soon, and at once the second time. A signal handler may call it.
    static void RequestEnd();
    // Whether there is a world and no script is in the middle of changing it.
    static bool IsWorldAtRest();

private:
    bool MustEnd();
    bool IsOverdue() const;
    void Round();
    void HandleEvents();
    void HandleEvent(const SDL_Event& event);
    void NoteClosing();
    void AskWhetherToEnd();
    void UpdateDisplay();
    bool RunTicks(double elapsed);
    void RunTick();
    void RunMusic(double elapsed);
    bool Render(bool changed);
    void Sleep(std::uint64_t interval);
    void ReportStall(std::uint64_t renderStart, bool presented) const;
    void CountSkippedFrames();

    std::uint64_t roundStart;
    std::uint64_t endTime = 0;    // when patience ends with a game that was asked to end
    std::uint32_t endTick = 0;    // and the tick that it has to reach for that
    std::uint64_t closeTime = 0;  // when the player closed the window, in vain as it seems
    std::uint64_t askTime = 0;    // when to ask him whether the game shall end
    TickPacer tickPacer;
    double musicTime = 0;  // milliseconds since its last step
    FramePacer framePacer;
    std::uint64_t lastPresent;
    std::uint64_t skippedFrames = 0;  // in a row, because nobody could see them
    bool presentedBefore = false;
    bool answeredRequest = false;  // since the last frame
    bool hadEvent = false;         // since the last frame was decided on
    Point laidOutSize;             // of the window, when scripts last had a tick to follow it
};
