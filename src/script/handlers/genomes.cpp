#include <algorithm>

#include "agents/agent_manager.h"
#include "foundation/file_path.h"
#include "foundation/random.h"
#include "foundation/strings.h"
#include "heredity/genome_store.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

// A slot of genomes. Scripts fill those from 1 on: slot 0 holds the genome of a creature itself.
struct SlotOperand {
    explicit SlotOperand(VEXOMachine& machine)
        : agent(machine.FetchAgent()), number(machine.FetchInteger()) {}
    GenomeStore& GetStore() const { return agent.GetAgentReference().GetGenomeStore(); }

    AgentHandle agent;
    std::int32_t number;
};

void Require(bool done) {
    if (!done) VEXOMachine::ThrowRunError(RunError::NoGenome);
}

float ToRate(std::int32_t value) {
    if (value < 0 || value > 255) VEXOMachine::ThrowRunError(RunError::BadMutation);
    return static_cast<float>(value) / 255.0f;
}

// The names of all that match in the game's folders, or else in the world's own.
std::vector<std::string> FindGenomeFiles(const std::string& pattern) {
    constexpr std::int32_t kind = DirectoryKind::Genetics;
    std::vector<std::string> names;
    for (const std::string& directory : DirectoryManager::GetFolders(kind))
        FileList::Gather(directory, names, pattern);
    // One that the player has hides the game's own.
    std::ranges::sort(names, {}, LowerCased);
    names.erase(std::unique(names.begin(), names.end(), EqualsIgnoringCase), names.end());
    std::string folder;
    if (names.empty() && DirectoryManager::GetWorldDirectoryFor(kind, folder, false))
        FileList::Gather(folder, names, pattern);
    return names;
}

}  // namespace

HELP(CreatureHandlers, Command_GENE_CROS) =
    "Crosses two genomes with mutation, and fills in a child geneme slot.  Mutation variables "
    "may be in the range of 0 to 255.";
void CreatureHandlers::Command_GENE_CROS(VEXOMachine& machine) {
    const SlotOperand child(machine);
    const SlotOperand mother(machine);
    const SlotOperand father(machine);
    std::array<std::int32_t, 4> mutation{};
    for (std::int32_t& value : mutation)
        value = machine.FetchInteger();
    Require(child.number >= 1);
    const Mutation ofMother{ToRate(mutation[0]), ToRate(mutation[1])};
    const Mutation ofFather{ToRate(mutation[2]), ToRate(mutation[3])};
    Require(child.GetStore().Crossover(child.number, {mother.GetStore(), mother.number, ofMother},
                                       {father.GetStore(), father.number, ofFather}, false));
}

HELP(CreatureHandlers, Command_GENE_MOVE) =
    "Moves a genome from one slot to another, of the same agent or of two.  The genome that was "
    "there goes away.  When source_slot is empty, dest_slot becomes empty too.  Slots begin at 1.";
void CreatureHandlers::Command_GENE_MOVE(VEXOMachine& machine) {
    const SlotOperand destination(machine);
    const SlotOperand source(machine);
    Require(destination.number >= 1 && source.number >= 1);
    GenomeStore& from = source.GetStore();
    Require(destination.GetStore().MoveSlot(destination.number, from, source.number));
}

HELP(CreatureHandlers, StringRV_GTOS) =
    "Returns the moniker of the genome in a gene slot of @#TARG@; nothing when the slot is empty.  "
    "Slot 0 of a creature holds its own.";
void CreatureHandlers::StringRV_GTOS(VEXOMachine& machine, std::string& result) {
    RequireTarg(machine);
    const std::int32_t slot = machine.FetchInteger();
    result = RequireTarg(machine).GetGenomeStore().GetSlot(slot);
}

HELP(CreatureHandlers, Command_GENE_KILL) = "Empties a gene slot.  Slots begin at 1.";
void CreatureHandlers::Command_GENE_KILL(VEXOMachine& machine) {
    const SlotOperand slot(machine);
    Require(slot.number >= 1);
    slot.GetStore().ClearSlot(slot.number);
}

HELP(CreatureHandlers, Command_GENE_LOAD) =
    "Fills a gene slot with a genome from a file in the Genetics folder, named without its "
    "\".gen\".  With * for any characters and ? for one, as in \"mirl*\", it takes one at random "
    "among those that match.  The genome gets a moniker of its own.  Slots begin at 1.  Use @#NEW: "
    "CREA@ to make a creature of it.";
void CreatureHandlers::Command_GENE_LOAD(VEXOMachine& machine) {
    const SlotOperand slot(machine);
    const std::string pattern = machine.FetchString() + ".gen";
    Require(slot.number >= 1);
    const std::vector<std::string> names = FindGenomeFiles(pattern);
    if (names.empty()) VEXOMachine::ThrowRunError(RunError::CantLoadGenome);
    const std::int32_t choice = RandomGenerator::Below(static_cast<std::int32_t>(names.size()));
    const FilePath file(names[static_cast<std::size_t>(choice)], DirectoryKind::Genetics);
    if (!slot.GetStore().LoadSlot(slot.number, file))
        VEXOMachine::ThrowRunError(RunError::CantLoadGenome);
}

HELP(CreatureHandlers, Command_GENE_CLON) =
    "Copies a genome into another gene slot.  The copy gets a moniker of its own, and makes an "
    "identical twin.  Dest_slot is 1 or more; source_slot may also be 0, the genome that a "
    "creature was made of.";
void CreatureHandlers::Command_GENE_CLON(VEXOMachine& machine) {
    const SlotOperand destination(machine);
    const SlotOperand source(machine);
    Require(destination.number >= 1 && source.number >= 0);
    const std::string moniker = source.GetStore().GetSlot(source.number);
    Require(destination.GetStore().CloneSlot(destination.number, moniker));
}

HELP(CreatureHandlers, AgentRV_MTOC) =
    "Returns the creature of a moniker, or @#NULL@ when it isn't in the world.  @#MTOA@ also finds "
    "genomes that wait to become one, and @#OOWW@ tells where the creature may be.";
AgentHandle CreatureHandlers::AgentRV_MTOC(VEXOMachine& machine) {
    return AgentManager::Instance().FindCreatureByMoniker(machine.FetchString());
}

HELP(CreatureHandlers, AgentRV_MTOA) =
    "Returns an agent that carries the genome of a moniker in any slot: the creature itself, an "
    "egg, a pregnant creature.  @#NULL@ when there is none.";
AgentHandle CreatureHandlers::AgentRV_MTOA(VEXOMachine& machine) {
    return AgentManager::Instance().FindAgentByMoniker(machine.FetchString());
}
