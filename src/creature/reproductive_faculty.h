#pragma once

#include "creature/faculty.h"

struct Mutation;

// Whether a creature can have children, and how much these differ from it. Mating itself is up to
// scripts.
class ReproductiveFaculty : public Faculty {
public:
    void Update() override;
    float* GetLocusAddress(const LocusName& name) override;
    PERSISTENT_MEMBERS(ReproductiveFaculty)

    float GetReceptiveness() const { return receptiveLocus; }  // how likely she is to conceive
    Mutation GetMutation() const;

    bool fertile = false;  // has an egg, or sperm

private:
    Locus fertileLocus;
    Locus pregnantLocus;
    Locus ovulateLocus;
    Locus receptiveLocus;
    Locus chanceOfMutation{0.5f};
    Locus degreeOfMutation{0.5f};
};
