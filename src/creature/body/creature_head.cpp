#include "creature/body/creature_head.h"

#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/this_game.h"

namespace {

constexpr std::int32_t picturesOfFace = 2 * picturesInSet;

// Worlds of one dialect show clothes in place of the part under them.
bool MayChange(const BodyPart& part, bool lowestLayerOnly) {
    if (thisGame.dialect != Dialect::Village) return true;
    const BodyPartOverlay& clothes = part.GetOverlay();
    return !(lowestLayerOnly ? clothes.IsWorn(0) : clothes.IsAnythingWorn());
}

}  // namespace

std::int32_t CreatureHead::SetHeadImage(std::int32_t direction, std::int32_t expression,
                                        bool eyesOpen) {
    EarPose ears = usual;
    if (!ShowAnimatedExpression(eyesOpen)) ShowStillFace(expression, eyesOpen);
    if (expression == 2 || expression == 5) ears = hanging;
    if (expression == 4) ears = pricked;

    const auto turn = [&](const std::unique_ptr<Limb>& part, std::int32_t image) {
        if (!part) return;
        part->angle = angle;
        part->Turn(direction);
        part->ShowImage(MayChange(*part, false) ? image : part->mirroredOffset);
        part->ShowClothes();
    };
    turn(leftEar, picturesInSet * ears + poseOffset);
    turn(rightEar, picturesInSet * ears + poseOffset);
    turn(hair, picturesInSet * hairSet + mirroredOffset);
    ShowClothes();
    return ears;
}

// Two pictures take turns. They are only there in files that have all faces.
bool CreatureHead::ShowAnimatedExpression(bool eyesOpen) {
    constexpr std::uint32_t allFaces = 576;
    constexpr std::int32_t firstAnimated = 400;
    if (animatedExpression < 0 || animatedExpression > 2 || imageCount < allFaces) return false;
    if (animatedCounter >= std::int64_t{2} * animatedTicks) {
        SetAnimatedExpression(-1, 0);
        return false;
    }
    const bool second = animatedCounter++ % 2 == 0;
    ShowFace(firstAnimated + 2 * picturesOfFace * animatedExpression +
             (second ? picturesOfFace : 0) - (eyesOpen ? picturesInSet : 0) + mirroredOffset);
    return true;
}

void CreatureHead::ShowStillFace(std::int32_t expression, bool eyesOpen) {
    const std::int32_t image =
        picturesOfFace * expression + (eyesOpen ? 0 : picturesInSet) + mirroredOffset;
    if (image >= 0 && static_cast<std::uint32_t>(image) < imageCount) {
        ShowFace(image);
        return;
    }
    // A script may ask for any face. The creature keeps the one it has.
    if (std::exchange(reportedMissingFace, true)) return;
    constexpr const char* tag = "creature_head_sprite_out_of_range";
    constexpr const char* context = "CreatureHead::SetHeadImage";
    const std::string text =
        eyesOpen && expression == 0
            ? ErrorMessageHandler::Format(tag, 0, context, poseOffset, imageCount)
            : ErrorMessageHandler::Format(tag, 1, context, image, imageCount,
                                          picturesOfFace * expression, expression, picturesOfFace,
                                          eyesOpen, eyesOpen ? 0 : picturesInSet, poseOffset);
    FlightRecorder::Log(FlightRecorder::Fatal, "%s", text.c_str());
}

void CreatureHead::ShowFace(std::int32_t image) {
    if (MayChange(*this, true)) ShowImage(image);
}

void CreatureHead::SetAnimatedExpression(std::int32_t expression, std::int32_t ticks) {
    const bool known = expression >= 0 && expression <= 2;
    animatedExpression = known ? expression : -1;
    animatedTicks = known ? ticks : 0;
    animatedCounter = 0;
}

std::int32_t CreatureHead::GetLayeringVariant(std::int32_t direction) const {
    if (poseOffset < 8) return direction;
    return poseOffset < 12 ? Facing::south : Facing::north;
}

void CreatureHead::ReadJoints() {
    const std::vector<std::uint8_t> numbers = ReadJointsFile(10);
    for (std::size_t i = 0; i < picturesInSet; ++i) {
        const auto joint = [&](std::size_t number) {
            return Joint{numbers[10 * i + 2 * number], numbers[10 * i + 2 * number + 1]};
        };
        start[i] = joint(0);
        attachments[mouth][i] = joint(1);
        attachments[leftEarJoint][i] = joint(2);
        attachments[rightEarJoint][i] = joint(3);
        attachments[hairJoint][i] = end[i] = joint(4);
    }
}

template <class Record>
void CreatureHead::Describe(Record& r) {
    for (auto* part : {&leftEar, &rightEar, &hair})
        r.Own(*part);
    r.Byte(layeringVariant);
    r.Int(hairSet);
    std::int32_t ownImages = static_cast<std::int32_t>(imageCount);  // known from its gallery
    r.Int(ownImages);
    if (HasVillageLayout(r.Version())) {
        r.Int(animatedExpression);
        r.Int(animatedTicks);
    }
}
DERIVED_PERSISTENT_RECORD(CreatureHead, Limb)
