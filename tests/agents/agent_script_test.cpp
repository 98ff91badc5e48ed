#include "agents/agent_world.h"
#include "agents/script_event.h"
#include "foundation/debug_aids.h"
#include "foundation/error_message.h"
#include "platform/dialogs.h"

namespace {

Classifier OfEvent(int event, int species = 1) {
    return Classifier(2, 1, static_cast<std::uint32_t>(species), static_cast<std::uint32_t>(event));
}

void RunEvent(const AgentHandle& agent, int event) {
    agent.GetAgentReference().ExecuteOwnEvent(event);
}

}  // namespace

TEST(AgentScripts, RunOneInstructionAtOnceAndFiveInATick) {
    AgentWorld world;
    world.Install(OfEvent(100), "reps 100 addv ov00 1 repe");
    const AgentHandle agent = world.Add({2, 1, 1});
    RunEvent(agent, 100);
    EXPECT_EQ(0, Variable(agent, 0));  // only REPS has run
    world.Tick();
    EXPECT_EQ(3, Variable(agent, 0));
    EXPECT_TRUE(agent.GetAgentReference().IsRunningScript());
}

TEST(AgentScripts, TimersWaitAndLockedScriptsStay) {
    AgentWorld world;
    world.Install(OfEvent(9), "addv ov00 1");
    world.Install(OfEvent(100), "wait 4 setv ov01 1");
    world.Install(OfEvent(101), "lock wait 3 setv ov02 1");
    world.Install(OfEvent(102), "setv ov03 1");
    const AgentHandle agent = world.Add({2, 1, 1});
    agent.GetAgentReference().timerRate = 3;
    world.Tick(9);
    EXPECT_EQ(3, Variable(agent, 0));

    RunEvent(agent, 100);
    world.Tick(3);  // the timer can't interrupt
    EXPECT_EQ(3, Variable(agent, 0));
    RunEvent(agent, 102);  // another event can
    world.Tick(5);
    EXPECT_EQ(1, Variable(agent, 3));
    EXPECT_EQ(0, Variable(agent, 1));

    agent.GetAgentReference().timerRate = 0;
    RunEvent(agent, 101);
    world.Tick();
    agent.GetAgentReference().objectVariables[3].SetInteger(0);
    RunEvent(agent, 102);
    EXPECT_EQ(0, Variable(agent, 3));
    world.Tick(5);
    EXPECT_EQ(1, Variable(agent, 2));
}

TEST(AgentScripts, CallRunsAboveTheCallerTenDeep) {
    AgentWorld world;
    world.Install(OfEvent(100), "call 101 5 \"text\" addv ov00 1");
    world.Install(OfEvent(101), "setv ov01 _p1_ wait 2 setv ov02 ov00");
    const AgentHandle agent = world.Add({2, 1, 1});
    RunEvent(agent, 100);
    world.Tick(10);
    EXPECT_EQ(5, Variable(agent, 1));
    EXPECT_EQ(0, Variable(agent, 2));  // it ran before the caller went on
    EXPECT_EQ(1, Variable(agent, 0));
    EXPECT_FALSE(agent.GetAgentReference().IsRunningScript());

    world.Install(OfEvent(102), "addv ov03 1 call 102 0 0");
    RunEvent(agent, 102);
    world.Tick(30);
    EXPECT_EQ(10, Variable(agent, 3));
}

// As often as a player clicks on something that still moves.
TEST(AgentScripts, BeginAnewWhileTheyWaitForACall) {
    AgentWorld world;
    world.Install(OfEvent(100), "call 101 0 0 addv ov00 1");
    world.Install(OfEvent(101), "call 102 0 0");
    world.Install(OfEvent(102), "wait 5 addv ov01 1");
    world.Install(OfEvent(103), "addv ov02 1");
    const AgentHandle agent = world.Add({2, 1, 1});
    for (int i = 0; i < 20; ++i) {
        RunEvent(agent, 100);
        world.Tick(3);
    }
    world.Tick(20);
    EXPECT_EQ(1, Variable(agent, 0));
    EXPECT_EQ(1, Variable(agent, 1));

    // Behind another event the caller goes on.
    RunEvent(agent, 100);
    world.Tick(3);
    RunEvent(agent, 103);
    world.Tick(20);
    EXPECT_EQ(2, Variable(agent, 0));
    EXPECT_EQ(1, Variable(agent, 1));
    EXPECT_EQ(1, Variable(agent, 2));
}

// It would ask again and again.
TEST(AgentScripts, EnterStopsAScriptThatFails) {
    AgentWorld world;
    world.Install(OfEvent(100), "loop divv ov00 0 ever");
    static int asked;
    asked = 0;
    SetDialogAnswers([](const Dialog& dialog) {
        ++asked;
        return dialog.defaultButton;
    });
    RunEvent(world.Add({2, 1, 1}), 100);
    world.Tick(5);
    EXPECT_EQ(1, asked);
}

TEST(AgentScripts, GoOnWhileAgentsTouch) {
    AgentWorld world;
    world.Install(OfEvent(100), "reps 100 addv ov00 1 repe setv ov01 1");
    const AgentHandle agents[] = {world.Add({2, 1, 1}), world.Add({2, 1, 1})};
    for (const AgentHandle& agent : agents) {
        agent.GetAgentReference().SetAttributes(Attribute::presence);
        RunEvent(agent, 100);
    }
    world.Tick(50);  // they bump into each other all the time, and have no script for it
    EXPECT_EQ(1, Variable(agents[0], 1));
    EXPECT_EQ(1, Variable(agents[1], 1));
    world.Install(OfEvent(ScriptEvent::impact), "wait 30 addv ov02 1");
    world.Tick(50);
    for (const AgentHandle& agent : agents) {
        EXPECT_TRUE(agent.GetAgentReference().running);
        EXPECT_LT(0, Variable(agent, 2));
    }
}

// A script may end any agent in the middle of that agent's own command.
TEST(AgentScripts, AnyScriptMayEndAnyAgent) {
    AgentWorld world;
    const AgentHandle killer = world.Add({2, 1, 2});
    AgentHandle victim = world.Add({2, 1, 1});
    // The victim calls a script of its own that sends a message, and its drop event ends it while
    // its machine is at work.
    world.Install(OfEvent(100), "inst setv ov00 1 kill ownr setv ov00 2");
    world.Install(OfEvent(101, 2), "inst kill _p1_ setv ov01 7");
    world.Install(OfEvent(ScriptEvent::lostCarriedAgent, 2), "inst kill from");
    RunEvent(victim, 100);
    EXPECT_TRUE(victim.IsLive());  // until its update
    EXPECT_EQ(1, Variable(victim, 0));
    world.Tick();
    EXPECT_FALSE(victim.IsLive());
    EXPECT_FALSE(victim.IsValid());

    victim = world.Add({2, 1, 1});
    killer.GetAgentReference().ExecuteScriptForEvent(101, VEXOVar::NoSender, VEXOVar(victim),
                                                     VEXOVar::NoParameter);
    EXPECT_FALSE(victim.IsLive());
    EXPECT_EQ(7, Variable(killer, 1));

    // What is killed is let go, and what is let go here is killed: once is enough.
    victim = world.Add({2, 1, 1});
    killer.GetAgentReference().PickUp(victim);
    world.manager.KillAgent(victim);
    EXPECT_FALSE(victim.IsLive());
    EXPECT_FALSE(killer.GetAgentReference().GetCarried().GetIdentity());
}

TEST(AgentScripts, AScriptEndsItsCallerWhileThatRuns) {
    AgentWorld world;
    const AgentHandle caller = world.Add({2, 1, 1});
    const AgentHandle other = world.Add({2, 1, 2});
    caller.GetAgentReference().objectVariables[5].SetAgent(other);
    other.GetAgentReference().objectVariables[5].SetAgent(caller);
    // Killing the other drops what it carries, whose carrier's script then ends the caller.
    const AgentHandle load = world.Add({2, 1, 3});
    other.GetAgentReference().PickUp(load);
    load.GetAgentReference().objectVariables[5].SetAgent(caller);
    world.Install(OfEvent(ScriptEvent::drop, 3), "inst kill ov05");
    world.Install(OfEvent(100), "inst kill ov05 setv ov06 1 wait 1 setv ov06 2");
    RunEvent(caller, 100);
    EXPECT_FALSE(other.IsLive());
    EXPECT_FALSE(caller.IsLive());
    EXPECT_TRUE(load.IsLive());
    world.Tick(3);
}

TEST(AgentScripts, FailuresCostTheAgentItsScript) {
    AgentWorld world;
    const AgentHandle plain = world.Add({2, 1, 1});
    const AgentHandle careful = world.Add({2, 1, 2});
    const AgentHandle next = world.Add({2, 1, 3});
    world.Install(OfEvent(100, 0), "targ null setv ov00 1");
    world.Install(OfEvent(101, 0), "mind 0");
    world.Install(OfEvent(255, 2), "setv ov01 _p1_");
    world.Install(OfEvent(9, 3), "addv ov00 1");
    next.GetAgentReference().timerRate = 1;
    testing::internal::CaptureStderr();
    RunEvent(careful, 100);
    world.Tick(2);
    EXPECT_EQ(100, Variable(careful, 1));
    RunEvent(careful, 101);
    world.Tick(2);
    EXPECT_EQ(101, Variable(careful, 1)) << "a creature was asked for";
    EXPECT_EQ("", testing::internal::GetCapturedStderr());

    testing::internal::CaptureStderr();
    RunEvent(plain, 100);
    world.Tick(2);
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find("2 1 1"));
    EXPECT_EQ(6, Variable(next, 0));

    debugAids.autoKill = true;
    RunEvent(plain, 100);
    world.Tick(2);
    debugAids.autoKill = false;
    EXPECT_FALSE(plain.IsLive());
}

// What else the same command starts could freeze the game again.
TEST(AgentScripts, WaitATickAfterAFrozenOneWasAborted) {
    AgentWorld world;
    const AgentHandle caller = world.Add({2, 1, 1});
    const AgentHandle carrier = world.Add({2, 1, 2});
    const AgentHandle load = world.Add({2, 1, 3});
    carrier.GetAgentReference().PickUp(load);
    world.Install(OfEvent(100), "inst rtar 2 1 2 drop setv mv00 1");
    world.Install(OfEvent(ScriptEvent::lostCarriedAgent, 2), "inst loop ever");
    world.Install(OfEvent(ScriptEvent::drop, 3), "addv ov00 1");
    RunEvent(caller, 100);
    EXPECT_EQ(0, Variable(load, 0));
    world.Tick();
    EXPECT_EQ(1, Variable(load, 0));
    EXPECT_EQ(0, Variable(caller, 0));
}

// Without a screen nobody stops a script that fails with every tick.
TEST(AgentScripts, TheSameFailureIsLoggedOnceAndCounted) {
    AgentWorld world;
    for (int i = 0; i < 10; ++i)
        world.Add({2, 1, 1}).GetAgentReference().timerRate = 1;
    world.Install(OfEvent(9), "divv ov00 0 divv ov01 0");
    testing::internal::CaptureStderr();
    world.Tick(11);
    const std::string output = testing::internal::GetCapturedStderr();
    const auto count = [&](const std::string& part) {
        int found = 0;
        for (std::size_t at = 0; (at = output.find(part, at)) != output.npos; ++at)
            ++found;
        return found;
    };
    EXPECT_EQ(1, count("{@}divv ov00")) << output;
    EXPECT_EQ(1, count("{@}divv ov01")) << "another error of the same script";
}

TEST(AgentMessages, RunTheirEvents) {
    AgentWorld world;
    const AgentHandle agent = world.Add({2, 1, 1});
    for (const int event : {0, 1, 2, 3, 12, 77}) {
        world.Install(OfEvent(event), "inst mulv ov00 100 addv ov00 " + std::to_string(event + 1));
    }
    const auto heard = [&](int message) {
        agent.GetAgentReference().objectVariables[0].SetInteger(0);
        world.world.WriteMessage(nullptr, agent, message, VEXOVar(), VEXOVar(), 0);
        world.Tick();
        return Variable(agent, 0) - 1;
    };
    EXPECT_EQ(1, heard(0));
    EXPECT_EQ(2, heard(1));
    EXPECT_EQ(0, heard(2));
    EXPECT_EQ(3, heard(3));
    EXPECT_EQ(12, heard(12));
    EXPECT_EQ(77, heard(77));
    EXPECT_EQ(-1, heard(78));
}

TEST(AgentMessages, OfCreaturesNeedPermission) {
    struct Pusher : Agent {
        Pusher() { typeBits |= creatureAgentBit; }
    };
    AgentWorld world;
    const AgentHandle creature = new Pusher;
    world.manager.AddAgent(creature);
    const AgentHandle thing = world.Add({2, 1, 1});
    const struct {
        std::int32_t message, event, permission;
    } rows[] = {{WorldMessage::activate1, ScriptEvent::activate1, Permission::activate1},
                {WorldMessage::activate2, ScriptEvent::activate2, Permission::activate2},
                {WorldMessage::deactivate, ScriptEvent::deactivate, Permission::deactivate},
                {WorldMessage::hit, ScriptEvent::hit, Permission::hit},
                {WorldMessage::eat, ScriptEvent::eat, Permission::eat}};
    for (const auto& row : rows) {
        world.Install(OfEvent(row.event), "addv ov00 1");
        for (const bool isAllowed : {false, true}) {
            Agent& agent = thing.GetAgentReference();
            agent.objectVariables[0].SetInteger(0);
            agent.permissions = isAllowed ? row.permission : ~row.permission;
            world.world.WriteMessage(creature, thing, row.message, VEXOVar(), VEXOVar(), 0);
            world.Tick();
            EXPECT_EQ(int(isAllowed), Variable(thing, 0)) << row.message;
        }
    }
}

TEST(AgentMessages, AreVoidWithoutSenderOrReceiver) {
    AgentWorld world;
    world.Install(OfEvent(77), "addv ov00 1");
    const AgentHandle sender = world.Add({2, 1, 2});
    const AgentHandle receiver = world.Add({2, 1, 1});
    const AgentHandle gone = world.Add({2, 1, 1});
    world.world.WriteMessage(sender, receiver, 77, VEXOVar(), VEXOVar(), 0);
    world.world.WriteMessage(receiver, gone, 77, VEXOVar(), VEXOVar(), 0);
    world.world.WriteMessage(nullptr, receiver, 77, VEXOVar(), VEXOVar(), 0);
    world.manager.KillAgent(sender);
    world.manager.KillAgent(gone);
    world.Tick(2);
    EXPECT_EQ(1, Variable(receiver, 0));
}

TEST(AgentMessages, PickUpNeedsPermission) {
    AgentWorld world;
    const AgentHandle carrier = world.Add({2, 1, 2});
    const AgentHandle load = world.Add({2, 1, 1}, {500, 100});
    world.Install(OfEvent(4), "setv ov00 1");
    world.Install(OfEvent(5), "setv ov00 2");
    const auto send = [&](int message, const AgentHandle& to, const AgentHandle& from) {
        world.world.WriteMessage(from, to, message, VEXOVar(), VEXOVar(), 0);
        world.Tick();
    };
    send(WorldMessage::pickUp, load, carrier);
    EXPECT_EQ(0, Variable(load, 0));
    load.GetAgentReference().SetAttributes(Attribute::carryable);
    carrier.GetAgentReference().SetAttributes(Attribute::carryable);
    send(WorldMessage::pickUp, load, carrier);
    EXPECT_EQ(1, Variable(load, 0));
    EXPECT_TRUE(carrier.GetAgentReference().GetCarried() == load);
    EXPECT_EQ(Movement::carried, load.GetAgentReference().GetMovementState());
    // The handle, a quarter down, hangs at the carrier's corner.
    EXPECT_EQ((Vector2{90, 95}), load.GetAgentReference().GetPosition());
    send(WorldMessage::pickUp, carrier, load);  // nobody is carried by what he carries
    EXPECT_FALSE(carrier.GetAgentReference().GetCarrier().GetIdentity());
    send(WorldMessage::drop, load, carrier);
    EXPECT_EQ(2, Variable(load, 0));
    EXPECT_FALSE(load.GetAgentReference().GetCarrier().GetIdentity());
}

TEST(AgentMessages, NobodyIsTakenByWhomHeHasJustTaken) {
    struct Grabber : Agent {
        ScriptStart ExecuteScriptForEvent(std::int32_t event, const VEXOVar&, const VEXOVar&,
                                          const VEXOVar&) override {
            if (event == ScriptEvent::drop) PickUp(wanted);
            return ScriptStart::NoScript;
        }
        AgentHandle wanted;
    };
    AgentWorld world;
    auto* grabber = new Grabber;
    world.manager.AddAgent(grabber);
    grabber->SetAttributes(Attribute::carryable);
    grabber->wanted = world.Add({2, 1, 1});
    world.Add({2, 1, 1}).GetAgentReference().PickUp(grabber);
    world.world.WriteMessage(grabber->wanted, grabber, WorldMessage::pickUp, VEXOVar(), VEXOVar(),
                             0);
    world.Tick();
    EXPECT_TRUE(grabber->GetCarried() == grabber->wanted);
    EXPECT_FALSE(grabber->GetCarrier().GetIdentity());
}
