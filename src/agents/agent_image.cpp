// What is seen of an agent: its picture, and the layer of the screen that it belongs to.

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "display/entity_image.h"
#include "display/input_event_queue.h"
#include "display/main_camera.h"
#include "foundation/error_message.h"
#include "foundation/numbers.h"
#include "images/gallery.h"
#include "map/map.h"
#include "script/vexo_machine.h"
#include "world/world.h"

// ---- Attributes ---------------------------------------------------------------------------------

bool Agent::SetAttributes(std::int32_t word) {
    constexpr std::int32_t physical = Attribute::sufferCollisions | Attribute::sufferPhysics;
    constexpr std::int32_t turning = Attribute::rotatable | Attribute::presence;
    if (word & ~attributes & physical) moved = true;
    const bool beginsToTurn = (word & turning) && !(attributes & turning);
    attributes = word;
    // Unless it has speeds already, it goes on as it moves.
    if (beginsToTurn && motion.forwardSpeed == 0 && motion.sidewaysSpeed == 0) RefreshPresence();
    AgentManager::Instance().AttributesChanged(*this);
    if (TestAttributes(Attribute::sufferCollisions) && !notYetPlaced &&
        !TestCurrentPosition(true)) {
        return false;
    }
    const ScreenLayer oldLayer = screenLayer;
    if (TestAttributes(Attribute::floatable)) {
        if (movementState == Movement::autonomous) SetMovementState(Movement::floating);
    } else if (movementState == Movement::floating) {
        SetMovementState(Movement::autonomous);
    }
    FixCoordinateSpace(oldLayer);
    if (TestAttributes(Attribute::sufferPhysics)) EndRest();
    SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
    return true;
}

// ---- Screen layers ------------------------------------------------------------------------------

ScreenLayer Agent::ComputeScreenLayer() {
    constexpr int mostLinks = 32;
    Agent* link = this;
    for (int links = 0; links < mostLinks; ++links) {
        const std::int32_t state = link->movementState;
        const bool rides = state == Movement::inVehicle || state == Movement::carried;
        if (!rides && state != Movement::floating) return ScreenLayer::World;
        AgentHandle& next = rides ? link->carrier : link->floatRelative;
        if (!next.IsValid()) {
            if (rides) return ScreenLayer::World;
            return link->floatsInWorldScale && link->GetPlane(0) >= 0 &&
                           (link->inputMask & InputEventQueue::mouseMove)
                       ? ScreenLayer::ScaledScreen
                       : ScreenLayer::Screen;
        }
        if (next.IsPointerAgent())
            return !rides || link->pickedOnScreen ? ScreenLayer::Pointer
                                                  : ScreenLayer::ScaledPointer;
        link = &next.GetAgentReference();
    }
    return ScreenLayer::World;
}

// Agents may float beside each other in circles, and carry each other as well. A layer depends on
// the links alone, so one visit is enough for each; more would double with every link.
void Agent::RefreshScreenLayer() {
    static int depth = 0;
    static AgentSet visited;
    constexpr int deepest = 32;
    if (depth >= deepest || garbaged) return;
    if (depth > 0 && !visited.insert(this).second) return;
    ++depth;
    screenLayer = ComputeScreenLayer();
    SetImageScreenLayer(screenLayer);
    RefreshDependantScreenLayers();
    if (--depth == 0 && !visited.empty()) visited.clear();
}

void Agent::RefreshDependantScreenLayers() {
    for (AgentHandle& floater : floaters) {
        if (floater.IsValid()) floater.GetAgentReference().RefreshScreenLayer();
    }
    if (carriedAgent.IsValid()) carriedAgent.GetAgentReference().RefreshScreenLayer();
}

void Agent::SetImageScreenLayer(ScreenLayer layer) {
    if (image) image->SetDrawKind(layer);
}

void Agent::SetMovementState(std::int32_t state) {
    if (state == movementState) return;
    if (movementState == Movement::floating) {
        AgentManager::Instance().RemoveFloatingAgent(this);
        floatsInWorldScale = false;
    }
    movementState = state;
    if (state == Movement::floating) {
        KeepFloatOffset(position);
        AgentManager::Instance().AddFloatingAgent(this);
    }
    RefreshScreenLayer();
}

// ---- Being seen ---------------------------------------------------------------------------------

void Agent::Show() {
    ChangeImages(-1, [](EntityImage& shown) { shown.ShowInMainCamera(true); });
}

void Agent::Hide() {
    ChangeImages(-1, [](EntityImage& shown) { shown.HideFromMainCamera(); });
}

void Agent::BringToFront() {
    ChangeImages(-1, [](EntityImage& shown) {
        if (!shown.IsInMainCamera()) return;
        shown.HideFromMainCamera();
        shown.ShowInMainCamera(true);
    });
}

bool Agent::IsShown() const {
    const EntityImage* shown = GetMainImage();
    return shown && shown->IsInMainCamera();
}

bool Agent::IsOnScreen() const {
    return image && MainCamera::Instance().IsOnScreen(image->GetPosition(),
                                                      {image->GetWidth(), image->GetHeight()});
}

void Agent::SetCameraShy(bool on) {
    ChangeImages(-1, [on](EntityImage& shown) { shown.SetCameraShy(on); });
}

void Agent::ApplyPlane(std::int32_t) {
    if (carriedAgent.IsValid()) {
        carriedAgent.GetAgentReference().ApplyPlane(GetCarriedAgentPlane());
    }
}

std::int32_t Agent::GetCarriedAgentPlane() const {
    const EntityImage* shown = GetMainImage();
    return shown ? ToInt32(std::int64_t{shown->GetPlane()} - 1) : -1;
}

bool Agent::HitTest(Vector2 point, bool forcePixels) const {
    point = WrapPointToAgent(point);
    const bool byPixel = image && (forcePixels || transparencyAware);
    const auto meetsPixel = [&] {
        return !image->HitTest(ToInt32(RoundEven(point.x)), ToInt32(RoundEven(point.y)));
    };
    Box box{position.x, position.y, position.x + width, position.y + height};
    if (image) {
        const DrawOptions& options = image->GetSprite().Options();
        if (byPixel && options.KeepPivotInPlace && options.Rotation % 360 != 0) {
            return meetsPixel();
        }
        box = image->GetHitBox(box);
    }
    if (!box.Contains(point)) return false;
    return !byPixel || meetsPixel();
}

bool Agent::SetTransparencyAware(bool on, std::int32_t) {
    transparencyAware = on;
    return true;
}

// ---- Galleries ----------------------------------------------------------------------------------

void Agent::ChangeGallery(const FilePath& file, std::int32_t firstImage, std::int32_t part) {
    EntityImage* shown = GetPartImage(part);
    if (!shown) return;
    // The gallery's own name may be another: that of a BMP, which stands in for all formats.
    if (shown->GetGallery() && file.GetLocation() == shown->GetGalleryFile().GetLocation()) return;
    const std::int32_t pose = shown->GetPose();
    if (!shown->ChangeGalleryAndBase(file, static_cast<std::uint32_t>(firstImage), 0)) {
        ErrorMessageHandler::Show("display_engine", 1, "Agent::ChangeGallery", file.GetLocation());
        return;
    }
    shown->SetPose(pose);
    // Like a new picture, it lies in front of those that share its plane.
    shown->SetPlane(shown->GetPlane());
    if (shown == GetMainImage()) {
        TakeImageSize();
        ResizeImageTables();
    }
    SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
    RefreshScreenLayer();
    if (TestAttributes(Attribute::rotatable | Attribute::presence)) Rotate();
}

void Agent::TakeImageSize() {
    const EntityImage* shown = GetMainImage();
    if (!shown) return;  // a compound agent of a damaged archive may have no part 0
    SetWidth(static_cast<float>(shown->GetWidth()));
    SetHeight(static_cast<float>(shown->GetHeight()));
}

void Agent::GetGalleryName(std::string& name, std::int32_t part) const {
    if (const EntityImage* shown = GetPartImage(part)) name = shown->GetGalleryName();
}

void Agent::GalleryReloaded(Gallery& gallery) {
    const EntityImage* principal = GetMainImage();
    bool hasNewSize = false;
    ChangeImages(-1, [&](EntityImage& shown) {
        if (shown.GalleryChanged(&gallery) && &shown == principal) hasNewSize = true;
    });
    if (!hasNewSize) return;
    TakeImageSize();
    ResizeImageTables();
}

void Agent::RebindGallery(const Gallery* gallery) {
    ChangeImages(-1, [=](EntityImage& shown) { shown.GetSprite().RebindGallery(gallery); });
}

void Agent::SetBlockSize(std::int32_t blockWidth, std::int32_t blockHeight, std::int32_t part) {
    EntityImage* shown = GetPartImage(part);
    if (!shown) return;
    shown->SetDefaultSize(blockWidth, blockHeight);
    if (shown == GetMainImage()) TakeImageSize();
    // Another agent may have had the picture cut already: this one can show all frames, too.
    if (Gallery* gallery = shown->GetGallery(); gallery && gallery->isBMP)
        GalleryReloaded(*gallery);
}

bool Agent::SaveImages(const std::string& path) const {
    EntityImage* shown = GetMainImage();
    return shown && shown->SaveImagesToFile(path);
}

bool Agent::IsImage32Bit() const {
    const EntityImage* shown = GetMainImage();
    return shown && shown->IsGallery32Bit();
}

Bitmap* Agent::FindBitmap(std::int32_t pose, std::int32_t part) const {
    const EntityImage* shown = GetPartImage(part);
    if (!shown || !shown->GetGallery()) return nullptr;
    const std::int64_t place = std::int64_t{pose} + shown->GetBaseImage();
    if (place < 0 || place >= shown->GetGalleryCount()) return nullptr;
    return shown->GetGallery()->GetBitmap(static_cast<std::uint32_t>(place));
}

bool Agent::SaveImageAsBitmap(std::int32_t pose, const std::string& path, std::int32_t part) const {
    Bitmap* bitmap = FindBitmap(pose, part);
    const Sprite* sprite = bitmap ? &GetPartImage(part)->GetSprite() : nullptr;
    return bitmap && bitmap->SaveAsBMP(path, sprite->tintOn ? &sprite->tint : nullptr);
}

bool Agent::SaveImageAsPng(std::int32_t pose, const std::string& path, std::int32_t part) const {
    Bitmap* bitmap = FindBitmap(pose, part);
    const Sprite* sprite = bitmap ? &GetPartImage(part)->GetSprite() : nullptr;
    return bitmap && bitmap->SaveAsPNG(path, sprite->tintOn ? &sprite->tint : nullptr);
}

// ---- Exports ------------------------------------------------------------------------------------

bool Agent::NeedsExtendedExport() const {
    constexpr std::int32_t classicProperties = 20;
    const auto isNew = [](const VEXOVar& value) {
        return value.GetKind() == VEXOVar::Kind::List || value.GetKind() == VEXOVar::Kind::Blob;
    };
    if (emission.ca >= classicProperties || emission.appliedCA >= classicProperties ||
        floatsInWorldScale || pickedOnScreen || volume != 0 || threat != 0 || soundRange != 1 ||
        sound.name.size() > 4) {
        return true;
    }
    for (std::size_t i = 0; i < objectVariables.size(); ++i) {
        if (isNew(objectVariables[i])) return true;
    }
    for (const auto& [key, value] : namedVariables) {
        if (isNew(key) || isNew(value)) return true;
    }
    for (const auto& machine : machines) {
        if (isNew(machine->GetFrom()) || isNew(machine->GetP1()) || isNew(machine->GetP2())) {
            return true;
        }
        for (int i = 0; i < 100; ++i) {
            if (isNew(machine->GetLocal(i))) return true;
        }
    }
    return image && image->UsesExtendedFeatures();
}
