#include "creature/reproductive_faculty.h"

#include <array>

#include "agents/agent_faculty_interface.h"
#include "creature/biochemistry/biochemistry.h"
#include "heredity/genome_store.h"

void ReproductiveFaculty::Update() {
    constexpr float losesFertility = 0.314f;
    constexpr float becomesFertile = 0.627f;
    if (fertile ? ovulateLocus < losesFertility : ovulateLocus > becomesFertile) fertile = !fertile;
    fertileLocus = fertile ? 1.0f : 0.0f;
    pregnantLocus = agent->GetGenomeStore().GetSlot(1).empty() ? 0.0f : 1.0f;
}

float* ReproductiveFaculty::GetLocusAddress(const LocusName& name) {
    if (name.organ != LocusName::creature || name.tissue != LocusName::reproductive) return nullptr;
    // Receptors can't reach the first two.
    const std::array all{&fertileLocus,   &pregnantLocus,    &ovulateLocus,
                         &receptiveLocus, &chanceOfMutation, &degreeOfMutation};
    const std::int64_t place =
        std::int64_t{name.locus} + (name.kind == LocusName::receptor ? 2 : 0);
    const bool exists = name.locus >= 0 && place < std::int64_t{all.size()};
    return exists ? all[static_cast<std::size_t>(place)]->GetAddress() : nullptr;
}

// Scripts may set loci to any number.
Mutation ReproductiveFaculty::GetMutation() const {
    return {ToLevel(chanceOfMutation), ToLevel(degreeOfMutation)};
}

template <class Record>
void ReproductiveFaculty::Describe(Record& r) {
    DescribeFaculty(r);
    r.Int(fertile);
    r.Value(fertileLocus);
    r.Value(pregnantLocus);
    r.Value(ovulateLocus);
    r.Value(receptiveLocus);
    r.Value(chanceOfMutation);
    r.Value(degreeOfMutation);
}
PERSISTENT_RECORD(ReproductiveFaculty)
