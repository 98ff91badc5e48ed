#include "heredity/genome_store.h"

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "heredity/history.h"
#include "heredity/moniker.h"
#include "platform/paths.h"
#include "world/world.h"

namespace {

const std::string noMoniker;

}  // namespace

// Scripts may name any number, and the store is as long as its last slot.
bool GenomeStore::CanHold(std::int32_t slot) {
    constexpr std::int32_t limit = 65536;
    return slot >= 0 && slot < limit;
}

const std::string& GenomeStore::GetSlot(std::int32_t slot) const {
    const auto index = static_cast<std::size_t>(slot);
    return index < monikers.size() ? monikers[index] : noMoniker;
}

void GenomeStore::Put(std::int32_t slot, const std::string& moniker) {
    std::string& place = monikers[static_cast<std::size_t>(slot)];
    AgentManager::Instance().GenomeChanged(owner, place, moniker);
    place = moniker;
}

void GenomeStore::ClearSlot(std::int32_t slot) {
    const std::string& moniker = GetSlot(slot);
    if (moniker.empty()) return;
    World::Current()->MarkFileForBasement(Genome::FilePathFromMoniker(moniker));
    Put(slot, noMoniker);
}

void GenomeStore::ClearAllSlots() {
    for (std::int32_t slot = 0; slot < std::int32_t(monikers.size()); ++slot)
        ClearSlot(slot);
}

void GenomeStore::Forget() {
    for (std::int32_t slot = 0; slot < std::int32_t(monikers.size()); ++slot)
        Put(slot, noMoniker);
    monikers.clear();
}

bool GenomeStore::SetSlot(std::int32_t slot, const std::string& moniker) {
    if (!CanHold(slot)) return false;
    const std::string kept = moniker;  // it may stand in the slot that is cleared
    ClearSlot(slot);
    if (monikers.size() <= static_cast<std::size_t>(slot))
        monikers.resize(static_cast<std::size_t>(slot) + 1);
    Put(slot, kept);
    return true;
}

bool GenomeStore::MoveSlot(std::int32_t slot, GenomeStore& source, std::int32_t sourceSlot) {
    if (&source == this && sourceSlot == slot) return true;
    const std::string moniker = source.GetSlot(sourceSlot);
    if (moniker.empty()) {
        ClearSlot(slot);
        return true;
    }
    if (!SetSlot(slot, moniker)) return false;
    source.Put(sourceSlot, noMoniker);
    return true;
}

// ---- New genomes --------------------------------------------------------------------------------

namespace {

// For no creature in particular.
Genome LoadGenome(const std::string& moniker) {
    return {Genome::FileNameFromMoniker(moniker), 0, 0, 0, moniker};
}

// Where the genome of an agent's copy lies. While the agent was only a blob, nobody seemed to need
// it any more, and the world may have put it away.
std::string FindFileForCopy(const std::string& moniker) {
    const std::string path = Genome::FileNameFromMoniker(moniker);
    if (path.empty() || FileExists(path)) return path;
    return World::GetAtticDirectory() + Genome::FilePathFromMoniker(moniker).GetName();
}

}  // namespace

void GenomeStore::Install(std::int32_t slot, Genome& genome, const Origin& origin) {
    genome.Write(GetNewGenomePath(genome.moniker));
    World::Current()->MarkFileCreated(Genome::FilePathFromMoniker(genome.moniker));
    SetSlot(slot, genome.moniker);
    genome.RecordOriginEvents(origin.moniker1, origin.moniker2, origin.event);
}

bool GenomeStore::LoadSlot(std::int32_t slot, const FilePath& file) {
    if (!CanHold(slot) || !file.Exists()) return false;
    Genome genome(file.GetLocation(), 0, 0, 0, {});
    genome.ForgetParents();
    genome.moniker = GenerateMoniker({}, {}, genome.GetGenus());
    Install(slot, genome, {LifeEvent::engineered, {}, file.GetName()});
    return true;
}

bool GenomeStore::CloneSlot(std::int32_t slot, const std::string& moniker) {
    if (!CanHold(slot) || !Genome::FilePathFromMoniker(moniker).Exists()) return false;
    return CloneSlot(slot, LoadGenome(moniker));
}

bool GenomeStore::CloneSlot(std::int32_t slot, Genome genome) {
    if (!CanHold(slot)) return false;
    const std::string original = genome.moniker;
    genome.ForgetParents();
    genome.moniker = GenerateMoniker(original, {}, genome.GetGenus());
    Install(slot, genome, {LifeEvent::cloned, original, {}});
    return true;
}

bool GenomeStore::CopyTwin(std::int32_t slot, std::int32_t twin, const std::string& mother,
                           const std::string& father) {
    const std::string original = GetSlot(twin);
    if (!CanHold(slot) || !Genome::FilePathFromMoniker(original).Exists()) return false;
    Genome genome = LoadGenome(original);
    genome.moniker = GenerateMoniker(mother, father, genome.GetGenus());
    Install(slot, genome, {LifeEvent::conceived, mother, father});
    return true;
}

bool GenomeStore::Crossover(std::int32_t slot, const Parent& mother, const Parent& father,
                            bool conceived) {
    const std::string first = mother.store.GetSlot(mother.slot);
    const std::string second = father.store.GetSlot(father.slot);
    if (!CanHold(slot) || first.empty() || second.empty()) return false;
    Genome child =
        Genome::Cross(LoadGenome(first), LoadGenome(second), mother.mutation, father.mutation);
    child.SetParents(first, second);
    child.moniker = GenerateMoniker(first, second, child.GetGenus());
    Install(slot, child, {conceived ? LifeEvent::conceived : LifeEvent::spliced, first, second});
    return true;
}

void GenomeStore::ReallocateMonikers() {
    HistoryStore& histories = World::Current()->GetHistories();
    for (std::int32_t slot = 0; slot < std::int32_t(monikers.size()); ++slot) {
        const std::string original = GetSlot(slot);
        if (original.empty()) continue;
        const std::string file = FindFileForCopy(original);
        const bool isItsOwn = slot == 0 && owner.HasType(creatureAgentBit);
        Put(slot, noMoniker);  // the file stays the original's
        if (!isItsOwn && !FileExists(file)) continue;
        CloneSlot(slot, {file, 0, 0, 0, original});
        const CreatureHistory& model = histories.GetCreatureHistory(original);
        CreatureHistory& clone = histories.GetCreatureHistory(GetSlot(slot));
        clone.gender = model.gender;
        clone.variant = model.variant;
    }
}
