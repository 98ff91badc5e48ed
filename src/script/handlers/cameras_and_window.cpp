#include "display/display_engine.h"
#include "display/main_camera.h"
#include "display/remote_camera.h"
#include "foundation/app_requests.h"
#include "foundation/log.h"
#include "foundation/numbers.h"
#include "map/map.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "world/world.h"

namespace {

Camera& GetCamera(const VEXOMachine& machine) {
    RemoteCamera* chosen = machine.GetCurrentCamera();
    return chosen ? static_cast<Camera&>(*chosen) : MainCamera::Instance();
}

void MoveInMetaRoom(Camera& camera, int x, int y, int pan, bool centre) {
    if (centre) {
        camera.CentreOn(x, y, static_cast<Camera::PanMode>(pan));
    } else if (pan != 0) {
        camera.PanTo(x, y);
    } else {
        camera.MoveBy(x - camera.GetPosition().x, y - camera.GetPosition().y);
    }
}

// To a place in any metaroom. A smooth pan never leads from one into another.
void MoveCamera(const VEXOMachine& machine, int x, int y, int pan, bool centre) {
    World& world = *World::Current();
    int id = -1;
    if (!Map::Current()->GetMetaRoomIDForPoint({static_cast<float>(x), static_cast<float>(y)},
                                               id)) {
        VEXOMachine::ThrowRunError(RunError::NoMetaRoom);
    }
    Camera& camera = GetCamera(machine);
    if (!camera.IsRemote()) {
        if (id == camera.GetMetaRoomID()) {
            MoveInMetaRoom(camera, x, y, pan, centre);
        } else if (!world.SetMetaRoom(id, 0, x, y, centre)) {
            VEXOMachine::ThrowRunError(RunError::NoMetaRoom);
        }
        return;
    }
    const MetaRoom* room = Map::Current()->GetMetaRoom(id);
    if (!room) VEXOMachine::ThrowRunError(RunError::NoMetaRoom);
    if (room->background.empty()) return;
    if (x < 0 || y < 0) {
        x = RoundToInt32(room->cameraPosition.x);
        y = RoundToInt32(room->cameraPosition.y);
    }
    if (camera.GetMetaRoomID() == id) {
        MoveInMetaRoom(camera, x, y, pan, centre);
    } else {
        camera.MoveToMetaRoom(*room, x, y, centre);
    }
}

// The size that scripts lay out their interface for; inside the world, that of the view.
Point GetWindowSize(const VEXOMachine& machine) {
    const Camera& camera = GetCamera(machine);
    if (camera.IsRemote()) return camera.GetScreenSize();
    const Point size = MainCamera::Instance().GetInterfaceViewSize();
    return size.x > 0 && size.y > 0 ? size : MainCamera::Instance().GetViewSize();
}

}  // namespace

// --- Moving ---

HELP(DisplayHandlers, Command_CMRA) =
    "Moves the current camera so that the top left corner of its view is at the given place in the "
    "world.  If pan is 0 the view jumps there, otherwise it scrolls smoothly.  To a place in "
    "another metaroom it always jumps.  See also @#CMRP@.";
void DisplayHandlers::Command_CMRA(VEXOMachine& machine) {
    const std::int32_t x = machine.FetchInteger();
    const std::int32_t y = machine.FetchInteger();
    const std::int32_t pan = machine.FetchInteger();
    MoveCamera(machine, x, y, pan, false);
}

HELP(DisplayHandlers, Command_CMRP) =
    "Centres the current camera on a place in the world.  Pan is one of:<br>0 - jump<br>1 - scroll "
    "smoothly<br>2 - scroll smoothly if the place is already in view, otherwise jump<br>To a place "
    "in another metaroom it always jumps.";
void DisplayHandlers::Command_CMRP(VEXOMachine& machine) {
    const std::int32_t x = machine.FetchInteger();
    const std::int32_t y = machine.FetchInteger();
    const std::int32_t pan = machine.FetchInteger();
    MoveCamera(machine, x, y, pan, true);
}

HELP(DisplayHandlers,
     Command_CMRT) = "Centres the current camera on the target agent.  Pan works as for @#CMRP@.";
void DisplayHandlers::Command_CMRT(VEXOMachine& machine) {
    const Vector2 centre = RequireTarg(machine).GetCentre();
    const std::int32_t pan = machine.FetchInteger();
    MoveCamera(machine, RoundToInt32(centre.x), RoundToInt32(centre.y), pan, true);
}

HELP(DisplayHandlers, Command_TRCK) =
    "Lets the current camera follow an agent.  Set the agent to @#NULL@ to end that.  x% and y% "
    "are the size of a rectangle in the middle of the screen, in percent of it, in which the agent "
    "is kept.  Style is one of:<br>0 - brittle: the camera lets go of the agent when somebody "
    "moves the view so that the agent leaves the rectangle<br>1 - flexible: the view can be moved "
    "away, and the camera follows again once the agent is back in the rectangle<br>2 - hard: the "
    "view can't be moved away from the agent<p>Transition is played when the agent goes to another "
    "metaroom: see @#META@.";
void DisplayHandlers::Command_TRCK(VEXOMachine& machine) {
    const AgentHandle agent = machine.FetchAgent();
    const std::int32_t xPercent = machine.FetchInteger();
    const std::int32_t yPercent = machine.FetchInteger();
    const std::int32_t style = machine.FetchInteger();
    const std::int32_t transition = machine.FetchInteger();
    Camera& camera = GetCamera(machine);
    if (agent.IsLive()) {
        camera.TrackAgent(agent, xPercent, yPercent, static_cast<Camera::TrackStyle>(style),
                          transition);
    } else {
        camera.StopTracking();
    }
}

HELP(DisplayHandlers, AgentRV_TRCK) =
    "Returns the agent that the current camera follows, or @#NULL@.  See the command @#TRCK@.";
AgentHandle DisplayHandlers::AgentRV_TRCK(VEXOMachine& machine) {
    return AgentHandle(GetCamera(machine).GetTrackedAgent());
}

HELP(DisplayHandlers, Command_ZOOM) =
    "Makes the view of a camera inside the world larger by so many pixels each way, which shows "
    "more of the place; with a negative number it shows less, but larger.  x and y become the "
    "centre of the view; -1 -1 keeps the one it has.  Choose the camera with @#SCAM@ first: the "
    "main camera is zoomed by @#WZOM@.";
void DisplayHandlers::Command_ZOOM(VEXOMachine& machine) {
    const std::int32_t pixels = machine.FetchInteger();
    const std::int32_t x = machine.FetchInteger();
    const std::int32_t y = machine.FetchInteger();
    if (RemoteCamera* camera = machine.GetCurrentCamera()) camera->ZoomView(pixels, x, y);
}

HELP(DisplayHandlers, Command_WZOM) =
    "Sets the zoom of the main camera.  1.0 is normal, 2.0 shows everything twice as large; the "
    "smallest possible value depends on the computer and is never below 0.25.  x and y are a place "
    "in the view, in pixels from its top left corner, at which the world stands still; -1 -1 is "
    "the centre.";
void DisplayHandlers::Command_WZOM(VEXOMachine& machine) {
    const float zoom = machine.FetchFloat();
    const std::int32_t x = machine.FetchInteger();
    const std::int32_t y = machine.FetchInteger();
    MainCamera::Instance().ZoomTo(zoom, x, y);
}

HELP(DisplayHandlers,
     FloatRV_WZOM) = "Returns the zoom of the main camera.  See the command @#WZOM@.";
float DisplayHandlers::FloatRV_WZOM(VEXOMachine&) {
    return DisplayEngine::Instance().GetZoom();
}

HELP(DisplayHandlers, Command_SCRL) =
    "Set to 0 to stop the player from scrolling the view, and the main camera from following its "
    "agent.  Set to 1 to allow both again.  See also @#SCOL@.";
void DisplayHandlers::Command_SCRL(VEXOMachine& machine) {
    MainCamera::Instance().scrollingEnabled = machine.FetchInteger() != 0;
}

HELP(DisplayHandlers, Command_FRSH) =
    "Draws the main view again, and lets it catch up with the agent that the camera follows.  "
    "Needed only when a script has moved things and can't wait for the next tick.";
void DisplayHandlers::Command_FRSH(VEXOMachine&) {
    MainCamera::Instance().Refresh();
}

// --- Where the view is ---

HELP(DisplayHandlers,
     IntegerRV_WNDL) = "Returns the world coordinate of the left of the current camera's view.";
std::int32_t DisplayHandlers::IntegerRV_WNDL(VEXOMachine& machine) {
    return GetCamera(machine).GetViewRect().left;
}

HELP(DisplayHandlers,
     IntegerRV_WNDT) = "Returns the world coordinate of the top of the current camera's view.";
std::int32_t DisplayHandlers::IntegerRV_WNDT(VEXOMachine& machine) {
    return GetCamera(machine).GetViewRect().top;
}

HELP(DisplayHandlers, IntegerRV_WNDR) =
    "Returns the world coordinate of the right of the current camera's view: @#WNDL@ plus @#WNDW@.";
std::int32_t DisplayHandlers::IntegerRV_WNDR(VEXOMachine& machine) {
    return GetCamera(machine).GetViewRect().left + GetWindowSize(machine).x;
}

HELP(DisplayHandlers, IntegerRV_WNDB) =
    "Returns the world coordinate of the bottom of the current camera's view: @#WNDT@ plus "
    "@#WNDH@.";
std::int32_t DisplayHandlers::IntegerRV_WNDB(VEXOMachine& machine) {
    return GetCamera(machine).GetViewRect().top + GetWindowSize(machine).y;
}

HELP(DisplayHandlers, IntegerRV_WNDW) =
    "Returns the width of the current camera's view.  That of the main camera is in pixels of the "
    "interface, so that zooming doesn't move what floats on the screen.";
std::int32_t DisplayHandlers::IntegerRV_WNDW(VEXOMachine& machine) {
    return GetWindowSize(machine).x;
}

HELP(DisplayHandlers,
     IntegerRV_WNDH) = "Returns the height of the current camera's view.  See @#WNDW@.";
std::int32_t DisplayHandlers::IntegerRV_WNDH(VEXOMachine& machine) {
    return GetWindowSize(machine).y;
}

HELP(DisplayHandlers,
     IntegerRV_CMRX) = "Returns the x coordinate of the centre of the current camera's view.";
std::int32_t DisplayHandlers::IntegerRV_CMRX(VEXOMachine& machine) {
    const Camera& camera = GetCamera(machine);
    return camera.GetViewRect().left + camera.GetScreenSize().x / 2;
}

HELP(DisplayHandlers,
     IntegerRV_CMRY) = "Returns the y coordinate of the centre of the current camera's view.";
std::int32_t DisplayHandlers::IntegerRV_CMRY(VEXOMachine& machine) {
    const Camera& camera = GetCamera(machine);
    return camera.GetViewRect().top + camera.GetScreenSize().y / 2;
}

// --- Window ---

HELP(DisplayHandlers, Command_DMAP) =
    "Set to 1 to draw the rooms of the map over the main view, and to 0 to stop that.  Walls are "
    "cyan, closed doors red, open ones green, and those that some agents can pass yellow.";
void DisplayHandlers::Command_DMAP(VEXOMachine& machine) {
    MainCamera& camera = MainCamera::Instance();
    camera.showDebugMap = machine.FetchInteger() != 0;
    if (!camera.showDebugMap) camera.needsRedraw = true;
}

HELP(DisplayHandlers,
     Command_WDOW) = "Switches between a window and the full screen, before the next tick.";
void DisplayHandlers::Command_WDOW(VEXOMachine&) {
    appRequests.toggleFullScreen = true;
}

HELP(DisplayHandlers,
     IntegerRV_WDOW) = "Returns 1 when the game fills the screen, and 0 when it runs in a window.";
std::int32_t DisplayHandlers::IntegerRV_WDOW(VEXOMachine&) {
    return DisplayEngine::Instance().IsFullscreen();
}

HELP(DisplayHandlers, Command_UISC) =
    "Sets how large the interface is drawn: agents that float on the screen.  1.0 is normal, and "
    "the range is 0.5 to 8.  The player's settings remember it.  The script 123, Window Resized, "
    "runs on all agents afterwards.";
void DisplayHandlers::Command_UISC(VEXOMachine& machine) {
    DisplayEngine::Instance().SaveInterfaceScale(machine.FetchFloat());
}

HELP(DisplayHandlers,
     FloatRV_UISC) = "Returns how large the interface is drawn.  See the command @#UISC@.";
float DisplayHandlers::FloatRV_UISC(VEXOMachine&) {
    return DisplayEngine::Instance().GetInterfaceScale();
}

HELP(DisplayHandlers, FloatRV_RFPS) =
    "Returns how many frames were drawn in the last second.  For the speed of the world, see "
    "@#PACE@.";
float DisplayHandlers::FloatRV_RFPS(VEXOMachine&) {
    return DisplayEngine::Instance().GetMeasuredFPS();
}

HELP(DisplayHandlers, StringRV_MODU) =
    "Returns the name of the display engine and the modules that the engine has loaded.";
void DisplayHandlers::StringRV_MODU(VEXOMachine&, std::string& result) {
    result = SystemInfo::DisplayAndModules();
}

HELP(DisplayHandlers, StringRV_UFOS) = "Returns the name and the version of the operating system.";
void DisplayHandlers::StringRV_UFOS(VEXOMachine&, std::string& result) {
    result = SystemInfo::OSVersion();
}
