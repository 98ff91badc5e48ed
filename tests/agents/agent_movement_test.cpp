#include <cmath>
#include <limits>

#include "agents/agent_world.h"

namespace {

constexpr std::int32_t physical = Attribute::sufferCollisions | Attribute::sufferPhysics;

}  // namespace

TEST(AgentMovement, FallsBouncesAndRests) {
    AgentWorld world;
    world.Install({2, 1, 1, 6}, "addv ov00 1 setv ov01 _p2_");
    const AgentHandle ball = world.Add({2, 1, 1}, {300, 100});
    Agent& agent = ball.GetAgentReference();
    agent.SetAttributes(physical);
    agent.SetElasticity(50);
    world.Tick();
    EXPECT_FLOAT_EQ(100.15f, agent.GetPosition().y);
    EXPECT_FLOAT_EQ(0.3f, agent.GetVelocity().y);
    world.Tick(400);
    EXPECT_TRUE(agent.IsAtRest());
    EXPECT_NEAR(500 - 20, agent.GetPosition().y, 1.2f);
    EXPECT_EQ(300, agent.GetPosition().x);
    EXPECT_EQ(3, agent.lastWall);
    const int hits = Variable(ball, 0);
    EXPECT_GT(hits, 2);
    world.Tick(50);  // to stand on the floor is no collision
    EXPECT_EQ(hits, Variable(ball, 0));
}

// The floor falls by a tenth of its length, and so must the friction be, at least.
TEST(AgentMovement, SlidesDownASlopeUnlessFrictionHoldsIt) {
    AgentWorld world;
    const int hill = world.map.AddMetaRoom(0, 1000, 1000, 500, "");
    world.map.AddRoom(hill, 0, 1000, 1000, 1000, 1400, 1500);
    for (const auto& [friction, slides] : {std::pair{5, true}, {20, false}}) {
        const AgentHandle ball = world.Add({2, 1, 1}, {300, 1400});
        ball.GetAgentReference().SetAttributes(physical);
        ball.GetAgentReference().SetElasticity(0);
        ball.GetAgentReference().SetFriction(friction);
        world.Tick(400);
        EXPECT_EQ(slides, ball.GetAgentReference().GetPosition().x > 400)
            << ball.GetAgentReference().GetPosition().x;
        EXPECT_NE(slides, ball.GetAgentReference().IsAtRest());
    }
}

TEST(AgentMovement, ReflectsWithoutPhysics) {
    AgentWorld world;
    const AgentHandle ball = world.Add({2, 1, 1}, {900, 100});
    Agent& agent = ball.GetAgentReference();
    agent.SetAttributes(Attribute::sufferCollisions);
    agent.SetVelocity({30, 0});
    world.Tick(4);
    EXPECT_EQ((Vector2{-30, 0}), agent.GetVelocity());
    EXPECT_EQ(1, agent.lastWall);
    EXPECT_LT(agent.GetPosition().x, 980);
}

// It rests until something moves it, and then begins where it fits.
TEST(AgentMovement, StaysInTheWorldWhenItOutgrowsItsPlace) {
    AgentWorld world;
    const AgentHandle ball = world.Add({2, 1, 1}, {300, 479});
    const auto agent = [&ball]() -> Agent& { return ball.GetAgentReference(); };  // wakes it
    agent().SetAttributes(physical);
    agent().SetElasticity(50);
    world.Tick(400);
    ASSERT_TRUE(agent().IsAtRest());
    agent().SetWidth(100);
    agent().SetHeight(100);
    world.Tick(2);
    EXPECT_TRUE(agent().IsAtRest());
    agent().SetVelocity({1, 0});
    world.Tick(400);
    EXPECT_TRUE(agent().IsAtRest());
    EXPECT_NEAR(500 - 100, agent().GetPosition().y, 1.2f);
}

TEST(AgentMovement, StaysInsideWhateverPushesIt) {
    AgentWorld world;
    RandomGenerator::Seed(3);
    std::vector<AgentHandle> balls;
    for (int i = 0; i < 40; ++i) {
        balls.push_back(world.Add({2, 1, 1}, {100 + 20.0f * static_cast<float>(i), 200}));
        Agent& agent = balls.back().GetAgentReference();
        agent.SetAttributes(i % 2 ? physical : Attribute::sufferCollisions);
        agent.gravity = i % 3 ? 0.3f : -2;
        agent.SetElasticity(i % 5 * 25);
        agent.SetFriction(100 - i % 4 * 25);
        agent.SetVelocity({static_cast<float>(RandomGenerator::InRange(-400, 400)),
                           static_cast<float>(RandomGenerator::InRange(-400, 400))});
    }
    world.Tick(200);
    for (const AgentHandle& ball : balls) {
        const Vector2 place = ball.GetAgentReference().GetCentre();
        EXPECT_TRUE(place.x > 0 && place.x < 1000 && place.y > 0 && place.y < 500)
            << place.x << ' ' << place.y;
    }
}

TEST(AgentMovement, CoreAndPositionBelongTogether) {
    AgentWorld world;
    Agent& agent = world.Add({2, 1, 1}).GetAgentReference();
    agent.SetCore({3, 2, 13, 12});
    agent.MoveCoreTo({100, 100});
    EXPECT_EQ((Vector2{97, 98}), agent.GetPosition());
    agent.SetWidth(50);
    EXPECT_EQ(10, agent.coreWidth);
    EXPECT_EQ((Vector2{25, 5}), agent.GetHandlePoint(-1));
}

TEST(AgentMovement, FindsObstaclesAndSafePlaces) {
    AgentWorld world;
    Agent& agent = world.Add({2, 1, 1}, {100, 100}).GetAgentReference();
    EXPECT_NEAR(400 - 20, agent.GetObstacleDistance(3), 1.5f);
    EXPECT_NEAR(100, agent.GetObstacleDistance(0), 1);
    EXPECT_EQ(std::numeric_limits<float>::max(), agent.GetObstacleDistance(1));  // beyond its range
    EXPECT_EQ(std::numeric_limits<float>::max(), agent.GetObstacleDistance(4));

    EXPECT_TRUE(agent.TestMoveTo({990, 100}, false));
    EXPECT_FALSE(agent.TestMoveTo({990, 100}, true));
    EXPECT_TRUE(agent.MoveToSafePositionNear({990, 100}));
    EXPECT_TRUE(agent.TestCurrentPosition(true));
    EXPECT_FALSE(agent.SetAttributes(Attribute::sufferCollisions) &&
                 agent.MoveToSafePositionNear({-5000, -5000}));
}

TEST(AgentMovement, WhatHangsTogetherMovesOnce) {
    AgentWorld world;
    const AgentHandle carrier = world.Add({2, 1, 1}, {100, 100});
    const AgentHandle load = world.Add({2, 1, 2}, {200, 100});
    const AgentHandle floater = world.Add({2, 1, 3}, {150, 50});
    carrier.GetAgentReference().PickUp(load);
    floater.GetAgentReference().floatRelative = carrier;
    carrier.GetAgentReference().floaters.push_back(floater);
    // The floater also carries the carrier.
    floater.GetAgentReference().carriedAgent = carrier;
    carrier.GetAgentReference().carrier = floater;
    const Vector2 before = load.GetAgentReference().GetPosition();
    carrier.GetAgentReference().MoveByWithDependants({10, 5});
    EXPECT_EQ((Vector2{110, 105}), carrier.GetAgentReference().GetPosition());
    EXPECT_EQ((Vector2{160, 55}), floater.GetAgentReference().GetPosition());
    EXPECT_EQ(before + (Vector2{10, 5}), load.GetAgentReference().GetPosition());
    floater.GetAgentReference().carriedAgent = nullptr;
    carrier.GetAgentReference().carrier = nullptr;
}

TEST(AgentMovement, TurnsWithItsHeading) {
    AgentWorld world;
    Agent& agent = world.Add({2, 1, 1}).GetAgentReference();
    agent.SetAttributes(Attribute::rotatable);
    agent.motion.angularVelocity = std::acos(0.0f);
    agent.motion.forwardSpeed = 10;
    world.Tick();  // a quarter from the top, clockwise: right
    EXPECT_NEAR(10, agent.GetVelocity().x, 1e-4);
    EXPECT_NEAR(0, agent.GetVelocity().y, 1e-4);
    EXPECT_EQ(0, Agent::NormaliseAngle(std::numeric_limits<float>::infinity()));
    EXPECT_LT(Agent::NormaliseAngle(3e30f), 6.2832f);
    EXPECT_NEAR(6.18319f, Agent::NormaliseAngle(-0.1f), 1e-5);
}

TEST(AgentMovement, WhoIsPutIntoOthersStaysInTheRoom) {
    AgentWorld world;
    std::vector<AgentHandle> balls;
    for (int i = 0; i < 6; ++i) {
        const auto shift = static_cast<float>(i);
        balls.push_back(world.Add({2, 1, 1}, {900, 400}, 50));
        Agent& agent = balls.back().GetAgentReference();
        agent.SetAttributes(physical | Attribute::presence);
        agent.MoveTo({2 + shift, 440 - 8 * shift});
    }
    world.Tick(100);
    for (const AgentHandle& ball : balls)
        EXPECT_TRUE(ball.GetAgentReference().TestCurrentPosition(true));
}

TEST(AgentMovement, BumpingAgentsExchangeTheirSpeed) {
    AgentWorld world;
    world.Install({2, 1, 0, 8}, "setv ov00 1 seta ov01 _p1_");
    const AgentHandle mover = world.Add({2, 1, 1}, {100, 100});
    const AgentHandle still = world.Add({2, 1, 2}, {125, 100});
    for (const AgentHandle& handle : {mover, still}) {
        Agent& agent = handle.GetAgentReference();
        agent.SetAttributes(Attribute::presence);
        agent.SetFriction(0);
    }
    world.Tick();
    mover.GetAgentReference().motion.sidewaysSpeed = -10;  // it faces up
    world.Tick(2);
    EXPECT_EQ(1, Variable(mover, 0));
    EXPECT_TRUE(mover.GetAgentReference().objectVariables[1].GetAgent() == still);
    EXPECT_NEAR(0, mover.GetAgentReference().GetVelocity().x, 1e-3);
    EXPECT_NEAR(10, still.GetAgentReference().GetVelocity().x, 1e-3);
    EXPECT_GT(still.GetAgentReference().GetPosition().x, 125);
}

TEST(AgentMovement, WhoIsBumpedIntoWakesFromItsRest) {
    AgentWorld world;
    const AgentHandle ball = world.Add({2, 1, 1}, {500, 479});
    const AgentHandle mover = world.Add({2, 1, 2}, {440, 479});
    for (const AgentHandle& handle : {ball, mover}) {
        Agent& agent = handle.GetAgentReference();
        agent.SetAttributes(physical | Attribute::presence);
        agent.SetElasticity(50);
        agent.SetFriction(10);
    }
    world.Tick(400);
    ASSERT_TRUE(ball.GetAgentReference().IsAtRest());
    mover.GetAgentReference().SetVelocity({20, 0});
    mover.GetAgentReference().StartMoving();
    world.Tick(400);
    EXPECT_GT(ball.GetAgentReference().GetPosition().x, 520);
    EXPECT_TRUE(ball.GetAgentReference().IsAtRest());
    // Two that lean on each other rest as well.
    mover.GetAgentReference().MoveTo(ball.GetAgentReference().GetPosition() - Vector2{15, 0});
    world.Tick(400);
    EXPECT_TRUE(mover.GetAgentReference().IsAtRest());
    EXPECT_TRUE(ball.GetAgentReference().IsAtRest());
}
