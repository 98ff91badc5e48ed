// What scripts do with the texts, graphs and cameras of compound agents.

#include "agents/ui_text.h"
#include "display/remote_camera.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "script/handlers/part_access.h"

namespace {

// The current part of TARG, which has to be of that kind.
template <class Part>
Part& RequireCurrentPart(VEXOMachine& machine, std::int32_t kind, RunError error) {
    CompoundPart& part = RequirePart(machine, machine.GetPart());
    if (!part.Is(kind)) VEXOMachine::ThrowRunError(error, machine.GetPart());
    return static_cast<Part&>(part);
}

UITextPart& RequireText(VEXOMachine& machine) {
    return RequireCurrentPart<UITextPart>(machine, CompoundPart::text, RunError::NotTextPart);
}

UIGraph& RequireGraph(VEXOMachine& machine) {
    return RequireCurrentPart<UIGraph>(machine, CompoundPart::graph, RunError::NotGraphPart);
}

}  // namespace

HELP(CompoundHandlers, IntegerRV_PART) =
    "Returns 1 if the compound agent @#TARG@ has a part of this number, otherwise 0.";
std::int32_t CompoundHandlers::IntegerRV_PART(VEXOMachine& machine) {
    const std::int32_t part = machine.FetchInteger();
    return RequireCompoundTarget(machine).IsValidPart(part);
}

// ---- Texts --------------------------------------------------------------------------------------

HELP(CompoundHandlers, Command_PTXT) =
    "Sets the text of the current text @#PART@.  &lt;tint 255 0 0&gt; in it colours the text "
    "behind it like @#TINT@, here red, and &lt;tint&gt; ends that.";
void CompoundHandlers::Command_PTXT(VEXOMachine& machine) {
    const std::string text = machine.FetchString();
    RequireText(machine).SetText(text);
}

HELP(CompoundHandlers, StringRV_PTXT) =
    "Returns the text of the current text @#PART@, as the player sees it.  It is empty if the part "
    "shows no text.";
void CompoundHandlers::StringRV_PTXT(VEXOMachine& machine, std::string& result) {
    const CompoundPart& part = RequirePart(machine, machine.GetPart());
    result.clear();
    if (part.Is(CompoundPart::text)) result = static_cast<const UITextPart&>(part).GetText();
}

HELP(CompoundHandlers, Command_PAGE) =
    "Shows another page of the current text @#PART@.  The first page is 0, and @#NPGS@ tells how "
    "many there are.";
void CompoundHandlers::Command_PAGE(VEXOMachine& machine) {
    RequireTarg(machine);
    const std::int32_t page = machine.FetchInteger();
    RequireText(machine).ShowPage(page);
}

HELP(CompoundHandlers,
     IntegerRV_PAGE) = "Returns the page that the current text @#PART@ shows, from 0.";
std::int32_t CompoundHandlers::IntegerRV_PAGE(VEXOMachine& machine) {
    return RequireText(machine).GetPage();
}

HELP(CompoundHandlers, IntegerRV_NPGS) =
    "Returns how many pages the text of the current text @#PART@ fills.  See also @#PAGE@.";
std::int32_t CompoundHandlers::IntegerRV_NPGS(VEXOMachine& machine) {
    return RequireText(machine).CountPages();
}

HELP(CompoundHandlers, Command_FRMT) =
    "Sets how the current text @#PART@ places its text, from the next change of text or page on.  "
    "Margins and line spacing are in pixels; character_spacing has no effect.  Justification is "
    "the sum of:<br>0 - left<br>1 - right<br>2 - centre<br>4 - bottom<br>8 - middle<br>16 - the "
    "last page is full, rather than the first<br>A new part has 8 8 8 8 0 0 0.  A line that the "
    "margins push over its edge isn't seen.";
void CompoundHandlers::Command_FRMT(VEXOMachine& machine) {
    RequireTarg(machine);
    TextFormat format;
    format.leftMargin = machine.FetchInteger();
    format.topMargin = machine.FetchInteger();
    format.rightMargin = machine.FetchInteger();
    format.bottomMargin = machine.FetchInteger();
    format.lineSpacing = machine.FetchInteger();
    format.characterSpacing = machine.FetchInteger();
    format.justification = machine.FetchInteger();
    RequireText(machine).SetFormat(format);
}

HELP(CompoundHandlers, Command_FCUS) =
    "Gives the keyboard to the current @#PART@, which has to be a text entry part.  If @#TARG@ is "
    "@#NULL@, no text has it any more.";
void CompoundHandlers::Command_FCUS(VEXOMachine& machine) {
    if (!machine.GetTarg().IsValid()) {
        TranslatedCharTarget::MoveFocus(nullptr);
        return;
    }
    TranslatedCharTarget::MoveFocus(&RequireCurrentPart<UIText>(machine, CompoundPart::editableText,
                                                                RunError::NotKeyboardPart));
}

// ---- Graphs -------------------------------------------------------------------------------------

HELP(CompoundHandlers, Command_GRPL) =
    "Adds a line to the current graph @#PART@.  Red, green and blue are 0 to 255.  min_y is the "
    "value at the bottom of the graph, max_y the one at its top.";
void CompoundHandlers::Command_GRPL(VEXOMachine& machine) {
    RequireTarg(machine);
    const auto red = static_cast<std::uint8_t>(machine.FetchInteger());
    const auto green = static_cast<std::uint8_t>(machine.FetchInteger());
    const auto blue = static_cast<std::uint8_t>(machine.FetchInteger());
    const float minimum = machine.FetchFloat();
    const float maximum = machine.FetchFloat();
    RequireGraph(machine).AddLine(red, green, blue, minimum, maximum);
}

HELP(CompoundHandlers, Command_GRPV) =
    "Adds a value to a line of the current graph @#PART@; the first line is 0.  The graph is drawn "
    "when its last line gets a value, so give them one each, in order.";
void CompoundHandlers::Command_GRPV(VEXOMachine& machine) {
    RequireTarg(machine);
    const std::int32_t line = machine.FetchInteger();
    const float value = machine.FetchFloat();
    RequireGraph(machine).AddValue(line, value);
}

// ---- Cameras ------------------------------------------------------------------------------------

HELP(CompoundHandlers, Command_SCAM) =
    "Chooses the camera that the following camera commands act on: that of a camera part (see "
    "@#PAT: CMRA@), or the main camera for @#NULL@ and for any other part or agent.";
void CompoundHandlers::Command_SCAM(VEXOMachine& machine) {
    AgentHandle agent = machine.FetchAgent();
    const std::int32_t number = machine.FetchInteger();
    RemoteCamera* camera = nullptr;
    if (agent.IsCompoundAgent()) {
        const CompoundPart* part = agent.GetCompoundAgentReference().GetPart(number);
        if (!part) VEXOMachine::ThrowRunError(RunError::NoPart, number);
        if (part->Is(CompoundPart::camera)) {
            camera = static_cast<const CameraPart*>(part)->GetCamera();
        }
    }
    machine.SetCurrentCamera(camera);
}
