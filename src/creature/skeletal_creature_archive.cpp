// A stored creature may come from a stranger: what can't be used becomes what a new one has.

#include <algorithm>
#include <cmath>

#include "agents/agent_manager.h"
#include "creature/life_faculty.h"
#include "creature/skeletal_creature.h"
#include "foundation/strings.h"

namespace {

void RepairAnimation(AnimationString& text, std::string_view instead) {
    if (!IsAnimation(ViewString(text))) text = MakeString<AnimationString>(instead);
    text.back() = '\0';
}

}  // namespace

template <class Record>
void SkeletalCreature::Describe(Record& r) {
    const bool oldVillage = HasVillageLayout(r.Version());
    r.Int(updateEveryTick);
    r.Int(holdingHands);
    r.Text(motherMoniker);
    r.Text(fatherMoniker);
    for (std::size_t i = 0; i < partCount; ++i) {
        r.Int(appearance.variant[i]);
        r.Int(appearance.genus[i]);
        r.Int(firstImages[i]);
        if (!oldVillage) continue;
        r.Int(tintOverrides[i]);
        r.Int(variantOverrides[i]);
    }
    for (std::size_t i = 0; i < partCount; ++i) {
        r.Since(ArchiveVersion::CreatureLooks).Int(variantOverrides[i]);
        r.Since(ArchiveVersion::CreatureLooks).Int(tintOverrides[i]);
    }
    r.Since(ArchiveVersion::Shaders).Text(shaderName);
    for (std::size_t i = 0; i < 16; ++i)
        r.Since(i < 8 ? ArchiveVersion::Shaders : ArchiveVersion::MoreShaderParameters)
            .Float(shaderParams[i]);
    for (int* margin :
         {&shaderMargins.left, &shaderMargins.top, &shaderMargins.right, &shaderMargins.bottom}) {
        r.Since(ArchiveVersion::ShaderMargins).Int(*margin);
    }
    for (std::size_t i = 16; i < shaderParams.size(); ++i)
        r.Since(ArchiveVersion::AllShaderParameters).Float(shaderParams[i]);
    r.Own(body);
    r.Own(head);
    for (auto& limb : limbs)
        r.Own(limb);
    r.Byte(direction);
    r.Byte(standsOnRight);
    DescribePoint(r, downFootPosition);
    DescribePoint(r, upFootPosition);
    r.Int(bodyPlane);
    DescribePoint(r, previousUpFootPosition);
    r.Raw(currentPose);
    r.Raw(targetPose);
    r.Raw(animation);
    r.Int(animationCursor);
    r.Float(boundingBox.left);
    r.Float(boundingBox.top);
    r.Float(boundingBox.right);
    r.Float(boundingBox.bottom);
    for (Vector2& point : extremities)
        DescribePoint(r, point);
    r.Byte(expression);
    r.Byte(expressionGroup);
    r.Int(eyesOpen);
    // Older engines keep this as a flag without a meaning, which they never set. The first bit says
    // that a number further on tells what a click did before the creature was led, the others how
    // many ageings wait.
    std::int32_t& ageings = GetLifeFaculty().pendingAgeings;
    std::int32_t spare = holdingHands | ageings << 1;
    r.Int(spare);
    const bool knowsClickBefore = spare & 1;
    ageings = std::clamp(spare >> 1, 0, LifeFaculty::senile + 1);
    r.Int(trackedByCamera);
    for (PoseString& pose : poses)
        r.Raw(pose);
    for (AnimationString& gait : gaits)
        r.Raw(gait);
    r.Value(muscles);
    r.Value(upslope);
    r.Value(downslope);
    for (Locus& locus : gaitLoci)
        r.Value(locus);
    r.Value(itAgent);
    r.Int(actionWithoutIt);
    DescribePoint(r, itPoint);
    r.Int(clickActionBefore);
    if (!knowsClickBefore) clickActionBefore = 0;
    bool cameraShy = TestAttributes(Attribute::cameraShy) != 0;  // known from there
    r.Int(cameraShy);
    r.Int(standStill);
    DescribePoint(r, previousUpFootPosition);
    r.Float(previousTop);
}

bool SkeletalCreature::Write(VivarionsArchive& archive) {
    if (!Agent::Write(archive)) return false;
    SaveRecord record(archive);
    Describe(record);
    WriteFields(archive);
    return true;
}

bool SkeletalCreature::Read(VivarionsArchive& archive) {
    if (!Agent::Read(archive)) return false;
    LoadRecord record(archive);
    Describe(record);
    const std::int32_t ageings = GetLifeFaculty().pendingAgeings;
    ReadFields(archive);  // brings another life faculty
    GetLifeFaculty().pendingAgeings = ageings;
    RepairStoredNumbers();
    RepairStoredBody();
    // A copy gets a genome of its own first, and nobody leads it.
    if (archive.IsIntoRunningWorld()) {
        if (holdingHands) LetGoOfHand();
        return true;
    }
    RebuildBody();
    if (movementState != Movement::inVehicle) EmergencyEscape();
    return true;
}
REGISTER_PERSISTENT_CLASS(SkeletalCreature)

void SkeletalCreature::RepairStoredNumbers() {
    if (direction > Facing::west) direction = Facing::west;
    RepairPose(currentPose, true);
    RepairPose(targetPose, false);
    for (PoseString& pose : poses)
        RepairPose(pose, false);
    for (AnimationString& gait : gaits)
        RepairAnimation(gait, firstGait);
    RepairAnimation(animation, {});
    if (!IsDigit(animation[0])) StopAnimation();
    const std::size_t length = ViewString(animation).size();
    if (animationCursor > length || animationCursor % 3 != 0 || animation[animationCursor] == 'R') {
        animationCursor = 0;
    }
    const auto isSound = [](Vector2 point) {
        return std::isfinite(point.x) && std::isfinite(point.y);
    };
    if (!isSound(downFootPosition)) downFootPosition = isSound(position) ? position : Vector2{};
    if (!isSound(previousUpFootPosition)) previousUpFootPosition = downFootPosition;
    if (!std::isfinite(previousTop)) previousTop = downFootPosition.y;
}

// Its parts stay, with all that they wear, if they are the right ones.
void SkeletalCreature::RepairStoredBody() {
    if (!AdoptParts()) {
        bodyParts = {};
        body.reset();
        head.reset();
        for (auto& limb : limbs)
            limb.reset();
        return;
    }
    for (std::size_t i = 0; i < partCount; ++i) {
        bodyParts[i]->look.part = static_cast<std::int32_t>(i);
        if (bodyParts[i]->angle < 0 || bodyParts[i]->angle > 5) bodyParts[i]->angle = 1;
        bodyParts[i]->Turn(direction);
    }
    head->hairSet = std::clamp(head->hairSet, 0, 2);
    bodyPlane = AgentManager::Instance().ChooseCreaturePlane(this);
    // Whoever carries it has given its picture another one.
    const bool isHeld = movementState == Movement::inVehicle || movementState == Movement::carried;
    if (!isHeld) body->SetPlane(bodyPlane);
}
