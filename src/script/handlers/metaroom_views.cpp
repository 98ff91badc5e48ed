#include "display/camera_sprite.h"
#include "display/display_engine.h"
#include "foundation/numbers.h"
#include "foundation/player_choices.h"
#include "images/gallery.h"
#include "images/shared_gallery.h"
#include "map/map.h"
#include "script/handlers/handlers.h"
#include "script/handlers/map_access.h"
#include "script/vexo_machine.h"
#include "world/world.h"

namespace {

// What a background is to cover of the world: its picture may be too small for that, but the next
// one needn't be.
Rect GetExtent(const Background& background) {
    const Point size = background.sizeFromGallery
                           ? Point{background.Width(), background.Height()}
                           : Point{background.requestedWidth, background.requestedHeight};
    return {background.origin.x, background.origin.y, background.origin.x + size.x,
            background.origin.y + size.y};
}

}  // namespace

HELP(MapHandlers, Command_META) =
    "Shows a metaroom with the current camera.  camera_x and camera_y are the top left corner of "
    "the view in world coordinates; -1 -1 goes back to where the camera last looked there.  "
    "Transition is one of:<br>0 - none<br>1 - flip horizontally<br>2 - burst<br>3 - shrink<br>4 - "
    "fade<br>5 - slide<br>6 - flip vertically<br>Only the main camera plays it, and only if the "
    "player's settings allow it.  When it has gone to another metaroom, all agents run their "
    "script @#Metaroom Changed@.";
void MapHandlers::Command_META(VEXOMachine& machine) {
    const std::int32_t id = machine.FetchInteger();
    std::int32_t x = machine.FetchInteger();
    std::int32_t y = machine.FetchInteger();
    const std::int32_t transition = machine.FetchInteger();
    RemoteCamera* camera = machine.GetCurrentCamera();
    if (!camera) {
        if (!World::Current()->SetMetaRoom(id, transition, x, y, false)) {
            VEXOMachine::ThrowRunError(RunError::NoMetaRoom);
        }
        return;
    }
    const MetaRoom* room = Map::Current()->GetMetaRoom(id);
    if (!room) VEXOMachine::ThrowRunError(RunError::NoMetaRoom);
    if (x < 0 || y < 0) {
        x = RoundToInt32(room->cameraPosition.x);
        y = RoundToInt32(room->cameraPosition.y);
    }
    camera->MoveToMetaRoom(*room, x, y, false);
}

HELP(MapHandlers, IntegerRV_META) =
    "Returns the number of the metaroom that the current camera shows, or -1 when it shows none.";
std::int32_t MapHandlers::IntegerRV_META(VEXOMachine& machine) {
    const RemoteCamera* camera = machine.GetCurrentCamera();
    if (!camera) return Map::Current()->GetCurrentMetaRoom();
    // The middle of its view may lie behind the seam.
    const MetaRoom* room = Map::Current()->GetMetaRoom(camera->GetMetaRoomID());
    if (room && room->wraps) return room->id;
    const Rect& view = camera->GetViewRect();
    const Vector2 centre = {static_cast<float>(view.left + view.Width() / 2),
                            static_cast<float>(view.top + view.Height() / 2)};
    int id = -1;
    if (!Map::Current()->GetMetaRoomIDForPoint(centre, id))
        VEXOMachine::ThrowRunError(RunError::NoMetaRoom);
    return id;
}

HELP(MapHandlers, Command_BKGD) =
    "Changes the background of a metaroom to another one of those that @#ADDB@ gave it.  The "
    "transition is played when the metaroom is in view: see @#META@.  While a camera is chosen "
    "with @#SCAM@, only its view changes, and the metaroom keeps its background.";
void MapHandlers::Command_BKGD(VEXOMachine& machine) {
    const std::int32_t id = machine.FetchInteger();
    const std::string name = machine.FetchString();
    const std::int32_t transition = machine.FetchInteger();
    Map& map = *Map::Current();
    const MetaRoom* room = map.GetMetaRoom(id);
    const bool wraps = room && room->wraps;
    const bool fits =
        room && room->backgrounds.contains(name) && (!wraps || BackgroundFits(name, *room));
    if (!fits && wraps) {
        VEXOMachine::ThrowRunErrorFromException(
            BasicException("BKGD: background width does not match the wrapping metaroom"));
    }
    if (RemoteCamera* camera = machine.GetCurrentCamera()) {
        const Point place = camera->GetPosition();
        const Rect extent = GetExtent(camera->GetSprite().CurrentBackground());
        if (fits) camera->MoveToMetaRoom(name, extent, place.x, place.y, false);
        return;
    }
    if (!map.SetBackground(id, name)) VEXOMachine::ThrowRunError(RunError::CantShowBackground);
    if (id != map.GetCurrentMetaRoom()) return;
    MainCamera& camera = MainCamera::Instance();
    if (playerChoices.screenTransitions && transition >= 1 && transition <= 6) {
        camera.UpdateView(false);
        DisplayEngine::Instance().CaptureTransitionFrame();
    }
    const Point place = camera.GetPosition();
    camera.MoveToMetaRoomWithTransition(name, GetExtent(camera.GetSprite().CurrentBackground()),
                                        place.x, place.y, transition, false);
}

HELP(MapHandlers, StringRV_BKGD) =
    "Returns the name of the background of a metaroom.  While a camera is chosen with @#SCAM@, it "
    "is that of the background in its view, whatever the metaroom.";
void MapHandlers::StringRV_BKGD(VEXOMachine& machine, std::string& result) {
    const std::int32_t id = machine.FetchInteger();
    result.clear();
    if (const RemoteCamera* camera = machine.GetCurrentCamera()) {
        const Gallery* gallery = camera->GetSprite().CurrentBackground().GetGallery();
        if (gallery) result = NormaliseAssetPath(gallery->name);
    } else if (!Map::Current()->GetBackground(id, result)) {
        VEXOMachine::ThrowRunError(RunError::NoBackground);
    }
}
