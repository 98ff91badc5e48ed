#include "creature/body/body_part.h"

#include <algorithm>
#include <charconv>

#include "foundation/error_message.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "images/shared_gallery.h"
#include "platform/paths.h"
#include "world/world.h"

namespace {

constexpr std::int32_t facingUs = 4;  // angles of heads
constexpr std::int32_t facingAway = 5;

// The first picture of a set for each direction.
constexpr std::int32_t northPictures = 12;
constexpr std::int32_t southPictures = 8;
constexpr std::int32_t westPictures = 4;
constexpr std::int32_t eastPictures = 0;

std::int32_t FirstPicture(std::int32_t direction) {
    switch (direction) {
        case Facing::south:
            return southPictures;
        case Facing::east:
            return eastPictures;
        case Facing::west:
            return westPictures;
        default:
            return northPictures;
    }
}

// Arms and ears have a left and a right that a mirrored picture would exchange.
bool IsOneSided(std::int32_t part) {
    return (part >= BodyPartNumber::leftHumerus && part <= BodyPartNumber::rightRadius) ||
           part == BodyPartNumber::leftEar || part == BodyPartNumber::rightEar;
}

}  // namespace

BodyPart::BodyPart() : overlay(std::make_unique<BodyPartOverlay>(*this)) {}

void BodyPart::TakeLook(const Images& images, const PartLook& newLook) {
    // The new gallery may have the name of the old one.
    sprite.RebindGallery(sprite.gallery);
    SharedGallery::Release(std::exchange(sprite.gallery, nullptr));
    if (!ChangeGalleryAndBase(images.gallery, images.first, images.count)) {
        ErrorMessageHandler::Throw("display_engine", 1, "BodyPart::BodyPart",
                                   images.gallery.GetName());
    }
    look = newLook;
    if (spriteName.empty()) ChooseSprite(look.age);
    ReadJoints();
    LoadOverlays();
}

void BodyPart::ChooseSprite(std::int32_t age) {
    PartLook wanted = look;
    wanted.age = age;
    const BodyPartFileKey key = BodyPartFiles::FindBestMatch(
        wanted, GetSpriteEnding(PictureCodec::Runs), DirectoryKind::Images);
    if (key) spriteName = MakeBodyPartStem(key);
}

// ---- Pose ---------------------------------------------------------------------------------------

void BodyPart::Turn(std::int32_t direction) {
    if (angle >= facingUs) {
        const bool away =
            direction == Facing::north || (angle == facingAway && direction != Facing::south);
        poseOffset = mirroredOffset = away ? northPictures : southPictures;
    } else {
        poseOffset = FirstPicture(direction) + angle;
        mirroredOffset = direction == Facing::west ? eastPictures + angle : poseOffset;
    }
    const bool canMirror = mayMirror && !IsOneSided(look.part);
    if (!canMirror) mirroredOffset = poseOffset;
    sprite.mirrorAll = canMirror && direction == Facing::west;
}

void BodyPart::SetPose(std::int32_t direction) {
    Turn(direction);
    // The creature chooses its face by more than the direction.
    if (look.part != BodyPartNumber::head) ShowImage(mirroredOffset);
    ShowClothes();
}

void BodyPart::ShowImage(std::int32_t image) {
    if (image < 0 || static_cast<std::uint32_t>(image) >= imageCount) image &= picturesInSet - 1;
    if (image != GetPose()) EntityImage::SetPose(image);
}

void BodyPart::ShowClothes() {
    overlay->ApplyToImage();
    // Clothes have pictures for the west.
    for (std::int32_t layer = 0; layer < BodyPartOverlay::layerCount; ++layer) {
        sprite.layers[static_cast<std::size_t>(layer)].mirror =
            sprite.mirrorAll && !overlay->IsWorn(layer);
    }
}

// ---- Clothes ------------------------------------------------------------------------------------

void BodyPart::LoadOverlays() {
    for (const std::int32_t gallery : overlay->GetGalleries())
        overlay->LoadLayerGallery(gallery);
    for (const auto& [clothes, tint] : overlayTints)
        TintClothes(clothes.first, clothes.second, tint);
}

bool BodyPart::TintClothes(std::int32_t gallery, std::int32_t set, std::int32_t worldTint) {
    overlay->LoadLayerGallery(gallery);
    const std::uint32_t first = static_cast<std::uint32_t>(set) * picturesInSet;
    return Gallery::DecodeById(sprite.overlayGalleries, gallery, first, first + picturesInSet - 1,
                               World::Current()->GetTint(worldTint));
}

bool BodyPart::ShowOverlay(std::int32_t set, std::int32_t layer, std::int32_t gallery) {
    const std::uint32_t image =
        static_cast<std::uint32_t>(set) * picturesInSet + static_cast<std::uint32_t>(poseOffset);
    return SetOverlayImage(image, layer, gallery);
}

void BodyPart::SetCostumeLayer(std::int32_t set, std::int32_t layer, std::int32_t gallery) {
    if (set != BodyPartOverlay::none) overlay->LoadLayerGallery(gallery);
    overlay->SetLayer(set, layer, gallery);
    ShowClothes();
}

void BodyPart::RestoreSavedCostume() {
    const BodyPartOverlay::Layers clothes = overlay->saved;
    overlay->SetLayer(BodyPartOverlay::none, BodyPartOverlay::all, 0);
    overlay->worn = clothes;
    ShowClothes();
}

// ---- Files --------------------------------------------------------------------------------------

std::vector<std::uint8_t> BodyPart::ReadJointsFile(std::size_t numbersInLine) const {
    std::vector<std::uint8_t> numbers;
    numbers.reserve(numbersInLine * picturesInSet);
    const BodyPartFileKey key = BodyPartFiles::FindBestMatch(look, "att", DirectoryKind::BodyData);
    std::string text;
    if (key) ReadWholeFile(FindBodyPartFile(key, "att", DirectoryKind::BodyData), text);
    const char* at = text.data();
    const char* const end = at + text.size();
    while (numbers.size() < numbersInLine * picturesInSet) {
        at = std::find_if_not(at, end, IsWhiteSpace);
        std::int32_t number = 0;
        const auto [stop, error] = std::from_chars(at, end, number);
        if (error != std::errc()) break;
        numbers.push_back(static_cast<std::uint8_t>(number));
        at = stop;
    }
    numbers.resize(numbersInLine * picturesInSet);
    return numbers;
}

template <class Record>
void BodyPart::Describe(Record& r) {
    const bool oldVillage = HasVillageLayout(r.Version());
    std::int32_t unused = 0;
    r.Int(angle);
    r.Int(poseOffset);
    if (oldVillage) r.Int(unused);
    r.Int(look.part);
    r.Int(look.genus);
    r.Int(look.gender);
    r.Int(look.variant);
    r.Int(look.age);
    r.Int(spareFlag);
    r.Own(overlay);
    if constexpr (Record::Reading()) {
        if (!overlay) overlay = std::make_unique<BodyPartOverlay>();
        overlay->owner = this;
    }
    r.Text(spriteName);
    if constexpr (Record::Reading()) ChooseSprite(0);
    std::int32_t posePart = look.part;  // the same, but for the oldest worlds
    r.Int(posePart);
    r.Int(mayMirror);
    if (r.Version() >= ArchiveVersion::OverlayTints) {
        auto count = static_cast<std::int32_t>(overlayTints.size());
        r.Int(count);
        if constexpr (Record::Reading()) {
            overlayTints.clear();
            for (; count > 0; --count) {
                std::int32_t gallery = 0, set = 0, tint = 0;
                r.Int(gallery);
                r.Int(set);
                r.Int(tint);
                overlayTints[{gallery, set}] = tint;
            }
        } else {
            for (const auto& [clothes, tint] : overlayTints) {
                r.Int(clothes.first);
                r.Int(clothes.second);
                r.Int(tint);
            }
        }
    } else if (oldVillage) {
        std::int32_t pairs = 0;
        r.Int(pairs);
        for (std::int64_t left = std::int64_t{std::max(pairs, 0)} * 2 + 1; left > 0; --left)
            r.Int(unused);
    }
}
DERIVED_PERSISTENT_RECORD(BodyPart, EntityImage)

// ---- Limbs --------------------------------------------------------------------------------------

Point Limb::GetVector() const {
    const auto at = static_cast<std::size_t>(poseOffset);
    return {end[at].x - start[at].x, end[at].y - start[at].y};
}

void Limb::ReadJoints() {
    const std::vector<std::uint8_t> numbers = ReadJointsFile(4);
    for (std::size_t i = 0; i < start.size(); ++i) {
        start[i] = {numbers[4 * i], numbers[4 * i + 1]};
        end[i] = {numbers[4 * i + 2], numbers[4 * i + 3]};
    }
}

template <class Record>
void Limb::Describe(Record& r) {
    for (std::size_t i = 0; i < start.size(); ++i) {
        for (Joint* joint : {&start[i], &end[i]}) {
            r.Byte(joint->x);
            r.Byte(joint->y);
        }
    }
    r.Own(next);
}
DERIVED_PERSISTENT_RECORD(Limb, BodyPart)

// ---- The trunk ----------------------------------------------------------------------------------

void Body::SetPose(std::int32_t direction) {
    Turn(direction);
    ShowImage(picturesInSet * imageSet + mirroredOffset);
    ShowClothes();
}

void Body::ReadJoints() {
    const std::vector<std::uint8_t> numbers = ReadJointsFile(2 * jointCount);
    for (std::size_t i = 0; i < picturesInSet; ++i) {
        for (std::size_t joint = 0; joint < jointCount; ++joint) {
            const std::size_t at = 2 * (jointCount * i + joint);
            joints[joint][i] = {numbers[at], numbers[at + 1]};
        }
    }
}

template <class Record>
void Body::Describe(Record& r) {
    r.Int(imageSet);
    if constexpr (Record::Reading()) imageSet &= 3;  // there are no more
    for (Joints& each : joints) {
        for (Joint& joint : each) {
            r.Byte(joint.x);
            r.Byte(joint.y);
        }
    }
}
DERIVED_PERSISTENT_RECORD(Body, BodyPart)
