#include "agents/pointer_agent.h"
#include "creature/motor_faculty.h"
#include "foundation/this_game.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"

namespace {

constexpr std::int32_t allLayers = -1;
constexpr std::int32_t noClothes = -1;

// Content of one dialect counts on hearing of it.
void CheckLayer(const char* command, std::int32_t layer) {
    constexpr std::int32_t lastLayer = 3;
    if (thisGame.dialect != Dialect::Village || (layer >= allLayers && layer <= lastLayer)) return;
    throw BasicException(
        FormatText("%s: costume layer %d out of range (-1 for all layers, or 0..%d)", command,
                   layer, lastLayer));
}

Box FetchPartBox(VEXOMachine& machine) {
    const std::int32_t part = machine.FetchInteger();
    return RequireCreatureTarg(machine).GetPartBox(part);
}

Vector2 FetchHeadPoint(VEXOMachine& machine) {
    RequireCreatureTarg(machine);
    const std::int32_t attachment = machine.FetchInteger();
    return RequireCreatureTarg(machine).GetHeadAttachmentPosition(attachment);
}

}  // namespace

// ---- Places -------------------------------------------------------------------------------------

HELP(CreatureHandlers, FloatRV_MTHX) = "Returns the x position of the target creature's mouth.";
float CreatureHandlers::FloatRV_MTHX(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetMouthPosition().x;
}

HELP(CreatureHandlers, FloatRV_MTHY) = "Returns the y position of the target creature's mouth.";
float CreatureHandlers::FloatRV_MTHY(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetMouthPosition().y;
}

HELP(CreatureHandlers, FloatRV_HEDX) =
    "Returns the x position of something on the target creature's head.  The attachment_index is 0 "
    "for the left ear, 1 right ear, 2 hair, 3 mouth, 4 top of the head.  It is 0 for any other "
    "number.";
float CreatureHandlers::FloatRV_HEDX(VEXOMachine& machine) {
    return FetchHeadPoint(machine).x;
}

HELP(CreatureHandlers, FloatRV_HEDY) =
    "Returns the y position of something on the target creature's head.  See @#HEDX@.";
float CreatureHandlers::FloatRV_HEDY(VEXOMachine& machine) {
    return FetchHeadPoint(machine).y;
}

HELP(CreatureHandlers, FloatRV_PRTX) =
    "Returns the x position of the middle of a body part of the target creature.  The parts are 0 "
    "body, 1 head, 2 left arm, 3 right arm, 4 left leg, 5 right leg, 6 tail; and singly 7 to 9 "
    "left thigh, shin and foot, 10 to 12 the right ones, 13 and 14 left upper and lower arm, 15 "
    "and 16 the right one, 17 and 18 root and tip of the tail.  For other numbers it is the middle "
    "of the creature.";
float CreatureHandlers::FloatRV_PRTX(VEXOMachine& machine) {
    const Box box = FetchPartBox(machine);
    return (box.left + box.right) * 0.5f;
}

HELP(CreatureHandlers, FloatRV_PRTY) =
    "Returns the y position of the middle of a body part of the target creature.  For the parts "
    "see @#PRTX@.";
float CreatureHandlers::FloatRV_PRTY(VEXOMachine& machine) {
    const Box box = FetchPartBox(machine);
    return (box.top + box.bottom) * 0.5f;
}

HELP(CreatureHandlers, FloatRV_PRTL) =
    "Returns the left edge of a body part of the target creature.  For the parts see @#PRTX@.";
float CreatureHandlers::FloatRV_PRTL(VEXOMachine& machine) {
    return FetchPartBox(machine).left;
}

HELP(CreatureHandlers, FloatRV_PRTT) =
    "Returns the upper edge of a body part of the target creature.  For the parts see @#PRTX@.";
float CreatureHandlers::FloatRV_PRTT(VEXOMachine& machine) {
    return FetchPartBox(machine).top;
}

HELP(CreatureHandlers, FloatRV_PRTR) =
    "Returns the right edge of a body part of the target creature.  For the parts see @#PRTX@.";
float CreatureHandlers::FloatRV_PRTR(VEXOMachine& machine) {
    return FetchPartBox(machine).right;
}

HELP(CreatureHandlers, FloatRV_PRTB) =
    "Returns the lower edge of a body part of the target creature.  For the parts see @#PRTX@.";
float CreatureHandlers::FloatRV_PRTB(VEXOMachine& machine) {
    return FetchPartBox(machine).bottom;
}

HELP(CreatureHandlers,
     FloatRV_DFTX) = "Returns the x position of the foot that the target creature stands on.";
float CreatureHandlers::FloatRV_DFTX(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetDownFootPosition().x;
}

HELP(CreatureHandlers,
     FloatRV_DFTY) = "Returns the y position of the foot that the target creature stands on.";
float CreatureHandlers::FloatRV_DFTY(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetDownFootPosition().y;
}

HELP(CreatureHandlers, FloatRV_UFTX) =
    "Returns the x position of the foot that the target creature doesn't stand on.";
float CreatureHandlers::FloatRV_UFTX(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetUpFootPosition().x;
}

HELP(CreatureHandlers, FloatRV_UFTY) =
    "Returns the y position of the foot that the target creature doesn't stand on.";
float CreatureHandlers::FloatRV_UFTY(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetUpFootPosition().y;
}

// ---- Moving -------------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_WALK) =
    "Makes the target creature walk on and on, in the gait that its chemistry wants most.";
void CreatureHandlers::Command_WALK(VEXOMachine& machine) {
    RequireCreatureTarg(machine).StartWalking();
}

HELP(CreatureHandlers,
     Command_GAIT) = "Makes the target creature walk in a gait of its genes, 0 to 15.";
void CreatureHandlers::Command_GAIT(VEXOMachine& machine) {
    const std::int32_t gait = machine.FetchInteger();
    if (gait < 0 || gait > 15) VEXOMachine::ThrowRunError(RunError::NoGait);
    RequireCreatureTarg(machine).SetGait(gait);
}

HELP(CreatureHandlers, Command_DIRN) =
    "Change creature to face a different direction. North 0, South 1, East 2, West 3.";
void CreatureHandlers::Command_DIRN(VEXOMachine& machine) {
    const std::int32_t direction = machine.FetchInteger();
    if (direction < 0 || direction > 3) VEXOMachine::ThrowRunError(RunError::NoDirection);
    RequireCreatureTarg(machine).SetDirection(direction);
}

HELP(CreatureHandlers, IntegerRV_DIRN) =
    "Returns the direction that target creature is facing.  North 0, South 1, East 2, West 3.";
std::int32_t CreatureHandlers::IntegerRV_DIRN(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetDirection();
}

HELP(CreatureHandlers, Command_APPR) =
    "Makes the target creature go to @#_IT_@ and waits until it is there.  Without one it follows "
    "the smell of what it has in mind (see @#CACL@) and never arrives.  Can't be used in scripts "
    "that run in one go.";
void CreatureHandlers::Command_APPR(VEXOMachine& machine) {
    if (RequireCreatureTarg(machine).ApproachIt(true)) {
        machine.Block();
    } else {
        machine.Unblock();
    }
}

HELP(CreatureHandlers, Command_TOUC) =
    "Makes the target creature reach out for @#_IT_@ and waits until its hand is there.  Goes on "
    "at once when that is too far away (see @#BYIT@).  Can't be used in scripts that run in one "
    "go.";
void CreatureHandlers::Command_TOUC(VEXOMachine& machine) {
    Creature& creature = RequireCreatureTarg(machine);
    constexpr std::int32_t underWay = 0;
    const bool begins = !machine.IsBlocked();
    if (begins) machine.Block();
    if ((begins && creature.StartTouchingIt(false) != underWay) ||
        creature.HasReachedTargetPose()) {
        machine.Unblock();
    }
}

HELP(CreatureHandlers, IntegerRV_BYIT) =
    "Returns 1 if the target creature can reach @#_IT_@ from where it stands, 0 if not.";
std::int32_t CreatureHandlers::IntegerRV_BYIT(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).IsWithinReachOfIt();
}

HELP(CreatureHandlers, Command_DONE) =
    "Ends the involuntary action of the target creature, such as a sneeze, so that the next one "
    "can come.";
void CreatureHandlers::Command_DONE(VEXOMachine& machine) {
    RequireCreatureTarg(machine).GetMotorFaculty().involuntary = MotorFaculty::none;
}

HELP(CreatureHandlers,
     AgentRV_HHLD) = "Returns the creature that the player leads by the hand, or @#NULL@.";
AgentHandle CreatureHandlers::AgentRV_HHLD(VEXOMachine&) {
    return PointerAgentHandle.GetPointerAgentReference().GetHandHolder();
}

HELP(CreatureHandlers, Command_NOHH) =
    "Makes the player let go of the target creature's hand.  Nothing happens when he doesn't hold "
    "it, or when there is no target.";
void CreatureHandlers::Command_NOHH(VEXOMachine& machine) {
    if (!machine.GetTarg().IsValid()) return;
    RequireCreatureTarg(machine).StopHoldingHands(machine.GetOwner(), VEXOVar::NoParameter,
                                                  VEXOVar::NoParameter);
}

// ---- Face ---------------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_FACE) =
    "Sets the facial expression of the target creature: 0 calm, 1 happy, 2 sad, 3 cross, 4 afraid, "
    "5 tired.  Its drives choose another one soon.";
void CreatureHandlers::Command_FACE(VEXOMachine& machine) {
    const std::int32_t expression = machine.FetchInteger();
    RequireCreatureTarg(machine).SetExpression(expression);
}

HELP(CreatureHandlers, IntegerRV_FACE) =
    "Returns the pose, in the picture file of the target creature's head, at which it looks at us "
    "with the expression that it has now.  The string function @#FACE@ gives the file.";
std::int32_t CreatureHandlers::IntegerRV_FACE(VEXOMachine& machine) {
    constexpr std::int32_t picturesInSet = 16;
    constexpr std::int32_t towardsUs = 9;
    const std::int32_t head = 0;
    return RequireCreatureTarg(machine).GetPartImageNumber(head) / picturesInSet * picturesInSet +
           towardsUs;
}

HELP(CreatureHandlers, StringRV_FACE) =
    "Returns the name of the picture file of the target creature's head, for use with @#GALL@ and "
    "the like.";
void CreatureHandlers::StringRV_FACE(VEXOMachine& machine, std::string& result) {
    result = RequireCreatureTarg(machine).GetPartGalleryName(0);
}

HELP(CreatureHandlers, Command_EXPR) =
    "Makes the target creature laugh (0), cry (1) or eat (2) for that many ticks.  Any other "
    "expression ends it.  Only heads with pictures for it show it.";
void CreatureHandlers::Command_EXPR(VEXOMachine& machine) {
    const std::int32_t expression = machine.FetchInteger();
    const std::int32_t duration = machine.FetchInteger();
    if (duration < 0) VEXOMachine::ThrowRunError(RunError::OutOfRange, duration);
    RequireCreatureTarg(machine).SetAnimatedExpression(expression, duration);
}

HELP(CreatureHandlers, IntegerRV_EXPR) =
    "Returns the facial expression of the target creature.  See the command @#FACE@.";
std::int32_t CreatureHandlers::IntegerRV_EXPR(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetExpression();
}

HELP(CreatureHandlers, Command_HAIR) =
    "Tidies the target creature's hair by that many steps, or ruffles it if the number is "
    "negative.  Hair has three states.";
void CreatureHandlers::Command_HAIR(VEXOMachine& machine) {
    RequireCreatureTarg(machine);
    const std::int32_t amount = machine.FetchInteger();
    RequireCreatureTarg(machine).ChangeHairTidiness(amount);
}

// ---- Clothes ------------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_WEAR) =
    "Puts clothes on a body part of the target creature: set_number of the body part's overlay "
    "file, on one of the layers 0 to 3, or on all of them for -1.  Higher layers are drawn over "
    "lower ones; layer 0 replaces the part itself.  A set_number of -1 takes the clothes off.  For "
    "the parts see @#LIMB@.";
void CreatureHandlers::Command_WEAR(VEXOMachine& machine) {
    const std::int32_t part = machine.FetchInteger();
    const std::int32_t set = machine.FetchInteger();
    const std::int32_t layer = machine.FetchInteger();
    CheckLayer("WEAR", layer);
    RequireCreatureTarg(machine).WearCostume(part, set, layer, 0);
}

HELP(CreatureHandlers, Command_DYED) =
    "Puts clothes on a body part like @#WEAR@, from another of its overlay files.  They are "
    "counted from 0, and only those from 1 on can be tinted (see @#TNTO@).";
void CreatureHandlers::Command_DYED(VEXOMachine& machine) {
    const std::int32_t part = machine.FetchInteger();
    const std::int32_t file = machine.FetchInteger();
    const std::int32_t set = machine.FetchInteger();
    const std::int32_t layer = machine.FetchInteger();
    CheckLayer("DYED", layer);
    if (file < 0) VEXOMachine::ThrowRunError(RunError::OutOfRange, layer);
    RequireCreatureTarg(machine).WearCostume(part, set, layer, file);
}

HELP(CreatureHandlers,
     Command_BODY) = "Puts clothes on all body parts of the target creature.  See @#WEAR@.";
void CreatureHandlers::Command_BODY(VEXOMachine& machine) {
    const std::int32_t set = machine.FetchInteger();
    const std::int32_t layer = machine.FetchInteger();
    CheckLayer("BODY", layer);
    RequireCreatureTarg(machine).WearOnAllParts(set, layer);
}

HELP(CreatureHandlers, Command_NUDE) = "Takes all clothes off the target creature.";
void CreatureHandlers::Command_NUDE(VEXOMachine& machine) {
    RequireCreatureTarg(machine).WearOnAllParts(noClothes, allLayers);
}

HELP(CreatureHandlers, IntegerRV_WEAR) =
    "Returns the set of clothes that a body part of the target creature wears on a layer, or -1.  "
    "Layer -1 asks for the outermost clothes.  See the command @#WEAR@.";
std::int32_t CreatureHandlers::IntegerRV_WEAR(VEXOMachine& machine) {
    RequireCreatureTarg(machine);
    const std::int32_t part = machine.FetchInteger();
    const std::int32_t layer = machine.FetchInteger();
    return RequireCreatureTarg(machine).GetCostumeSet(part, layer);
}

HELP(CreatureHandlers, IntegerRV_BODY) =
    "Returns the set of the outermost clothes that a body part of the target creature wears, or "
    "-1.  For the parts see @#LIMB@.";
std::int32_t CreatureHandlers::IntegerRV_BODY(VEXOMachine& machine) {
    const std::int32_t part = machine.FetchInteger();
    return RequireCreatureTarg(machine).GetCostumeSet(part, allLayers);
}

HELP(CreatureHandlers, Command_TNTO) =
    "Tints clothes with one of the world's 256 tints (see @#WTNT@): those of a body part, a set "
    "and an overlay file from 1 on.  Others who wear them see it too.";
void CreatureHandlers::Command_TNTO(VEXOMachine& machine) {
    const std::int32_t tint = machine.FetchInteger();
    const std::int32_t part = machine.FetchInteger();
    const std::int32_t set = machine.FetchInteger();
    const std::int32_t file = machine.FetchInteger();
    if (tint < 0 || tint > 255) VEXOMachine::ThrowRunError(RunError::OutOfRange, tint);
    if (file <= 0) VEXOMachine::ThrowRunError(RunError::OutOfRange, file);
    RequireCreatureTarg(machine).TintCostume(tint, part, set, file);
}

HELP(CreatureHandlers, Command_STRE) = "Remembers what the target creature wears, for @#RSET@.";
void CreatureHandlers::Command_STRE(VEXOMachine& machine) {
    RequireCreatureTarg(machine).StoreCostume();
}

HELP(CreatureHandlers,
     Command_RSET) = "Gives the target creature the clothes back that it wore at the last @#STRE@.";
void CreatureHandlers::Command_RSET(VEXOMachine& machine) {
    RequireCreatureTarg(machine).RestoreCostume();
}

// ---- Breeds -------------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_SWAP) =
    "Gives a body part of the target creature the pictures of another variant, whatever its genes "
    "say; -1 gives the choice back to them.  With 0 for commit_changes nothing is seen until a "
    "later change commits them all.  For the parts see @#LIMB@.";
void CreatureHandlers::Command_SWAP(VEXOMachine& machine) {
    const std::int32_t variant = machine.FetchInteger();
    const std::int32_t part = machine.FetchInteger();
    const std::int32_t commit = machine.FetchInteger();
    RequireCreatureTarg(machine).SetPartVariant(variant, part, commit != 0);
}

HELP(CreatureHandlers, IntegerRV_BRED) =
    "Returns the variant of a body part of the target creature, or -1 if there is no such part.  "
    "See @#SWAP@.";
std::int32_t CreatureHandlers::IntegerRV_BRED(VEXOMachine& machine) {
    const std::int32_t part = machine.FetchInteger();
    return RequireCreatureTarg(machine).GetPartVariant(part);
}
