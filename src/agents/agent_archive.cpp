// The record that begins every saved agent.

#include <algorithm>

#include "agents/agent.h"
#include "agents/agent_manager.h"
#include "agents/machine_pool.h"
#include "display/entity_image.h"
#include "foundation/this_game.h"
#include "map/map.h"
#include "script/vexo_machine.h"

namespace {

template <class Record>
void DescribeHandles(Record& r, std::vector<AgentHandle>& handles) {
    r.List(handles, [](Record& each, AgentHandle& handle) { each.Value(handle); });
}

template <class Record>
void DescribePoints(Record& r, std::vector<Vector2>& points) {
    r.List(points, [](Record& each, Vector2& point) { DescribePoint(each, point); });
}

}  // namespace

template <class Record>
void Agent::Describe(Record& r) {
    DescribeMarker(r);
    r.Int(uniqueId);
    r.Int(tickCounter);
    r.Value(classifier);
    r.Int(attributes);
    r.Int(permissions);
    r.Int(movementState);
    bool dead = false;  // no dead agent is ever written
    r.Int(dead);
    r.Int(running);
    r.Int(inputMask);
    r.Int(timerCounter);
    r.Int(timerRate);
    r.Int(clickAction);
    r.Own(image);
    r.Value(carriedAgent);
    r.Value(carrier);
    r.Float(range);
    r.Int(notYetPlaced);
    r.Int(highlighted);
    for (std::int32_t& part : highlightColour)
        r.Int(part);
    DescribePoints(r, handlePoints);
    DescribePoints(r, pickupPoints);

    DescribePoint(r, position);
    DescribePoint(r, floatOffset);
    DescribePoint(r, velocity);
    r.Int(elasticity);
    r.Int(friction);
    r.Float(frictionFactor);
    r.Float(elasticityFactor);
    r.Float(aerodynamicFactor);
    r.Int(aerodynamics);
    r.Int(permeability);
    r.Float(gravity);
    r.Int(atRest);
    r.Since(ArchiveVersion::Movement).Int(moved);
    r.Int(lastWall);
    r.Value(floatRelative);
    DescribeHandles(r, floaters);

    DescribeCA(r, emission.ca);
    r.Float(emission.amount);
    r.Int(emission.navigable);
    DescribeCA(r, emission.appliedCA);
    r.Float(emission.appliedAmount);
    r.Int(emission.appliedNavigable);
    r.Int(emission.appliedRoom);
    r.Int(emission.state);

    r.Int(transparencyAware);
    r.Int(clickStep);
    for (std::int32_t& message : clickMessages)
        r.Int(message);
    DescribeMachines(r);
    ports.Describe(r);
    DescribeVariables(r);
    genomes.Describe(r);
    DescribeTypeBits(r);
    r.Value(voice);
    r.Int(markedForDeath);
    r.Float(width);
    r.Float(height);
    r.Int(linesDrawn);
    r.Int(mirrored);
    r.Since(ArchiveVersion::Flipping).Int(flipped);
    DescribeSoundName(r);
    r.Int(sound.looping);
    r.Float(previousWidth);
    r.Float(previousHeight);
    if (r.Version() >= ArchiveVersion::Motion) DescribeMotion(r);

    // The dialect of the villages had these earlier.
    if (r.Version() >= ArchiveVersion::SpareNumber || thisGame.dialect == Dialect::Village) {
        r.Int(archivedFlag);
        r.Since(ArchiveVersion::CategoryOverrides).Int(categoryOverride);
    }
    if (r.Version() >= ArchiveVersion::Cores) {
        r.Float(coreWidth);
        r.Float(coreHeight);
        DescribePoint(r, corePosition);
        r.Float(core.left);
        r.Float(core.top);
        r.Float(core.right);
        r.Float(core.bottom);
    } else if (r.Reading()) {
        corePosition = position;
        coreWidth = width;
        coreHeight = height;
    }
    r.Since(ArchiveVersion::ShownCores).Int(showCore);
    r.Since(ArchiveVersion::WorldScale).Int(floatsInWorldScale);
    r.Since(ArchiveVersion::PickedOnScreen).Int(pickedOnScreen);
    r.Since(ArchiveVersion::Volumes).Int(volume);
    r.Since(ArchiveVersion::Threats).Int(threat);
    r.Since(ArchiveVersion::SoundRanges).Float(soundRange);
    std::int32_t trailer = 0;
    r.Int(trailer);
    FinishRecord(r);
}
PERSISTENT_RECORD(Agent)

// ---- Fields that writing and reading treat differently ------------------------------------------

void Agent::DescribeMarker(SaveRecord& r) {
    if (asleep) AgentManager::Instance().Wake(*this);  // brings its ticks up to date
    r.Int(0);
}

void Agent::DescribeMarker(LoadRecord& r) {
    std::int32_t marker = 0;
    r.Int(marker);
    if (marker != 0) throw VivarionsArchive::Exception("An agent in the archive is damaged");
}

void Agent::DescribeCA(SaveRecord& r, std::int32_t& ca) {
    r.Int(r.Version() < ArchiveVersion::MoreCAs && ca >= Map::oldCACount ? -1 : ca);
}

void Agent::DescribeCA(LoadRecord& r, std::int32_t& ca) {
    r.Int(ca);
    if (ca < -1 || ca > 255) ca = -1;
}

// The running one is the last. There is always one, and a second list holds spare ones.
void Agent::DescribeMachines(SaveRecord& r) {
    const bool isIdle = machines.empty();
    GetCurrentMachine();
    r.Int(machines.size());
    for (const auto& machine : machines)
        r.Archive().WriteLoneObject(*machine);
    r.Int(0);
    if (isIdle) ReturnFinishedMachines();
}

void Agent::DescribeMachines(LoadRecord& r) {
    StopAllScripts();
    VivarionsArchive& archive = r.Archive();
    if (r.Version() < ArchiveVersion::MachineStacks) {
        GetCurrentMachine().Read(archive);
    } else {
        for (std::int32_t left = archive.ReadCount(); left > 0; --left) {
            if (auto machine = archive.ReadOwnObject<VEXOMachine>()) {
                machines.push_back(std::move(machine));
            }
        }
        for (std::int32_t left = archive.ReadCount(); left > 0; --left)
            MachinePool::GiveBack(archive.ReadOwnObject<VEXOMachine>());
    }
    ReturnFinishedMachines();
}

void Agent::DescribeVariables(SaveRecord& r) {
    r.Int(objectVariables.size());
    objectVariables.Write(r.Archive());
    r.Int(namedVariables.size());
    for (auto& [key, value] : namedVariables) {
        VEXOVar name = key;
        r.Value(name);
        r.Value(value);
    }
}

void Agent::DescribeVariables(LoadRecord& r) {
    std::int32_t count = 0;
    r.Int(count);
    const auto kept = static_cast<std::size_t>(std::clamp(count, 0, 100));
    objectVariables.Read(r.Archive(), kept);
    if (r.Version() < ArchiveVersion::NamedVariables) return;
    for (std::int32_t left = r.Archive().ReadCount(); left > 0; --left) {
        VEXOVar key;
        r.Value(key);
        r.Value(GetNamedVariable(key));
    }
}

void Agent::DescribeTypeBits(SaveRecord& r) {
    r.Int(typeBits);
}

// What an agent is, its class tells. Only those of a failed construction have no bits.
void Agent::DescribeTypeBits(LoadRecord& r) {
    std::uint32_t bits = 0;
    r.Int(bits);
    if (bits == 0) typeBits = 0;
}

void Agent::DescribeSoundName(SaveRecord& r) {
    if (r.Version() >= ArchiveVersion::SoundNames) {
        r.Text(sound.name);
    } else {
        r.Int(TokenFromSoundName(sound.name));
    }
}

void Agent::DescribeSoundName(LoadRecord& r) {
    if (r.Version() >= ArchiveVersion::SoundNames) {
        r.Text(sound.name);
    } else {
        std::uint32_t token = 0;
        r.Int(token);
        sound.name = SoundNameFromToken(token);
    }
    hasSound = !sound.name.empty();
}

template <class Record>
void Agent::DescribeMotion(Record& r) {
    r.Float(motion.angularVelocity);
    DescribePoint(r, motion.angularVector);
    r.Float(motion.sidewaysSpeed);
    r.Float(motion.forwardSpeed);
    r.Float(motion.angle);
    DescribePoint(r, motion.heading);
    DescribePoint(r, motion.centre);
    r.Float(motion.radius);
    r.Float(motion.viewArc);
    DescribePoint(r, motion.viewVector);
    r.Int(motion.rotations);
    r.Int(motion.spritesPerRotation);
    r.Float(motion.angularDamping);
    r.Float(motion.sidewaysDamping);
    r.Float(motion.forwardDamping);
}

void Agent::FinishRecord(SaveRecord&) {}

void Agent::FinishRecord(LoadRecord& r) {
    if (movementState < Movement::autonomous || movementState > Movement::carried) {
        movementState = Movement::autonomous;
    }
    clickStep = std::clamp(clickStep, -1, 2);
    if (r.Version() < ArchiveVersion::PickedOnScreen) {
        pickedOnScreen = movementState == Movement::carried &&
                         TestAttributes(Attribute::floatable) && GetPlane(0) >= 0;
    }
    // The first update applies it again, to a map that has none of it.
    if (emission.navigable) {
        emission.state = Emission::changed;
        emission.appliedCA = emission.appliedRoom = -1;
        emission.appliedAmount = 0;
        emission.appliedNavigable = false;
    } else if (emission.state != Emission::none && emission.state != Emission::applied) {
        emission.state = Emission::changed;
    }
    emits = emission.state != Emission::none;
    mayNotFit = atRest;
    hasInputs = !ports.inputs.empty();
    if (movementState == Movement::floating) AgentManager::Instance().AddFloatingAgent(this);
    SetCameraShy(TestAttributes(Attribute::cameraShy) != 0);
    SetMirrored(mirrored);
    SetFlipped(flipped);
}
