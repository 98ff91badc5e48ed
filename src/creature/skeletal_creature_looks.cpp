// What is seen of a creature beyond its pose: planes, shader, face, hair and clothes, and what
// scripts can ask of its parts.

#include <algorithm>

#include "creature/skeletal_creature.h"
#include "display/main_camera.h"

// ---- The whole body -----------------------------------------------------------------------------

void SkeletalCreature::ChangeImages(std::int32_t, const ImageChange& change) {
    for (BodyPart* part : bodyParts) {
        if (part) change(*part);
    }
}

// It hides by its own attribute, whoever carries it.
void SkeletalCreature::SetCameraShy(bool) {
    const bool shy = TestAttributes(Attribute::cameraShy) != 0;
    ChangeImages(-1, [shy](EntityImage& part) { part.SetCameraShy(shy); });
}

bool SkeletalCreature::IsOnScreen() const {
    return std::any_of(bodyParts.begin(), bodyParts.end(), [](const BodyPart* part) {
        return part && MainCamera::Instance().IsOnScreen(part->GetPosition(),
                                                         {part->GetWidth(), part->GetHeight()});
    });
}

bool SkeletalCreature::HitTest(Vector2 point, bool) const {
    point = WrapPointToAgent(point);
    return point.x >= position.x && point.x <= position.x + width && point.y >= position.y &&
           point.y <= position.y + height;
}

Vector2 SkeletalCreature::GetPickupPoint(std::int32_t, bool relative) const {
    return relative ? extremities[rightHand] - position : extremities[rightHand];
}

Vector2 SkeletalCreature::GetHandlePoint(std::int32_t) const {
    return {extremities[headPoint].x - position.x, 0};
}

std::int32_t SkeletalCreature::GetPlane(std::int32_t) const {
    return body ? body->GetPlane() : 0;
}

void SkeletalCreature::SetPlane(std::int32_t plane, std::int32_t) {
    bodyPlane = plane;
    ApplyPlane(plane);
}

void SkeletalCreature::ApplyPlane(std::int32_t plane) {
    if (!IsBodyComplete()) return;
    body->SetPlane(plane);
    drawn = {};  // it lies over the other parts now
    ApplyDrawOrder();
}

bool SkeletalCreature::QueryTint(TintParams& result, std::int32_t) const {
    result = appearance.tint;
    return true;
}

// ---- Shader -------------------------------------------------------------------------------------

void SkeletalCreature::SetShader(const std::string& name, const ShaderParams* params,
                                 std::int32_t) {
    shaderName = name;
    shaderParams = params && !name.empty() ? *params : ShaderParams{};
    if (name.empty()) shaderMargins = {-1, -1, -1, -1};
    ApplyShaderToParts();
}

void SkeletalCreature::GetShader(std::string& name, ShaderParams* params, std::int32_t) const {
    name = shaderName;
    if (params) *params = shaderParams;
}

void SkeletalCreature::SetShaderBleed(const ShaderMargins& margins, std::int32_t) {
    const auto keep = [](int margin) { return std::max(margin, -1); };
    shaderMargins = {keep(margins.left), keep(margins.top), keep(margins.right),
                     keep(margins.bottom)};
    ApplyShaderToParts();
}

std::int32_t SkeletalCreature::GetShaderBleed(std::int32_t) const {
    if (!IsBodyComplete()) return 0;
    const ShaderMargins& margins = body->GetSprite().GetShader().margins;
    return std::max({0, margins.left, margins.top, margins.right, margins.bottom});
}

void SkeletalCreature::ReapplyShader() {
    if (HasShader()) ApplyShaderToParts();
}

void SkeletalCreature::ApplyShaderToParts() {
    ChangeImages(-1, [this](EntityImage& part) {
        part.SetShader(shaderName, HasShader() ? &shaderParams : nullptr);
        part.SetShaderExtent(shaderMargins);
    });
}

// ---- Head and parts -----------------------------------------------------------------------------

void SkeletalCreature::SetAnimatedExpression(std::int32_t which, std::int32_t ticks) {
    if (head) head->SetAnimatedExpression(which, ticks);
}

Vector2 SkeletalCreature::GetMouthPosition() const {
    return GetHeadAttachmentPosition(CreatureHead::mouth);
}

// 4 is the top of the head, where the hair is.
Vector2 SkeletalCreature::GetHeadAttachmentPosition(std::int32_t attachment) const {
    if (!head || attachment < 0 || attachment > CreatureHead::attachmentCount) return {};
    const std::int32_t joint =
        attachment == CreatureHead::attachmentCount ? CreatureHead::hairJoint : attachment;
    const Joint at = head->GetAttachment(static_cast<std::size_t>(joint));
    const Point corner = head->GetPosition();
    return {static_cast<float>(corner.x + at.x), static_cast<float>(corner.y + at.y)};
}

// Scripts count the body, the head, the limbs as wholes, and then every segment of them.
Box SkeletalCreature::GetPartBox(std::int32_t number) const {
    using namespace BodyPartNumber;
    struct Range {
        std::int32_t first, last;
    };
    static constexpr Range wholes[] = {{BodyPartNumber::body, BodyPartNumber::body},
                                       {BodyPartNumber::head, BodyPartNumber::head},
                                       {leftHumerus, leftRadius},
                                       {rightHumerus, rightRadius},
                                       {leftThigh, leftFoot},
                                       {rightThigh, rightFoot},
                                       {tailRoot, tailTip}};
    constexpr std::int32_t firstSegment = std::size(wholes);
    constexpr std::int32_t lastSegment = firstSegment + tailTip - leftThigh;
    if (number < 0 || number > lastSegment || !IsBodyComplete()) {
        const Vector2 centre = GetCentre();
        return {centre.x, centre.y, centre.x, centre.y};
    }
    const std::int32_t segment = number - firstSegment + leftThigh;
    const Range range = number < firstSegment ? wholes[number] : Range{segment, segment};
    Box box;
    for (std::int32_t i = range.first; i <= range.last; ++i) {
        const BodyPart& part = *bodyParts[static_cast<std::size_t>(i)];
        const Point corner = part.GetPosition();
        const Box own{static_cast<float>(corner.x), static_cast<float>(corner.y),
                      static_cast<float>(corner.x + part.GetWidth()),
                      static_cast<float>(corner.y + part.GetHeight())};
        box = i == range.first
                  ? own
                  : Box{std::min(box.left, own.left), std::min(box.top, own.top),
                        std::max(box.right, own.right), std::max(box.bottom, own.bottom)};
    }
    return box;
}

BodyPart* SkeletalCreature::FindPart(std::int32_t part) const {
    return IsPart(part) ? bodyParts[static_cast<std::size_t>(part)] : nullptr;
}

std::int32_t SkeletalCreature::GetPartImageNumber(std::int32_t part) const {
    const BodyPart* found = FindPart(part);
    return found ? found->GetPose() : -1;
}

std::string SkeletalCreature::GetPartGalleryName(std::int32_t number) const {
    if (!IsBodyComplete() || number < 0 || number > static_cast<std::int32_t>(limbs.size())) {
        return {};
    }
    return GetChain(static_cast<std::size_t>(number))->spriteName;
}

std::int32_t SkeletalCreature::GetPartVariant(std::int32_t part) const {
    if (!IsPart(part)) return -1;
    const auto i = static_cast<std::size_t>(part);
    return variantOverrides[i] == -1 ? appearance.variant[i] : variantOverrides[i];
}

// ---- Hair and clothes ---------------------------------------------------------------------------

void SkeletalCreature::ChangeHairTidiness(std::int32_t amount) {
    constexpr std::int64_t mostRuffled = 2;
    if (!head) return;
    head->hairSet = static_cast<std::int32_t>(
        std::clamp(std::int64_t{head->hairSet} - amount, std::int64_t{0}, mostRuffled));
}

std::int32_t SkeletalCreature::GetCostumeSet(std::int32_t part, std::int32_t layer) const {
    const BodyPart* found = FindPart(part);
    return found ? found->GetOverlay().GetSet(layer) : BodyPartOverlay::none;
}

bool SkeletalCreature::WearOnAllParts(std::int32_t set, std::int32_t layer) {
    for (BodyPart* part : bodyParts) {
        if (part) part->SetCostumeLayer(set, layer, 0);
    }
    return true;
}

bool SkeletalCreature::WearCostume(std::int32_t part, std::int32_t set, std::int32_t layer,
                                   std::int32_t overlayGallery) {
    BodyPart* found = FindPart(part);
    if (found) found->SetCostumeLayer(set, layer, overlayGallery);
    return found != nullptr;
}

void SkeletalCreature::StoreCostume() {
    for (BodyPart* part : bodyParts) {
        if (part) part->GetOverlay().saved = part->GetOverlay().worn;
    }
}

void SkeletalCreature::RestoreCostume() {
    for (BodyPart* part : bodyParts) {
        if (part) part->RestoreSavedCostume();
    }
}

void SkeletalCreature::TintCostume(std::int32_t worldTint, std::int32_t part, std::int32_t set,
                                   std::int32_t overlayGallery) {
    BodyPart* found = FindPart(part);
    if (!found || !found->TintClothes(overlayGallery, set, worldTint)) return;
    found->overlayTints[{overlayGallery, set}] = worldTint;
}

bool SkeletalCreature::NeedsExtendedExport() const {
    const auto isSet = [](std::int32_t value) { return value != -1; };
    const auto isExtended = [](const BodyPart* part) {
        return part && (part->UsesExtendedFeatures() || !part->overlayTints.empty() ||
                        part->GetOverlay().UsesExtraGalleries());
    };
    return Creature::NeedsExtendedExport() ||
           std::any_of(variantOverrides.begin(), variantOverrides.end(), isSet) ||
           std::any_of(tintOverrides.begin(), tintOverrides.end(), isSet) || HasShader() ||
           shaderMargins != ShaderMargins{-1, -1, -1, -1} ||
           std::any_of(bodyParts.begin(), bodyParts.end(), isExtended);
}
