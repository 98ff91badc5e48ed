#include "agents/compound_part.h"

#include "agents/compound_agent.h"
#include "foundation/numbers.h"

namespace {

// Where images wait until their agent is placed.
constexpr std::int32_t unplaced = -7654;

}  // namespace

CompoundPart::CompoundPart(const FilePath& gallery, std::int32_t firstImage, Vector2 place,
                           std::int32_t planeOffset, std::int32_t imageCount)
    : relativePosition(place),
      planeOffset(planeOffset),
      image(std::make_unique<EntityImage>(
          gallery, static_cast<std::uint32_t>(imageCount), planeOffset, unplaced, unplaced,
          static_cast<std::uint32_t>(firstImage), static_cast<std::uint32_t>(firstImage))) {}

void CompoundPart::UpdatePosition(Vector2 agentPosition) {
    if (!image) return;
    const auto add = [](float a, float b) { return ToInt32(RoundEven(a) + RoundEven(b)); };
    image->SetPosition(add(agentPosition.x, relativePosition.x),
                       add(agentPosition.y, relativePosition.y));
}

void CompoundPart::SetPlane(std::int32_t principalPlane) {
    if (image) image->SetPlane(ToInt32(std::int64_t{principalPlane} + planeOffset));
}

void CompoundPart::SetScreenLayer(std::int32_t layer) {
    if (image) image->SetDrawKind(layer);
}

void CompoundPart::ChangeImages(const ImageChange& change) {
    if (image) change(*image);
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
    if constexpr (Record::Reading()) {
        image = r.Archive().template ReadOwnObject<EntityImage>();
    } else {
        r.Archive().WriteObject(image.get());
    }
    r.Object(owner);
    r.Int(pixelPerfect);
    r.Since(32).Int(imageIsClone);
    r.Since(64).Int(mirrored);
    r.Since(64).Int(flipped);
}
PERSISTENT_RECORD(CompoundPart)
