// How an agent looks, or one part of it: its pose, its animation, and what scripts do to the way it
// is drawn. All of it acts on the image that GetPartImage finds, or on those that ChangeImages
// visits.

#include <algorithm>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "display/entity_image.h"
#include "foundation/numbers.h"

namespace {

// Some questions are answered by the principal part when they are put to all.
std::int32_t PrincipalForAll(std::int32_t part) {
    return part == -1 ? 0 : part;
}

Point Rounded(Vector2 point) {
    return {ToInt32(RoundEven(point.x)), ToInt32(RoundEven(point.y))};
}

}  // namespace

void Agent::ChangeImages(std::int32_t, const ImageChange& change) {
    if (!image) return;
    change(*image);
    AgentManager::Instance().PictureChanged(*this);
}

// ---- Pose and animation -------------------------------------------------------------------------

bool Agent::SetPose(std::int32_t pose, std::int32_t part) {
    EntityImage* shown = GetPartImage(part);
    if (!shown || !shown->SetPose(pose)) return false;
    if (shown == GetMainImage()) TakeImageSize();
    return true;
}

std::int32_t Agent::GetPose(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    return shown ? shown->GetPose() : -1;
}

bool Agent::SetBase(std::int32_t base, std::int32_t part) {
    EntityImage* shown = GetPartImage(part);
    return shown && shown->SetBase(static_cast<std::uint32_t>(base));
}

std::int32_t Agent::GetBase(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    return shown ? shown->GetBase() : -1;
}

std::int32_t Agent::GetAbsoluteBase(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    return shown ? static_cast<std::int32_t>(shown->GetAbsoluteBase()) : -1;
}

bool Agent::SetAnimation(const std::vector<std::uint8_t>& frames, std::int32_t part) {
    EntityImage* shown = GetPartImage(part);
    if (!shown || !shown->CheckAnimation(frames)) return false;
    shown->SetAnimation(frames);
    animated = animated || !shown->GetAnimation().empty();
    return true;
}

bool Agent::SetFrameRate(std::uint8_t rate, std::int32_t part) {
    EntityImage* shown = GetPartImage(part);
    if (shown) shown->SetFrameRate(rate);
    return shown != nullptr;
}

bool Agent::IsAnimationOver(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    return !shown || shown->GetAnimation().empty();
}

void Agent::DrawLine(Vector2 from, Vector2 to, const LineStyle& style) {
    EntityImage* shown = GetMainImage();
    if (!shown) return;
    const Point start = Rounded(from);
    const Point end = Rounded(to);
    shown->AddLine(start.x, start.y, end.x, end.y, style);
}

void Agent::DrawLineForTick(Vector2 from, Vector2 to, const LineStyle& style) {
    Agent::DrawLine(from, to, style);
    linesDrawn = true;
}

void Agent::ResetLines() {
    if (EntityImage* shown = GetMainImage()) shown->RemoveLines();
}

// ---- Tint and shader ----------------------------------------------------------------------------

bool Agent::QueryTint(TintParams& tint, std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    if (!shown || !shown->IsTinted()) return false;
    tint = shown->GetTint();
    return true;
}

void Agent::SetShader(const std::string& name, const ShaderParams* params, std::int32_t part) {
    ChangeImages(part, [&](EntityImage& shown) {
        shown.SetShader(name, name.empty() ? nullptr : params);
        if (name.empty()) shown.SetShaderExtent({-1, -1, -1, -1});
    });
}

void Agent::GetShader(std::string& name, ShaderParams* params, std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    if (!shown) return;
    name = shown->GetShaderName();
    if (params) *params = shown->GetSprite().GetShader().params.value_or(ShaderParams{});
}

void Agent::SetShaderBleed(const ShaderMargins& margins, std::int32_t part) {
    const auto keep = [](int margin) { return std::max(margin, -1); };
    const ShaderMargins kept{keep(margins.left), keep(margins.top), keep(margins.right),
                             keep(margins.bottom)};
    ChangeImages(part, [&kept](EntityImage& shown) { shown.SetShaderExtent(kept); });
}

std::int32_t Agent::GetShaderBleed(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    if (!shown) return 0;
    const ShaderMargins& margins = shown->GetSprite().GetShader().margins;
    return std::max({0, margins.left, margins.top, margins.right, margins.bottom});
}

bool Agent::HasShader() const {
    return image && !image->GetShaderName().empty();
}

void Agent::ReapplyShader() {
    ChangeImages(-1, [](EntityImage& shown) {
        if (!shown.GetShaderName().empty()) shown.ApplyShader();
    });
}

// ---- Drawing effects ----------------------------------------------------------------------------

void Agent::SetScale(float factor, bool on, std::int32_t part) {
    ChangeImages(part, [=](EntityImage& shown) { shown.SetScale(factor, on); });
}

float Agent::GetScale(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(PrincipalForAll(part));
    if (!shown) return 1;
    const DrawOptions& options = shown->GetSprite().Options();
    return options.UseScale && options.Scale > 0 ? options.Scale : 1;
}

void Agent::SetScaleFactor(std::int32_t, float factor, std::int32_t part) {
    SetScale(factor, factor > 0, part);
}

void Agent::SetAlpha(std::int32_t alpha, bool on, std::int32_t part) {
    ChangeImages(part, [=](EntityImage& shown) { shown.SetTransparency(alpha, on); });
}

void Agent::SetShadow(std::int32_t alpha, std::int32_t x, std::int32_t y, bool on) {
    ChangeImages(-1, [=](EntityImage& shown) { shown.SetShadow(alpha, x, y, on); });
}

void Agent::SetStretch(std::int32_t newWidth, std::int32_t newHeight, bool on, std::int32_t part) {
    ChangeImages(part, [=](EntityImage& shown) { shown.SetStretch(newWidth, newHeight, on); });
}

void Agent::SetRotation(std::int32_t angle, std::int32_t part) {
    ChangeImages(part, [=](EntityImage& shown) { shown.SetRotation(angle); });
}

std::int32_t Agent::GetRotation(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(PrincipalForAll(part));
    return shown ? shown->GetSprite().Options().Rotation : 0;
}

void Agent::SetRotationPoint(Vector2 point, std::int32_t part) {
    ChangeImages(part, [=](EntityImage& shown) { shown.SetPivot(point.x, point.y); });
}

void Agent::ClearRotationPoint(std::int32_t part) {
    ChangeImages(part, [](EntityImage& shown) { shown.ClearPivot(); });
}

bool Agent::HasRotationPoint(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(PrincipalForAll(part));
    return shown && shown->GetSprite().Options().KeepPivotInPlace;
}

Vector2 Agent::GetRotationPoint(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(PrincipalForAll(part));
    if (!shown) return {-1, -1};
    const DrawOptions& options = shown->GetSprite().Options();
    return {options.PivotX, options.PivotY};
}

void Agent::SetOutline(std::uint8_t red, std::uint8_t green, std::uint8_t blue,
                       std::int32_t thickness) {
    ChangeImages(-1, [=](EntityImage& shown) { shown.SetOutline(red, green, blue, thickness); });
}

void Agent::ClearOutline() {
    ChangeImages(-1, [](EntityImage& shown) { shown.ClearOutline(); });
}

void Agent::SetMirrored(bool on) {
    ChangeImages(-1, [on](EntityImage& shown) { shown.SetMirrored(on); });
    mirrored = on;
}

void Agent::SetFlipped(bool on) {
    ChangeImages(-1, [on](EntityImage& shown) { shown.SetFlipped(on); });
    flipped = on;
}
