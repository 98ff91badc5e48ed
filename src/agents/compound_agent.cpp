#include "agents/compound_agent.h"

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
        TakePrincipalPart(
            std::make_unique<CompoundPart>(gallery, firstImage, Vector2{}, plane, imageCount),
            plane);
    } catch (const BasicException& error) {
        constructionError = error.what();
    } catch (...) {
        constructionError = "NLE0010: Unknown exception caught in compound agent constructor";
    }
}

void CompoundAgent::TakePrincipalPart(std::unique_ptr<CompoundPart> part, std::int32_t plane) {
    AddPart(0, std::move(part));
    SetPlane(plane, 0);
    InitImageTables();
    TakeImageSize();
}

void CompoundAgent::Trash() {
    // Scripts of the last moments may still ask for part 0.
    if (!parts.empty()) parts.resize(1);
    Agent::Trash();
    parts.clear();
}

void CompoundAgent::Update() {
    Agent::Update();
    if (!animated || garbaged) return;
    animated = false;
    for (const auto& part : parts)
        animated |= part && part->Animate();
    TakeImageSize();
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
    const bool shy = TestAttributes(Attribute::cameraShy) != 0;
    added.ChangeImages([shy](EntityImage& shown) { shown.SetCameraShy(shy); });
    added.SetScreenLayer(screenLayer);
    animated = true;
    return true;
}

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

void CompoundAgent::SetImageScreenLayer(std::int32_t layer) {
    for (const auto& part : parts) {
        if (part) part->SetScreenLayer(layer);
    }
}

// ---- Saving -------------------------------------------------------------------------------------

template <class Record>
void CompoundAgent::Describe(Record& r) {
    r.List(parts, [](Record& each, std::unique_ptr<CompoundPart>& part) {
        if constexpr (Record::Reading()) {
            part = each.Archive().template ReadOwnObject<CompoundPart>();
        } else {
            each.Archive().WriteObject(part.get());
        }
    });
    r.Int(ownPlane);
}

bool CompoundAgent::Write(VivarionsArchive& archive) {
    if (!Agent::Write(archive)) return false;
    SaveRecord record(archive);
    Describe(record);
    return true;
}

bool CompoundAgent::Read(VivarionsArchive& archive) {
    if (!Agent::Read(archive)) return false;
    LoadRecord record(archive);
    Describe(record);
    SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
    SetMirrored(mirrored);
    SetFlipped(flipped);
    animated = true;
    return true;
}
REGISTER_PERSISTENT_CLASS(CompoundAgent)
