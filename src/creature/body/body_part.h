#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "creature/body/body_part_files.h"
#include "creature/body/body_part_overlay.h"
#include "display/entity_image.h"

// Where a creature faces. Files hold sets of sixteen pictures, four angles for each direction.
namespace Facing {
enum : std::int32_t { north = 0, south = 1, east = 2, west = 3 };
}

constexpr std::int32_t picturesInSet = 16;

// A pixel of each picture of a set, where parts are joined.
struct Joint {
    std::uint8_t x = 0;
    std::uint8_t y = 0;
};
using Joints = std::array<Joint, picturesInSet>;

// One of the seventeen pictures that make up a creature. The creature turns and places it; the part
// knows which picture that is, what it wears, and where others are joined to it.
class BodyPart : public EntityImage {
public:
    BodyPart();

    // The part's share of the creature's gallery.
    struct Images {
        FilePath gallery;
        std::uint32_t first = 0;
        std::uint32_t count = 0;
    };
    // Gives a new part its look, or another one for a new age: images, joints and clothes. Throws
    // when there are no such images.
    void TakeLook(const Images& images, const PartLook& newLook);

    // Shows the picture for a direction, at the part's angle.
    virtual void SetPose(std::int32_t direction);
    // The steps of it: finds the picture; shows it, counted from the part's first one (of a set
    // that the part doesn't have, it shows the first); and dresses it.
    void Turn(std::int32_t direction);
    void ShowImage(std::int32_t image);
    void ShowClothes();

    // Clothes
    void LoadOverlays();
    void SetCostumeLayer(std::int32_t set, std::int32_t layer, std::int32_t gallery);
    void RestoreSavedCostume();
    // False when the part has no such clothes.
    bool TintClothes(std::int32_t gallery, std::int32_t set, std::int32_t worldTint);
    // Shows a set's picture for the pose on a layer. False when there is none.
    bool ShowOverlay(std::int32_t set, std::int32_t layer, std::int32_t gallery);
    BodyPartOverlay& GetOverlay() const { return *overlay; }

    PERSISTENT_MEMBERS(BodyPart)

    PartLook look;
    std::string spriteName;           // of the part's file, without its extension
    std::int32_t angle = 0;           // 0 to 3; for heads also 4 towards us, 5 away from us
    std::int32_t poseOffset = 0;      // the picture's place in its set, and that of its joints
    std::int32_t mirroredOffset = 0;  // the same for the picture that is shown mirrored to the west
    bool mayMirror = false;           // to the west it shows the mirrored picture of the east
    // World tints of clothes, by gallery and set.
    std::map<std::pair<std::int32_t, std::int32_t>, std::int32_t> overlayTints;

protected:
    virtual void ReadJoints() {}
    // The part's joints file: sixteen lines of so many numbers. Zeros for those that are missing.
    std::vector<std::uint8_t> ReadJointsFile(std::size_t numbersInLine) const;
    // The creature gives it its gallery when it has been read.
    void LoadStoredGallery() override {}

private:
    void ChooseSprite(std::int32_t age);

    std::unique_ptr<BodyPartOverlay> overlay;
    bool spareFlag = false;  // means nothing here, but stays in saved worlds
};

// A part that is joined to the one before it, and carries the next one of its chain.
class Limb : public BodyPart {
public:
    // From where it begins to where the next one does.
    Point GetVector() const;
    Joint GetStart() const { return start.at(static_cast<std::size_t>(poseOffset)); }

    PERSISTENT_MEMBERS(Limb)

    std::unique_ptr<Limb> next;

protected:
    void ReadJoints() override;

    Joints start{};
    Joints end{};
};

// The trunk, from which the head, the legs, the arms and the tail hang.
class Body : public BodyPart {
public:
    enum JointNumber { neck, leftHip, rightHip, leftShoulder, rightShoulder, tail, jointCount };

    void SetPose(std::int32_t direction) override;
    Joint GetJoint(std::size_t number) const {
        return joints.at(number).at(static_cast<std::size_t>(poseOffset));
    }
    PERSISTENT_MEMBERS(Body)

    std::int32_t imageSet = 0;  // how round it is

protected:
    void ReadJoints() override;

private:
    std::array<Joints, jointCount> joints{};
};
