#include "agents/compound_agent.h"

#include <algorithm>

#include "display/main_camera.h"
#include "foundation/numbers.h"

CompoundAgent& AgentHandle::GetCompoundAgentReference() const {
    return static_cast<CompoundAgent&>(Require(compoundAgentBit, 10, "compound agent"));
}

CompoundAgent::CompoundAgent() {
    typeBits = agentBit | compoundAgentBit;
}

CompoundAgent::CompoundAgent(const Classifier& type, std::uint32_t id) : CompoundAgent() {
    classifier = type;
    uniqueId = static_cast<std::int32_t>(id);
}

CompoundAgent::CompoundAgent(const Classifier& type, std::uint32_t id, const FilePath& gallery,
                             std::int32_t imageCount, std::int32_t firstImage, std::int32_t plane)
    : CompoundAgent(type, id) {
    try {
        const PartPicture picture{gallery, firstImage, {}, plane};
        TakePrincipalPart(std::make_unique<CompoundPart>(picture, imageCount), plane);
    } catch (const BasicException& error) {
        constructionError = error.what();
    } catch (...) {
        constructionError = "NLE0010: Unknown exception caught in compound agent constructor";
    }
}

void CompoundAgent::TakePrincipalPart(std::unique_ptr<CompoundPart> part, std::int32_t plane) {
    AddPart(0, std::move(part));
    SetPlane(plane, 0);
    ResizeImageTables();
    TakeImageSize();
}

void CompoundAgent::Trash() {
    parts.clear();
    Agent::Trash();
}

bool CompoundAgent::StepAnimation() {
    bool goesOn = false;
    for (const auto& part : parts)
        goesOn |= part && part->Animate();
    return goesOn;
}

void CompoundAgent::MoveTo(Vector2 corner) {
    Agent::MoveTo(corner);
    for (const auto& part : parts) {
        if (part) part->UpdatePosition(corner);
    }
}

// ---- Parts --------------------------------------------------------------------------------------

CompoundPart* CompoundAgent::GetPart(std::int32_t number) const {
    const auto place = static_cast<std::size_t>(number);
    return number >= 0 && place < parts.size() ? parts[place].get() : nullptr;
}

bool CompoundAgent::AddPart(std::int32_t number, std::unique_ptr<CompoundPart> part) {
    if (number < 0 || number > highestPart || GetPart(number)) return false;
    const auto place = static_cast<std::size_t>(number);
    if (place >= parts.size()) parts.resize(place + 1);
    parts[place] = std::move(part);
    CompoundPart& added = *parts[place];
    added.owner = this;
    if (number == 0) {
        ownPlane = GetPlane(0);
    } else {
        added.UpdatePosition(position);
        added.SetPlane(GetPlane(0));
    }
    added.ChangeImages([this](EntityImage& shown) {
        shown.SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
        shown.SetDrawKind(screenLayer);
    });
    added.TurnWithAgent(mirrored, flipped);
    added.StartAnimating();
    return true;
}

void CompoundAgent::RemovePart(std::int32_t number) {
    if (number > 0 && GetPart(number)) parts[static_cast<std::size_t>(number)] = nullptr;
    while (!parts.empty() && !parts.back())
        parts.pop_back();
}

std::int32_t CompoundAgent::FindNextPart(std::int32_t number) const {
    while (++number < std::ssize(parts)) {
        if (GetPart(number)) return number;
    }
    return -1;
}

std::int32_t CompoundAgent::GetPartNumber(const CompoundPart& part) const {
    const auto found = std::find_if(parts.begin(), parts.end(),
                                    [&part](const auto& each) { return each.get() == &part; });
    return found != parts.end() ? static_cast<std::int32_t>(found - parts.begin()) : -1;
}

// ---- Clicks and messages ------------------------------------------------------------------------

std::int32_t CompoundAgent::FindPartAt(Vector2 point) const {
    point = WrapPointToAgent(point);
    for (auto number = static_cast<std::int32_t>(parts.size()) - 1; number >= 0; --number) {
        const CompoundPart* part = GetPart(number);
        if (part && part->IsHit(point, false)) return number;
    }
    return -1;
}

bool CompoundAgent::HitTest(Vector2 point, bool forcePixels) const {
    point = WrapPointToAgent(point);
    return std::any_of(parts.begin(), parts.end(), [=](const auto& part) {
        return part && part->IsHit(point, forcePixels || part->pixelPerfect);
    });
}

std::int32_t CompoundAgent::NextClickAction(Vector2 point) {
    const std::int32_t action = Agent::NextClickAction(point);
    if (action == -1) return -1;
    point = WrapPointToAgent(point);
    const bool isTaken = std::any_of(parts.begin(), parts.end(), [point](const auto& part) {
        return part && part->Is(CompoundPart::button | CompoundPart::editableText) &&
               part->IsHit(point, false);
    });
    return isTaken ? -1 : action;
}

void CompoundAgent::HandleOtherMessage(const WorldMessage& message) {
    const AgentHandle self = this;
    Agent::HandleOtherMessage(message);
    if (!self.IsLive()) return;
    for (const auto& part : parts) {
        if (part && part->Is(CompoundPart::takesMessages)) part->HandleMessage(message);
    }
}

// ---- Picture ------------------------------------------------------------------------------------

EntityImage* CompoundAgent::GetPartImage(std::int32_t part) const {
    const CompoundPart* found = GetPart(part);
    return found ? found->GetImage() : nullptr;
}

void CompoundAgent::ChangeImages(std::int32_t part, const ImageChange& change) {
    if (part != -1) {
        if (CompoundPart* found = GetPart(part)) found->ChangeImages(change);
        return;
    }
    for (const auto& each : parts) {
        if (each) each->ChangeImages(change);
    }
}

float CompoundAgent::GetPhysicalWidth(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    return shown ? static_cast<float>(shown->GetWidth()) : width;
}

float CompoundAgent::GetPhysicalHeight(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    return shown ? static_cast<float>(shown->GetHeight()) : height;
}

bool CompoundAgent::SetAnimation(const std::vector<std::uint8_t>& frames, std::int32_t part) {
    CompoundPart* found = GetPart(part);
    return found && found->SetAnimation(frames);
}

void CompoundAgent::ChangeGallery(const FilePath& file, std::int32_t firstImage,
                                  std::int32_t part) {
    Agent::ChangeGallery(file, firstImage, part);
    if (CompoundPart* found = GetPart(part)) found->RestoreOrder();
}

void CompoundAgent::UncloneImage(std::int32_t part) {
    if (CompoundPart* found = GetPart(part)) found->UncloneImage();
    SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
}

void CompoundAgent::DrawLine(Vector2 from, Vector2 to, const LineStyle& style) {
    DrawLineForTick(from, to, style);
}

bool CompoundAgent::IsOnScreen() const {
    return std::any_of(parts.begin(), parts.end(), [](const auto& part) {
        const EntityImage* shown = part ? part->GetImage() : nullptr;
        return shown && MainCamera::Instance().IsOnScreen(shown->GetPosition(),
                                                          {shown->GetWidth(), shown->GetHeight()});
    });
}

bool CompoundAgent::SetTransparencyAware(bool on, std::int32_t part) {
    CompoundPart* found = GetPart(part);
    if (found) found->pixelPerfect = on;
    return found != nullptr;
}

// ---- Effects ------------------------------------------------------------------------------------

void CompoundAgent::ApplyTint(const TintManager* tint, std::int32_t part, bool onlyCurrentFrame) {
    if (part == -1) {
        while ((part = FindNextPart(part)) >= 0)
            ApplyTint(tint, part, onlyCurrentFrame);
        return;
    }
    CompoundPart* found = GetPart(part);
    if (!found) return;
    found->ApplyTint(tint, onlyCurrentFrame);
    SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
    if (part == 0 && GetMainImage()) TakeImageSize();
}

void CompoundAgent::GetShader(std::string& name, ShaderParams* params, std::int32_t part) const {
    if (part == -1) {
        while ((part = FindNextPart(part)) >= 0 && !GetPartImage(part)) {
        }
    }
    Agent::GetShader(name, params, part);
}

std::int32_t CompoundAgent::GetShaderBleed(std::int32_t part) const {
    if (part != -1) return Agent::GetShaderBleed(part);
    std::int32_t widest = 0;
    while ((part = FindNextPart(part)) >= 0)
        widest = std::max(widest, Agent::GetShaderBleed(part));
    return widest;
}

bool CompoundAgent::HasShader() const {
    return std::any_of(parts.begin(), parts.end(), [](const auto& part) {
        return part && part->GetImage() && !part->GetImage()->GetShaderName().empty();
    });
}

void CompoundAgent::SetMirrored(bool on) {
    mirrored = on;
    for (const auto& part : parts) {
        if (part) part->TurnWithAgent(mirrored, flipped);
    }
}

void CompoundAgent::SetFlipped(bool on) {
    flipped = on;
    SetMirrored(mirrored);
}

// ---- Planes and layers --------------------------------------------------------------------------

std::int32_t CompoundAgent::GetPlane(std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    const EntityImage* principal = GetMainImage();
    if (!shown || !principal) return 0;
    return part == 0 ? shown->GetPlane()
                     : ToInt32(std::int64_t{shown->GetPlane()} - principal->GetPlane());
}

// The plane of any other part follows from that of part 0.
void CompoundAgent::SetPlane(std::int32_t plane, std::int32_t part) {
    if (part != 0 || !GetMainImage()) return;
    ownPlane = plane;
    ApplyPlane(plane);
}

void CompoundAgent::ApplyPlane(std::int32_t plane) {
    if (EntityImage* principal = GetMainImage()) principal->SetPlane(plane);
    for (std::size_t i = 1; i < parts.size(); ++i) {
        if (parts[i]) parts[i]->SetPlane(plane);
    }
    Agent::ApplyPlane(plane);
}

void CompoundAgent::SetImageScreenLayer(ScreenLayer layer) {
    ChangeImages(-1, [layer](EntityImage& shown) { shown.SetDrawKind(layer); });
}

// ---- Saving -------------------------------------------------------------------------------------

template <class Record>
void CompoundAgent::Describe(Record& r) {
    r.List(parts, [](Record& each, std::unique_ptr<CompoundPart>& part) { each.Own(part); });
    r.Int(ownPlane);
    if constexpr (Record::Reading()) {
        SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
        SetMirrored(mirrored);
        SetFlipped(flipped);
        animated = true;
    }
}
DERIVED_PERSISTENT_RECORD(CompoundAgent, Agent)

bool CompoundAgent::NeedsExtendedExport() const {
    return Agent::NeedsExtendedExport() ||
           std::any_of(parts.begin(), parts.end(), [](const auto& part) {
               return part && (part->mirrored || part->flipped ||
                               (part->GetImage() && part->GetImage()->UsesExtendedFeatures()));
           });
}
