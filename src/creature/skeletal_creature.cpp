#include "creature/skeletal_creature.h"

#include <algorithm>

#include "map/map.h"

SkeletalCreature& AgentHandle::GetSkeletalCreatureReference() const {
    return static_cast<SkeletalCreature&>(
        static_cast<Agent&>(Require(skeletalCreatureBit, 19, "creature")));
}

SkeletalCreature::SkeletalCreature() {
    typeBits = (typeBits & ~std::uint32_t{compoundAgentBit}) | skeletalCreatureBit;
    variantOverrides.fill(-1);
    tintOverrides.fill(-1);
    extremities.fill({unplaced, unplaced});
    currentPose = targetPose = MakeString<PoseString>(firstPose);
    poses.fill(currentPose);
    gaits.fill(MakeString<AnimationString>(firstGait));
}

SkeletalCreature::~SkeletalCreature() = default;

void SkeletalCreature::Trash() {
    bodyParts = {};
    head.reset();
    for (auto& limb : limbs)
        limb.reset();
    body.reset();
    build.reset();
    gallery.reset();  // its pictures were those of the parts
    Creature::Trash();
}

float* SkeletalCreature::GetLocusAddress(const LocusName& name) {
    float* const known = Creature::GetLocusAddress(name);
    if (known != GetSpareLocus() || name.organ != LocusName::creature || name.locus < 0)
        return known;
    const bool emits = name.kind != LocusName::receptor;
    const std::int32_t firstGaitLocus = emits ? 22 : 8;
    if (name.tissue == LocusName::somatic && name.locus == 0 && emits) return muscles.GetAddress();
    if (name.tissue != LocusName::sensorimotor) return known;
    if (emits && name.locus == 10) return upslope.GetAddress();
    if (emits && name.locus == 11) return downslope.GetAddress();
    const std::int32_t gait = name.locus - firstGaitLocus;
    const bool isGait = gait >= 0 && gait < static_cast<std::int32_t>(gaitLoci.size());
    return isGait ? gaitLoci[static_cast<std::size_t>(gait)].GetAddress() : known;
}

bool SkeletalCreature::CanSee(const AgentHandle& other) {
    const Agent& agent = other.GetAgentReference();
    const float below = agent.GetBottomCentre().y - position.y;
    if (agent.TestAttributes(Attribute::invisible) || below < -height || below > 2 * height) {
        return false;
    }
    return GetEnclosingClosedVehicle() == agent.GetEnclosingClosedVehicle() &&
           Creature::CanSee(other);
}
