#include <cstdint>
#include <cstdlib>
#include <sstream>
#include <string>

#include "creature/biochemistry/living_chemistry.h"
#include "support/opened_archive.h"

// Lets a chemistry live that comes from strangers. The first byte says what the others are: a
// genome, a dump of chemicals, or damage to a saved chemistry, each four bytes a place in the saved
// values and what is written there.

namespace {

void Live(LivingChemistry& living) {
    living.Update(20);
    for (const float level : living.chemistry->levels) {
        if (!(level >= 0 && level <= 1)) std::abort();
    }
    living.Save();
}

void Grow(const std::string& genes) {
    static const TemporaryFolder folder;
    folder.Write("test.gen", "dna3" + genes);
    LivingChemistry living;
    for (std::int32_t stage = 0; stage < 3; ++stage) {
        Genome genome(folder.Path("test.gen"), 1, stage, 0, "test");
        living.chemistry->ReadFromGenome(genome);
        Live(living);
    }
}

void LoadDamaged(const std::uint8_t* data, std::size_t size) {
    static const OpenedArchive saved(LivingChemistry(RandomGenes(3).Make(4, 12)).Save());
    OpenedArchive damaged = saved;
    for (std::size_t i = 0; i + 3 < size; i += 4) {
        const std::size_t place = std::size_t(data[i]) << 16 | data[i + 1] << 8 | data[i + 2];
        damaged.Damage(place, static_cast<char>(data[i + 3]));
    }
    try {
        LivingChemistry living;
        living.Load(damaged.Close());
        Live(living);
    } catch (const BasicException&) {
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    const std::string rest(data + 1, data + size);
    if (data[0] % 3 == 0) {
        Grow(rest);
    } else if (data[0] % 3 == 1) {
        LoadDamaged(data + 1, size - 1);
    } else {
        LivingChemistry living(RandomGenes(1).Make(1, 10));
        std::istringstream dump(rest);
        living.chemistry->ReadDump(dump);
        Live(living);
    }
    return 0;
}
