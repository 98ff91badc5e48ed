/*
 * Gives tests a brain grown through the real genome reader, by writing the genes to a file in a
 * temporary folder and reading them back.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "creature/brain/brain.h"
#include "creature/brain/rule_program.h"
#include "creature/creature_tables.h"
#include "creature/genome_files.h"
#include "foundation/catalogue.h"
#include "foundation/random.h"
#include "support/places.h"
#include "support/temporary_folder.h"

// Brains grown from genes, with the texts of the starter game.
class BrainTest : public testing::Test {
protected:
    BrainTest() {
        Catalogue::Instance().Load({SourceFolder() + "/content/starter/Catalogue"}, "en");
        CreatureTables::Load();
        BeginAgain(1);
    }

    // What all creatures share
    static void BeginAgain(std::uint32_t seed) {
        // Random numbers and scratch are shared by all brains, so leftovers from one would change
        // how the next one thinks.
        RandomGenerator::Seed(seed);
        RuleContext::scratch = {};
    }

    void Grow(Brain& brain, const std::string& genes, std::uint8_t stage = 0) {
        // The genes must be whole, with their headers; only the file's beginning and end are
        // added.
        folder.Write("a.gen", "dna3" + genes + "gend");
        Genome genome(folder.Path("a.gen"), 1, stage, 0, "a");
        brain.ReadFromGenome(genome);
    }

    TemporaryFolder folder;
};
