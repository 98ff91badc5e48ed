#include <cmath>
#include <numbers>

#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

// Scripts give angles as parts of a whole turn, clockwise: 0 is up, 0.25 right, 0.5 down.

namespace {

constexpr float fullTurn = 2 * std::numbers::pi_v<float>;

Agent::Motion& TargMotion(VEXOMachine& machine) {
    return RequireTarg(machine).motion;
}

void SetSpeed(VEXOMachine& machine, float Agent::Motion::*speed) {
    const Target target(machine);
    const float value = machine.FetchFloat();
    Agent& agent = *target;
    agent.motion.*speed = value;
    agent.EndRest();
}

void SetDamping(VEXOMachine& machine, float Agent::Motion::*damping) {
    const Target target(machine);
    const float value = machine.FetchFloat();
    (*target).motion.*damping = value > 1 ? 1 : value > 0 ? value : 0;
}

void SetAngle(Agent::Motion& motion, float Agent::Motion::*angle, Vector2 Agent::Motion::*vector,
              float turns) {
    motion.*angle = Agent::NormaliseAngle(turns * fullTurn);
    motion.*vector = Agent::HeadingOf(std::isfinite(turns) ? turns * fullTurn : 0);
}

}  // namespace

HELP(AgentHandlers, Command_AVEL) =
    "Sets how fast @#TARG@ turns, as the part of a whole circle that it turns clockwise in each "
    "tick.  0.75 turns it a quarter anticlockwise.  Only agents that can rotate (@#ATTR@ 1024) "
    "or have a presence (2048) turn.";
void AgentHandlers::Command_AVEL(VEXOMachine& machine) {
    const Target target(machine);
    const float turns = machine.FetchFloat();
    SetAngle((*target).motion, &Agent::Motion::angularVelocity, &Agent::Motion::angularVector,
             turns);
}

HELP(AgentHandlers, FloatRV_AVEL) =
    "Returns how fast @#TARG@ turns, as a part of a whole circle in each tick: from 0 up to, but "
    "not including, 1.";
float AgentHandlers::FloatRV_AVEL(VEXOMachine& machine) {
    return TargMotion(machine).angularVelocity / fullTurn;
}

HELP(AgentHandlers, Command_FVEL) =
    "Sets how fast @#TARG@ moves in the direction that it faces (@#SPIN@), in pixels per tick.  "
    "This is for agents that can rotate (@#ATTR@ 1024).";
void AgentHandlers::Command_FVEL(VEXOMachine& machine) {
    SetSpeed(machine, &Agent::Motion::forwardSpeed);
}

HELP(AgentHandlers, FloatRV_FVEL) =
    "Returns how fast @#TARG@ moves in the direction that it faces, in pixels per tick.";
float AgentHandlers::FloatRV_FVEL(VEXOMachine& machine) {
    return TargMotion(machine).forwardSpeed;
}

HELP(AgentHandlers, Command_SVEL) =
    "Sets how fast @#TARG@ moves sideways, to the left of the direction that it faces (@#SPIN@), "
    "in pixels per tick.  This is for agents that can rotate (@#ATTR@ 1024).";
void AgentHandlers::Command_SVEL(VEXOMachine& machine) {
    SetSpeed(machine, &Agent::Motion::sidewaysSpeed);
}

HELP(AgentHandlers, FloatRV_SVEL) =
    "Returns how fast @#TARG@ moves sideways, to the left of the direction that it faces, in "
    "pixels per tick.";
float AgentHandlers::FloatRV_SVEL(VEXOMachine& machine) {
    return TargMotion(machine).sidewaysSpeed;
}

HELP(AgentHandlers, Command_SPIN) =
    "Turns @#TARG@ to a direction, as a part of a whole circle, clockwise: 0 is up, 0.25 right, "
    "0.5 down, 0.75 left.  It goes on moving as before: set its speed (@#FVEL@) afterwards.  See "
    "also @#AVEL@ and @#ROTN@.";
void AgentHandlers::Command_SPIN(VEXOMachine& machine) {
    const Target target(machine);
    const float turns = machine.FetchFloat();
    Agent& agent = *target;
    SetAngle(agent.motion, &Agent::Motion::angle, &Agent::Motion::heading, turns);
    agent.RefreshPresence();
}

HELP(AgentHandlers, FloatRV_SPIN) =
    "Returns the direction that @#TARG@ faces, as a part of a whole circle: from 0, which is up, "
    "clockwise up to, but not including, 1.";
float AgentHandlers::FloatRV_SPIN(VEXOMachine& machine) {
    return TargMotion(machine).angle / fullTurn;
}

HELP(AgentHandlers, Command_ADMP) =
    "Sets how quickly @#TARG@ stops turning: the part of its angular velocity (@#AVEL@) that it "
    "loses in each tick, from 0 to 1.  New agents have 0.";
void AgentHandlers::Command_ADMP(VEXOMachine& machine) {
    SetDamping(machine, &Agent::Motion::angularDamping);
}

HELP(AgentHandlers,
     FloatRV_ADMP) = "Returns the part of its angular velocity that @#TARG@ loses in each tick.";
float AgentHandlers::FloatRV_ADMP(VEXOMachine& machine) {
    return TargMotion(machine).angularDamping;
}

HELP(AgentHandlers, Command_FDMP) =
    "Sets the part of its forward velocity (@#FVEL@) that @#TARG@ loses in each tick, from 0 to "
    "1.  New agents have 0.";
void AgentHandlers::Command_FDMP(VEXOMachine& machine) {
    SetDamping(machine, &Agent::Motion::forwardDamping);
}

HELP(AgentHandlers,
     FloatRV_FDMP) = "Returns the part of its forward velocity that @#TARG@ loses in each tick.";
float AgentHandlers::FloatRV_FDMP(VEXOMachine& machine) {
    return TargMotion(machine).forwardDamping;
}

HELP(AgentHandlers, Command_SDMP) =
    "Sets the part of its sideways velocity (@#SVEL@) that @#TARG@ loses in each tick, from 0 to "
    "1.  New agents have 0.";
void AgentHandlers::Command_SDMP(VEXOMachine& machine) {
    SetDamping(machine, &Agent::Motion::sidewaysDamping);
}

HELP(AgentHandlers,
     FloatRV_SDMP) = "Returns the part of its sideways velocity that @#TARG@ loses in each tick.";
float AgentHandlers::FloatRV_SDMP(VEXOMachine& machine) {
    return TargMotion(machine).sidewaysDamping;
}

HELP(AgentHandlers, Command_VARC) = "[not implemented yet]";
void AgentHandlers::Command_VARC(VEXOMachine& machine) {
    const Target target(machine);
    const float turns = machine.FetchFloat();
    SetAngle((*target).motion, &Agent::Motion::viewArc, &Agent::Motion::viewVector, turns);
}

HELP(AgentHandlers, FloatRV_VARC) = "[not implemented yet]";
float AgentHandlers::FloatRV_VARC(VEXOMachine& machine) {
    return TargMotion(machine).viewArc / fullTurn;
}

HELP(AgentHandlers, Command_ROTN) =
    "Tells how the sprite file of @#TARG@ shows it from all sides: how many images there are for "
    "each direction, and how many directions, clockwise from up.  Agents that can rotate (@#ATTR@ "
    "1024) change their @#BASE@ by it, and keep their pose.  New agents have 8 and 12.";
void AgentHandlers::Command_ROTN(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t sprites = machine.FetchInteger();
    const std::int32_t rotations = machine.FetchInteger();
    Agent::Motion& motion = (*target).motion;
    motion.spritesPerRotation = sprites;
    motion.rotations = rotations;
}

HELP(AgentHandlers, FloatRV_ANGL) =
    "Returns the direction from @#TARG@ to a place on the map, as a part of a whole circle: 0 is "
    "up, 0.25 right.  @#SPIN@ takes it.  It is measured from the point that the agent turns about, "
    "which lies above the middle of its lower edge.";
float AgentHandlers::FloatRV_ANGL(VEXOMachine& machine) {
    const Target target(machine);
    const Vector2 centre = (*target).GetPresenceCentre();
    const Vector2 way = FetchPoint(machine) - centre;
    if (way == Vector2{}) return 0;
    return Agent::NormaliseAngle(std::atan2(way.x, -way.y)) / fullTurn;
}

HELP(AgentHandlers, FloatRV_VECX) =
    "Returns how far right one goes with one step in a direction, which is given as a part of a "
    "whole circle: 1 for 0.25.  See also @#VECY@ and @#ANGL@.";
float AgentHandlers::FloatRV_VECX(VEXOMachine& machine) {
    RequireTarg(machine);
    const float turns = machine.FetchFloat();
    return Agent::HeadingOf(turns * fullTurn).x;
}

HELP(AgentHandlers, FloatRV_VECY) =
    "Returns how far down one goes with one step in a direction, which is given as a part of a "
    "whole circle: -1 for 0.  See also @#VECX@ and @#ANGL@.";
float AgentHandlers::FloatRV_VECY(VEXOMachine& machine) {
    RequireTarg(machine);
    const float turns = machine.FetchFloat();
    return Agent::HeadingOf(turns * fullTurn).y;
}
