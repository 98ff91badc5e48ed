#pragma once

#include <filesystem>

#include "foundation/catalogue.h"
#include "support/places.h"

// Adds the starter game's texts about creatures to the catalogue, from a folder "Texts" that it
// makes in the current one.
inline void AddCreatureTexts() {
    std::filesystem::create_directory("Texts");
    std::filesystem::copy(SourceFolder() + "/content/starter/Catalogue/creatures.catalogue",
                          "Texts");
    Catalogue::Instance().AddDir("Texts", "en");
}
