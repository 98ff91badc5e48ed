#include "agents/simple_agent.h"

#include <algorithm>

#include "app/app_state.h"
#include "foundation/numbers.h"
#include "images/entity_image.h"

namespace {

Point Rounded(Vector2 point) {
    return {ToInt32(RoundEven(point.x)), ToInt32(RoundEven(point.y))};
}

}  // namespace

SimpleAgent::SimpleAgent() {
    typeBits = agentBit | simpleAgentBit;
}

SimpleAgent::SimpleAgent(const Classifier& type, std::uint32_t id, const FilePath& gallery,
                         std::int32_t imageCount, std::int32_t firstImage, std::int32_t plane,
                         bool /*clone*/)
    : SimpleAgent() {
    classifier = type;
    uniqueId = static_cast<std::int32_t>(id);
    ownPlane = plane;
    try {
        const Point place = Rounded(position);
        const auto first = static_cast<std::uint32_t>(firstImage);
        const auto count = static_cast<std::uint32_t>(imageCount);
        image = std::make_unique<EntityImage>(gallery, count, plane, place.x, place.y, first);
        InitImageTables();
        TakeImageSize();
    } catch (const BasicException& error) {
        constructionError = error.what();
    } catch (...) {
        constructionError = "NLE0008: Unknown exception caught in simple agent constructor";
    }
}

void SimpleAgent::Update() {
    Agent::Update();
    if (!image) return;
    image->StepAnimation();
    TakeImageSize();
}

void SimpleAgent::MoveTo(Vector2 corner) {
    Agent::MoveTo(corner);
    if (!image) return;
    const Point place = Rounded(corner);
    if (!(place == image->GetPosition())) image->SetPosition(place.x, place.y);
}

std::int32_t SimpleAgent::NextClickAction(Vector2) {
    for (int tried = 0; clickStep != -1 && tried < 3; ++tried) {
        const std::int32_t message = clickMessages[static_cast<std::size_t>(clickStep)];
        clickStep = (clickStep + 1) % 3;
        if (message == -1) continue;
        clickAction = message;
        break;
    }
    return clickAction;
}

// ---- Picture ------------------------------------------------------------------------------------

bool SimpleAgent::SetPose(std::int32_t pose, std::int32_t) {
    if (!image || !image->SetPose(pose)) return false;
    TakeImageSize();
    return true;
}

std::int32_t SimpleAgent::GetPose(std::int32_t) const {
    return image ? image->GetPose() : 0;
}

bool SimpleAgent::SetBase(std::int32_t base, std::int32_t) {
    return image && image->SetBase(static_cast<std::uint32_t>(base));
}

std::int32_t SimpleAgent::GetBase(std::int32_t) const {
    return image ? image->GetBase() : -1;
}

std::int32_t SimpleAgent::GetAbsoluteBase(std::int32_t) const {
    return image ? static_cast<std::int32_t>(image->GetAbsoluteBase()) : -1;
}

bool SimpleAgent::SetAnimation(const std::vector<std::uint8_t>& frames, std::int32_t) {
    if (!image || !image->CheckAnimation(frames)) return false;
    image->SetAnimation(frames);
    return true;
}

bool SimpleAgent::SetFrameRate(std::uint8_t rate, std::int32_t) {
    if (image) image->SetFrameRate(rate);
    return true;
}

bool SimpleAgent::IsAnimationOver(std::int32_t) const {
    return !image || image->GetAnimation().empty();
}

void SimpleAgent::DrawLine(Vector2 from, Vector2 to, const LineStyle& style) {
    if (!image) return;
    const Point start = Rounded(from);
    const Point end = Rounded(to);
    image->AddLine(start.x, start.y, end.x, end.y, style);
}

void SimpleAgent::ResetLines() {
    if (image) image->RemoveLines();
}

std::int32_t SimpleAgent::GetPlane(std::int32_t) const {
    return image ? image->GetPlane() : 0;
}

void SimpleAgent::SetPlane(std::int32_t plane, std::int32_t) {
    ownPlane = plane;
    ApplyPlane(plane);
}

void SimpleAgent::ApplyPlane(std::int32_t plane) {
    if (image) image->SetPlane(plane);
    if (carriedAgent.IsValid()) {
        carriedAgent.GetAgentReference().ApplyPlane(GetCarriedAgentPlane());
    }
}

// ---- Effects ------------------------------------------------------------------------------------

void SimpleAgent::SetShader(const std::string& name, const ShaderParams* params, std::int32_t) {
    if (!image) return;
    image->SetShader(name, name.empty() ? nullptr : params);
    if (name.empty()) image->SetShaderExtent({-1, -1, -1, -1});
}

void SimpleAgent::GetShader(std::string& name, ShaderParams* params, std::int32_t) const {
    if (!image) return;
    name = image->GetShaderName();
    if (params) *params = image->GetSprite().GetShader().params.value_or(ShaderParams{});
}

void SimpleAgent::SetShaderBleed(const ShaderMargins& margins, std::int32_t) {
    if (!image) return;
    const auto keep = [](int margin) { return std::max(margin, -1); };
    image->SetShaderExtent(
        {keep(margins.left), keep(margins.top), keep(margins.right), keep(margins.bottom)});
}

std::int32_t SimpleAgent::GetShaderBleed(std::int32_t) const {
    if (!image) return 0;
    const ShaderMargins& margins = image->GetSprite().GetShader().margins;
    return std::max({0, margins.left, margins.top, margins.right, margins.bottom});
}

bool SimpleAgent::HasShader() const {
    return image && !image->GetShaderName().empty();
}

void SimpleAgent::ReapplyShader() {
    if (HasShader()) image->ApplyShader();
}

// ---- Saving -------------------------------------------------------------------------------------

template <class Record>
void SimpleAgent::Describe(Record& r) {
    r.Int(ownPlane);
    if (appState.dialect == 2 && r.Version() <= 41) DescribeOldTint(r);
    r.Since(32).Int(imageIsClone);
}

void SimpleAgent::DescribeOldTint(SaveRecord& r) {
    for (int i = 0; i < 6; ++i)
        r.Int(-1);
}

void SimpleAgent::DescribeOldTint(LoadRecord& r) {
    std::array<std::int32_t, 6> stored{};
    for (std::int32_t& value : stored)
        r.Int(value);
}

bool SimpleAgent::Write(VivarionsArchive& archive) {
    if (!Agent::Write(archive)) return false;
    SaveRecord record(archive);
    Describe(record);
    return true;
}

bool SimpleAgent::Read(VivarionsArchive& archive) {
    if (!Agent::Read(archive)) return false;
    LoadRecord record(archive);
    Describe(record);
    return true;
}
REGISTER_PERSISTENT_CLASS(SimpleAgent)
