#pragma once

#include "creature/creature_faculty_interface.h"

// Creatures know their family by the names of genomes. Two without parents are no siblings.

inline bool IsParentOf(const CreatureFacultyInterface& parent,
                       const CreatureFacultyInterface& child) {
    const std::string name = parent.GetShortMoniker();
    return name == child.GetMotherMoniker() || name == child.GetFatherMoniker();
}

inline bool AreSiblings(const CreatureFacultyInterface& a, const CreatureFacultyInterface& b) {
    const std::string mother = a.GetMotherMoniker();
    const std::string father = a.GetFatherMoniker();
    return (!mother.empty() && mother == b.GetMotherMoniker()) ||
           (!father.empty() && father == b.GetFatherMoniker());
}
