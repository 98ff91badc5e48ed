#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>

#include "agents/agent_manager.h"
#include "app/app.h"
#include "display/main_camera.h"
#include "foundation/random.h"
#include "images/shared_gallery.h"
#include "script/request.h"
#include "support/game_folder.h"
#include "support/places.h"

// The starter game's world in this process, without a window and the main loop's pace. What happens
// in it follows from the seed.
class StarterWorld {
public:
    explicit StarterWorld(std::uint32_t seed) {
        const std::filesystem::path content = SourceFolder() + "/content/starter";
        for (const auto& entry : std::filesystem::recursive_directory_iterator(content)) {
            const std::filesystem::path here =
                game.Path(entry.path().lexically_relative(content).string());
            std::error_code there;  // the game's own settings stay
            if (entry.is_directory()) {
                std::filesystem::create_directory(here, there);
            } else {
                std::filesystem::create_symlink(entry.path(), here, there);
            }
        }
        RandomGenerator::Seed(seed);
        std::srand(seed);
        if (!App::DoLoadWorld("Vale")) throw std::runtime_error("The starter game can't begin");
    }
    ~StarterWorld() {
        App::CloseWorld();
        // A background that is still being decoded would hold up the next test that forks.
        MainCamera::Destroy();
        SharedGallery::DestroyAll();
    }

    static void Tick(int count = 1) {
        for (; count > 0; --count)
            App::UpdateApp();
    }

    // What a script writes, or its error.
    static std::string Ask(const std::string& script) {
        return RunRequest("execute\n" + script).text;
    }

    GameFolder game;
};
