#include "foundation/file_path.h"
#include "foundation/numbers.h"
#include "foundation/picture_formats.h"
#include "foundation/this_game.h"
#include "images/draw_options.h"
#include "images/picture_names.h"
#include "platform/paths.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "world/world.h"

HELP(AgentHandlers, Command_SHOW) =
    "Shows @#TARG@ on the cameras (1), or hides it (0).  Only its picture is gone then: creatures "
    "still see the agent, and the hand can click it and pick it up.";
void AgentHandlers::Command_SHOW(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t visibility = machine.FetchInteger();
    if (visibility != 0) {
        (*target).Show();
    } else {
        (*target).Hide();
    }
}

HELP(AgentHandlers, IntegerRV_SHOW) =
    "Returns 1 if @#TARG@ is shown on the cameras, 0 if it is hidden.  See also @#VISI@.";
std::int32_t AgentHandlers::IntegerRV_SHOW(VEXOMachine& machine) {
    return RequireTarg(machine).IsShown() ? 1 : 0;
}

HELP(AgentHandlers, IntegerRV_VISI) =
    "Returns 1 if @#TARG@ is in the view of the main camera, otherwise 0.  Other cameras don't "
    "count, whatever checkAllCameras is.";
std::int32_t AgentHandlers::IntegerRV_VISI(VEXOMachine& machine) {
    const Target target(machine);
    machine.FetchInteger();
    return (*target).IsOnScreen() ? 1 : 0;
}

HELP(AgentHandlers, IntegerRV_ONTV) =
    "Returns 1 if the agent is in the view of the main camera, otherwise 0: @#VISI@ for any agent.";
std::int32_t AgentHandlers::IntegerRV_ONTV(VEXOMachine& machine) {
    AgentHandle agent = machine.FetchAgent();
    machine.FetchInteger();
    if (!agent.IsValid()) VEXOMachine::ThrowInvalidAgentHandle(RunError::NoAgent);
    return agent.GetAgentReference().IsOnScreen() ? 1 : 0;
}

HELP(AgentHandlers, Command_MIRA) =
    "Mirrors the picture of @#TARG@ left to right (1), or shows it as it is (0).  See also "
    "@#FLIP@.";
void AgentHandlers::Command_MIRA(VEXOMachine& machine) {
    const std::int32_t on = machine.FetchInteger();
    RequireTarg(machine).SetMirrored(on != 0);
}

HELP(AgentHandlers, IntegerRV_MIRA) =
    "Returns 1 if the picture of @#TARG@ is mirrored, otherwise 0.  The @#MIRA@ command sets it.";
std::int32_t AgentHandlers::IntegerRV_MIRA(VEXOMachine& machine) {
    return RequireTarg(machine).mirrored ? 1 : 0;
}

HELP(AgentHandlers, Command_FLIP) =
    "Turns the picture of @#TARG@ upside down (1), or shows it as it is (0).  See also @#MIRA@.";
void AgentHandlers::Command_FLIP(VEXOMachine& machine) {
    const std::int32_t on = machine.FetchInteger();
    RequireTarg(machine).SetFlipped(on != 0);
}

HELP(AgentHandlers, IntegerRV_FLIP) =
    "Returns 1 if the picture of @#TARG@ is upside down, otherwise 0.  The @#FLIP@ command sets "
    "it.";
std::int32_t AgentHandlers::IntegerRV_FLIP(VEXOMachine& machine) {
    return RequireTarg(machine).flipped ? 1 : 0;
}

HELP(AgentHandlers, Command_ROTA) =
    "Rotates the picture of @#TARG@, or of its current @#PART@, by an angle in degrees, clockwise. "
    " It turns about its centre, or about the point set with @#ROTP@.  With part -1 all parts of a "
    "compound agent turn.";
void AgentHandlers::Command_ROTA(VEXOMachine& machine) {
    const std::int32_t angle = machine.FetchInteger() % 360;
    RequireTarg(machine).SetRotation(angle < 0 ? angle + 360 : angle, machine.GetPart());
}

HELP(AgentHandlers, IntegerRV_ROTA) =
    "Returns by how many degrees the picture of @#TARG@, or of its current @#PART@, is rotated, "
    "from 0 to 359.";
std::int32_t AgentHandlers::IntegerRV_ROTA(VEXOMachine& machine) {
    return RequireTarg(machine).GetRotation(machine.GetPart());
}

HELP(AgentHandlers, Command_ROTP) =
    "Sets the point that the picture of @#TARG@, or of its current @#PART@, turns about (see "
    "@#ROTA@), in pixels from its top left corner.  With 0 for yesOrNo it turns about its centre "
    "again.";
void AgentHandlers::Command_ROTP(VEXOMachine& machine) {
    const std::int32_t x = machine.FetchInteger();
    const std::int32_t y = machine.FetchInteger();
    const std::int32_t on = machine.FetchInteger();
    Agent& agent = RequireTarg(machine);
    if (on != 0) {
        agent.SetRotationPoint({static_cast<float>(x), static_cast<float>(y)}, machine.GetPart());
    } else {
        agent.ClearRotationPoint(machine.GetPart());
    }
}

HELP(AgentHandlers, IntegerRV_ROTP) =
    "Returns x (1) or y (2) of the point that the picture of @#TARG@, or of its current @#PART@, "
    "turns about.  -1 if the @#ROTP@ command set none.";
std::int32_t AgentHandlers::IntegerRV_ROTP(VEXOMachine& machine) {
    const std::int32_t attribute = machine.FetchInteger();
    const Agent& agent = RequireTarg(machine);
    const std::int32_t part = machine.GetPart();
    if (attribute < 1 || attribute > 2 || !agent.HasRotationPoint(part)) return -1;
    const Vector2 point = agent.GetRotationPoint(part);
    return TruncToInt32(attribute == 1 ? point.x : point.y);
}

HELP(AgentHandlers, Command_OUTL) =
    "Draws an outline around @#TARG@ (1), or removes it (0).  Red, green and blue are 0 to 255, "
    "the thickness is in pixels.";
void AgentHandlers::Command_OUTL(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t on = machine.FetchInteger();
    const auto red = static_cast<std::uint8_t>(machine.FetchInteger());
    const auto green = static_cast<std::uint8_t>(machine.FetchInteger());
    const auto blue = static_cast<std::uint8_t>(machine.FetchInteger());
    const std::int32_t thickness =
        thisGame.dialect == Dialect::DirectDisplay ? 1 : machine.FetchInteger();
    if (on != 0) {
        (*target).SetOutline(red, green, blue, thickness);
    } else {
        (*target).ClearOutline();
    }
}

HELP(AgentHandlers, Command_BLCK) =
    "Sets the size of the frames that the sprite file of @#TARG@, or of its current @#PART@, is "
    "cut into, in pixels.  Use it for files that hold one large picture (.bmp).";
void AgentHandlers::Command_BLCK(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t width = machine.FetchInteger();
    const std::int32_t height = machine.FetchInteger();
    (*target).SetBlockSize(width, height, machine.GetPart());
}

HELP(AgentHandlers, IntegerRV_TINT) =
    "Returns one value of the tint of @#TARG@, or of its current @#PART@: 1 red, 2 green, 3 blue, "
    "4 rotation, 5 swap.  128 leaves the picture as it is.  -1 if it has no tint.  The @#TINT@ "
    "command sets them; those of a creature come from its genes.";
std::int32_t AgentHandlers::IntegerRV_TINT(VEXOMachine& machine) {
    const std::int32_t attribute = machine.FetchInteger();
    TintParams tint;
    if (!RequireTarg(machine).QueryTint(tint, machine.GetPart())) return -1;
    switch (attribute) {
        case 1:
            return tint.red;
        case 2:
            return tint.green;
        case 3:
            return tint.blue;
        case 4:
            return tint.rotation;
        case 5:
            return tint.swap;
        default:
            return -1;
    }
}

HELP(AgentHandlers, Command_UCLN) =
    "Gives back the images that @#TARG@ has for itself alone, as after @#TINO@, and shows those of "
    "its sprite file again.";
void AgentHandlers::Command_UCLN(VEXOMachine& machine) {
    RequireTarg(machine).UncloneImage(0);
}

HELP(AgentHandlers, IntegerRV_TRAN) =
    "Returns 1 if the picture of @#TARG@ is transparent at a place on the map, or isn't there at "
    "all, and 0 where it can be seen.";
std::int32_t AgentHandlers::IntegerRV_TRAN(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t x = machine.FetchInteger();
    const std::int32_t y = machine.FetchInteger();
    return (*target).HitTest({static_cast<float>(x), static_cast<float>(y)}, true) ? 0 : 1;
}

HELP(AgentHandlers, Command_IMGE) =
    "Saves all images of @#TARG@ as a sprite file in the Images folder, under this name and with "
    "the ending of its format.  When there is a picture of that name, it stays, and the new one "
    "takes its place in this world only.  Creatures can't be saved so.";
void AgentHandlers::Command_IMGE(VEXOMachine& machine) {
    const Target target(machine);
    const std::string name = machine.FetchString();
    const Agent& agent = *target;
    if (agent.HasType(creatureAgentBit)) return;
    const std::string file =
        MakeSpriteFileName(name, agent.IsImage32Bit() ? PictureCodec::PNGs : PictureCodec::Runs);
    const bool isTaken = IsPictureThere(name);
    const FilePath ofWorld(file, DirectoryKind::Images, true);
    const std::string place = isTaken ? ofWorld.GetPlaceInWorld()
                                      : DirectoryManager::GetHome(DirectoryKind::Images) + file;
    const bool replacesOlder = FileExists(place);
    if (!IsPlainName(file) || place.empty() || !agent.SaveImages(place))
        throw VEXOMachineRunError("The agent's images can't be saved as '" + name + "'");
    if (isTaken) World::Current()->MarkFileCreated(ofWorld, replacesOlder);
}
