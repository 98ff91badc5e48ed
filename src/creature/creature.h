#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "agents/compound_agent.h"
#include "creature/creature_faculty_interface.h"
#include "creature/faculty.h"
#include "creature/locus.h"
#include "creature/monitor.h"

class VEXOVar;

// What a new creature is to be: the genome in a slot of another agent, which it takes over. Sex and
// variant 0 leave the choice to chance.
struct CreatureOrigin {
    std::int32_t family = 0;
    AgentHandle geneAgent;
    std::int32_t geneSlot = 0;
    std::int32_t sex = 0;
    std::int32_t variant = 0;
};

// A living agent. Its genome grows into nine faculties, which it updates on one tick in four; its
// drives and other loci are what its chemistry and the rest of it have in common.
//
// There are two kinds: one whose body is that of any compound agent (CreatureAgent), and one with
// limbs that walks (SkeletalCreature). What scripts ask of bodies stands here, with answers for the
// first kind.
class Creature : public CompoundAgent, public CreatureFacultyInterface {
public:
    ~Creature() override;

    // ---- Life -----------------------------------------------------------------------------------

    // The first step for a new creature, which becomes what its genome says. Throws when that can't
    // be read; then it stays where it is.
    void InitialiseFromGenome(std::uint32_t id, const CreatureOrigin& origin);
    // Last step of making one. Doesn't throw: what goes wrong stands in constructionError.
    void FinishConstruction();
    void Update() override;
    void Trash() override;
    void HandlePickUp(const WorldMessage& message) override;
    void ReceiveStimulus(const Stimulus& stimulus, HeardSentence& sentence) override;
    void Speak(const std::string& text) override;
    AgentHandle GetAttendedAgent() override { return GetItAgent(); }
    Vitals GetVitals() override;

    // ---- For the faculties ----------------------------------------------------------------------

    void SetItAgent(const AgentHandle& agent) override;
    AgentHandle GetItAgent() override;
    void SetActionWithoutIt(bool without) override { actionWithoutIt = without; }
    bool IsActionWithoutIt() const override { return actionWithoutIt; }
    float GetDriveLevel(std::int32_t drive) const override;
    std::string GetMoniker() const override;
    std::string GetShortMoniker() const override;
    std::string GetMotherMoniker() const override { return motherMoniker; }
    std::string GetFatherMoniker() const override { return fatherMoniker; }
    float* GetSpareLocus() override { return spareLocus.GetAddress(); }
    float* GetLocusAddress(const LocusName& name) override;
    bool ReadFromGenome() override;
    Brain& GetBrain() override;
    Biochemistry& GetBiochemistry() override;
    LifeFaculty& GetLifeFaculty() override;
    LinguisticFaculty& GetLinguisticFaculty() override;
    SensoryFaculty& GetSensoryFaculty() override;
    MotorFaculty& GetMotorFaculty() override;
    ReproductiveFaculty& GetReproductiveFaculty() override;
    MusicFaculty& GetMusicFaculty() override;
    Faculty& GetFaculty(FacultyNumber number) { return *faculties[std::size_t(number)]; }

    void StopAnimation() override {}
    bool PrepareGalleryForStage(std::int32_t stage) override;
    void SetEyesOpen(bool /*open*/) override {}
    void SetExpression(std::int32_t /*expression*/) override {}
    std::int32_t GetExpression() const override { return 0; }

    // ---- Being watched --------------------------------------------------------------------------

    CreatureMonitor* GetMonitor() { return monitor.get(); }
    void AttachMonitor(std::unique_ptr<CreatureMonitor> opened);  // null closes it

    // ---- Standing and walking -------------------------------------------------------------------

    Vector2 GetFootPoint() const override { return GetCentre(); }
    virtual Vector2 GetDownFootPosition() const { return GetBottomCentre(); }
    virtual Vector2 GetUpFootPosition() const { return GetCentre(); }
    virtual bool GetDownFootRoom(std::int32_t& room) { return FindCurrentRoom(room); }
    virtual void MoveDownFootTo(Vector2 point);
    virtual bool TestDownFootAt(Vector2 point, bool force);
    virtual void StartWalking() {}
    virtual void SetGait(std::int32_t /*gait*/) {}
    virtual void SetDirection(std::int32_t /*direction*/) {}
    virtual std::int32_t GetDirection() const { return 0; }

    // ---- Reaching _IT_ --------------------------------------------------------------------------

    // A step towards it, or away. True: the way goes on.
    virtual bool ApproachIt(bool towards) = 0;
    virtual bool IsWithinReachOfIt();
    virtual bool IsNearIt();
    // 1: it is touched, 0: not yet, -1: it is out of reach.
    virtual std::int32_t StartTouchingIt(bool /*faceFront*/) {
        return IsWithinReachOfIt() ? 1 : -1;
    }
    virtual bool HasReachedTargetPose() const { return true; }

    // ---- Led by the hand ------------------------------------------------------------------------

    virtual bool IsHoldingHands() const { return false; }

    // ---- Head and parts -------------------------------------------------------------------------

    virtual void SetAnimatedExpression(std::int32_t /*expression*/, std::int32_t /*ticks*/) {}
    virtual Vector2 GetMouthPosition() const { return GetCentre(); }
    virtual Vector2 GetHeadAttachmentPosition(std::int32_t /*attachment*/) const {
        return GetCentre();
    }
    virtual Box GetPartBox(std::int32_t part) const;
    virtual std::int32_t GetPartImageNumber(std::int32_t /*part*/) const { return 0; }
    virtual std::string GetPartGalleryName(std::int32_t part) const = 0;
    virtual std::int32_t GetPartVariant(std::int32_t /*part*/) const { return -1; }
    virtual void SetPartVariant(std::int32_t /*variant*/, std::int32_t /*part*/, bool /*rebuild*/) {
    }
    virtual void SetPartTint(std::int32_t /*tint*/, std::int32_t /*part*/, bool /*rebuild*/) {}

    // ---- Clothes and hair -----------------------------------------------------------------------

    virtual void ChangeHairTidiness(std::int32_t /*amount*/) {}
    virtual std::int32_t GetCostumeSet(std::int32_t /*part*/, std::int32_t /*layer*/) const {
        return 0;
    }
    virtual bool WearOnAllParts(std::int32_t /*set*/, std::int32_t /*layer*/) { return false; }
    virtual bool WearCostume(std::int32_t /*part*/, std::int32_t /*set*/, std::int32_t /*layer*/,
                             std::int32_t /*overlayGallery*/) {
        return false;
    }
    virtual void StoreCostume() {}
    virtual void RestoreCostume() {}
    virtual void TintCostume(std::int32_t /*worldTint*/, std::int32_t /*part*/,
                             std::int32_t /*set*/, std::int32_t /*overlayGallery*/) {}

    bool trackedByCamera = false;

protected:
    Creature();  // without a body
    Creature(std::uint32_t id, const FilePath& gallery, std::int32_t imageCount,
             std::int32_t firstImage, std::int32_t plane);

    // Runs a step of an update. What fails there is told once, and costs neither the creature nor
    // the other steps. The steps are the faculties, by their numbers, and the body.
    void Attempt(std::size_t step, const std::function<void()>& run);
    static constexpr std::size_t bodyStep = facultyCount;
    void UpdateFaculties();
    // The counter may be negative in a damaged file.
    bool IsTickOfFaculties() const { return (tickCounter & 3) == updatePhase; }
    // Closes the monitor and lets go of all others. The faculties themselves stay as long as the
    // creature's memory: one of them may be at work just now, and have brought about the end.
    void ReleaseFaculties();

    // The part of the record that all creatures have: loci and faculties.
    void WriteFields(VivarionsArchive& archive);
    void ReadFields(VivarionsArchive& archive);

    std::string motherMoniker;
    std::string fatherMoniker;
    AgentHandle itAgent;
    bool actionWithoutIt = false;
    Vector2 itPoint;  // the middle of its lower edge, when the faculties were last updated
    Locus airQuality{1};

private:
    using Faculties = std::array<std::unique_ptr<Faculty>, facultyCount>;

    static Faculties MakeFaculties();
    void ConnectFaculties();
    void SampleCrowdedness();
    template <class Record>
    void DescribeFields(Record& record);

    Faculties faculties;                        // in the order of FacultyNumber; never null
    std::bitset<facultyCount + 1> failedSteps;  // that were told of
    std::array<Locus, driveCount> drives;
    Locus constantLocus{1};
    std::array<Locus, 32> floatingLoci;
    Locus crowdedness;
    Locus spareLocus;
    std::int32_t updatePhase = 0;  // the tick of four on which the faculties are updated
    std::unique_ptr<CreatureMonitor> monitor;
};
