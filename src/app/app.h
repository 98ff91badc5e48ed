#pragma once

#include <string>

// The program as a whole: what happens from its start to its end, in the order in which it happens.
class App {
public:
    static constexpr char product[] = "Vivarions Engine";

    // The whole run. Returns the exit code.
    static int Run(int argumentCount, char** arguments);

    // Start. Each is false when the program can't go on, after it has told the player why.
    static bool InitLocalisation(bool isForWorld = false);  // which may bring texts of its own
    static bool Init();
    static bool InitialiseMainView();
    static void WriteSettingsReport();

    // Once for every tick.
    static void UpdateApp();

    // Sound and music. A game without them goes on silently.
    static void SetUpSound();
    static void UpdateMusicSystem();  // every 50 ms
    static void ResetSound();         // between two worlds
    static void CloseSound();

    // Before the first load: offers to rename a "Startup" that the player hasn't saved himself.
    static void MakeWayForStart();
    // The world. False when neither the archive nor its backup can be loaded.
    static bool DoLoadWorld(const std::string& name);
    static void SaveWorld();
    // Whether somebody wants to find the world again: not the one that games start with, as long as
    // no script has ever saved it.
    static bool IsWorldToStay();
    static void CloseWorld();

    static void ShutDown();

    // Window
    static std::string GetWindowTitle();
    static void UpdateWindowTitle();
    static void ToggleFullScreen();
    static void NextDisplayResolution();
    static void TellWindowResized();  // runs the scripts that agents have for it
    static std::string GetVersionText();
    static std::string GetEditionVersion();
};
