#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "agents/agent_faculty_interface.h"
#include "agents/agent_pulse.h"
#include "agents/object_variables.h"
#include "agents/ports.h"
#include "agents/voice.h"
#include "display/screen_layer.h"
#include "foundation/agent_handle.h"
#include "foundation/geometry.h"
#include "foundation/record.h"
#include "heredity/genome_store.h"
#include "images/shader_params.h"
#include "map/spread_smell.h"
#include "script/classifier.h"
#include "script/vexo_var.h"

class Bitmap;
class EntityImage;
class FilePath;
class Gallery;
class HeardSentence;
class TintManager;
class VEXOMachine;
struct LineStyle;
struct Stimulus;
struct TintParams;
struct WorldMessage;

// Attributes of an agent, which scripts set.
namespace Attribute {
enum : std::int32_t {
    carryable = 1,
    mouseable = 2,
    activateable = 4,
    greedyCabin = 8,
    invisible = 16,
    floatable = 32,
    sufferCollisions = 64,
    sufferPhysics = 128,
    cameraShy = 256,
    openAirCabin = 512,
    rotatable = 1024,
    presence = 2048,
    restrictedCabin = 4096,
    clickThrough = 8192
};
}

// An object of the world: a stone, a door, a button on the screen, a creature. Scripts give it its
// behaviour; this class gives it a place, a body, a picture, a voice, and the machines that run its
// scripts. The kinds of agents differ in how many images they show and who moves them.
//
// The agent manager owns all agents. Whatever runs a script may kill any agent, this one included:
// hold a handle across such a call and look again. A killed agent has no machines, no image and no
// links left, but keeps its memory until the last handle goes.
//
// What a tick looks at first stands in AgentPulse. Operations with a part number act on that part
// of a compound agent; agents of one image ignore it.
//
// A new kind needs all that Vehicle has: its bit, its record, CreateVehicle, NEW: VHCL and TYPE.
class Agent : public AgentPulse, public AgentFacultyInterface {
public:
    Agent();
    ~Agent() override;
    Agent(const Agent&) = delete;
    Agent& operator=(const Agent&) = delete;

    // ---- Life -----------------------------------------------------------------------------------

    // The first step of its end: cuts wires, carrying and floating, and tells those concerned.
    virtual void BreakLinks();
    // The last one, without scripts: releases all that the agent holds and marks it garbaged. Kinds
    // override it and call this last. Only the agent manager calls it, and whoever made an agent
    // that was never added.
    virtual void Trash();
    // One tick.
    virtual void Update();

    // What went wrong while the agent was made; empty when nothing did.
    std::string constructionError;

    // ---- Identity -------------------------------------------------------------------------------

    AgentHandle GetSelfHandle() const final { return const_cast<Agent*>(this); }
    const Classifier& GetClassifier() const final { return classifier; }
    std::int32_t GetCategoryOverride() const final { return categoryOverride; }
    GenomeStore& GetGenomeStore() final { return genomes; }
    std::int32_t TestAttributes(std::int32_t mask) const final { return attributes & mask; }
    // False when the agent would have to suffer collisions at a place that has no room for it; it
    // has the attributes all the same.
    virtual bool SetAttributes(std::int32_t word);

    Classifier classifier;  // don't change it once the agent is added
    std::int32_t categoryOverride = -1;
    // What creatures take its class for, and the edition of their tables that says so.
    std::int32_t cachedCategory = -1;
    std::uint32_t categoryEdition = 0;

    // ---- Scripts --------------------------------------------------------------------------------

    // These run the first instruction at once, or the whole script if it begins so.
    ScriptStart ExecuteScriptForClassifier(const Classifier& script, const VEXOVar& from,
                                           const VEXOVar& p1, const VEXOVar& p2);
    virtual ScriptStart ExecuteScriptForEvent(std::int32_t event, const VEXOVar& from,
                                              const VEXOVar& p1, const VEXOVar& p2);
    ScriptStart ExecuteScriptForClassifierFromAgent(const Classifier& script,
                                                    const AgentHandle& from, const VEXOVar& p1,
                                                    const VEXOVar& p2) final;
    ScriptStart ExecuteScriptForEventFromAgent(std::int32_t event, const AgentHandle& from,
                                               const VEXOVar& p1, const VEXOVar& p2) final;
    // The same with the agent itself as sender and without parameters.
    ScriptStart ExecuteOwnEvent(std::int32_t event);
    // Runs a script above the running one, which goes on when it has ended.
    void CallScript(std::int32_t event, const VEXOVar& p1, const VEXOVar& p2);
    bool CanCallScript() const;  // not when ten wait for each other already
    bool IsRunningScript() const final;
    void StopAllScripts() final;
    // Shows the error to the player, who decides what becomes of the agent.
    void ReportRunError(const std::exception& error);
    // What he asks for when its script is a nuisance: the agent dies after its update.
    void EndForPlayer();
    // The machine that runs, or would run, the agent's scripts.
    VEXOMachine& GetCurrentMachine();

    // ---- Variables ------------------------------------------------------------------------------

    VEXOVar& GetNamedVariable(const VEXOVar& key);
    // Steps through the names: from the empty text to the first, from the last to the empty text.
    void NextNamedVariable(VEXOVar& key) const;

    ObjectVariables objectVariables;
    std::map<VEXOVar, VEXOVar, VEXOVar::KeyOrder> namedVariables;
    VEXOVar velocityX{&velocityBindingX};  // VELX and VELY: the velocity as a script value
    VEXOVar velocityY{&velocityBindingY};

    // ---- Messages -------------------------------------------------------------------------------

    void HandleActivate1(const WorldMessage& message);
    void HandleActivate2(const WorldMessage& message);
    void HandleDeactivate(const WorldMessage& message);
    void HandleHit(const WorldMessage& message);
    virtual void HandlePickUp(const WorldMessage& message);
    virtual void HandleDrop(const WorldMessage& message);
    void HandleEat(const WorldMessage& message);
    // Only creatures do something about it. Those who hear the same sentence share its analysis.
    virtual void ReceiveStimulus(const Stimulus&, HeardSentence&) {}
    virtual void HandleStartHoldHands(const WorldMessage&) {}
    virtual void HandleStopHoldHands(const WorldMessage&) {}
    virtual void HandleOtherMessage(const WorldMessage& message);
    void HandleMessageAsEvent(const WorldMessage& message);
    // The message that a click sends, or -1.
    virtual std::int32_t NextClickAction(Vector2 point);

    std::int32_t clickAction = 0;                 // CLAC
    std::int32_t clickStep = -1;                  // the next of these, or -1 for the action
    std::array<std::int32_t, 3> clickMessages{};  // CLIK; -1 is passed over

    // ---- Place ----------------------------------------------------------------------------------

    Vector2 GetPosition() const final { return position; }
    Vector2 GetCentre() const final {
        return {position.x + width * 0.5f, position.y + height * 0.5f};
    }
    Vector2 GetBottomCentre() const override {
        return {position.x + width * 0.5f, position.y + height};
    }
    float GetWidth() const final { return width; }
    float GetHeight() const final { return height; }
    float GetRange() const final { return range; }
    bool FindCurrentRoom(std::int32_t& room) final;
    // The metaroom in which distances fold: -1 when none wraps.
    std::int32_t GetMetaRoomID() const;

    virtual void MoveTo(Vector2 corner);
    virtual void MoveBy(Vector2 way);  // of a floating agent, its place on the screen
    void MoveCoreTo(Vector2 corner);
    // Takes along what it carries and what floats beside it.
    void MoveByWithDependants(Vector2 way);
    virtual bool MoveToSafePositionNear(Vector2 corner);
    virtual bool MoveToSafePosition();
    void WrapIntoMetaRoom(std::int32_t metaRoom);
    void SetWidth(float value);
    void SetHeight(float value);
    // The part of the agent that walls stop, relative to its position. All 0: its whole box.
    void SetCore(const Box& box);
    virtual float GetPhysicalWidth(std::int32_t /*part*/) const { return width; }
    virtual float GetPhysicalHeight(std::int32_t /*part*/) const { return height; }

    // Whether it fits there. Agents that don't suffer collisions fit everywhere, unless forced.
    virtual bool TestMoveTo(Vector2 corner, bool force);
    virtual bool TestMoveBy(Vector2 way, bool force) { return TestMoveTo(position + way, force); }
    virtual bool TestCurrentPosition(bool force) { return TestMoveTo(position, force); }
    virtual bool TestCoreAtPosition();
    // To the next wall on the left, on the right, above or below; very large beyond its range.
    virtual float GetObstacleDistance(std::int32_t direction);
    bool OverlapsRect(const Box& box) const;
    bool IsTouching(const AgentHandle& other) const;
    bool CanSee(const AgentHandle& other) override;
    // The point, or its copy nearest to the agent in a metaroom that wraps.
    Vector2 WrapPointToAgent(Vector2 point) const;

    Vector2 position{unplaced, unplaced};
    Box core;
    Vector2 corePosition;  // in the world
    float coreWidth = 0;
    float coreHeight = 0;
    float range = 500;
    std::int32_t permeability = 50;  // the doors that it can pass
    static constexpr float unplaced = -9876;

    // ---- Movement -------------------------------------------------------------------------------

    std::int32_t GetMovementState() const final { return movementState; }
    bool IsAtRest() const final { return atRest; }
    void SetMovementState(std::int32_t state);
    virtual void UpdateAutonomousMovement();
    void UpdateFloatingMovement();
    virtual void UpdateVehicleMovement();
    void UpdateCarriedMovement();
    // The steps of a move with dependants. The set holds those that have moved already.
    using AgentSet = std::unordered_set<const Agent*>;
    virtual void MoveByVector(Vector2 way) { MoveTo(position + way); }
    virtual void MoveDependants(Vector2 way, AgentSet& visited);
    void MoveWithDependants(Vector2 way, AgentSet& visited);
    // Brings an angle into one turn, whatever it was.
    static float NormaliseAngle(float angle);
    static Vector2 HeadingOf(float angle);
    void Rotate();
    Vector2 GetPresenceCentre() const;  // where it turns about
    void RefreshPresence();             // after the agent, its velocity or its angle has changed
    void FlyOff(Vector2 thrown);        // when somebody lets go of it
    void StartMoving() final;           // with a velocity that a script has given it

    // In percent of a velocity: what a bounce leaves of it, what sliding and the air take away.
    std::int32_t GetElasticity() const { return elasticity; }
    std::int32_t GetFriction() const { return friction; }
    std::int32_t GetAerodynamics() const { return aerodynamics; }
    void SetElasticity(std::int32_t percent);
    void SetFriction(std::int32_t percent);
    void SetAerodynamics(std::int32_t percent);

    std::int32_t lastWall = -1;  // 0 left, 1 right, 2 above, 3 below
    float gravity = 0.3f;

    // Of agents that turn, and of those that bump into each other. Angles run clockwise from the
    // top, in radians.
    struct Motion {
        float angularVelocity = 0;
        Vector2 angularVector{-4.37114e-08f, -1};
        float sidewaysSpeed = 0;
        float forwardSpeed = 0;
        float angle = 0;
        Vector2 heading{-4.37114e-08f, -1};  // sine, and minus the cosine
        Vector2 centre;                      // of its presence
        float radius = 0;
        float viewArc = 0.785398f;
        Vector2 viewVector{0.707107f, -0.707107f};
        std::int32_t rotations = 12;  // pictures of one turn, and how far apart they are
        std::int32_t spritesPerRotation = 8;
        float angularDamping = 0;
        float sidewaysDamping = 0;
        float forwardDamping = 0;
    } motion;

    // ---- Carrying -------------------------------------------------------------------------------

    AgentHandle GetCarrier() final { return carrier; }
    AgentHandle GetCarried() override { return carriedAgent; }
    virtual bool CanCarry(const Agent& other) const;  // it has a hand free, or room for it
    // Callers see to it that the carrier can, and that nobody else carries the other.
    virtual void PickUp(const AgentHandle& other);
    virtual void Drop(const AgentHandle& other);
    bool DropFromCarrier(AgentHandle from, const VEXOVar& p1, const VEXOVar& p2,
                         bool force) override;
    void BecomeFree();                // what it is when nobody carries it any more
    void BecomeFreeWithoutCarrier();  // when its state tells of one that isn't there
    bool IsOutsideCarryChain(const AgentHandle& candidate) const;
    bool CanBeTakenBy(const AgentHandle& taker) const;
    // The vehicle with a closed cabin that an agent sits in, be it in the hand of a passenger.
    const Agent* GetEnclosingClosedVehicle() const;
    AgentHandle FindTopmostAgentUnder(std::int32_t attributeMask, std::int32_t attributeValue);

    // Where it holds others, and where it is held; pose -1 is the one that it shows.
    virtual Vector2 GetPickupPoint(std::int32_t pose, bool relative) const;
    virtual Vector2 GetHandlePoint(std::int32_t pose) const;
    // One entry for each image; (-1, -1) where scripts set none.
    void ResizeImageTables();

    static constexpr Vector2 unsetPoint{-1, -1};

    // The room inside a vehicle, and where its passengers are drawn.
    struct Cabin {
        Box box;  // in the world
        std::int32_t room = -1;
    };
    virtual Cabin GetCabin() const { return {}; }

    AgentHandle carrier;
    AgentHandle carriedAgent;
    std::vector<Vector2> pickupPoints;
    std::vector<Vector2> handlePoints;
    bool pickedOnScreen = false;  // the pointer took it off the screen, not out of the world

    // ---- Floating -------------------------------------------------------------------------------

    virtual void UpdateFloatingPosition();
    void KeepFloatOffset(Vector2 place);  // the offset that puts it there
    void ClearFloatRelative();

    Vector2 floatOffset{unplaced, unplaced};  // from the agent below, or from the view
    AgentHandle floatRelative;
    std::vector<AgentHandle> floaters;
    bool floatsInWorldScale = false;  // scales with the world although it stays on the screen

    // ---- Picture --------------------------------------------------------------------------------

    virtual EntityImage* GetMainImage() const { return image.get(); }
    virtual EntityImage* GetPoseImage() const { return image.get(); }
    // What the operations below act on: the image of that part, or null when there is none. An
    // agent of one image shows it as every part.
    virtual EntityImage* GetPartImage(std::int32_t /*part*/) const { return image.get(); }
    // Changes how the part is drawn; -1 stands for all of them.
    using ImageChange = std::function<void(EntityImage&)>;
    virtual void ChangeImages(std::int32_t part, const ImageChange& change);

    bool SetPose(std::int32_t pose, std::int32_t part) override;
    virtual std::int32_t GetPose(std::int32_t part) const;
    virtual bool SetBase(std::int32_t base, std::int32_t part);
    virtual std::int32_t GetBase(std::int32_t part) const;
    virtual std::int32_t GetAbsoluteBase(std::int32_t part) const;
    virtual bool SetAnimation(const std::vector<std::uint8_t>& frames, std::int32_t part);
    bool SetFrameRate(std::uint8_t rate, std::int32_t part);
    virtual bool IsAnimationOver(std::int32_t part) const;
    virtual bool IsValidPart(std::int32_t /*part*/) const { return true; }

    virtual void ChangeGallery(const FilePath& file, std::int32_t firstImage, std::int32_t part);
    void GetGalleryName(std::string& name, std::int32_t part) const;
    void GalleryReloaded(Gallery& gallery);
    void RebindGallery(const Gallery* gallery);
    void SetBlockSize(std::int32_t blockWidth, std::int32_t blockHeight, std::int32_t part);
    bool SaveImages(const std::string& path) const;
    bool IsImage32Bit() const;
    bool SaveImageAsBitmap(std::int32_t pose, const std::string& path, std::int32_t part) const;
    bool SaveImageAsPng(std::int32_t pose, const std::string& path, std::int32_t part) const;
    // A private copy of the images, for changes that no other agent may see.
    virtual bool CloneImage(bool /*onlyCurrentFrame*/) { return false; }
    virtual void UncloneImage(std::int32_t /*part*/) {}

    void Show();
    void Hide();
    bool IsShown() const;
    // Of all that lie on the same planes.
    virtual void BringToFront();
    virtual bool IsOnScreen() const;
    // Whether the point meets the agent, and not a transparent pixel where pixels count.
    virtual bool HitTest(Vector2 point, bool forcePixels) const;
    virtual bool SetTransparencyAware(bool on, std::int32_t part);
    virtual void SetCameraShy(bool on);
    // Stays until the lines are reset. That of a compound agent goes with the next tick.
    virtual void DrawLine(Vector2 from, Vector2 to, const LineStyle& style);
    void ResetLines();
    void SetHighlight(bool on, std::int32_t red, std::int32_t green, std::int32_t blue) final;

    // Planes: higher ones are in front.
    virtual std::int32_t GetPlane(std::int32_t /*part*/) const { return 0; }
    virtual void SetPlane(std::int32_t /*plane*/, std::int32_t /*part*/) {}
    virtual std::int32_t GetStoredPlane() const { return 0; }  // its own, also while carried
    // Also for what the agent carries.
    virtual void ApplyPlane(std::int32_t plane);
    virtual std::int32_t GetCarriedAgentPlane() const;

    // Screen layers, which follow from where the agent is and who carries it.
    virtual ScreenLayer ComputeScreenLayer();
    virtual void SetImageScreenLayer(ScreenLayer layer);
    virtual void RefreshDependantScreenLayers();
    void RefreshScreenLayer();
    void FixCoordinateSpace(ScreenLayer oldLayer);

    // Effects. Compound agents take part -1 for all.
    virtual void ApplyTint(const TintManager*, std::int32_t /*part*/, bool /*onlyCurrentFrame*/) {}
    virtual bool QueryTint(TintParams& tint, std::int32_t part) const;
    virtual void SetShader(const std::string& name, const ShaderParams* params, std::int32_t part);
    virtual void GetShader(std::string& name, ShaderParams* params, std::int32_t part) const;
    virtual void SetShaderBleed(const ShaderMargins& margins, std::int32_t part);
    virtual std::int32_t GetShaderBleed(std::int32_t part) const;
    virtual bool HasShader() const;
    virtual void ReapplyShader();
    void SetScale(float factor, bool on, std::int32_t part);
    float GetScale(std::int32_t part) const;
    virtual void SetScaleFactor(std::int32_t pose, float factor, std::int32_t part);
    void SetAlpha(std::int32_t alpha, bool on, std::int32_t part);
    void SetShadow(std::int32_t alpha, std::int32_t x, std::int32_t y, bool on);
    void SetStretch(std::int32_t newWidth, std::int32_t newHeight, bool on, std::int32_t part);
    void SetRotation(std::int32_t angle, std::int32_t part);  // degrees
    std::int32_t GetRotation(std::int32_t part) const;
    void SetRotationPoint(Vector2 point, std::int32_t part);
    void ClearRotationPoint(std::int32_t part);
    bool HasRotationPoint(std::int32_t part) const;
    Vector2 GetRotationPoint(std::int32_t part) const;
    void SetOutline(std::uint8_t red, std::uint8_t green, std::uint8_t blue,
                    std::int32_t thickness);
    void ClearOutline();
    virtual void SetMirrored(bool on);
    virtual void SetFlipped(bool on);

    std::unique_ptr<EntityImage> image;  // null for compound agents, and for those without one
    ScreenLayer screenLayer = ScreenLayer::World;
    bool mirrored = false;
    bool flipped = false;
    bool transparencyAware = true;  // TRAN: hit tests look at pixels
    std::array<std::int32_t, 3> highlightColour{};

    // ---- Sound ----------------------------------------------------------------------------------

    virtual void Speak(const std::string& text);
    Voice& GetVoice() final { return voice; }
    // A sound from where the agent is now, after so many ticks. It stays there.
    void QueueSoundEffect(std::uint32_t token, std::int32_t delay) final;
    void QueueSoundEffect(const std::string& name, std::int32_t delay);
    // The one sound that moves with the agent and ends with it.
    void PlaySound(const std::string& name, bool looping);
    void StopSound(bool fade);
    bool IsSoundPlaying() const;  // also when it only waits to be heard again
    // In hundredths of a decibel, and -10000 to 10000. False when it can't be heard.
    bool GetSoundVolumeAndPan(std::int32_t& soundVolume, std::int32_t& pan) const;

    struct ControlledSound {
        std::string name;
        std::int32_t handle = -1;
        bool looping = false;
        std::uint64_t startTime = 0;  // in milliseconds
    } sound;
    Voice voice;
    std::int32_t volume = 0;
    float soundRange = 1;
    std::int32_t threat = 0;  // THRT, 0 to 255: it makes the music uneasy

    // ---- Smells and other emissions -------------------------------------------------------------

    float GetEmissionAmount() const final { return emission.amount; }
    void SetEmission(std::int32_t ca, float amount);
    void UpdateCAEmission();

    struct Emission {
        std::int32_t ca = -1;
        float amount = 0;
        bool navigable = false;  // spreads at once, and is taken back as it was applied
        std::int32_t appliedCA = -1;
        float appliedAmount = 0;
        bool appliedNavigable = false;
        std::int32_t appliedRoom = -1;
        SpreadSmell spread;  // what the rooms got from it
        enum State : std::int32_t { none, applied, changed } state = none;
    } emission;

    // ---- Wires ----------------------------------------------------------------------------------

    // Each replaces the port that had the number, or only removes it. Numbers out of range are
    // ignored.
    void SetInputPort(std::int32_t number, std::unique_ptr<InputPort> port);
    void SetOutputPort(std::int32_t number, std::unique_ptr<OutputPort> port);
    Port* FindPortAt(Vector2 point);

    PortBundle ports;
    std::int32_t wirePhase = 0;  // 0 to 7: lets the dashes of its wires move

    // ---- Genomes --------------------------------------------------------------------------------

    GenomeStore genomes{*this};

    // ---- What others need of creatures ----------------------------------------------------------

    struct Vitals {
        bool born = false;
        std::int32_t ageInTicks = -1;
        std::int32_t lifeStage = -1;
        bool setsMusic = false;  // is one of the player's own
        float mood = 0;
        float fear = 0;
        bool nearDeath = false;
    };
    virtual Vitals GetVitals() { return {}; }
    virtual void SetStandStill(bool /*still*/) {}
    virtual void StopHoldingHands(const AgentHandle& /*from*/, const VEXOVar& /*p1*/,
                                  const VEXOVar& /*p2*/) {}
    virtual Vector2 GetHandPosition() const { return GetCentre(); }  // where it holds the pointer

    // ---- Saving ---------------------------------------------------------------------------------

    PERSISTENT_MEMBERS(Agent)
    bool IsExportable() const override { return true; }
    // After all agents have been read: ends links of which a damaged archive knew one end only.
    virtual void DropBadLinks();
    // Whether an export needs more than the compatible format holds.
    virtual bool NeedsExtendedExport() const;

    std::int32_t archivedFlag = 0;  // means nothing here, but stays in saved worlds

    // ---- Kept by the agent manager --------------------------------------------------------------

    std::uint64_t serial = 0;       // counts registrations; 0 before
    std::uint64_t profileTime = 0;  // nanoseconds, for so many updates and for messages
    std::int32_t profileCount = 0;

protected:
    void TakeImageSize();
    // One tick of an animated picture. False when the next ones have nothing to do.
    virtual bool StepAnimation() { return false; }
    void DrawLineForTick(Vector2 from, Vector2 to, const LineStyle& style);
    void DrawWire(Vector2 from, Vector2 to, bool isFromOutput, WireTension tension,
                  std::int32_t glow);
    Cabin GetCabinAround() const;  // that of the vehicle which carries it

    std::int32_t elasticity = 100;
    std::int32_t friction = 100;
    std::int32_t aerodynamics = 0;
    // What is left of a velocity.
    float elasticityFactor = 1;
    float frictionFactor = 0;
    float aerodynamicFactor = 1;

private:
    friend class AgentManager;
    friend class AgentSpatialIndex;
    class Flight;

    void WakeUp() final;

    // Scripts
    void RunCurrentMachine(int quanta);
    void ReturnFinishedMachines();
    bool RunExceptionScript(const std::exception& error);
    std::string DescribeRunError(const std::exception& error) const;
    void HandlePromisedEvent(const WorldMessage& message, std::int32_t event, const char* name);

    // Steps of an update
    bool HasNothingToDo() const;
    bool IsStill() const;
    void UpdateSound();
    void UpdateMovement();
    void CheckNewSize();
    bool FitIn();
    void ReceiveInput();
    void UpdateWires();
    void DrawOverlays();
    void ShowDirection();
    void BumpIntoOthers(Vector2 from);
    void BumpInto(Agent& other, Vector2 otherCentre, Vector2 from);

    // Place
    std::int32_t FindRoomAtCentre();  // or -1
    std::int32_t GetMetaRoomForCoreAt(Vector2 corner) const;
    bool MoveCoreToSafePosition(Vector2 corner, std::int32_t metaRoom);
    void MoveFromPointer(const Agent& pointer);
    void WrapIntoView();
    AgentHandle FindVehicleBelow();
    std::optional<Vector2> FindImagePoint(const std::vector<Vector2>& points,
                                          std::int32_t pose) const;

    // Picture and sound
    Bitmap* FindBitmap(std::int32_t pose, std::int32_t part) const;
    static std::string SoundNameFromToken(std::uint32_t token);
    static std::uint32_t TokenFromSoundName(const std::string& name);

    // Fields of the record that writing and reading treat differently
    void DescribeMarker(SaveRecord& record);
    void DescribeMarker(LoadRecord& record);
    void DescribeCA(SaveRecord& record, std::int32_t& ca);
    void DescribeCA(LoadRecord& record, std::int32_t& ca);
    void DescribeMachines(SaveRecord& record);
    void DescribeMachines(LoadRecord& record);
    void DescribeVariables(SaveRecord& record);
    void DescribeVariables(LoadRecord& record);
    void DescribeTypeBits(SaveRecord& record);
    void DescribeTypeBits(LoadRecord& record);
    void DescribeSoundName(SaveRecord& record);
    void DescribeSoundName(LoadRecord& record);
    template <class Record>
    void DescribeMotion(Record& record);
    void FinishRecord(SaveRecord& record);
    void FinishRecord(LoadRecord& record);

    // Where the agent manager and the spatial index file it
    std::int32_t listSlot = -1;
    std::size_t classSlot = 0;
    struct ClassGroup* classGroup = nullptr;
    struct AgentCell* cell = nullptr;
    std::uint32_t cellEntry = 0;
    bool dying = false;

    VelocityBinding velocityBindingX{this, &velocity.x};
    VelocityBinding velocityBindingY{this, &velocity.y};

    // The last room that was found, and the state of the map then.
    struct RoomCache {
        std::uint32_t stamp = 0;
        std::int32_t room = -1;
        Vector2 point;
    } roomCache;
};
