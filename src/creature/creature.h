#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "agents/compound_agent.h"
#include "creature/creature_faculty_interface.h"
#include "creature/faculty.h"
#include "creature/locus.h"
#include "creature/monitor.h"

class VEXOVar;

// A living agent. Its genome grows into nine faculties, which it updates on one tick in four; its
// drives and other loci are what its chemistry and the rest of it have in common.
//
// There are two kinds: one whose body is that of any compound agent (CreatureAgent), and one with
// limbs that walks (SkeletalCreature). What scripts ask of bodies stands here, with answers for the
// first kind.
class Creature : public CompoundAgent, public CreatureFacultyInterface {
public:
    Creature();
    ~Creature() override;

    // ---- Life -----------------------------------------------------------------------------------

    // A new creature: takes the genome out of another agent's slot and becomes what it says. Throws
    // when it can't.
    void InitialiseFromGenome(std::int32_t family, std::uint32_t id, const AgentHandle& geneAgent,
                              std::int32_t geneSlot, std::int32_t sex, std::int32_t variant);
    // Last step of making one. Doesn't throw: what goes wrong stands in constructionError.
    void FinishConstruction();
    void Update() override;
    void Trash() override;
    // Drops the faculties. Nothing may ask for one afterwards.
    void DestroyFaculties();
    static std::int32_t GetCreatureCount();

    void HandlePickUp(const WorldMessage& message) override;
    void ReceiveStimulus(const Stimulus& stimulus) override;
    AgentHandle GetAttendedAgent() override { return GetItAgent(); }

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

    Vector2 GetDownFootPosition() const override { return GetBottomCentre(); }
    virtual Vector2 GetUpFootPosition() const { return GetCentre(); }
    virtual bool GetDownFootRoom(std::int32_t& room) { return FindCurrentRoom(room); }
    virtual void MoveDownFootTo(Vector2 point);
    virtual bool TestDownFootAt(Vector2 point, bool force);
    virtual void StartWalking() {}
    virtual void SetGait(std::int32_t /*gait*/) {}
    virtual void SetStandStill(bool /*still*/) {}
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

    virtual void StopHoldingHands(const AgentHandle& /*from*/, const VEXOVar& /*p1*/,
                                  const VEXOVar& /*p2*/) {}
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
    // Whether a stored creature needs what older engines don't read.
    virtual bool UsesExtraOverlayGalleries() const { return false; }
    virtual bool HasOverlayTints() const { return false; }

    bool trackedByCamera = false;

protected:
    // The faculties, loci and memories, behind what the compound agent has described.
    template <class Record>
    void DescribeCreature(Record& record);
    void UpdateFaculties();

    std::string motherMoniker;
    std::string fatherMoniker;
    AgentHandle itAgent;
    bool actionWithoutIt = false;
    Vector2 itPoint;  // the middle of its lower edge, when the faculties were last updated

private:
    // In the order of FacultyNumber. None once they are destroyed.
    std::array<std::unique_ptr<Faculty>, facultyCount> faculties;
    std::array<Locus, 20> drives;
    Locus constantLocus{1};
    std::array<Locus, 32> floatingLoci;
    Locus airQuality{1};
    Locus crowdedness;
    Locus spareLocus;
    std::int32_t updatePhase = 0;  // the tick of four on which the faculties are updated
    std::unique_ptr<CreatureMonitor> monitor;
};
