// How agents move by themselves: falling, bouncing, sliding and coming to rest. All of it in single
// precision, and in this order of operations: saved worlds go on as they would have.

#include <cmath>

#include "agents/agent.h"
#include "agents/impact.h"
#include "agents/script_event.h"
#include "map/map.h"

namespace {

enum Wall { leftWall = 0, rightWall = 1, ceiling = 2, floorWall = 3 };

constexpr int mostSteps = 10;  // in one tick; whoever still hits something then is stuck

bool IsSlow(Vector2 v, float limit) {
    return std::abs(v.x) < limit && std::abs(v.y) < limit;
}

Vector2 Unit(Vector2 v) {
    const float length = v.Length();
    return length > 0 ? v * (1 / length) : Vector2{};
}

// A wall, a floor or the side of a cabin that stops a move.
struct Contact {
    Vector2 move;        // as far as it gets
    float distance = 0;  // squared
    int wall = leftWall;
    Vector2 velocity;           // when it gets there
    Vector2 bounced;            // and when it has bounced off
    Vector2 surface;            // the direction in which it can slide
    bool single = false;        // bounced off the end of a single barrier
    bool edgeInterior = false;  // with the middle of its own edge
};

}  // namespace

// The flight of an agent through one tick: pieces from contact to contact.
class Agent::Flight {
public:
    Flight(Agent& flying, const Cabin* around)
        : agent(flying),
          cabin(around),
          physics(flying.TestAttributes(Attribute::sufferPhysics) != 0),
          metaRoom(around ? -1 : flying.GetMetaRoomID()),
          place(flying.corePosition),
          velocity(flying.velocity) {}

    void Run() {
        if (!cabin && !agent.TestAttributes(Attribute::sufferCollisions)) {
            FlyFreely();
        } else {
            for (int step = 0; !done; ++step) {
                if (step == mostSteps) {
                    velocity = {};
                    atRest = true;
                    break;
                }
                FlyToContact();
            }
        }
        Finish();
    }

private:
    void FlyFreely() {
        const Vector2 before = velocity;
        if (physics) velocity.y += agent.gravity;
        place += physics ? (before + velocity) * 0.5f : velocity;
    }

    void FlyToContact() {
        Vector2 way = velocity * left;
        Vector2 endVelocity = velocity;
        if (!physics) {
            acceleration = {};
        } else if (sliding) {
            endVelocity = velocity + acceleration * left;
            way = (velocity + acceleration * 0.5f) * left;
        } else {
            endVelocity =
                Vector2{velocity.x, velocity.y + left * agent.gravity} * agent.aerodynamicFactor;
            way = (velocity + endVelocity) * (left * 0.5f);
            acceleration = {0, agent.gravity};
        }
        Contact contact;
        if (!(cabin ? MeetCabin(way, contact) : MeetBarrier(way, contact))) {
            place += way;
            velocity = endVelocity;
            done = true;
            return;
        }
        place += contact.move;
        Record(contact);
        if (!physics) {
            velocity = contact.bounced;
        } else if (contact.distance < atContact && (contact.wall == floorWall || contact.single)) {
            Slide(contact);
        } else {
            Bounce(contact);
        }
        left -= used;
        if (left <= 0) done = true;
    }

    bool MeetBarrier(Vector2 way, Contact& contact) {
        const Map& map = *Map::Current();
        BoxHit hit;
        if (!map.TestAgentBoxMotion(place, agent.coreWidth, agent.coreHeight, way,
                                    agent.permeability, metaRoom, hit)) {
            return false;
        }
        contact.move = hit.move;
        contact.distance = hit.best;
        Arrive(way, contact);
        const Door* barrier = hit.barrier;
        if (hit.endHit) {
            const ::Bounce bounce = map.CollectWallsAtPoint(
                hit.endPoint, IsSlow(contact.velocity, 0.01f) ? way : contact.velocity, hit.axis,
                agent.permeability, metaRoom);
            barrier = bounce.barrier;
            contact.bounced = bounce.velocity;
            contact.single = bounce.single;
            contact.edgeInterior = hit.edgeInterior;
            contact.surface =
                hit.edgeInterior || bounce.single || !barrier ? hit.axis : barrier->direction;
        } else {
            contact.bounced = Reflect(contact.velocity, barrier->direction);
            contact.surface = barrier->direction;
        }
        if (barrier && barrier->orientation == Door::horizontal) {
            contact.wall = barrier->direction.Cross(way) >= 0 ? floorWall : ceiling;
        } else {
            contact.wall = way.x >= 0 ? rightWall : leftWall;
        }
        return true;
    }

    bool MeetCabin(Vector2 way, Contact& contact) {
        CabinHit hit;
        if (!Map::TestBoxMotionInCabin(place, agent.coreWidth, agent.coreHeight, way, cabin->box,
                                       hit)) {
            return false;
        }
        contact.move = hit.move;
        contact.distance = hit.best;
        Arrive(way, contact);
        contact.bounced = Reflect(contact.velocity, hit.sideVector);
        contact.surface = hit.sideVector;
        contact.wall = hit.side;
        return true;
    }

    void Arrive(Vector2 way, Contact& contact) {
        const Impact impact =
            FindImpact(velocity, acceleration, way, contact.move, contact.distance);
        contact.velocity = impact.velocity;
        used = impact.time;
    }

    // Scripts hear of the last hit, but not of standing on a floor.
    void Record(const Contact& contact) {
        const bool stands = contact.wall == floorWall && (touchedFloor || agent.moved);
        if (contact.wall == floorWall) touchedFloor = true;
        if (physics && contact.distance < atContact && stands) return;
        hitWall = contact.wall;
        hitVelocity = contact.velocity;
    }

    void Slide(const Contact& contact) {
        const Vector2 along = Unit(contact.surface);
        velocity = along * contact.velocity.Dot(along);
        sliding = true;
        if (cabin) {
            acceleration = {};
            velocity = velocity * agent.frictionFactor;
            if (IsSlow(velocity, 0.5f)) Rest();
            return;
        }
        acceleration = along * (agent.gravity * along.y);
        if (contact.edgeInterior) return;
        velocity = velocity * agent.frictionFactor;
        const float hold = static_cast<float>(agent.friction) / 100 * agent.gravity;
        if (IsSlow(velocity, 1) && hold >= acceleration.Length()) Rest();
    }

    void Bounce(const Contact& contact) {
        sliding = false;
        const float elasticity = agent.elasticityFactor;
        if (contact.single) {
            velocity = contact.bounced * elasticity;
            return;
        }
        // Only what goes into the wall comes back weaker.
        velocity = contact.bounced + (contact.velocity - contact.bounced) * ((1 - elasticity) / 2);
        if (elasticity != 0) return;
        velocity = velocity * agent.frictionFactor;
        if (IsSlow(velocity, 0.5f)) {
            velocity = {};
            done = true;
        }
    }

    void Rest() {
        velocity = {};
        atRest = true;
        done = true;
    }

    void Finish() {
        agent.velocity = velocity;
        agent.MoveCoreTo(place);
        if (!cabin) agent.WrapIntoMetaRoom(metaRoom);
        agent.moved = touchedFloor;
        if (atRest) agent.atRest = true;
        if (hitWall < 0) return;
        agent.lastWall = hitWall;
        agent.ExecuteScriptForEventFromAgent(ScriptEvent::collision, &agent, VEXOVar(hitVelocity.x),
                                             VEXOVar(hitVelocity.y));
    }

    Agent& agent;
    const Cabin* cabin;
    const bool physics;
    const std::int32_t metaRoom;
    Vector2 place;
    Vector2 velocity;
    Vector2 acceleration;
    float left = 1;  // of the tick
    float used = 0;
    bool sliding = false;
    bool done = false;
    bool atRest = false;
    bool touchedFloor = false;
    int hitWall = -1;
    Vector2 hitVelocity;
};

void Agent::SetElasticity(std::int32_t percent) {
    elasticity = percent;
    elasticityFactor = static_cast<float>(percent) / 100;
}

void Agent::SetFriction(std::int32_t percent) {
    friction = percent;
    frictionFactor = 1 - static_cast<float>(percent) / 100;
}

void Agent::SetAerodynamics(std::int32_t percent) {
    aerodynamics = percent;
    aerodynamicFactor = 1 - static_cast<float>(percent) / 100;
}

void Agent::UpdateAutonomousMovement() {
    if (atRest || (mayNotFit && !FitIn())) return;
    Flight(*this, nullptr).Run();
}

// Who has outgrown his place begins to move from the nearest one in his metaroom that is free.
// Where there is none he stays at rest.
bool Agent::FitIn() {
    mayNotFit = false;
    if (TestCoreAtPosition()) return true;
    const Map& map = *Map::Current();
    // Agents grow to the right and down, so the corner is still at home.
    const int home = map.GetMetaRoomIDForPoint(corePosition);
    Vector2 found;
    if (map.TestPointMotionAgainstWalls(corePosition, coreWidth, coreHeight, permeability,
                                        GetMetaRoomID(), found) &&
        map.GetMetaRoomIDForPoint(found) == home) {
        MoveCoreTo(found);
        return true;
    }
    ComeToRest();
    mayNotFit = true;
    return false;
}

void Agent::UpdateVehicleMovement() {
    if (atRest) return;
    const Cabin cabin = GetCabinAround();
    Flight(*this, &cabin).Run();
}

void Agent::UpdateFloatingMovement() {
    floatOffset += velocity;
    UpdateFloatingPosition();
}

// Its handle hangs on the carrier's hand.
void Agent::UpdateCarriedMovement() {
    const Vector2 hand = carrier.GetAgentReference().GetPickupPoint(-1, false);
    MoveTo(hand - GetHandlePoint(-1));
}
