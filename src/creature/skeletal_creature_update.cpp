// A creature's tick: its body moves a step towards the pose that it is to take, its gait goes on,
// and the body of its next age grows.

#include <algorithm>
#include <cmath>

#include "creature/biochemistry/biochemistry.h"
#include "creature/life_faculty.h"
#include "creature/skeletal_creature.h"
#include "foundation/debug_aids.h"
#include "foundation/log.h"
#include "foundation/numbers.h"
#include "foundation/strings.h"
#include "map/map.h"
#include "world/world.h"

namespace {

constexpr char keep = 'X';

// The order in which parts are drawn on one plane, for each direction and each way in which ears
// and hair lie on the head.
using DrawOrder = std::array<std::uint8_t, CreatureGallery::PartCount>;

constexpr std::int8_t relativePlanes[4][CreatureGallery::PartCount] = {
    {1, 0, -1, -2, -3, -1, -2, -3, -1, -2, -1, -2, 1, 2, 1, 1, 2},
    {3, 0, -1, 0, 1, -1, 0, 1, -1, 1, -1, 1, -1, -2, -5, -5, -4},
    {2, 0, -1, -2, -1, 1, 2, 3, -1, -2, 2, 3, -1, 0, -3, 3, 2},
    {2, 0, 1, 2, 3, -1, -2, -1, 2, 3, -1, -2, -1, 0, 3, -3, 2}};

DrawOrder MakeDrawOrder(std::size_t direction, std::size_t layering) {
    DrawOrder order;
    for (std::size_t i = 0; i < order.size(); ++i)
        order[i] = static_cast<std::uint8_t>(i);
    const auto plane = [&](std::size_t part) {
        return relativePlanes[part >= BodyPartNumber::leftEar ? layering : direction][part];
    };
    std::stable_sort(order.begin(), order.end(),
                     [&](std::size_t a, std::size_t b) { return plane(a) < plane(b); });
    return order;
}

const DrawOrder& GetDrawOrder(std::int32_t direction, std::int32_t layering) {
    static const auto orders = [] {
        std::array<DrawOrder, 16> all;
        for (std::size_t i = 0; i < all.size(); ++i)
            all[i] = MakeDrawOrder(i / 4, i % 4);
        return all;
    }();
    return orders[static_cast<std::size_t>(4 * direction + layering)];
}

}  // namespace

// Everything here may run scripts, which may end the creature.
void SkeletalCreature::Update() {
    const AgentHandle self = this;
    Agent::Update();
    if (!garbaged) UpdateFaculties();
    if (!garbaged && !notYetPlaced) Attempt(bodyStep, [this] { UpdateBody(); });
}

void SkeletalCreature::UpdateBody() {
    if (!IsBodyComplete()) return;
    if (updateEveryTick || debugAids.skeletonDoubleSpeed || tickCounter % 2 == 0) {
        if (atRest && movementState != Movement::floating && movementState != Movement::carried) {
            Animate();
        } else {
            expressionGroup = head->SetHeadImage(direction, expression, eyesOpen);
        }
        if (!garbaged && build && AdvanceBuild(false) == BuildResult::failed) build.reset();
    }
    if (!garbaged && holdingHands) FollowPointer();
    if (!garbaged && IsTickOfFaculties() && GetLifeFaculty().GetState() != LifeFaculty::dead) {
        NoticeSurroundings();
    }
}

// What the chemistry does to the body, and the room to the air.
void SkeletalCreature::NoticeSurroundings() {
    body->imageSet = RoundToInt32(GetBiochemistry().levels[Chemicals::progesterone] * 3);
    const Point corner = body->GetPosition();
    const Vector2 middle{static_cast<float>(corner.x + body->GetWidth() / 2),
                         static_cast<float>(corner.y + body->GetHeight() / 2)};
    const Room* room = Map::Current()->GetRoom(FindRoomAt(middle));
    const bool underWater = room && (room->type == 8 || room->type == 9);
    airQuality = underWater ? 0 : 1;
}

// ---- Animation ----------------------------------------------------------------------------------

void SkeletalCreature::Animate() {
    ResolvePoseString();
    if (garbaged || animation[animationCursor] == '\0' || !HasReachedTargetPose()) return;
    if (!standStill) {
        animationCursor += 3;
        if (animation[animationCursor] == 'R') animationCursor = 0;
    }
    if (animation[animationCursor] != '\0') {
        targetPose = poses[PoseNumberAt(animation, animationCursor)];
    }
}

// A running animation goes on where it is.
void SkeletalCreature::StartAnimation(const AnimationString& text) {
    if (!IsDigit(text[0])) {
        StopAnimation();
    } else if (text != animation) {
        animation = text;
        animationCursor = 0;
        targetPose = poses[PoseNumberAt(animation, 0)];
    }
}

void SkeletalCreature::StopAnimation() {
    animation = {};
    animationCursor = 0;
}

void SkeletalCreature::SetGait(std::int32_t gait) {
    StartAnimation(gaits.at(static_cast<std::size_t>(gait)));
}

// The gait that the chemistry wants most.
void SkeletalCreature::StartWalking() {
    std::size_t chosen = 0;
    float strongest = gaits[0][0] ? std::max<float>(gaitLoci[0], 0) : 0;
    for (std::size_t gait = 1; gait < gaits.size(); ++gait) {
        if (!gaits[gait][0] || !(gaitLoci[gait] > strongest)) continue;
        chosen = gait;
        strongest = gaitLoci[gait];
    }
    StartAnimation(gaits[chosen]);
}

void SkeletalCreature::SetStandStill(bool still) {
    standStill = atRest = still;
}

bool SkeletalCreature::HasReachedTargetPose() const {
    for (std::size_t i = 0; i < poseLength; ++i) {
        if (IsDigit(targetPose[i]) && targetPose[i] != currentPose[i]) return false;
    }
    return true;
}

bool SkeletalCreature::SetPose(std::int32_t pose, std::int32_t) {
    if (holdingHands) return true;
    if (pose < 0 || static_cast<std::size_t>(pose) >= poses.size()) return false;
    StopAnimation();
    targetPose = poses[static_cast<std::size_t>(pose)];
    return true;
}

bool SkeletalCreature::SetAnimation(const std::vector<std::uint8_t>& frames, std::int32_t) {
    constexpr std::uint8_t repeat = 255;
    constexpr std::size_t mostPoses = 30;
    if (holdingHands) return true;
    if (frames.empty()) {
        StartAnimation(MakeString<AnimationString>(firstGait));
        return true;
    }
    const bool repeats = frames.back() == repeat;
    const auto end = frames.end() - repeats;
    if (end - frames.begin() > std::ptrdiff_t{mostPoses} ||
        std::find(frames.begin(), end, repeat) != end) {
        return false;
    }
    AnimationString text{};
    std::size_t length = 0;
    for (auto frame = frames.begin(); frame != end; ++frame)
        AppendPoseNumber(text, length, *frame);
    if (repeats) text[length] = 'R';
    StartAnimation(text);
    return true;
}

bool SkeletalCreature::IsAnimationOver(std::int32_t) const {
    return animation[animationCursor] == '\0';
}

// ---- Posing -------------------------------------------------------------------------------------

// One step towards the pose: every joint moves by one angle.
void SkeletalCreature::ResolvePoseString() {
    muscles = 0;
    if (holdingHands) {
        // The arm on the side of the hand that leads it
        const std::size_t arm = PosePlace::firstLimb + (direction == Facing::east ? 8 : 6);
        if (direction == Facing::east || direction == Facing::west) {
            targetPose[arm] = '1';
            targetPose[arm + 1] = '2';
        }
    }
    PoseString wanted = targetPose;
    char& wantedDirection = wanted[PosePlace::direction];
    char& wantedHead = wanted[PosePlace::head];
    const bool looksForIt = wantedDirection == '?';
    if (looksForIt || wantedDirection == '!') {
        const bool isLeft = GetWayToIt() < 0;
        wantedDirection = actionWithoutIt ? keep : isLeft == looksForIt ? '3' : '2';
    }
    if (wantedDirection != keep && wantedDirection != currentPose[PosePlace::direction]) {
        const TurnStep step =
            FindTurnStep(direction, currentPose[PosePlace::head], wantedDirection);
        wantedDirection = step.direction;
        wantedHead = step.head;
    }
    if (looksForIt && IsItBehind()) {
        if (wantedDirection == '1') wantedDirection = '0';
        if (wantedHead == '4') wantedHead = '5';
    }
    if (wantedHead == '?') wantedHead = FindHeadTowardsIt();

    PoseString next = MakeString<PoseString>("XXXXXXXXXXXXXXX");
    next[PosePlace::direction] = wantedDirection;
    float moved = 0;
    for (std::size_t i = PosePlace::head; i < poseLength; ++i) {
        if (wanted[i] == keep || wanted[i] == currentPose[i]) continue;
        next[i] = static_cast<char>(currentPose[i] + (wanted[i] > currentPose[i] ? 1 : -1));
        moved += 1.0f / 256;
    }
    muscles = moved;
    // The head turns towards us or away at once, and back as well.
    if (wantedHead > '3') {
        next[PosePlace::head] = wantedHead;
    } else if (currentPose[PosePlace::head] > '3') {
        next[PosePlace::head] = '1';
    }
    ApplyPoseString(next);
}

char SkeletalCreature::FindHeadTowardsIt() {
    if (!itAgent.IsValid()) return '1';
    const std::int32_t aside = ToInt32(RoundEven(std::abs(GetWayToIt())));
    if (aside <= 15) return IsItBehind() ? '5' : '4';
    if (aside > 127) return '1';
    return FindHeadAngle(aside, itPoint.y - static_cast<float>(body->GetPosition().y));
}

bool SkeletalCreature::IsItBehind() {
    return itAgent.IsValid() && itAgent.GetAgentReference().GetPlane(0) < GetPlane(0);
}

void SkeletalCreature::ApplyPoseString(const PoseString& pose) {
    const auto angleAt = [&](std::size_t place) { return pose[place] - '0'; };
    if (pose[PosePlace::direction] != keep) direction = angleAt(PosePlace::direction);
    for (std::size_t part = 0; part < BodyPartNumber::leftEar; ++part) {
        const std::size_t place = part + PosePlace::head;
        if (pose[place] != keep) bodyParts[part]->angle = angleAt(place);
        bodyParts[part]->SetPose(direction);
    }
    expressionGroup = head->SetHeadImage(direction, expression, eyesOpen);
    for (std::size_t i = 0; i < poseLength; ++i) {
        if (pose[i] != keep) currentPose[i] = pose[i];
    }
    const std::int32_t metaRoom = GetMetaRoomID();
    const bool turned = drawn.direction != direction;
    PlaceBody();
    ApplyDrawOrder();
    // While a world is read, neither its map nor whoever carries the creature may be there yet.
    if (notYetPlaced || World::Current()->IsReading()) return;
    if (movementState == Movement::inVehicle) {
        if (carrier.IsValid()) StayInCabin(GetCabinAround().box);
    } else if (movementState == Movement::autonomous && atRest) {
        FollowFloor(metaRoom, turned);
    }
}

// Parts that are put on their plane later are drawn over the others. What the creature carries is
// drawn between its hand and the rest.
void SkeletalCreature::ApplyDrawOrder() {
    const bool carries = carriedAgent.IsValid();
    head->layeringVariant = static_cast<std::uint8_t>(head->GetLayeringVariant(direction));
    const DrawState wanted{direction, head->layeringVariant, body->GetPlane()};
    if (wanted == drawn && !carries) return;
    drawn = wanted;
    const auto drawCarried = [&] {
        if (carries) carriedAgent.GetAgentReference().ApplyPlane(wanted.plane);
    };
    for (const std::size_t part : GetDrawOrder(direction, head->layeringVariant)) {
        if (part == BodyPartNumber::rightHumerus && direction == Facing::east) drawCarried();
        bodyParts[part]->SetPlane(wanted.plane);
        if (part == BodyPartNumber::rightRadius && direction != Facing::east) drawCarried();
    }
}
