#include <chrono>
#include <optional>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "foundation/error_message.h"
#include "world/world.h"

namespace {

struct Handler {
    void (Agent::*handle)(const WorldMessage&);
    std::int32_t permission;  // what creatures need to be allowed for it; 0: nothing
};

Handler FindHandler(std::int32_t number) {
    switch (number) {
        case WorldMessage::activate1:
            return {&Agent::HandleActivate1, Permission::activate1};
        case WorldMessage::activate2:
            return {&Agent::HandleActivate2, Permission::activate2};
        case WorldMessage::deactivate:
            return {&Agent::HandleDeactivate, Permission::deactivate};
        case WorldMessage::hit:
            return {&Agent::HandleHit, Permission::hit};
        case WorldMessage::pickUp:
            return {&Agent::HandlePickUp, Permission::pickUp};
        case WorldMessage::drop:
            return {&Agent::HandleDrop, 0};
        case WorldMessage::eat:
            return {&Agent::HandleEat, Permission::eat};
        case WorldMessage::startHoldingHands:
            return {&Agent::HandleStartHoldHands, 0};
        case WorldMessage::stopHoldingHands:
            return {&Agent::HandleStopHoldHands, 0};
        default:
            break;
    }
    const bool forParts =
        number >= WorldMessage::firstForParts && number <= WorldMessage::lastForParts;
    return {forParts ? &Agent::HandleOtherMessage : &Agent::HandleMessageAsEvent, 0};
}

}  // namespace

void World::WriteMessage(const AgentHandle& from, const AgentHandle& to, std::int32_t number,
                         const VEXOVar& p1, const VEXOVar& p2, std::int32_t delay) {
    WorldMessage message{VEXOVar(from), to, number, p1, p2, 0};
    if (delay == 0) {
        messages.push_back(std::move(message));
        return;
    }
    const std::uint32_t due = tick + static_cast<std::uint32_t>(delay);
    message.dueTick = static_cast<std::int32_t>(due);
    delayedMessages.emplace(due, std::move(message));
}

void World::DeliverMessages() {
    // Messages cause messages: those are delivered as well, but a circle of them doesn't hold up
    // the tick.
    constexpr std::size_t mostExtra = 4096;
    std::size_t left = messages.size() + mostExtra;
    // Whether a message is void shows only where it lies: to move it makes a dead sender none.
    for (;;) {
        std::optional<WorldMessage> message;
        if (!messages.empty() && left > 0) {
            --left;
            if (!messages.front().IsVoid()) message = std::move(messages.front());
            messages.pop_front();
        } else if (!delayedMessages.empty() && delayedMessages.begin()->first <= tick) {
            const auto first = delayedMessages.begin();
            if (!first->second.IsVoid()) message = std::move(first->second);
            delayedMessages.erase(first);
        } else {
            return;
        }
        if (message) Deliver(*message);
    }
}

void World::Deliver(const WorldMessage& message) {
    Agent& agent = message.to.GetAgentReference();
    if (!agent.running || agent.markedForDeath) return;
    const Handler handler = FindHandler(message.number);
    if (message.IsFromCreature() && (handler.permission & ~agent.permissions)) return;
    using Clock = std::chrono::steady_clock;
    const bool profiling = AgentManager::Instance().profiling;
    const Clock::time_point start = profiling ? Clock::now() : Clock::time_point();
    try {
        (agent.*handler.handle)(message);
    } catch (const std::exception& exception) {
        agent.running = false;
        ErrorMessageHandler::ShowException(exception, "World::DeliverMessages");
    }
    if (profiling && !agent.IsGarbaged()) {
        agent.profileTime +=
            static_cast<std::uint64_t>(std::chrono::nanoseconds(Clock::now() - start).count());
    }
}
