// A creature that has lost its floor: it falls with its feet and its top, bounces off walls, and
// walks again as soon as a foot is on a floor.

#include <cmath>
#include <optional>

#include "agents/impact.h"
#include "agents/script_event.h"
#include "creature/skeletal_creature.h"
#include "map/map.h"
#include "world/world.h"

namespace {

constexpr int mostSweeps = 10;  // in one tick; whoever still hits something then is stuck

// What stops a fall, in the world or in a cabin.
struct Obstacle {
    Vector2 travelled;
    float distance = 0;
    bool landing = false;
    int foot = 0;
    Vector2 landingPoint;
    std::int32_t side = CabinHit::bottom;
    Vector2 bounced;
    Impact impact;
};

bool MeetCabin(const Feet& feet, Vector2 way, Vector2 velocity, Vector2 pull, const Box& cabin,
               Obstacle& met) {
    CabinHit hit;
    if (!Map::TestFeetMotionInCabin(feet, way, cabin, hit)) return false;
    met = {hit.move, hit.best, hit.landing, hit.foot, hit.position, hit.side, {}, {}};
    met.impact = FindImpact(velocity, pull, way, hit.move, hit.best);
    met.bounced = Reflect(met.impact.velocity, hit.sideVector);
    return true;
}

bool MeetWall(const Feet& feet, Vector2 way, Vector2 velocity, Vector2 pull,
              std::int32_t permeability, std::int32_t metaRoom, Obstacle& met) {
    const Map& map = World::Current()->GetMap();
    FeetHit hit;
    if (!map.TestCreatureBoxMotion(feet, way, permeability, metaRoom, hit)) return false;
    met = {hit.move, hit.best, hit.landing, hit.foot, hit.position, 0, {}, {}};
    met.impact = FindImpact(velocity, pull, way, hit.move, hit.best);
    const Vector2 arriving = met.impact.velocity;
    const Door* wall = hit.barrier;
    if (hit.endHit) {
        const bool slow = std::abs(arriving.x) < 0.01f && std::abs(arriving.y) < 0.01f;
        const Bounce bounce = map.CollectWallsAtPoint(hit.endPoint, slow ? way : arriving, {},
                                                      permeability, metaRoom);
        wall = bounce.barrier;
        met.bounced = bounce.velocity;
        if (bounce.single) met.landing = false;
    } else {
        met.bounced = Reflect(arriving, wall->direction);
    }
    if (wall && wall->orientation == Door::horizontal) {
        met.side = wall->direction.Cross(way) >= 0 ? CabinHit::bottom : CabinHit::top;
    } else {
        met.side = way.x >= 0 ? CabinHit::right : CabinHit::left;
    }
    return true;
}

}  // namespace

void SkeletalCreature::UpdateAutonomousMovement() {
    if (!atRest) Fall(nullptr);
}

void SkeletalCreature::UpdateVehicleMovement() {
    if (atRest || !carrier.IsValid()) return;
    const Box cabin = GetCabinAround().box;
    Fall(&cabin);
}

void SkeletalCreature::Fall(const Box* cabin) {
    const bool physics = TestAttributes(Attribute::sufferPhysics) != 0;
    const std::int32_t metaRoom = cabin ? -1 : GetMetaRoomID();
    std::optional<Vector2> impact;
    if (!cabin && !TestAttributes(Attribute::sufferCollisions)) {
        const Vector2 before = velocity;
        if (physics) velocity.y += gravity;
        downFootPosition += physics ? (before + velocity) * 0.5f : velocity;
    } else {
        const Vector2 pull{0, physics ? gravity : 0};
        Feet feet = GetFeet();
        float left = 1;  // of the tick
        for (int sweep = 0; left > 0 && !atRest; ++sweep) {
            if (sweep == mostSweeps) {
                velocity = {};
                break;
            }
            const Vector2 end = physics ? (velocity + pull * left) * aerodynamicFactor : velocity;
            const Vector2 way = (velocity + end) * (left / 2);
            Obstacle met;
            if (!(cabin ? MeetCabin(feet, way, velocity, pull, *cabin, met)
                        : MeetWall(feet, way, velocity, pull, permeability, metaRoom, met))) {
                downFootPosition += way;
                velocity = end;
                break;
            }
            lastWall = met.side;
            impact = met.impact.velocity;
            if (physics && met.landing) {
                downFootPosition = met.landingPoint;
                standsOnRight = met.foot == 1;
                velocity = {};
                atRest = true;
                lastWall = CabinHit::bottom;
                break;
            }
            downFootPosition += met.travelled;
            feet = {feet.a + met.travelled, feet.b + met.travelled, feet.top + met.travelled.y};
            // Only what goes into the wall comes back weaker.
            velocity = physics
                           ? met.bounced + (*impact - met.bounced) * ((1 - elasticityFactor) / 2)
                           : met.bounced;
            left -= met.impact.time;
        }
    }
    PlaceBody();
    Settle();
    if (!cabin) {
        WrapIntoMetaRoom(metaRoom);
        EmergencyEscape();
    }
    if (!impact) return;
    ExecuteScriptForEventFromAgent(ScriptEvent::collision, this, VEXOVar(impact->x),
                                   VEXOVar(impact->y));
}
