#pragma once

#include <cstdint>
#include <string>

#include "foundation/agent_handle.h"
#include "foundation/geometry.h"

class Biochemistry;
class Brain;
class LifeFaculty;
class LinguisticFaculty;
class MotorFaculty;
class MusicFaculty;
class ReproductiveFaculty;
class SensoryFaculty;
struct LocusName;

// A creature as its own faculties see it, and those of others.
class CreatureFacultyInterface {
public:
    // What its attention is on; scripts call it _IT_. Null when there is none.
    virtual void SetItAgent(const AgentHandle& agent) = 0;
    virtual AgentHandle GetItAgent() = 0;
    // Whether what it does needs no such agent.
    virtual void SetActionWithoutIt(bool without) = 0;
    virtual bool IsActionWithoutIt() const = 0;

    static constexpr std::int32_t driveCount = 20;
    virtual float GetDriveLevel(std::int32_t drive) const = 0;  // -1 when there is no such drive
    std::int32_t FindHighestDrive() const;                      // of equal ones, the first

    // Names of genomes: its own, and its parents'. Empty when there is none.
    virtual std::string GetMoniker() const = 0;
    virtual std::string GetShortMoniker() const = 0;  // the first 32 characters
    virtual std::string GetMotherMoniker() const = 0;
    virtual std::string GetFatherMoniker() const = 0;

    // The locus of all names that mean nothing, and the one of a name: never null.
    virtual float* GetSpareLocus() = 0;
    virtual float* GetLocusAddress(const LocusName& name) = 0;
    // Lets every faculty read the genes of the creature's present stage of life.
    virtual bool ReadFromGenome() = 0;

    virtual Brain& GetBrain() = 0;
    virtual Biochemistry& GetBiochemistry() = 0;
    virtual LifeFaculty& GetLifeFaculty() = 0;
    virtual LinguisticFaculty& GetLinguisticFaculty() = 0;
    virtual SensoryFaculty& GetSensoryFaculty() = 0;
    virtual MotorFaculty& GetMotorFaculty() = 0;
    virtual ReproductiveFaculty& GetReproductiveFaculty() = 0;
    virtual MusicFaculty& GetMusicFaculty() = 0;

    // The body
    virtual float DistanceToAgent(const AgentHandle& other) = 0;
    virtual void StopAnimation() = 0;  // drops what the action was doing
    // Makes ready to show a stage of life. False: not yet, ask again later.
    virtual bool PrepareGalleryForStage(std::int32_t stage) = 0;
    virtual void SetEyesOpen(bool open) = 0;
    virtual void SetExpression(std::int32_t expression) = 0;
    virtual std::int32_t GetExpression() const = 0;
    virtual Vector2 GetFootPoint() const = 0;  // it smells the room there

protected:
    ~CreatureFacultyInterface() = default;
};
