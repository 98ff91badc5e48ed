#include "agents/compound_part.h"

#include "agents/compound_agent.h"
#include "agents/image_copies.h"
#include "display/camera_entity_image.h"
#include "foundation/numbers.h"

namespace {

// Where images wait until their agent is placed.
constexpr std::int32_t unplaced = -7654;

}  // namespace

CompoundPart::CompoundPart(const PartPicture& picture, std::int32_t imageCount)
    : relativePosition(picture.place),
      planeOffset(picture.planeOffset),
      image(std::make_unique<EntityImage>(picture.gallery, static_cast<std::uint32_t>(imageCount),
                                          planeOffset, unplaced, unplaced,
                                          static_cast<std::uint32_t>(picture.firstImage),
                                          static_cast<std::uint32_t>(picture.firstImage))) {}

// ---- Place --------------------------------------------------------------------------------------

Box CompoundPart::GetBox() const {
    const Vector2 corner = owner->GetPosition() + relativePosition;
    return image->GetHitBox({corner.x, corner.y, corner.x + static_cast<float>(image->GetWidth()),
                             corner.y + static_cast<float>(image->GetHeight())});
}

bool CompoundPart::IsHit(Vector2 point, bool byPixel) const {
    if (!image) return false;
    if (byPixel) return !image->HitTest(ToInt32(RoundEven(point.x)), ToInt32(RoundEven(point.y)));
    return GetBox().Contains(point);
}

void CompoundPart::UpdatePosition(Vector2 agentPosition) {
    const std::int32_t x = ToInt32(RoundEven(agentPosition.x) + RoundEven(relativePosition.x));
    const std::int32_t y = ToInt32(RoundEven(agentPosition.y) + RoundEven(relativePosition.y));
    for (EntityImage* each : GetImages()) {
        if (each) each->SetPosition(x, y);
    }
}

void CompoundPart::SetPlane(std::int32_t principalPlane) {
    const std::int32_t plane = ToInt32(std::int64_t{principalPlane} + planeOffset);
    for (EntityImage* each : GetImages()) {
        if (each) each->SetPlane(plane);
    }
}

std::array<EntityImage*, 2> CompoundPart::GetImages() const {
    if (Is(camera)) return {secondImage.get(), image.get()};
    return {image.get(), secondImage.get()};
}

void CompoundPart::RestoreOrder() {
    if (EntityImage* front = GetImages().back()) front->SetPlane(front->GetPlane());
}

// ---- Looks --------------------------------------------------------------------------------------

void CompoundPart::ChangeImages(const ImageChange& change) {
    for (EntityImage* each : GetImages()) {
        if (each) change(*each);
    }
}

void CompoundPart::ApplyTint(const TintManager* tint, bool onlyCurrentFrame) {
    if (!image || !image->GetGallery()) return;
    if (!onlyCurrentFrame && !image->HasOwnImages()) {
        TintAsDrawn(*image, tint);
        return;
    }
    // The images themselves change: new ones, since tints don't add up.
    image->ClearTint();
    image = MakeOwnImages(*image, onlyCurrentFrame);
    if (onlyCurrentFrame) image->SetAnimation({});
    if (tint) TintOwnImages(*image, *tint);
    RestoreOrder();
}

void CompoundPart::UncloneImage() {
    if (!image || !image->HasOwnImages()) return;
    image = MakeSharedImages(*image);
    RestoreOrder();
}

void CompoundPart::TurnWithAgent(bool agentMirrored, bool agentFlipped) {
    ChangeImages([=, this](EntityImage& shown) {
        shown.SetMirrored(agentMirrored != mirrored);
        shown.SetFlipped(agentFlipped != flipped);
    });
}

bool CompoundPart::SetAnimation(const std::vector<std::uint8_t>& frames) {
    if (!image || !image->CheckAnimation(frames)) return false;
    image->SetAnimation(frames);
    StartAnimating();
    return true;
}

void CompoundPart::StartAnimating() {
    if (owner) owner->animated = true;
}

bool CompoundPart::Animate() {
    if (!image || image->GetAnimation().empty()) return false;
    image->StepAnimation();
    return !image->GetAnimation().empty();
}

// ---- Saving -------------------------------------------------------------------------------------

template <class Record>
void CompoundPart::Describe(Record& r) {
    r.Float(relativePosition.x);
    r.Float(relativePosition.y);
    r.Int(planeOffset);
    r.Own(image);
    r.Object(owner);
    r.Int(pixelPerfect);
    DescribeImageOwner(r, image.get());
    DescribeOldTint(r, image.get());
    r.Since(ArchiveVersion::PartMirroring).Int(mirrored);
    r.Since(ArchiveVersion::PartMirroring).Int(flipped);
}
PERSISTENT_RECORD(CompoundPart)

// ---- Cameras ------------------------------------------------------------------------------------

CameraPart::CameraPart(const PartPicture& overlay, Point viewSize, Point cameraSize)
    : CompoundPart(overlay) {
    partFlags = plain | camera;
    // Only this kind of picture can be saved when it shows nothing.
    if (overlay.gallery.GetName().empty())
        image = std::make_unique<EntityImageWithEmbeddedCamera>();
    secondImage = std::make_unique<EntityImageWithEmbeddedCamera>(
        overlay.gallery, planeOffset, ToInt32(RoundEven(relativePosition.x)),
        ToInt32(RoundEven(relativePosition.y)), static_cast<std::uint32_t>(overlay.firstImage),
        viewSize.x, viewSize.y, cameraSize.x, cameraSize.y);
}

RemoteCamera* CameraPart::GetCamera() const {
    auto* view = dynamic_cast<EntityImageWithEmbeddedCamera*>(secondImage.get());
    return view ? view->GetCamera() : nullptr;
}

// Its view is placed by the sum, the image by its terms: they may lie a pixel apart.
void CameraPart::UpdatePosition(Vector2 agentPosition) {
    CompoundPart::UpdatePosition(agentPosition);
    const Vector2 place = agentPosition + relativePosition;
    if (secondImage)
        secondImage->SetPosition(ToInt32(RoundEven(place.x)), ToInt32(RoundEven(place.y)));
}

template <class Record>
void CameraPart::Describe(Record& r) {
    r.Own(secondImage);
    if (r.Reading()) RestoreOrder();
}

DERIVED_PERSISTENT_RECORD(CameraPart, CompoundPart)
