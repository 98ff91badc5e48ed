// A creature that has lost its floor: it falls with its feet and its top, bounces off walls, and
// walks again as soon as a foot is on a floor.

#include <cmath>
#include <optional>

#include "agents/impact.h"
#include "agents/script_event.h"
#include "creature/skeletal_creature.h"
#include "map/map.h"

namespace {

constexpr int mostSteps = 10;  // in one tick; whoever still hits something then is stuck

// A wall, a floor or the side of a cabin that stops a fall.
struct Contact {
    Vector2 move;  // as far as it gets
    Impact impact;
    Vector2 bounced;  // the velocity after it
    std::int32_t side = CabinHit::bottom;
    bool landing = false;  // a foot came down on a floor
    int foot = 0;          // which one: 0 left, 1 right
    Vector2 landingPoint;  // and where
};

}  // namespace

// The fall of a creature through one tick: pieces from contact to contact.
class SkeletalCreature::Flight {
public:
    Flight(SkeletalCreature& falling, const Box* around)
        : creature(falling),
          cabin(around),
          physics(falling.TestAttributes(Attribute::sufferPhysics) != 0),
          metaRoom(around ? -1 : falling.GetMetaRoomID()),
          pull{0, physics ? falling.gravity : 0},
          feet(falling.GetFeet()) {}

    void Run() {
        if (!cabin && !creature.TestAttributes(Attribute::sufferCollisions)) {
            FallFreely();
        } else {
            for (int step = 0; !done; ++step) {
                if (step == mostSteps) {
                    creature.velocity = {};
                    break;
                }
                FallToContact();
            }
        }
        Finish();
    }

private:
    void FallFreely() {
        const Vector2 before = creature.velocity;
        if (physics) creature.velocity.y += creature.gravity;
        creature.downFootPosition += physics ? (before + creature.velocity) * 0.5f : before;
    }

    void FallToContact() {
        const Vector2 velocity = creature.velocity;
        const Vector2 end =
            physics ? (velocity + pull * left) * creature.aerodynamicFactor : velocity;
        const Vector2 way = (velocity + end) * (left / 2);
        Contact contact;
        if (!(cabin ? MeetCabin(way, contact) : MeetWall(way, contact))) {
            creature.downFootPosition += way;
            creature.velocity = end;
            done = true;
            return;
        }
        impact = contact.impact.velocity;
        if (physics && contact.landing) {
            Land(contact);
        } else {
            Bounce(contact);
        }
    }

    bool MeetCabin(Vector2 way, Contact& contact) const {
        CabinHit hit;
        if (!Map::TestFeetMotionInCabin(feet, way, *cabin, hit)) return false;
        Arrive(way, hit, contact);
        contact.bounced = Reflect(contact.impact.velocity, hit.sideVector);
        contact.side = hit.side;
        return true;
    }

    bool MeetWall(Vector2 way, Contact& contact) const {
        const Map& map = *Map::Current();
        FeetHit hit;
        if (!map.TestCreatureBoxMotion(feet, way, creature.permeability, metaRoom, hit))
            return false;
        Arrive(way, hit, contact);
        const Vector2 arriving = contact.impact.velocity;
        const Door* wall = hit.barrier;
        if (hit.endHit) {
            const bool slow = std::abs(arriving.x) < 0.01f && std::abs(arriving.y) < 0.01f;
            const ::Bounce bounce = map.CollectWallsAtPoint(hit.endPoint, slow ? way : arriving, {},
                                                            creature.permeability, metaRoom);
            wall = bounce.barrier;
            contact.bounced = bounce.velocity;
            if (bounce.single) contact.landing = false;
        } else {
            contact.bounced = Reflect(arriving, wall->direction);
        }
        if (wall && wall->orientation == Door::horizontal) {
            contact.side = wall->direction.Cross(way) >= 0 ? CabinHit::bottom : CabinHit::top;
        } else {
            contact.side = way.x >= 0 ? CabinHit::right : CabinHit::left;
        }
        return true;
    }

    template <class Hit>
    void Arrive(Vector2 way, const Hit& hit, Contact& contact) const {
        contact.move = hit.move;
        contact.impact = FindImpact(creature.velocity, pull, way, hit.move, hit.best);
        contact.landing = hit.landing;
        contact.foot = hit.foot;
        contact.landingPoint = hit.position;
    }

    void Land(const Contact& contact) {
        creature.downFootPosition = contact.landingPoint;
        creature.standsOnRight = contact.foot == 1;
        creature.ComeToRest();
        creature.lastWall = CabinHit::bottom;
        done = true;
    }

    void Bounce(const Contact& contact) {
        const Vector2 move = contact.move;
        creature.downFootPosition += move;
        feet = {feet.a + move, feet.b + move, feet.top + move.y};
        creature.velocity = contact.bounced;
        if (physics) {  // only what goes into the wall comes back weaker
            creature.velocity +=
                (contact.impact.velocity - contact.bounced) * ((1 - creature.elasticityFactor) / 2);
        }
        creature.lastWall = contact.side;
        left -= contact.impact.time;
        done = !(left > 0);
    }

    void Finish() {
        creature.PlaceBody();
        creature.Settle();
        if (!cabin) {
            creature.WrapIntoMetaRoom(metaRoom);
            creature.EmergencyEscape();
        }
        if (!impact) return;
        creature.ExecuteScriptForEventFromAgent(ScriptEvent::collision, &creature,
                                                VEXOVar(impact->x), VEXOVar(impact->y));
    }

    SkeletalCreature& creature;
    const Box* cabin;  // null in the open
    const bool physics;
    const std::int32_t metaRoom;
    const Vector2 pull;
    Feet feet;
    float left = 1;  // of the tick
    bool done = false;
    std::optional<Vector2> impact;  // the velocity at the last contact
};

void SkeletalCreature::UpdateAutonomousMovement() {
    if (!atRest) Flight(*this, nullptr).Run();
}

void SkeletalCreature::UpdateVehicleMovement() {
    if (atRest || !carrier.IsValid()) return;
    const Box cabin = GetCabinAround().box;
    Flight(*this, &cabin).Run();
}
