// The lines that are drawn for an agent: its wires, its highlight and what authors want to see.

#include "agents/agent.h"
#include "agents/script_event.h"
#include "display/line.h"
#include "foundation/debug_aids.h"
#include "world/world.h"
#include "world/world_message.h"

namespace {

std::uint8_t LowByte(std::int32_t value) {
    return static_cast<std::uint8_t>(value);
}

}  // namespace

void Agent::UpdateWires() {
    const AgentHandle self = this;
    bool broke = false;
    for (const auto& input : ports.inputs) {
        if (!input) continue;
        input->glow = input->glow > 0 ? input->glow - 20 : 0;
        OutputPort* output = input->GetSource();
        if (!output) continue;
        const WireTension tension = input->CheckWire(*output);
        if (tension == WireTension::Broken) {
            World::Current()->WriteMessage(self, output->owner, WorldMessage::connectionBreak,
                                           VEXOVar::NoParameter, VEXOVar::NoParameter, 0);
            input->Disconnect();
            broke = true;
            continue;
        }
        DrawWire(output->GetPosition(), input->GetPosition(), true, tension, input->glow);
    }
    if (broke) ExecuteOwnEvent(ScriptEvent::connectionBreak);
}

void Agent::DrawWire(Vector2 from, Vector2 to, bool isFromOutput, WireTension tension,
                     std::int32_t glow) {
    const std::uint8_t bright = LowByte(glow / 2 + 155);
    LineStyle style{.red = LowByte(glow + 55),
                    .green = bright,
                    .blue = bright,
                    .dashOn = 4,
                    .dashOff = 4,
                    .phase = static_cast<std::uint32_t>(wirePhase)};
    if (tension == WireTension::Tight) {
        style.red = bright;
        style.green = style.blue = 0;
    }
    DrawLineForTick(from, to, style);
    // The dashes march from the output to the input.
    wirePhase = (wirePhase + (isFromOutput ? 7 : 1)) % 8;
}

void Agent::DrawOverlays() {
    const Vector2 topRight{position.x + width, position.y};
    const Vector2 bottomLeft{position.x, position.y + height};
    const Vector2 bottomRight{position.x + width, position.y + height};
    if (debugAids.permissionHighlight & permissions) {
        const LineStyle style{.red = 30, .green = 255, .blue = 255};
        DrawLineForTick(position, bottomRight, style);
        DrawLineForTick(topRight, bottomLeft, style);
    }
    if (highlighted) {
        const LineStyle style{.red = LowByte(highlightColour[0]),
                              .green = LowByte(highlightColour[1]),
                              .blue = LowByte(highlightColour[2])};
        DrawLineForTick(position, topRight, style);
        DrawLineForTick(topRight, bottomRight, style);
        DrawLineForTick(bottomRight, bottomLeft, style);
        DrawLineForTick(bottomLeft, position, style);
    }
    if (showCore) {
        const LineStyle style{.red = 255, .green = 30, .blue = 255};
        const Vector2 half{coreWidth / 2, coreHeight / 2};
        const Vector2 corners[] = {
            corePosition + Vector2{half.x, 0}, corePosition + Vector2{coreWidth, half.y},
            corePosition + Vector2{half.x, coreHeight}, corePosition + Vector2{0, half.y}};
        for (int i = 0; i < 4; ++i)
            DrawLineForTick(corners[i], corners[(i + 1) % 4], style);
    }
}

void Agent::SetHighlight(bool on, std::int32_t red, std::int32_t green, std::int32_t blue) {
    highlighted = on;
    highlightColour = {red, green, blue};
}
