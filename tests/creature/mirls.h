#pragma once

#include <string>

#include "agents/pointer_agent.h"
#include "creature/body/body_part_files.h"
#include "creature/creature_texts.h"
#include "heredity/genome_store.h"
#include "support/game_folder.h"
#include "support/places.h"

// Gives a game the bodies of the starter game's creatures: pictures and joints of two breeds, in
// four ages; and the texts about them.
inline void AddMirls(const GameFolder& game) {
    namespace fs = std::filesystem;
    for (const std::string folder : {"Images", "Body Data"}) {
        for (const auto& file :
             fs::directory_iterator(SourceFolder() + "/content/starter/" + folder)) {
            std::error_code there;  // what the game has already, it keeps
            fs::create_symlink(file.path(),
                               game.Path(folder + "/" + file.path().filename().string()), there);
        }
    }
    BodyPartFiles::ClearCaches();
    AddCreatureTexts();
}

// Lays a genome of the breed "coral" or "violet" into the pointer's hand, and answers a script that
// makes a creature of it, which is still to be placed.
inline std::string MirlBirth(const GameFolder& game, const std::string& breed = "coral") {
    static int number = 0;
    const std::string moniker = "mirl" + std::to_string(++number);
    std::filesystem::copy_file(SourceFolder() + "/content/starter/Genetics/mirl " + breed + ".gen",
                               game.Path("Genetics/" + moniker + ".gen"));
    PointerAgentHandle.GetAgentReference().GetGenomeStore().SetSlot(1, moniker);
    return "new: crea 4 pntr 1 1 1 attr 192 ";
}
