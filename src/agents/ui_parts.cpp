#include "agents/ui_parts.h"

#include <algorithm>
#include <cmath>

#include "agents/compound_agent.h"
#include "agents/pointer_agent.h"
#include "display/cloned_entity_image.h"
#include "display/display_engine.h"
#include "foundation/numbers.h"
#include "images/gallery.h"
#include "images/tint_manager.h"
#include "world/world.h"

Vector2 GetPointOn(const CompoundPart& part, const AgentHandle& agent) {
    const Agent& pointing = agent.GetAgentReference();
    return part.owner->WrapPointToAgent(
        pointing.HasType(pointerAgentBit)
            ? agent.GetPointerAgentReference().GetHotspotForAgent(part.owner)
            : pointing.GetPosition());
}

AgentHandle GetClicker(const WorldMessage& message) {
    const bool isLeft = message.p1.GetKind() == VEXOVar::Kind::Integer && !message.p1.GetInteger();
    if (message.number != WorldMessage::mouseDownOnPart || !isLeft ||
        message.from.GetKind() != VEXOVar::Kind::Agent) {
        return nullptr;
    }
    return message.from.GetAgent();
}

// ---- Buttons ------------------------------------------------------------------------------------

UIButton::UIButton(const PartPicture& picture, std::int32_t imageCount)
    : CompoundPart(picture, imageCount) {
    partFlags = plain | takesMessages | button;
}

bool UIButton::SetAnimation(const std::vector<std::uint8_t>& frames) {
    if (!CompoundPart::SetAnimation(frames)) return false;
    normalAnimation = frames;
    return true;
}

// The search for the agent under the hand is dear: most buttons are nowhere near it.
bool UIButton::IsUnderPointer() const {
    if (!PointerAgentHandle.IsValid() ||
        !IsHit(GetPointOn(*this, PointerAgentHandle), hitOnOpaquePixels)) {
        return false;
    }
    const PointerAgent& pointer = PointerAgentHandle.GetPointerAgentReference();
    return pointer.FindAgentUnderPointer().GetIdentity() == owner;
}

bool UIButton::Animate() {
    const bool isAnimated = CompoundPart::Animate();
    if (hoverAnimation.empty() || !image) return isAnimated;
    const bool isBelow = IsUnderPointer();
    if (isBelow != isHovering) {
        isHovering = isBelow;
        if (isBelow || !normalAnimation.empty()) {
            image->SetAnimation(isBelow ? hoverAnimation : normalAnimation);
        }
    }
    return true;
}

void UIButton::HandleMessage(const WorldMessage& message) {
    const AgentHandle clicker = GetClicker(message);
    if (!clicker.IsLive() || !IsHit(GetPointOn(*this, clicker), hitOnOpaquePixels)) return;
    World::Current()->WriteMessage(clicker, message.to, messageId,
                                   VEXOVar(owner->GetPartNumber(*this)), VEXOVar::NoParameter, 0);
}

template <class Record>
void UIButton::Describe(Record& r) {
    const auto byte = [](Record& each, std::uint8_t& value) { each.Byte(value); };
    r.Int(messageId);
    r.Int(hitOnOpaquePixels);
    r.List(normalAnimation, byte);
    r.List(hoverAnimation, byte);
    // The hand may have gone since the button was saved or copied. When both looks are equal, there
    // is nothing to switch back.
    if (r.Reading()) {
        isHovering =
            image && hoverAnimation != normalAnimation && image->IsLastAnimation(hoverAnimation);
    }
}
DERIVED_PERSISTENT_RECORD(UIButton, CompoundPart)

// ---- Pictures to draw into ----------------------------------------------------------------------

UIPartWithClonedImage::UIPartWithClonedImage(const PartPicture& picture) : CompoundPart(picture) {
    secondImage = std::make_unique<ClonedEntityImage>(
        picture.gallery, planeOffset, 0, 0, static_cast<std::uint32_t>(picture.firstImage), 1);
    secondImage->GetSprite().ClearCanvas();
    secondImage->ShowInMainCamera(true);
}

Bitmap* UIPartWithClonedImage::GetCanvas() const {
    if (!secondImage || !secondImage->HasOwnImages()) return nullptr;
    return secondImage->GetSprite().GetBitmap();
}

void UIPartWithClonedImage::ApplyTint(const TintManager* tint, bool onlyCurrentFrame) {
    if (secondImage && tint) {
        if (Gallery* gallery = secondImage->GetGallery()) gallery->ApplyTint(*tint);
    } else if (secondImage) {
        secondImage->ClearTint();
    }
    CompoundPart::ApplyTint(tint, onlyCurrentFrame);
}

template <class Record>
void UIPartWithClonedImage::Describe(Record& r) {
    r.Own(secondImage);
    // It is drawn into again, and as large as the image below it.
    if (r.Reading() && image && secondImage && !ClonedEntityImage::HoldsImages(r.Archive()))
        secondImage->ChangeGallery(image->GetGalleryFile(), image->GetOriginalBase(), 1, true);
}
DERIVED_PERSISTENT_RECORD(UIPartWithClonedImage, CompoundPart)
REGISTER_PERSISTENT_CLASS(UIGenerative)

// ---- Graphs -------------------------------------------------------------------------------------

UIGraph::UIGraph(const PartPicture& picture, std::int32_t count)
    : UIPartWithClonedImage(picture), sampleCount(std::min(count, mostSamples)) {
    partFlags = plain | takesMessages | graph;
}

void UIGraph::AddLine(std::uint8_t red, std::uint8_t green, std::uint8_t blue, float minimum,
                      float maximum) {
    const auto count = static_cast<std::size_t>(std::max(sampleCount, 0));
    lines.push_back({red, green, blue, minimum, maximum, std::vector<float>(count), 0, false});
}

void UIGraph::AddValue(std::int32_t number, float value) {
    if (number < 0 || static_cast<std::size_t>(number) >= lines.size() || sampleCount < 1) return;
    GraphLine& line = lines[static_cast<std::size_t>(number)];
    line.values[static_cast<std::size_t>(line.writePosition)] = value;
    if (++line.writePosition >= sampleCount) {
        line.writePosition = 0;
        line.isFull = true;
    }
    if (&line == &lines.back()) Draw();
}

void UIGraph::Draw() {
    Bitmap* canvas = GetCanvas();
    if (!canvas) return;
    secondImage->GetSprite().ClearCanvas();
    for (const GraphLine& line : lines)
        DrawGraphLine(line, *canvas);
}

void UIGraph::DrawGraphLine(const GraphLine& line, Bitmap& canvas) const {
    const std::int64_t count = line.isFull ? sampleCount : line.writePosition;
    const std::int64_t oldest = line.isFull ? line.writePosition : 0;
    const auto height = static_cast<float>(canvas.height);
    const float range = line.maximum - line.minimum;
    const auto place = [&](std::int64_t k) -> Point {
        const std::int64_t x = (sampleCount - count + k) * canvas.width / sampleCount;
        const float value = line.values[static_cast<std::size_t>((oldest + k) % sampleCount)];
        const float rise = range != 0 ? (value - line.minimum) * height / range : 0;
        // What is out of range runs along the edge.
        const float y = std::isfinite(rise) ? height - rise : height;
        return {static_cast<int>(x), ToInt32(std::trunc(std::clamp(y, 0.0f, height - 1)))};
    };
    for (std::int64_t k = 1; k < count; ++k) {
        const Point from = place(k - 1);
        const Point to = place(k);
        DisplayEngine::Instance().DrawLineToBitmap(canvas, from.x, from.y, to.x, to.y, line.red,
                                                   line.green, line.blue);
    }
}

template <class Record>
void UIGraph::Describe(Record& r) {
    r.List(lines, [](Record& each, GraphLine& line) {
        each.Byte(line.red);
        each.Byte(line.green);
        each.Byte(line.blue);
        each.Float(line.minimum);
        each.Float(line.maximum);
        each.Int(line.writePosition);
        each.Int(line.isFull);
        each.List(line.values, [](Record& next, float& value) { next.Float(value); });
    });
    r.Int(sampleCount);
    if constexpr (Record::Reading()) {
        for (const GraphLine& line : lines) {
            const bool isRing = std::ssize(line.values) >= sampleCount && line.writePosition >= 0 &&
                                line.writePosition < sampleCount;
            if (sampleCount > 0 && !isRing) {
                throw VivarionsArchive::Exception("A graph in the archive is damaged");
            }
        }
        if (!ClonedEntityImage::HoldsImages(r.Archive())) Draw();
    }
}
DERIVED_PERSISTENT_RECORD(UIGraph, UIPartWithClonedImage)
