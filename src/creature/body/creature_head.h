#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "creature/body/body_part.h"

// The head, which carries the ears and the hair and has a face. The pictures of a face come in two
// sets, with open and with closed eyes.
class CreatureHead : public Limb {
public:
    // What scripts can ask a point of.
    enum Attachment { leftEarJoint, rightEarJoint, hairJoint, mouth, attachmentCount };
    Joint GetAttachment(std::size_t number) const {
        return attachments.at(number).at(static_cast<std::size_t>(poseOffset));
    }

    // Shows the face and turns the ears and the hair with it. Answers how the ears are held.
    std::int32_t SetHeadImage(std::int32_t direction, std::int32_t expression, bool eyesOpen);
    // Laughs (0), cries (1) or eats (2) for some ticks; anything else ends that.
    void SetAnimatedExpression(std::int32_t expression, std::int32_t ticks);
    // Whether ears and hair lie as from the north, the south, the east or the west.
    std::int32_t GetLayeringVariant(std::int32_t direction) const;

    PERSISTENT_MEMBERS(CreatureHead)

    std::unique_ptr<Limb> leftEar;
    std::unique_ptr<Limb> rightEar;
    std::unique_ptr<Limb> hair;
    std::int32_t hairSet = 0;  // 0 tidy to 2 ruffled
    std::uint8_t layeringVariant = 0;

protected:
    void ReadJoints() override;

private:
    enum EarPose { hanging = 1, usual = 2, pricked = 3 };

    bool ShowAnimatedExpression(bool eyesOpen);
    void ShowStillFace(std::int32_t expression, bool eyesOpen);
    void ShowFace(std::int32_t image);

    std::array<Joints, attachmentCount> attachments{};
    std::int32_t animatedExpression = -1;
    std::int32_t animatedTicks = 0;
    std::int32_t animatedCounter = 0;
    bool reportedMissingFace = false;
};
