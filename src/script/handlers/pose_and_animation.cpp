#include "agents/compound_agent.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"
#include "script/lexer.h"

namespace {

constexpr std::uint8_t loopMark = 255;

void RequirePart(const Agent& agent, std::int32_t part) {
    if (!agent.IsValidPart(part)) VEXOMachine::ThrowRunError(RunError::NoPart, part);
}

void Animate(VEXOMachine& machine, Agent& agent, const std::vector<std::uint8_t>& frames) {
    const std::int32_t part = machine.GetPart();
    if (!agent.SetAnimation(frames, part)) {
        VEXOMachine::ThrowRunError(RunError::NoAnimation, part, agent.GetBase(part));
    }
}

std::vector<std::uint8_t> ParseAnimation(const std::string& text) {
    std::vector<std::uint8_t> frames;
    Lexer lexer;
    lexer.Start(text.c_str());
    TokenKind token = lexer.Next();
    do {
        if (token != TokenKind::Integer) VEXOMachine::ThrowRunError(RunError::NotAnimation, text);
        const std::int32_t frame = lexer.GetInteger();
        if (frame < 0 || frame > 255) VEXOMachine::ThrowRunError(RunError::BadAnimationPose);
        frames.push_back(static_cast<std::uint8_t>(frame));
        token = lexer.Next();
    } while (token != TokenKind::End);
    return frames;
}

}  // namespace

HELP(AgentHandlers, Command_POSE) =
    "Shows another image of @#TARG@, or of its current @#PART@: the one with this number, counted "
    "from the @#BASE@.  This ends an animation.";
void AgentHandlers::Command_POSE(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t pose = machine.FetchInteger();
    Agent& agent = *target;
    const std::int32_t part = machine.GetPart();
    if (!agent.SetPose(pose, part)) {
        VEXOMachine::ThrowRunError(RunError::NoPose, pose, part, agent.GetBase(part));
    }
}

HELP(AgentHandlers, Command_BASE) =
    "Sets the image that the @#POSE@s of @#TARG@, or of its current @#PART@, are counted from.  0 "
    "is the first image given when it was made.  What is shown changes with the next pose.";
void AgentHandlers::Command_BASE(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t base = machine.FetchInteger();
    const std::int32_t part = machine.GetPart();
    if (!(*target).SetBase(base, part)) VEXOMachine::ThrowRunError(RunError::NoImage, base, part);
}

HELP(AgentHandlers, IntegerRV_BASE) =
    "Returns the image that the @#POSE@s of @#TARG@, or of its current @#PART@, are counted from, "
    "as the @#BASE@ command set it.  -1 if there is no such part.";
std::int32_t AgentHandlers::IntegerRV_BASE(VEXOMachine& machine) {
    return RequireTarg(machine).GetBase(machine.GetPart());
}

HELP(AgentHandlers, IntegerRV_ABBA) =
    "Returns the first image in the sprite file that @#TARG@, or its current @#PART@, was made "
    "with.  -1 if there is no such part.  See also @#BASE@.";
std::int32_t AgentHandlers::IntegerRV_ABBA(VEXOMachine& machine) {
    return RequireTarg(machine).GetAbsoluteBase(machine.GetPart());
}

HELP(AgentHandlers, Command_ANIM) =
    "Specify a list of @#POSE@s such as [1 2 3] to animate the current agent/part.  Put 255 at "
    "the end to continually loop.  The first number after the 255 is an index into the animation "
    "string where the looping restarts from - this defaults to 0 if not specified.  e.g. [0 1 2 "
    "10 11 12 255 3] would loop just the 10, 11, 12 section.";
void AgentHandlers::Command_ANIM(VEXOMachine& machine) {
    Agent& agent = RequireTarg(machine);
    std::vector<std::uint8_t> frames;
    machine.FetchByteString(frames);
    Animate(machine, agent, frames);
}

HELP(AgentHandlers, Command_ANMS) =
    "Animates the current agent/part like @#ANIM@, with the @#POSE@s in a text such as \"1 2 3 "
    "255\", which a script can put together while it runs.";
void AgentHandlers::Command_ANMS(VEXOMachine& machine) {
    const Target target(machine);
    const std::string text = machine.FetchString();
    const std::vector<std::uint8_t> frames = ParseAnimation(text);
    Agent& agent = *target;
    const std::int32_t part = machine.GetPart();
    if (!agent.SetAnimation(frames, part)) {
        VEXOMachine::ThrowRunError(RunError::NoAnimationOfText, text, part, agent.GetBase(part));
    }
}

HELP(AgentHandlers, Command_ANMR) =
    "Animates the current agent/part through all @#POSE@s from start_pose to end_pose, forwards "
    "or backwards; over and over again if loop is not 0.  Poses are 0 to 254, and at most 100 of "
    "them, or 99 in a loop.  See also @#ANIM@.";
void AgentHandlers::Command_ANMR(VEXOMachine& machine) {
    constexpr std::size_t mostFrames = 100;
    const Target target(machine);
    const std::int32_t start = machine.FetchInteger();
    const std::int32_t end = machine.FetchInteger();
    const std::int32_t loop = machine.FetchInteger();
    for (const std::int32_t pose : {start, end}) {
        if (pose < 0 || pose >= loopMark) VEXOMachine::ThrowRunError(RunError::NoPoseInRange, pose);
    }
    std::vector<std::uint8_t> frames;
    const std::int32_t step = end >= start ? 1 : -1;
    for (std::int32_t pose = start; pose != end + step; pose += step)
        frames.push_back(static_cast<std::uint8_t>(pose));
    if (loop != 0) frames.push_back(loopMark);
    if (frames.size() > mostFrames) {
        VEXOMachine::ThrowRunError(RunError::AnimationTooLong,
                                   static_cast<std::int32_t>(mostFrames));
    }
    Animate(machine, *target, frames);
}

HELP(AgentHandlers, Command_FRAT) =
    "Sets for how many ticks each image of an animation of the current agent/part is shown, from "
    "1 to 255.  New agents have 1.";
void AgentHandlers::Command_FRAT(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t rate = machine.FetchInteger();
    if (rate < 1 || rate > 255) VEXOMachine::ThrowRunError(RunError::BadFrameRate, rate);
    Agent& agent = *target;
    const std::int32_t part = machine.GetPart();
    RequirePart(agent, part);
    agent.SetFrameRate(static_cast<std::uint8_t>(rate), part);
}

HELP(AgentHandlers, Command_OVER) =
    "Waits until the current agent/part has no animation under way.  One that loops is never over, "
    "so only another script ends that wait.  It is an error in a script that has to run to its end "
    "at once.";
void AgentHandlers::Command_OVER(VEXOMachine& machine) {
    const Agent& agent = RequireTarg(machine);
    const std::int32_t part = machine.GetPart();
    RequirePart(agent, part);
    if (agent.IsAnimationOver(part)) {
        machine.Unblock();
    } else {
        machine.Block();
    }
}

HELP(AgentHandlers, IntegerRV_PNXT) =
    "Returns the number of the next part of @#TARG@ behind previous_part, or -1 behind the last "
    "one.  Begin with -1 to go through all parts.";
std::int32_t AgentHandlers::IntegerRV_PNXT(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t previous = machine.FetchInteger();
    if (!(*target).HasType(compoundAgentBit)) return previous == 0 ? -1 : 0;
    const CompoundAgent& agent = machine.GetTarg().GetCompoundAgentReference();
    return previous < 0 || previous >= agent.CountPartNumbers() ? 0 : agent.FindNextPart(previous);
}

HELP(AgentHandlers, Command_PART) =
    "Sets which part of a compound agent the following commands act on, such as @#POSE@, @#ANIM@ "
    "and @#BASE@.  Part 0 is there from the beginning; simple agents have only that.  -1 stands "
    "for all parts with @#ALPH@, @#SCLE@, @#STRC@, @#ROTA@, @#SHDR@ and @#TINT@.";
void AgentHandlers::Command_PART(VEXOMachine& machine) {
    machine.SetPart(machine.FetchInteger());
}
