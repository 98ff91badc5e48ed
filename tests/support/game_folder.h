#pragma once

#include "foundation/configurator.h"
#include "foundation/directory_manager.h"
#include "foundation/this_game.h"
#include "support/kept_state.h"
#include "support/temporary_folder.h"

// An empty game in a folder of a test's own, which is also the working folder: the directory
// manager answers with "./Images/" and so on. The global settings are its own, and go with it.
class GameFolder : public TemporaryFolder {
public:
    explicit GameFolder(std::string_view machineSettings = "\"Main Directory\" .\n",
                        std::string_view userSettings = "SplitDirectory 0\n")
        : scope(Path()) {
        Write("machine.cfg", machineSettings);
        Write("user.cfg", userSettings);
        Configurator::Machine().Read("machine.cfg");
        Configurator::User().Read("user.cfg");
        thisGame.name = Configurator::GetMachineString("Game Name");
        DirectoryManager::ReadFromConfigurationFiles();
    }
    ~GameFolder() {
        DirectoryManager::Reset();
        Configurator::Machine().Clear();
        Configurator::User().Clear();
    }

private:
    WorkingFolderScope scope;
    const KeptState stateBefore;
};
