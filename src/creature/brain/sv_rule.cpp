#include "creature/brain/sv_rule.h"

#include <algorithm>
#include <ostream>

#include "creature/brain/brain_gene.h"
#include "foundation/record.h"

namespace {

constexpr int opcodeCount = static_cast<int>(SVRule::Opcode::count);
constexpr int operandCount = static_cast<int>(SVRule::Operand::count);

// Four numbers of four bytes, in archives as in dumps.
struct StoredEntry {
    std::int32_t opcode;
    std::int32_t operand;
    std::int32_t index;
    float value;
};
using StoredRule = std::array<StoredEntry, SVRule::length>;

StoredRule Stored(const SVRule& rule) {
    StoredRule stored;
    std::ranges::transform(rule.entries, stored.begin(), [](const SVRule::Entry& entry) {
        return StoredEntry{static_cast<std::int32_t>(entry.opcode),
                           static_cast<std::int32_t>(entry.operand), entry.index, entry.value};
    });
    return stored;
}

// An entry that no gene could have made has no effect, but keeps its line.
SVRule::Entry EntryFrom(const StoredEntry& stored) {
    SVRule::Entry entry{static_cast<SVRule::Opcode>(stored.opcode),
                        static_cast<SVRule::Operand>(stored.operand),
                        static_cast<std::uint8_t>(stored.index), stored.value};
    const bool known = stored.opcode >= 0 && stored.opcode < opcodeCount && stored.operand >= 0 &&
                       stored.operand < operandCount;
    if (!known ||
        (SVRule::IsVector(entry.operand) && (stored.index < 0 || stored.index >= SVRule::states))) {
        entry = {SVRule::Opcode::Nothing, SVRule::Operand::Accumulator, 0, 0};
    }
    return entry;
}

}  // namespace

void SVRule::ReadGene(BrainGene& gene) {
    for (Entry& entry : entries) {
        entry.opcode = static_cast<Opcode>(gene.ReadByte() % opcodeCount);
        entry.operand = static_cast<Operand>(gene.ReadByte() % operandCount);
        entry.index = gene.ReadByte();
        if (IsVector(entry.operand)) entry.index %= states;
        entry.value = std::min(static_cast<float>(entry.index) / 248.0f, 1.0f);
    }
}

bool SVRule::Write(VivarionsArchive& archive) {
    const StoredRule stored = Stored(*this);
    archive.WriteBytes(stored.data(), sizeof stored);
    return true;
}

bool SVRule::Read(VivarionsArchive& archive) {
    if (archive.GetVersion() < ArchiveVersion::Oldest) return false;
    StoredRule stored;
    archive.ReadBytes(stored.data(), sizeof stored);
    std::ranges::transform(stored, entries.begin(), EntryFrom);
    return true;
}
REGISTER_PERSISTENT_CLASS(SVRule)

void SVRule::Dump(std::ostream& out) const {
    const StoredRule stored = Stored(*this);
    out.write(reinterpret_cast<const char*>(stored.data()), sizeof stored);
}
