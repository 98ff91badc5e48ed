// Making the parts of compound agents, and placing them.

#include "agents/agent_manager.h"
#include "agents/ui_text.h"
#include "foundation/this_game.h"
#include "images/picture_names.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "script/handlers/part_access.h"

namespace {

// TARG has to be a compound agent before the operands are read, and may have become another one
// while they were.
class NewPart {
public:
    explicit NewPart(VEXOMachine& m) : machine(m) {
        RequireCompoundTarget(machine);
        number = machine.FetchInteger();
    }
    // Buttons have an operand for the number of images among these. Where the picture is optional,
    // a blank name is none.
    PartPicture FetchPicture(std::int32_t* imageCount = nullptr, bool isOptional = false) {
        PartPicture picture;
        const std::string name = machine.FetchString();
        if (!isOptional || !name.empty()) picture.gallery = MakeSpriteFilePath(name);
        picture.firstImage = machine.FetchInteger();
        if (imageCount) *imageCount = machine.FetchInteger();
        picture.place = FetchPoint(machine);
        picture.planeOffset = machine.FetchInteger();
        return picture;
    }
    void Add(std::unique_ptr<CompoundPart> part) {
        if (!RequireCompoundTarget(machine).AddPart(number, std::move(part))) {
            VEXOMachine::ThrowRunError(RunError::CantAddPart, number);
        }
    }

private:
    VEXOMachine& machine;
    std::int32_t number = 0;
};

// The size of the font's characters is the font's own; the language has operands for it.
void FetchColour(VEXOMachine& machine, TextStyle& style) {
    machine.FetchInteger();
    machine.FetchInteger();
    const std::int32_t red = machine.FetchInteger();
    const std::int32_t green = machine.FetchInteger();
    const std::int32_t blue = machine.FetchInteger();
    style.isBold = machine.FetchInteger() != 0;
    if (static_cast<std::uint32_t>(red | green | blue) > 255)
        VEXOMachine::ThrowRunError(RunError::OutOfRange);
    style.red = static_cast<std::uint8_t>(red);
    style.green = static_cast<std::uint8_t>(green);
    style.blue = static_cast<std::uint8_t>(blue);
}

void AddText(VEXOMachine& machine, bool isColoured) {
    NewPart part(machine);
    const PartPicture picture = part.FetchPicture();
    const std::int32_t message = machine.FetchInteger();
    TextStyle style{machine.FetchString()};
    if (isColoured) FetchColour(machine, style);
    part.Add(std::make_unique<UIText>(picture, style, message));
}

void AddFixedText(VEXOMachine& machine, bool isColoured) {
    NewPart part(machine);
    const PartPicture picture = part.FetchPicture();
    TextStyle style{machine.FetchString()};
    if (isColoured) FetchColour(machine, style);
    part.Add(std::make_unique<UIFixedText>(picture, style));
}

void TurnPart(VEXOMachine& machine, bool CompoundPart::*isTurned) {
    const std::int32_t number = machine.FetchInteger();
    const std::int32_t on = machine.FetchInteger();
    CompoundPart& part = RequirePart(machine, number);
    part.*isTurned = on != 0;
    part.TurnWithAgent(part.owner->mirrored, part.owner->flipped);
}

}  // namespace

HELP(CompoundHandlers, Command_PAT_DULL) =
    "Adds a part to the compound agent @#TARG@ that only shows a picture.  Part numbers go up to "
    "10000; 0 is the agent's first picture.  The sprite_file is the name of a file in the Images "
    "folder without its ending, first_image the one that its @#POSE@s are counted from.  rel_x and "
    "rel_y are the place of its top left corner, seen from that of part 0, and rel_plane is added "
    "to the plane of part 0: parts with a higher one are in front.";
void CompoundHandlers::Command_PAT_DULL(VEXOMachine& machine) {
    NewPart part(machine);
    const PartPicture picture = part.FetchPicture();
    const std::int32_t imageCount =
        thisGame.dialect == Dialect::DirectDisplay ? machine.FetchInteger() : 0;
    part.Add(std::make_unique<CompoundPart>(picture, imageCount));
}

HELP(CompoundHandlers, Command_PAT_BUTT) =
    "Adds a button to the compound agent @#TARG@, with the picture and place of a @#PAT: DULL@ "
    "part.  anim_hover is the animation it shows while the hand is over it, as for @#ANIM@; [] for "
    "none.  A click sends message_id to the agent, with the number of the part in @#_P1_@.  With "
    "option 0 all of its box can be clicked, with 1 only what can be seen of it.";
void CompoundHandlers::Command_PAT_BUTT(VEXOMachine& machine) {
    NewPart part(machine);
    std::int32_t imageCount = 0;
    const PartPicture picture = part.FetchPicture(&imageCount);
    std::vector<std::uint8_t> hover;
    machine.FetchByteString(hover);
    const std::int32_t message = machine.FetchInteger();
    const std::int32_t byPixel = machine.FetchInteger();
    auto button = std::make_unique<UIButton>(picture, imageCount);
    button->messageId = message;
    button->hitOnOpaquePixels = byPixel != 0;
    button->hoverAnimation = std::move(hover);
    part.Add(std::move(button));
}

HELP(CompoundHandlers, Command_PAT_TEXT) =
    "Creates a text entry part.  Gains the focus when you click on it, or with the @#FCUS@ "
    "command.  Sends the message_id when return is pressed - a good place to use @#PTXT@ to get "
    "the text out, and to set the focus elsewhere.  Set message_id to 0 to not call any script, "
    "or to -1 to not send any message and instead insert a carriage return.";
void CompoundHandlers::Command_PAT_TEXT(VEXOMachine& machine) {
    AddText(machine, false);
}

HELP(CompoundHandlers, Command_PAT_FIXD) =
    "Adds a part to the compound agent @#TARG@ that shows a text over its picture.  Set the text "
    "with @#PTXT@ and its margins with @#FRMT@.  font_sprite is a sprite file whose image n is the "
    "character 32 + n.";
void CompoundHandlers::Command_PAT_FIXD(VEXOMachine& machine) {
    AddFixedText(machine, false);
}

HELP(CompoundHandlers, Command_PAT_TXTC) =
    "Adds a text entry part like @#PAT: TEXT@, with a colour for the text and, if bold is not 0, "
    "thicker characters.  Red, green and blue are 0 to 255; 128 for all of them leaves the font as "
    "it is.  font_width and font_height have no effect.";
void CompoundHandlers::Command_PAT_TXTC(VEXOMachine& machine) {
    AddText(machine, true);
}

HELP(CompoundHandlers, Command_PAT_FXDC) =
    "Adds a text part like @#PAT: FIXD@, with a colour and weight as for @#PAT: TXTC@.";
void CompoundHandlers::Command_PAT_FXDC(VEXOMachine& machine) {
    AddFixedText(machine, true);
}

HELP(CompoundHandlers, Command_PAT_CMRA) =
    "Adds a part to the compound agent @#TARG@ that shows what a camera of its own sees: "
    "viewWidth by viewHeight pixels of the world.  It is drawn cameraWidth by cameraHeight pixels "
    "large, at most as large as the view, behind a picture such as a frame; a blank overlay_sprite "
    "is none.  Choose the camera with @#SCAM@ to move it.";
void CompoundHandlers::Command_PAT_CMRA(VEXOMachine& machine) {
    NewPart part(machine);
    const PartPicture picture = part.FetchPicture(nullptr, true);
    Point view;
    view.x = machine.FetchInteger();
    view.y = machine.FetchInteger();
    Point camera;
    camera.x = machine.FetchInteger();
    camera.y = machine.FetchInteger();
    part.Add(std::make_unique<CameraPart>(picture, view, camera));
}

HELP(CompoundHandlers, Command_PAT_GRPH) =
    "Adds a part to the compound agent @#TARG@ that draws a graph over its picture.  Add lines "
    "with @#GRPL@ and values with @#GRPV@; numValues is how many of them each line shows.";
void CompoundHandlers::Command_PAT_GRPH(VEXOMachine& machine) {
    NewPart part(machine);
    const PartPicture picture = part.FetchPicture();
    const std::int32_t count = machine.FetchInteger();
    part.Add(std::make_unique<UIGraph>(picture, count));
}

HELP(CompoundHandlers, Command_PAT_CHAR) =
    "Adds a part to the compound agent @#TARG@ that shows the first picture of the sprite file "
    "\"blnk\", at the place of part 0.";
void CompoundHandlers::Command_PAT_CHAR(VEXOMachine& machine) {
    NewPart part(machine);
    PartPicture picture;
    picture.gallery = MakeSpriteFilePath("blnk");
    part.Add(std::make_unique<CompoundPart>(picture));
}

HELP(CompoundHandlers, Command_PAT_KILL) =
    "Destroys the specified part of a compound agent.  You can't destroy part 0.";
void CompoundHandlers::Command_PAT_KILL(VEXOMachine& machine) {
    RequireCompoundTarget(machine);
    const std::int32_t part = machine.FetchInteger();
    RequireCompoundTarget(machine).RemovePart(part);
}

HELP(CompoundHandlers, Command_PAT_MOVE) =
    "Moves a part of the compound agent @#TARG@ to another place, seen from the agent's own.  "
    "Nothing happens if there is no such part.";
void CompoundHandlers::Command_PAT_MOVE(VEXOMachine& machine) {
    RequireCompoundTarget(machine);
    const std::int32_t number = machine.FetchInteger();
    const Vector2 place = FetchPoint(machine);
    const CompoundAgent& agent = RequireCompoundTarget(machine);
    CompoundPart* part = agent.GetPart(number);
    if (!part) return;
    part->relativePosition = place;
    part->UpdatePosition(agent.GetPosition());
}

HELP(CompoundHandlers, Command_PAT_MIRA) =
    "Mirrors one part of the compound agent @#TARG@ left to right (1), or shows it as it is (0).  "
    "If the agent itself is mirrored with @#MIRA@, it is the other way round.";
void CompoundHandlers::Command_PAT_MIRA(VEXOMachine& machine) {
    TurnPart(machine, &CompoundPart::mirrored);
}

HELP(CompoundHandlers, Command_PAT_FLIP) =
    "Turns one part of the compound agent @#TARG@ upside down (1), or shows it as it is (0).  If "
    "the agent itself is upside down with @#FLIP@, it is the other way round.";
void CompoundHandlers::Command_PAT_FLIP(VEXOMachine& machine) {
    TurnPart(machine, &CompoundPart::flipped);
}

HELP(CompoundHandlers, IntegerRV_PAT_MIRA) =
    "Returns 1 if the part of the compound agent @#TARG@ was mirrored with @#PAT: MIRA@, otherwise "
    "0.";
std::int32_t CompoundHandlers::IntegerRV_PAT_MIRA(VEXOMachine& machine) {
    return RequirePart(machine, machine.FetchInteger()).mirrored;
}

HELP(CompoundHandlers, IntegerRV_PAT_FLIP) =
    "Returns 1 if the part of the compound agent @#TARG@ was turned upside down with @#PAT: FLIP@, "
    "otherwise 0.";
std::int32_t CompoundHandlers::IntegerRV_PAT_FLIP(VEXOMachine& machine) {
    return RequirePart(machine, machine.FetchInteger()).flipped;
}
