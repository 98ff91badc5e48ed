#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

HELP(AgentHandlers, Variable_VELX) =
    "Horizontal velocity in pixels per tick.  When read, the value is rounded to the nearest "
    "whole number.  See also @#FVLX@ for a version that returns a float.";
VEXOVar& AgentHandlers::Variable_VELX(VEXOMachine& machine) {
    return RequireTarg(machine).velocityX;
}

HELP(AgentHandlers, Variable_VELY) =
    "Vertical velocity of @#TARG@ in pixels per tick; downwards it is positive.  When read, the "
    "value is rounded to the nearest whole number.  See also @#FVLY@.";
VEXOVar& AgentHandlers::Variable_VELY(VEXOMachine& machine) {
    return RequireTarg(machine).velocityY;
}

HELP(AgentHandlers, FloatRV_FVLX) =
    "Returns the exact horizontal velocity in pixels per tick, as a floating point value.  The "
    "@#VELX@ variable rounds this to a whole number when read.";
float AgentHandlers::FloatRV_FVLX(VEXOMachine& machine) {
    return RequireTarg(machine).GetVelocity().x;
}

HELP(AgentHandlers, FloatRV_FVLY) =
    "Returns the exact vertical velocity in pixels per tick, as a floating point value.  The "
    "@#VELY@ variable rounds this to a whole number when read.";
float AgentHandlers::FloatRV_FVLY(VEXOMachine& machine) {
    return RequireTarg(machine).GetVelocity().y;
}

HELP(AgentHandlers, Command_VELO) =
    "Sets the velocity of @#TARG@ in pixels per tick, to the right and downwards, and sets it in "
    "motion if it was at rest.  It keeps that velocity unless it suffers physics or collisions "
    "(@#ATTR@ 128 and 64).";
void AgentHandlers::Command_VELO(VEXOMachine& machine) {
    const Target target(machine);
    const Vector2 velocity = FetchPoint(machine);
    Agent& agent = *target;
    agent.SetVelocity(velocity);
    agent.StartMoving();
}

HELP(AgentHandlers, Command_ACCG) =
    "Sets the gravity that pulls @#TARG@ down, in pixels per tick squared.  New agents have 0.3.";
void AgentHandlers::Command_ACCG(VEXOMachine& machine) {
    const Target target(machine);
    const float gravity = machine.FetchFloat();
    Agent& agent = *target;
    agent.gravity = gravity;
    if (gravity != 0 && agent.TestAttributes(Attribute::sufferPhysics)) agent.EndRest();
}

HELP(AgentHandlers,
     FloatRV_ACCG) = "Returns the gravity that pulls @#TARG@ down, in pixels per tick squared.";
float AgentHandlers::FloatRV_ACCG(VEXOMachine& machine) {
    return RequireTarg(machine).gravity;
}

HELP(AgentHandlers, Command_AERO) =
    "Sets how much the air brakes @#TARG@: the percentage of its velocity that it loses in each "
    "tick.  New agents have 0.  Only agents that suffer both physics and collisions (@#ATTR@ 192) "
    "feel the air, and passengers of vehicles.";
void AgentHandlers::Command_AERO(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t percent = machine.FetchInteger();
    (*target).SetAerodynamics(percent);
}

HELP(AgentHandlers, IntegerRV_AERO) =
    "Returns how much the air brakes @#TARG@, in percent of its velocity for each tick.";
std::int32_t AgentHandlers::IntegerRV_AERO(VEXOMachine& machine) {
    return RequireTarg(machine).GetAerodynamics();
}

HELP(AgentHandlers, Command_ELAS) =
    "Sets how well @#TARG@ bounces: the percentage of its velocity that is left after it has hit a "
    "wall or floor.  New agents have 100, and bounce for ever.";
void AgentHandlers::Command_ELAS(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t percent = machine.FetchInteger();
    (*target).SetElasticity(percent);
}

HELP(AgentHandlers,
     IntegerRV_ELAS) = "Returns how well @#TARG@ bounces, in percent of its velocity.";
std::int32_t AgentHandlers::IntegerRV_ELAS(VEXOMachine& machine) {
    return RequireTarg(machine).GetElasticity();
}

HELP(AgentHandlers, Command_FRIC) =
    "Sets how much @#TARG@ is braked when it slides along a wall or floor, in percent of its "
    "velocity.  New agents have 100, and stick.";
void AgentHandlers::Command_FRIC(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t percent = machine.FetchInteger();
    (*target).SetFriction(percent);
}

HELP(AgentHandlers, IntegerRV_FRIC) =
    "Returns how much @#TARG@ is braked when it slides along a wall or floor, in percent of its "
    "velocity.";
std::int32_t AgentHandlers::IntegerRV_FRIC(VEXOMachine& machine) {
    return RequireTarg(machine).GetFriction();
}

HELP(AgentHandlers, IntegerRV_FALL) = "Returns 1 if physics moves @#TARG@, 0 if it is at rest.";
std::int32_t AgentHandlers::IntegerRV_FALL(VEXOMachine& machine) {
    return RequireTarg(machine).IsAtRest() ? 0 : 1;
}

HELP(AgentHandlers, IntegerRV_WALL) =
    "Returns the direction of the last wall that @#TARG@ ran into: @#LEFT@, @#RGHT@, @#_UP_@ or "
    "@#DOWN@.  -1 if there was none yet.";
std::int32_t AgentHandlers::IntegerRV_WALL(VEXOMachine& machine) {
    return RequireTarg(machine).lastWall;
}

HELP(AgentHandlers, IntegerRV_MOVS) =
    "Returns what moves @#TARG@:<br>0 - itself and physics<br>1 - the mouse<br>2 - it floats on "
    "the screen or beside an agent<br>3 - it is in a vehicle<br>4 - it is carried";
std::int32_t AgentHandlers::IntegerRV_MOVS(VEXOMachine& machine) {
    return RequireTarg(machine).GetMovementState();
}

HELP(AgentHandlers, FloatRV_FLTX) =
    "Returns how far right of the edge of the screen, or of the agent given with @#FREL@, the "
    "floating agent @#TARG@ is.";
float AgentHandlers::FloatRV_FLTX(VEXOMachine& machine) {
    return RequireTarg(machine).floatOffset.x;
}

HELP(AgentHandlers, FloatRV_FLTY) =
    "Returns how far below the upper edge of the screen, or of the agent given with @#FREL@, the "
    "floating agent @#TARG@ is.";
float AgentHandlers::FloatRV_FLTY(VEXOMachine& machine) {
    return RequireTarg(machine).floatOffset.y;
}

HELP(AgentHandlers, IntegerRV_TMVT) =
    "Returns 1 if @#TARG@ would lie inside the rooms with its top left corner at that place on the "
    "map, otherwise 0.  Use it before @#MVTO@.  It is an error for creatures with a skeleton, "
    "which have @#TMVF@.";
std::int32_t AgentHandlers::IntegerRV_TMVT(VEXOMachine& machine) {
    const Target target(machine);
    if ((*target).HasType(skeletalCreatureBit)) VEXOMachine::ThrowRunError(RunError::HasSkeleton);
    const Vector2 corner = FetchPoint(machine);
    return (*target).TestMoveTo(corner, true) ? 1 : 0;
}

HELP(AgentHandlers, IntegerRV_TMVB) =
    "Returns 1 if @#TARG@ would lie inside the rooms that many pixels to the right and downwards, "
    "otherwise 0.  Use it before @#MVBY@.";
std::int32_t AgentHandlers::IntegerRV_TMVB(VEXOMachine& machine) {
    const Target target(machine);
    const Vector2 way = FetchPoint(machine);
    return (*target).TestMoveBy(way, true) ? 1 : 0;
}

HELP(AgentHandlers, FloatRV_OBST) =
    "Returns the distance from @#TARG@ to the nearest wall that it might run into in a direction: "
    "@#LEFT@, @#RGHT@, @#_UP_@ or @#DOWN@.  It is a very large number when there is none within "
    "its range (@#RNGE@).";
float AgentHandlers::FloatRV_OBST(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t direction = machine.FetchInteger();
    return (*target).GetObstacleDistance(direction);
}

HELP(AgentHandlers, Command_RNGE) =
    "Sets how far @#TARG@ sees, hears and looks for walls, in pixels: more than 1 and less than "
    "46000.  New agents have 500.  @#ESEE@, @#STAR@ and @#OBST@ go by it.";
void AgentHandlers::Command_RNGE(VEXOMachine& machine) {
    const Target target(machine);
    const float range = machine.FetchFloat();
    if (!(range > 1 && range < 46000)) VEXOMachine::ThrowRunError(RunError::OutOfRange);
    (*target).range = range;
}

HELP(AgentHandlers, FloatRV_RNGE) = "Returns how far @#TARG@ sees, hears and looks for walls.";
float AgentHandlers::FloatRV_RNGE(VEXOMachine& machine) {
    return RequireTarg(machine).GetRange();
}

HELP(GeneralHandlers, IntegerRV_LEFT) =
    "Returns the direction constant for left, 0.  See also @#RGHT@, @#_UP_@ and @#DOWN@.";
std::int32_t GeneralHandlers::IntegerRV_LEFT(VEXOMachine&) {
    return 0;
}

HELP(GeneralHandlers, IntegerRV_RGHT) =
    "Returns the direction constant for right, 1.  See also @#LEFT@, @#_UP_@ and @#DOWN@.";
std::int32_t GeneralHandlers::IntegerRV_RGHT(VEXOMachine&) {
    return 1;
}

HELP(GeneralHandlers, IntegerRV_UP) =
    "Returns the direction constant for up, 2.  See also @#LEFT@, @#RGHT@ and @#DOWN@.";
std::int32_t GeneralHandlers::IntegerRV_UP(VEXOMachine&) {
    return 2;
}
