#pragma once

#include "creature/creature.h"
#include "creature/creature_tables.h"
#include "creature/creature_texts.h"
#include "creature/genome_files.h"
#include "creature/life_faculty.h"
#include "heredity/genome_store.h"
#include "script/agent_command_test.h"

// The world of AgentCommandTest with creatures in it, which look like balls. The texts about them
// are those of the starter game.
class CreatureTest : public AgentCommandTest {
protected:
    CreatureTest() {
        world.SetName("Home");
        AddCreatureTexts();
        EXPECT_TRUE(CreatureTables::Load());
    }

    // From a genome that has these genes behind the genus, which is 1.
    Creature& Hatch(const std::string& moniker, const std::string& genes = "", std::int32_t sex = 1,
                    std::uint8_t genus = 0) {
        game.Write("Genetics/" + moniker + ".gen", "dna3" + GenusGene(genus) + genes + "gend");
        PointerAgentHandle.GetAgentReference().GetGenomeStore().SetSlot(1, moniker);
        CheckScripts(
            {{"new: crag 4 pntr 1 " + std::to_string(sex) + " 1 \"ball\" 12 0 100 mvto 200 200",
              ""}});
        return AgentManager::Instance().GetCreatures().back().GetCreatureAgentReference();
    }
};
