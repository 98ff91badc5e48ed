#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "creature/body/creature_head.h"
#include "creature/body/pose.h"
#include "creature/creature.h"
#include "heredity/genome.h"
#include "images/creature_gallery.h"
#include "images/shader_params.h"
#include "map/map.h"

// A creature with a body of seventeen parts, which walks.
//
// One foot stands, and only it has a place: everything else hangs from it. A creature moves forward
// because the standing leg swings back; when the other foot is nearer to the floor, it stands. The
// agent's position and size are what comes of that. So nothing sets them but PlaceBody.
//
// "At rest" means that it stands on a floor and walks; without it the creature falls.
class SkeletalCreature : public Creature {
public:
    SkeletalCreature();  // for the archive, and for the agent manager, which finishes it
    ~SkeletalCreature() override;

    void Trash() override;
    void Update() override;
    float DistanceToAgent(const AgentHandle& other) override;
    float* GetLocusAddress(const LocusName& name) override;
    bool CanSee(const AgentHandle& other) override;

    // ---- The body: it is built anew for every stage of life, a file of pictures at a time -------

    bool ReadFromGenome() override;
    // The next step of a new creature's body, and its poses and gaits. False when it can't be
    // built.
    bool ReexpressAppearanceGenes();
    bool IsBodyComplete() const { return body != nullptr; }
    // Builds all of it at once, as it is to be now. False when that fails; the old one stays.
    bool RebuildBody();
    // Begins with the body of another stage of life, while the old one goes on.
    bool PrepareGalleryForStage(std::int32_t stage) override;

    // After an install. The kind of folder tells pictures from joints.
    bool UsesBodyPartFile(const std::string& path, std::int32_t directoryKind) const;
    bool UsesOverlayFile(const std::string& path) const;
    void ReloadOverlays();

    // ---- Place ----------------------------------------------------------------------------------

    void MoveTo(Vector2 corner) override;
    void MoveBy(Vector2 way) override;
    void MoveByVector(Vector2 way) override;
    void MoveDependants(Vector2 way, AgentSet& visited) override;
    bool MoveToSafePositionNear(Vector2 point) override;
    bool MoveToSafePosition() override;
    bool TestMoveTo(Vector2 corner, bool force) override;
    bool TestMoveBy(Vector2 way, bool force) override;
    bool TestCurrentPosition(bool force) override;
    bool TestCoreAtPosition() override;
    float GetObstacleDistance(std::int32_t direction) override;
    // What others look at: its head.
    Vector2 GetBottomCentre() const override { return extremities[headPoint]; }

    Vector2 GetFootPoint() const override { return downFootPosition; }
    Vector2 GetDownFootPosition() const override { return downFootPosition; }
    Vector2 GetUpFootPosition() const override { return upFootPosition; }
    bool GetDownFootRoom(std::int32_t& room) override;
    void MoveDownFootTo(Vector2 point) override;
    bool TestDownFootAt(Vector2 point, bool force) override;

    void UpdateAutonomousMovement() override;
    void UpdateVehicleMovement() override;

    // ---- Walking and reaching -------------------------------------------------------------------

    void StartWalking() override;
    void SetGait(std::int32_t gait) override;
    void SetStandStill(bool still) override;
    void SetDirection(std::int32_t newDirection) override { direction = newDirection; }
    std::int32_t GetDirection() const override { return direction; }
    bool SetPose(std::int32_t pose, std::int32_t part) override;
    bool SetAnimation(const std::vector<std::uint8_t>& frames, std::int32_t part) override;
    bool IsAnimationOver(std::int32_t part) const override;
    void StopAnimation() override;
    bool HasReachedTargetPose() const override;

    bool ApproachIt(bool towards) override;
    bool IsWithinReachOfIt() override;
    bool IsNearIt() override;
    std::int32_t StartTouchingIt(bool faceFront) override;

    // ---- Led by the hand ------------------------------------------------------------------------

    void HandleStartHoldHands(const WorldMessage& message) override;
    void HandleStopHoldHands(const WorldMessage& message) override;
    void StopHoldingHands(const AgentHandle& from, const VEXOVar& p1, const VEXOVar& p2) override;
    bool IsHoldingHands() const override { return holdingHands; }
    Vector2 GetHandPosition() const override;
    std::int32_t NextClickAction(Vector2 point) override;

    // ---- Picture --------------------------------------------------------------------------------

    // Scripts see one agent without parts: changes are made to the whole body.
    EntityImage* GetMainImage() const override { return body.get(); }
    EntityImage* GetPoseImage() const override { return nullptr; }
    EntityImage* GetPartImage(std::int32_t) const override { return body.get(); }
    void ChangeImages(std::int32_t part, const ImageChange& change) override;
    std::int32_t GetPose(std::int32_t) const override { return 0; }
    bool SetBase(std::int32_t, std::int32_t) override { return true; }
    std::int32_t GetBase(std::int32_t) const override { return -1; }
    std::int32_t GetAbsoluteBase(std::int32_t) const override { return -1; }
    bool IsValidPart(std::int32_t) const override { return true; }
    void ChangeGallery(const FilePath&, std::int32_t, std::int32_t) override {}
    bool IsOnScreen() const override;
    bool HitTest(Vector2 point, bool forcePixels) const override;
    void SetCameraShy(bool on) override;
    Vector2 GetPickupPoint(std::int32_t pose, bool relative) const override;
    Vector2 GetHandlePoint(std::int32_t pose) const override;

    std::int32_t GetPlane(std::int32_t part) const override;
    void SetPlane(std::int32_t plane, std::int32_t part) override;
    std::int32_t GetStoredPlane() const override { return bodyPlane; }
    void ApplyPlane(std::int32_t plane) override;
    void BringToFront() override { ApplyPlane(GetPlane(0)); }
    std::int32_t GetCarriedAgentPlane() const override { return GetPlane(0); }

    void ApplyTint(const TintManager*, std::int32_t, bool) override {}
    bool QueryTint(TintParams& result, std::int32_t part) const override;
    void SetShader(const std::string& name, const ShaderParams* params, std::int32_t part) override;
    void GetShader(std::string& name, ShaderParams* params, std::int32_t part) const override;
    void SetShaderBleed(const ShaderMargins& margins, std::int32_t part) override;
    std::int32_t GetShaderBleed(std::int32_t part) const override;
    bool HasShader() const override { return !shaderName.empty(); }
    void ReapplyShader() override;

    // ---- Head, hair and clothes -----------------------------------------------------------------

    void SetEyesOpen(bool open) override { eyesOpen = open; }
    void SetExpression(std::int32_t newExpression) override { expression = newExpression & 0xFF; }
    std::int32_t GetExpression() const override { return expression; }
    void SetAnimatedExpression(std::int32_t which, std::int32_t ticks) override;
    Vector2 GetMouthPosition() const override;
    Vector2 GetHeadAttachmentPosition(std::int32_t attachment) const override;
    Box GetPartBox(std::int32_t number) const override;
    std::int32_t GetPartImageNumber(std::int32_t part) const override;
    std::string GetPartGalleryName(std::int32_t number) const override;
    std::int32_t GetPartVariant(std::int32_t part) const override;
    void SetPartVariant(std::int32_t variant, std::int32_t part, bool rebuild) override;
    void SetPartTint(std::int32_t worldTint, std::int32_t part, bool rebuild) override;
    void ChangeHairTidiness(std::int32_t amount) override;
    std::int32_t GetCostumeSet(std::int32_t part, std::int32_t layer) const override;
    bool WearOnAllParts(std::int32_t set, std::int32_t layer) override;
    bool WearCostume(std::int32_t part, std::int32_t set, std::int32_t layer,
                     std::int32_t overlayGallery) override;
    void StoreCostume() override;
    void RestoreCostume() override;
    void TintCostume(std::int32_t worldTint, std::int32_t part, std::int32_t set,
                     std::int32_t overlayGallery) override;

    // ---- Saving ---------------------------------------------------------------------------------

    PERSISTENT_MEMBERS(SkeletalCreature)
    bool NeedsExtendedExport() const override;

private:
    static constexpr std::size_t partCount = CreatureGallery::PartCount;
    using PartNumbers = std::array<std::int32_t, partCount>;

    // How the genes want the parts at one stage of life.
    struct Appearance {
        std::int32_t stage = 0;
        std::int32_t gender = 1;
        PartNumbers variant{};
        PartNumbers genus{};
        TintParams tint;

        void Express(Genome& genome);
        PartLook GetPartLook(std::size_t part) const;
    };
    // A body in the making.
    struct Build {
        Appearance appearance;
        std::unique_ptr<CreatureGallery> gallery;
        std::size_t partsTaken = 0;
    };
    enum class BuildResult { underWay, done, failed };

    // The places of extremities, in the order of the body's joints.
    enum Extremity { headPoint, leftSole, rightSole, leftHand, rightHand, tailEnd, extremityCount };

    // Building
    Genome OpenGenome(std::int32_t stage);
    bool ExpressParticularGenes(Genome& genome, std::int32_t stage);
    void ExpressPoses(Genome& genome);
    void ExpressGaits(Genome& genome);
    bool CreateBody(Genome& genome, std::int32_t stage);
    void BeginBuild(Genome& genome, std::int32_t stage);
    BuildResult AdvanceBuild(bool toTheEnd);
    bool TakePartFile();
    void Dress();
    void MakeParts();
    bool AdoptParts();
    PartLook GetPictureLook(const Appearance& look, std::size_t part) const;
    FilePath GetGalleryPath(std::int32_t stage) const;
    static bool IsPart(std::int32_t part) {
        return part >= 0 && part < static_cast<std::int32_t>(partCount);
    }
    void ApplyShaderToParts();

    // Posing
    void UpdateBody();
    void Animate();
    void StartAnimation(const AnimationString& text);
    void ResolvePoseString();
    char FindHeadTowardsIt();
    void ApplyPoseString(const PoseString& pose);
    void ApplyDrawOrder();
    void NoticeSurroundings();

    // Placing
    class Flight;
    Limb* GetChain(std::size_t joint) const;
    Vector2 GetChainVector(std::size_t joint) const;
    void PlaceBody();
    static void PlaceChain(Limb* first, Point joint);
    void Settle();
    void StandOnLowerFoot();
    void PutDownFoot(Vector2 point);
    // Where a step leads.
    struct Stride {
        Vector2 foot;
        bool changesFeet = false;
        bool hasFloor = false;
        bool hitsWall = false;
        float slope = 0;
    };
    Stride FindStride(Vector2 down, Vector2 up, const Box& swept, bool rightward,
                      std::int32_t metaRoom) const;
    void TakeStride(const Stride& stride, std::int32_t metaRoom);
    void FinishStride(const Stride& stride, bool rightward);
    void FollowFloor(std::int32_t metaRoom, bool turned);
    void StayInCabin(const Box& cabin);
    void BumpIntoWall(std::int32_t side);
    void EmergencyEscape();
    bool MoveToFreePlace(Vector2 way, std::int32_t metaRoom);
    Feet GetFeet(Vector2 way = {}) const;
    std::int32_t FindRoomAt(Vector2 point) const;
    void LetGoOfHand();
    void FollowPointer();

    float GetWayToIt();
    bool IsItBehind();
    void SendOwnStimulus(std::int32_t number);
    BodyPart* FindPart(std::int32_t part) const;

    void RepairStoredNumbers();
    void RepairStoredBody();

    // Body
    std::unique_ptr<Body> body;
    std::unique_ptr<CreatureHead> head;
    // Legs, arms and tail, as they are joined to the body.
    static constexpr std::array<std::size_t, 5> chainLengths{3, 3, 2, 2, 2};
    std::array<std::unique_ptr<Limb>, chainLengths.size()> limbs;
    std::array<BodyPart*, partCount> bodyParts{};  // all of them, or none
    std::unique_ptr<CreatureGallery> gallery;
    std::unique_ptr<Build> build;
    Appearance appearance;
    PartNumbers firstImages{};
    PartNumbers variantOverrides;  // by scripts; -1 for none
    PartNumbers tintOverrides;     // numbers of world tints

    // Drawing
    std::string shaderName;
    ShaderParams shaderParams{};
    ShaderMargins shaderMargins{-1, -1, -1, -1};
    std::int32_t bodyPlane = 100;
    struct DrawState {
        std::int32_t direction = -1;
        std::int32_t layering = 0;
        std::int32_t plane = 0;
        bool operator==(const DrawState&) const = default;
    } drawn;  // what the order of the parts was last made for

    // Place
    std::int32_t direction = Facing::west;
    bool standsOnRight = true;
    Vector2 downFootPosition{unplaced, unplaced};
    Vector2 upFootPosition{unplaced, unplaced};
    Vector2 previousUpFootPosition{unplaced, unplaced};
    float previousTop = unplaced;
    Box boundingBox;
    std::array<Vector2, extremityCount> extremities;
    bool isStuck = false;     // between walls, with no better place near
    bool hasEscaped = false;  // from between them, as the log knows

    // Pose
    PoseString currentPose;
    PoseString targetPose;
    AnimationString animation{};
    std::size_t animationCursor = 0;
    std::array<PoseString, 256> poses;
    std::array<AnimationString, 16> gaits;
    bool standStill = false;  // goes on with the same pose
    bool updateEveryTick = false;
    bool holdingHands = false;
    std::int32_t clickActionBefore = 0;  // while it is led
    std::int32_t expression = 0;
    std::int32_t expressionGroup = 0;
    bool eyesOpen = true;

    // Loci
    Locus muscles;
    Locus upslope;
    Locus downslope;
    std::array<Locus, 16> gaitLoci;
};
