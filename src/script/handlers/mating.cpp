#include <algorithm>

#include "creature/reproductive_faculty.h"
#include "foundation/random.h"
#include "heredity/genome_store.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"
#include "world/world.h"

namespace {

bool Happens(float chance) {
    return chance > RandomGenerator::FloatInRange(0, 1);
}

bool HappensByGameVariable(const char* name) {
    const float r = RandomGenerator::FloatInRange(0, 1);
    return World::Current()->GetGameNumber(name).GetFloat() > r;
}

std::int32_t CountChildren() {
    const std::int32_t most =
        World::Current()->GetGameNumber("engine_multiple_birth_maximum").GetInteger();
    if (!HappensByGameVariable("engine_multiple_birth_first_chance")) return 1;
    std::int32_t count = 2;
    while (count < most && HappensByGameVariable("engine_multiple_birth_subsequent_chance"))
        ++count;
    return std::min(count, std::max(most, 1));
}

void Conceive(Creature& mother, Creature& father) {
    GenomeStore& womb = mother.GetGenomeStore();
    const GenomeStore& other = father.GetGenomeStore();
    const std::int32_t count = CountChildren();
    const bool identical = HappensByGameVariable("engine_multiple_birth_identical_chance");
    for (std::int32_t child = 1; child <= count; ++child) {
        if (identical && child > 1) {
            womb.CopyTwin(child, 1, womb.GetSlot(0), other.GetSlot(0));
        } else {
            womb.Crossover(child, {womb, 0, mother.GetReproductiveFaculty().GetMutation()},
                           {other, 0, father.GetReproductiveFaculty().GetMutation()}, true);
        }
    }
}

}  // namespace

HELP(CreatureHandlers, Command_MATE) =
    "Lets the male creature @#TARG@ mate with the female that he pays attention to.  If both are "
    "fertile and she isn't pregnant, she may conceive: the genomes of her children are in her gene "
    "slots from 1 on then.  The @#GAME@ variables @#engine_multiple_birth_maximum@, "
    "@#engine_multiple_birth_first_chance@, @#engine_multiple_birth_subsequent_chance@ and "
    "@#engine_multiple_birth_identical_chance@ say how many there can be.  He isn't fertile "
    "afterwards until his chemistry makes him so again.";
void CreatureHandlers::Command_MATE(VEXOMachine& machine) {
    Creature& male = RequireCreatureTarg(machine);
    AgentHandle it = male.GetItAgent();
    if (!it.IsCreatureAgent()) return;
    Creature& female = it.GetCreatureAgentReference();
    constexpr std::uint32_t femaleSpecies = 2;
    if (female.GetFamily() != male.GetFamily() || female.GetGenus() != male.GetGenus() ||
        female.GetClassifier().species != femaleSpecies) {
        return;
    }
    ReproductiveFaculty& his = male.GetReproductiveFaculty();
    const ReproductiveFaculty& hers = female.GetReproductiveFaculty();
    const bool possible = his.fertile && hers.fertile && female.GetGenomeStore().GetSlot(1).empty();
    his.fertile = false;
    if (possible && Happens(hers.GetReceptiveness())) Conceive(female, male);
}
