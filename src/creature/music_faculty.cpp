#include "creature/music_faculty.h"

#include "agents/agent_faculty_interface.h"
#include "creature/life_faculty.h"
#include "foundation/numbers.h"
#include "heredity/genome.h"
#include "script/vexo_var.h"
#include "world/world.h"

float MusicFaculty::CalculateMood() const {
    if (creature->GetLifeFaculty().GetState() == LifeFaculty::dead) return 0;
    // What each drive takes from the mood; the last one adds to it.
    constexpr float burdens[] = {1024, 256, 256, 256, 256, 256, 256,
                                 0,    256, 256, 512, 0,   256, -1024};
    std::int64_t burden = 0;
    for (std::int32_t drive = 0; drive < 14; ++drive)
        burden += ToInt32(double{burdens[drive] * creature->GetDriveLevel(drive)});
    return 1 - static_cast<float>(burden + 1020) / 4845;
}

bool MusicFaculty::IsSelectable() const {
    const VEXOVar& everybody = World::Current()->GetGameVar("Tessick");
    return agent->GetGenus() == Genera::mirl ||
           (everybody.GetKind() == VEXOVar::Kind::Integer && everybody.GetInteger() == 1);
}

template <class Record>
void MusicFaculty::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(MusicFaculty)
