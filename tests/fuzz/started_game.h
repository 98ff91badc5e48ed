#pragma once

#include <SDL3/SDL.h>
#include <unistd.h>

#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <optional>
#include <sstream>
#include <string>

#include "agents/agent_manager.h"
#include "app/app.h"
#include "app/config_start.h"
#include "foundation/directory_manager.h"
#include "script/request.h"
#include "support/kept_state.h"
#include "support/opened_archive.h"
#include "support/temporary_folder.h"
#include "world/world.h"

// The starter game as this process has begun it, in a copy of its own, with its first creatures.
// Run it with SDL_VIDEO_DRIVER=dummy and SDL_AUDIO_DRIVER=dummy.
class StartedGame {
public:
    StartedGame() {
        std::setlocale(LC_NUMERIC, "C");
        std::filesystem::copy(SOURCE_DIR "/content/starter", folder.Path(),
                              std::filesystem::copy_options::recursive);
        folder.Write("machine.cfg",
                     "\"Game Name\" Fuzz" + std::to_string(getpid()) + "\n\"Main Directory\" .\n");
        folder.Write("user.cfg", "SplitDirectory 0\nRenderer sdl\nFlightRecorderMask 0\n");
        ChangeWorkingFolder(folder.Path());
        if (!InitInstance() || !DirectoryManager::ReadFromConfigurationFiles() ||
            !App::InitLocalisation() || !SDL_Init(SDL_INIT_VIDEO) || !App::Init()) {
            std::abort();
        }
        // The eggs have lain there for long.
        Tick(30);
        RunRequest("execute\nenum 2 2 1 addv va00 5 setv ov00 va00 next");
        for (int i = 0; i < 3000 && AgentManager::Instance().GetCreatures().size() < 3; ++i)
            Tick();

        VivarionsArchive::SetCompressionLevel(0);
        std::ostringstream stream;
        VivarionsArchive archive(stream, VivarionsArchive::currentVersion);
        World::Current()->Write(archive);
        archive.Finish();
        saved.emplace(stream.str());
        App::CloseWorld();
        begun = SharedState();
    }

    static void Tick(int count = 1) {
        for (; count > 0; --count)
            App::UpdateApp();
    }

    // The world as it was saved, or as the damaged archive tells. False when it can't be read.
    bool Restore(World& world, const std::string& archive) const {
        begun.Restore();
        world.SetName("Vale");
        std::istringstream stream(archive);
        VivarionsArchive reader(stream);
        try {
            if (world.Read(reader, int(archive.size()))) return true;
        } catch (const std::exception& exception) {
            problem = exception.what();
        }
        AgentManager::Instance().DiscardReadAgents(reader);
        return false;
    }

    const TemporaryFolder folder;
    std::optional<OpenedArchive> saved;
    mutable std::string problem;  // of the last world that couldn't be read

private:
    SharedState begun;
};
