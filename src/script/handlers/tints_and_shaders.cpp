#include <algorithm>

#include "agents/agent.h"
#include "display/display_engine.h"
#include "display/main_camera.h"
#include "display/shader_pack.h"
#include "foundation/numbers.h"
#include "foundation/strings.h"
#include "foundation/this_game.h"
#include "images/tint_manager.h"
#include "map/map.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"
#include "script/operands.h"
#include "script/vexo_machine.h"
#include "world/world.h"

namespace {

struct TintValues {
    explicit TintValues(VEXOMachine& machine) {
        for (std::int32_t* value : {&red, &green, &blue, &rotation, &swap}) {
            *value = machine.FetchInteger();
        }
    }
    bool IsRemoval() const { return red == -1 && green == -1 && blue == -1; }
    TintManager Build() const {
        TintManager tint;
        tint.BuildTintTable(static_cast<std::int16_t>(red), static_cast<std::int16_t>(green),
                            static_cast<std::int16_t>(blue), static_cast<std::uint8_t>(rotation),
                            static_cast<std::uint8_t>(swap));
        return tint;
    }

    std::int32_t red = 0;
    std::int32_t green = 0;
    std::int32_t blue = 0;
    std::int32_t rotation = 0;
    std::int32_t swap = 0;
};

ShaderParams FetchShaderParams(VEXOMachine& machine) {
    VEXOVar value;
    machine.FetchVariable(value);
    if (value.GetKind() != VEXOVar::Kind::List) VEXOMachine::ThrowRunError(RunError::NotList);
    const VEXOVar::Sequence& list = value.GetList();
    ShaderParams params{};
    if (list.size() > params.size()) VEXOMachine::ThrowRunError(RunError::TooManyShaderParameters);
    for (std::size_t i = 0; i < list.size(); ++i) {
        switch (list[i].GetKind()) {
            case VEXOVar::Kind::Integer:
                params[i] = static_cast<float>(list[i].GetInteger());
                break;
            case VEXOVar::Kind::Float:
                params[i] = list[i].GetFloat();
                break;
            default:
                VEXOMachine::ThrowRunError(RunError::NotNumber);
        }
    }
    return params;
}

// Fails when the pack is missing or can't be used. An empty name is no shader.
void CheckShader(const std::string& name, bool forWholeScreen) {
    DisplayEngine& engine = DisplayEngine::Instance();
    if (name.empty() || !ShaderPack::UserShadersEnabled() ||
        (forWholeScreen && !engine.SupportsFullscreenShaders())) {
        return;
    }
    if (!ShaderPack::FileExists(name)) VEXOMachine::ThrowRunError(RunError::NoShader, name);
    const ShaderPack* pack = ShaderPack::Load(name);
    if (!pack) VEXOMachine::ThrowRunError(RunError::BadShader, name);
    if (forWholeScreen && pack->readsScene)
        VEXOMachine::ThrowRunError(RunError::ShaderReadsScene, name);
    if (!engine.LoadShaderPack(name)) VEXOMachine::ThrowRunError(RunError::BadShader, name);
}

MetaRoom& RequireMetaRoom(std::int32_t id) {
    MetaRoom* room = Map::Current()->GetMetaRoom(id);
    if (!room) VEXOMachine::ThrowRunError(RunError::NoMetaRoom);
    return *room;
}

}  // namespace

// --- Tints ---

HELP(DisplayHandlers, Command_WTNT) =
    "Sets one of the world's 256 tints, which @#TNTW@ and @#TNTC@ give to agents.  For each of the "
    "five values 128 leaves the colours as they are.  Red_tint, green_tint and blue_tint add to "
    "the colour or take away from it.  Rotation above 128 moves green into red, blue into green "
    "and red into blue, and below 128 the other way round.  Swap exchanges red and blue.  What "
    "already has the tint keeps the old colours.";
void DisplayHandlers::Command_WTNT(VEXOMachine& machine) {
    const std::int32_t index = machine.FetchInteger();
    const TintValues values(machine);
    if (index < 0) return;
    const auto byte = [](std::int32_t value) { return static_cast<std::uint8_t>(value); };
    World::Current()->GetTint(index).BuildTintTable(byte(values.red), byte(values.green),
                                                    byte(values.blue), byte(values.rotation),
                                                    byte(values.swap));
}

HELP(DisplayHandlers, Command_TNTW) =
    "Gives the target agent, or its current @#PART@, one of the world's tints.  See @#WTNT@.";
void DisplayHandlers::Command_TNTW(VEXOMachine& machine) {
    const std::int32_t index = machine.FetchInteger();
    RequireTarg(machine).ApplyTint(&World::Current()->GetTint(index), machine.GetPart(), false);
}

HELP(DisplayHandlers, Command_TINT) =
    "Tints the target agent, or its current @#PART@.  For the five values see @#WTNT@.  Set "
    "red_tint, green_tint and blue_tint to -1 to take the tint away.  A creature with a skeleton "
    "keeps its colours: see @#TNTC@.";
void DisplayHandlers::Command_TINT(VEXOMachine& machine) {
    const TintValues values(machine);
    Agent& agent = RequireTarg(machine);
    if (values.IsRemoval()) {
        agent.ApplyTint(nullptr, machine.GetPart(), false);
    } else {
        const TintManager tint = values.Build();
        agent.ApplyTint(&tint, machine.GetPart(), false);
    }
}

HELP(DisplayHandlers, Command_TINO) =
    "Tints only the image that the target agent shows now, like @#TINT@.  The agent loses its "
    "other images, which saves memory for pictures that never change.";
void DisplayHandlers::Command_TINO(VEXOMachine& machine) {
    const TintManager tint = TintValues(machine).Build();
    RequireTarg(machine).ApplyTint(&tint, machine.GetPart(), true);
}

HELP(DisplayHandlers, Command_QORL) =
    "Tints the whole screen.  Mode is one of:<br>0 - off<br>1 - on<br>2 - on, with dark strands "
    "that grow in from both sides<p>Red, green and blue are 0 to 255 and multiply the colours of "
    "the picture: 255 leaves them as they are.";
void DisplayHandlers::Command_QORL(VEXOMachine& machine) {
    ScreenTint tint;
    const std::int32_t mode = machine.FetchInteger();
    tint.on = mode != 0;
    tint.stripes = mode == 2;
    for (std::uint8_t* value : {&tint.red, &tint.green, &tint.blue}) {
        *value = static_cast<std::uint8_t>(std::clamp(machine.FetchInteger(), 0, 255));
    }
    DisplayEngine::Instance().screenTint = tint;
    MainCamera::Instance().needsRedraw = true;
}

HELP(DisplayHandlers, IntegerRV_QORL) =
    "Returns the mode of the tint over the whole screen.  See the command @#QORL@.";
std::int32_t DisplayHandlers::IntegerRV_QORL(VEXOMachine&) {
    const ScreenTint& tint = DisplayEngine::Instance().screenTint;
    return tint.on ? 1 + tint.stripes : 0;
}

HELP(DisplayHandlers, Command_TNTC) =
    "Gives a body part of the target creature one of the world's tints (see @#WTNT@), whatever its "
    "genes say; -1 gives the choice back to them.  With 0 for commit_changes nothing is seen until "
    "a later change commits them all.  For the parts see @#LIMB@.";
void DisplayHandlers::Command_TNTC(VEXOMachine& machine) {
    const std::int32_t tint = machine.FetchInteger();
    const std::int32_t part = machine.FetchInteger();
    const std::int32_t commit = machine.FetchInteger();
    if (tint < -1 || tint > 255) VEXOMachine::ThrowRunError(RunError::OutOfRange, tint);
    RequireCreatureTarg(machine).SetPartTint(tint, part, commit != 0);
}

// --- Shaders ---

HELP(DisplayHandlers, Command_SHDR) =
    "Draws the target agent, or its current @#PART@, with a shader from the Shaders directory.  "
    "Params_list is a list of up to 64 numbers for it.  An empty name takes the shader away.";
void DisplayHandlers::Command_SHDR(VEXOMachine& machine) {
    const std::string name = LowerCased(machine.FetchString());
    const ShaderParams params = FetchShaderParams(machine);
    Agent& agent = RequireTarg(machine);
    CheckShader(name, false);
    agent.SetShader(name, &params, machine.GetPart());
}

HELP(DisplayHandlers, StringRV_SHDR) =
    "Returns the name of the shader of the target agent, or of its current @#PART@.  It is empty "
    "when there is none.";
void DisplayHandlers::StringRV_SHDR(VEXOMachine& machine, std::string& result) {
    result.clear();
    RequireTarg(machine).GetShader(result, nullptr, machine.GetPart());
}

HELP(DisplayHandlers, Command_SHDB) =
    "Sets how many pixels the shader of the target agent may draw beyond each side of the image, "
    "up to 4096.  A negative number takes what the shader itself declares (QVSHAD_BLEED).";
void DisplayHandlers::Command_SHDB(VEXOMachine& machine) {
    ShaderMargins margins;
    for (int* side : {&margins.left, &margins.top, &margins.right, &margins.bottom}) {
        *side = machine.FetchInteger();
    }
    RequireTarg(machine).SetShaderBleed(margins, machine.GetPart());
}

HELP(DisplayHandlers, IntegerRV_SHDB) =
    "Returns how many pixels the shader of the target agent may draw beyond the image: the largest "
    "of the four sides.  See the command @#SHDB@.";
std::int32_t DisplayHandlers::IntegerRV_SHDB(VEXOMachine& machine) {
    return RequireTarg(machine).GetShaderBleed(machine.GetPart());
}

HELP(DisplayHandlers, Command_SHDM) =
    "Draws a metaroom with a shader from the Shaders directory, as @#SHDR@ does for an agent.  An "
    "empty name takes the shader away.";
void DisplayHandlers::Command_SHDM(VEXOMachine& machine) {
    const std::int32_t id = machine.FetchInteger();
    const std::string name = LowerCased(machine.FetchString());
    const ShaderParams params = FetchShaderParams(machine);
    MetaRoom& room = RequireMetaRoom(id);
    CheckShader(name, false);
    room.shader = name;
    room.shaderParameters = name.empty() ? ShaderParams{} : params;
}

HELP(DisplayHandlers, StringRV_SHDM) =
    "Returns the name of the shader of a metaroom.  It is empty when there is none.";
void DisplayHandlers::StringRV_SHDM(VEXOMachine& machine, std::string& result) {
    result = RequireMetaRoom(machine.FetchInteger()).shader;
}

HELP(DisplayHandlers, Command_SHDF) =
    "Draws the whole screen with a shader from the Shaders directory, as @#SHDR@ does for an "
    "agent.  It belongs to the target agent and goes with it.  Each agent can have one; those of "
    "several agents are applied in the order of their planes.  An empty name takes it away.";
void DisplayHandlers::Command_SHDF(VEXOMachine& machine) {
    const std::string name = LowerCased(machine.FetchString());
    const ShaderParams params = FetchShaderParams(machine);
    const AgentHandle owner = RequireTarg(machine).GetSelfHandle();
    CheckShader(name, true);
    World& world = *World::Current();
    const auto found = std::find_if(world.shaderEffects.begin(), world.shaderEffects.end(),
                                    [&](const auto& effect) { return effect.owner == owner; });
    const bool isThere = found != world.shaderEffects.end();
    if (!isThere && name.empty()) return;
    if (!isThere) {
        world.shaderEffects.push_back({owner, {name, params}});
    } else if (name.empty()) {
        world.shaderEffects.erase(found);
    } else {
        found->call = {name, params};
    }
    world.shaderEffectsChanged = true;
}

HELP(DisplayHandlers, StringRV_SHDF) =
    "Returns the name of the shader that the target agent has laid over the whole screen.  It is "
    "empty when there is none.";
void DisplayHandlers::StringRV_SHDF(VEXOMachine& machine, std::string& result) {
    const AgentHandle owner = RequireTarg(machine).GetSelfHandle();
    result.clear();
    for (const auto& effect : World::Current()->shaderEffects) {
        if (effect.owner != owner) continue;
        result = effect.call.name;
        return;
    }
}

// --- Shape ---

HELP(DisplayHandlers, Command_SCLE) =
    "Draws the target agent, or its current @#PART@, larger or smaller.  ScaleBy is a factor: 2.0 "
    "is twice as large.  Set yesOrNo to 1 to switch scaling on and to 0 to switch it off.  The "
    "size that the agent has for walls and other agents stays the same.  In games that have a pose "
    "in place of yesOrNo, 0 for scaleBy switches it off, and pose -1 scales the pictures "
    "themselves, which also changes the agent's size.";
void DisplayHandlers::Command_SCLE(VEXOMachine& machine) {
    if (thisGame.dialect == Dialect::Village) {
        const std::int32_t pose = machine.FetchInteger();
        const float factor = machine.FetchFloat();
        RequireTarg(machine).SetScaleFactor(pose, factor, machine.GetPart());
        return;
    }
    const float factor = machine.FetchFloat();
    const bool on = machine.FetchInteger() != 0;
    RequireTarg(machine).SetScale(factor, on, machine.GetPart());
}

HELP(DisplayHandlers, FloatRV_SCLE) =
    "Returns the factor by which the target agent, or its current @#PART@, is drawn larger.  It is "
    "1.0 when scaling is off.  See the command @#SCLE@.";
float DisplayHandlers::FloatRV_SCLE(VEXOMachine& machine) {
    return RequireTarg(machine).GetScale(machine.GetPart());
}

HELP(DisplayHandlers, Command_STRC) =
    "Stretches the target agent, or its current @#PART@, to a width and height in pixels.  0 means "
    "that of the image.  Set yesOrNo to 1 to switch stretching on and to 0 to switch it off.";
void DisplayHandlers::Command_STRC(VEXOMachine& machine) {
    const std::int32_t width = machine.FetchInteger();
    const std::int32_t height = machine.FetchInteger();
    const bool on = machine.FetchInteger() != 0;
    RequireTarg(machine).SetStretch(width, height, on, machine.GetPart());
}

HELP(DisplayHandlers, Command_ALPH) =
    "Makes the target agent, or its current @#PART@, transparent.  Alpha_value is 0 for solid to "
    "256 for invisible.  Set yesOrNo to 1 to switch transparency on and to 0 to switch it off.";
void DisplayHandlers::Command_ALPH(VEXOMachine& machine) {
    std::int32_t alpha = machine.FetchInteger();
    std::int32_t on = machine.FetchInteger();
    if (thisGame.dialect == Dialect::Village) std::swap(alpha, on);
    RequireTarg(machine).SetAlpha(alpha, on != 0, machine.GetPart());
}

HELP(DisplayHandlers, Command_SHAD) =
    "Gives the target agent a shadow.  Shadow_value is its transparency: 0 is black, 256 "
    "invisible.  x_offset and y_offset tell how far it lies to the right of the agent and below "
    "it.  Set yesOrNo to 1 to switch the shadow on and to 0 to switch it off.";
void DisplayHandlers::Command_SHAD(VEXOMachine& machine) {
    const std::int32_t value = machine.FetchInteger();
    const std::int32_t x = machine.FetchInteger();
    const std::int32_t y = machine.FetchInteger();
    const bool on = machine.FetchInteger() != 0;
    // Images count the way from the shadow to the agent.
    const std::int64_t sign = thisGame.dialect == Dialect::DirectDisplay ? 1 : -1;
    RequireTarg(machine).SetShadow(value, ToInt32(sign * x), ToInt32(sign * y), on);
}

HELP(DisplayHandlers, Command_TRAN) =
    "Sets what of the target agent can be clicked.  With transparency 1 its transparent pixels let "
    "clicks through, with 0 its whole rectangle takes them.  Part_no is the part of a compound "
    "agent, and 0 for others.";
void DisplayHandlers::Command_TRAN(VEXOMachine& machine) {
    const bool transparent = machine.FetchInteger() != 0;
    const std::int32_t part = machine.FetchInteger();
    RequireTarg(machine).SetTransparencyAware(transparent, part);
}
