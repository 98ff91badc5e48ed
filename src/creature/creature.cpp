#include "creature/creature.h"

#include "agents/script_event.h"
#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain.h"
#include "creature/expressive_faculty.h"
#include "creature/life_faculty.h"
#include "creature/linguistic_faculty.h"
#include "creature/motor_faculty.h"
#include "creature/music_faculty.h"
#include "creature/reproductive_faculty.h"
#include "creature/sensory_faculty.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "heredity/genome.h"
#include "heredity/history.h"
#include "map/map.h"
#include "platform/virtual_keys.h"
#include "world/world.h"
#include "world/world_message.h"

Creature& AgentHandle::GetCreatureAgentReference() const {
    return static_cast<Creature&>(
        static_cast<Agent&>(Require(creatureAgentBit, 19, "creature agent")));
}

CreatureFacultyInterface& AgentHandle::GetCreatureReference() const {
    return GetCreatureAgentReference();
}

// ---- Life ---------------------------------------------------------------------------------------

namespace {

// Spreads the creatures over the ticks.
std::int32_t TakeUpdatePhase() {
    static std::int32_t next = 0;
    const std::int32_t phase = next;
    next = (next + 1) % 4;
    return phase;
}

}  // namespace

Creature::Faculties Creature::MakeFaculties() {
    return {std::make_unique<SensoryFaculty>(),    std::make_unique<Brain>(),
            std::make_unique<MotorFaculty>(),      std::make_unique<LinguisticFaculty>(),
            std::make_unique<Biochemistry>(),      std::make_unique<ReproductiveFaculty>(),
            std::make_unique<ExpressiveFaculty>(), std::make_unique<MusicFaculty>(),
            std::make_unique<LifeFaculty>()};
}

Creature::Creature() : faculties(MakeFaculties()), updatePhase(TakeUpdatePhase()) {
    typeBits |= creatureAgentBit;
}

Creature::Creature(std::uint32_t id, const FilePath& gallery, std::int32_t imageCount,
                   std::int32_t firstImage, std::int32_t plane)
    : CompoundAgent({}, id, gallery, imageCount, firstImage, plane),
      faculties(MakeFaculties()),
      updatePhase(TakeUpdatePhase()) {
    typeBits |= creatureAgentBit;
}

Creature::~Creature() = default;

void Creature::InitialiseFromGenome(std::uint32_t id, const CreatureOrigin& origin) {
    GenomeStore& source = origin.geneAgent.GetAgentReference().GetGenomeStore();
    const Genome genome =
        Genome::ConstructFromStoreSlot(source, origin.geneSlot, origin.sex, 0, origin.variant);
    uniqueId = static_cast<std::int32_t>(id);
    LifeFaculty& life = GetLifeFaculty();
    life.sex = origin.sex;
    life.variant = origin.variant;
    classifier = Classifier(static_cast<std::uint32_t>(origin.family), genome.GetGenus() + 1u,
                            static_cast<std::uint32_t>(origin.sex));
    genomes.MoveSlot(0, source, origin.geneSlot);

    CreatureHistory& history = World::Current()->GetHistories().GetCreatureHistory(genome.moniker);
    history.gender = origin.sex;
    history.variant = origin.variant;
}

void Creature::FinishConstruction() {
    try {
        ConnectFaculties();
        for (const auto& faculty : faculties)
            faculty->Init();
        if (!ReadFromGenome()) {
            constructionError = ErrorMessageHandler::Format("creature_error", 0,
                                                            "Creature::Creature", GetMoniker());
        }
        GetSensoryFaculty().SizeFriendOrFoeTables();
    } catch (const BasicException& error) {
        constructionError = error.what();
    } catch (...) {
        constructionError = "NLE0012: Unknown exception caught in creature constructor";
    }
}

void Creature::ConnectFaculties() {
    for (const auto& faculty : faculties)
        faculty->SetInterfaces(*this, *this);
    GetBrain().SetChemicals(GetBiochemistry().levels.data());
}

void Creature::ReceiveStimulus(const Stimulus& stimulus, HeardSentence& sentence) {
    if (stimulus.stimulusNumber < 0) {
        GetSensoryFaculty().HearSentence(stimulus, sentence);
    } else {
        GetSensoryFaculty().SendStimulusFromTable(stimulus.from, stimulus.stimulusNumber,
                                                  stimulus.scriptNumber, stimulus.strength,
                                                  stimulus.noLearning);
    }
}

void Creature::Speak(const std::string& text) {
    GetLinguisticFaculty().SayAloud(text);
}

void Creature::Trash() {
    ReleaseFaculties();
    CompoundAgent::Trash();
}

void Creature::ReleaseFaculties() {
    AttachMonitor(nullptr);
    itAgent = nullptr;
    for (const auto& faculty : faculties)
        faculty->ReleaseReferences();
}

// ---- Updates ------------------------------------------------------------------------------------

void Creature::Attempt(std::size_t step, const std::function<void()>& run) {
    try {
        run();
    } catch (const std::exception& error) {
        if (failedSteps[step]) return;
        failedSteps.set(step);
        FlightRecorder::Log(FlightRecorder::Fatal, "%s of creature %s: %s",
                            step == bodyStep ? "Body" : faculties[step]->GetClassName(),
                            GetMoniker().c_str(), error.what());
    }
}

void Creature::Update() {
    Attempt(bodyStep, [this] { CompoundAgent::Update(); });
    if (!garbaged) UpdateFaculties();
}

void Creature::UpdateFaculties() {
    if (!IsTickOfFaculties()) return;
    if (monitor && monitor->IsForgotten()) AttachMonitor(nullptr);
    if (GetLifeFaculty().GetState() == LifeFaculty::dead) return;
    if (itAgent.IsValid()) itPoint = itAgent.GetAgentReference().GetBottomCentre();
    for (std::size_t i = 0; i < facultyCount; ++i) {
        Faculty& faculty = *faculties[i];
        if (faculty.enabled) Attempt(i, [&faculty] { faculty.Update(); });
        if (garbaged) return;
    }
    SampleCrowdedness();
}

// How much of what the creature itself emits is there from others.
void Creature::SampleCrowdedness() {
    std::int32_t room = -1;
    float value = 0;
    const bool found = FindCurrentRoom(room) && Map::Current()->GetRoomCAWithoutEmitter(
                                                    room, emission.ca, emission.amount, value);
    crowdedness = found ? value : 0;
}

// Whether the pointer lifts a creature or takes it by the hand is up to the game.
void Creature::HandlePickUp(const WorldMessage& message) {
    enum Mode : std::int32_t { leads = 1, liftsWithShift = 2, liftsSomeWithShift = 3 };
    bool lifts = true;
    if (message.from.GetKind() == VEXOVar::Kind::Agent &&
        message.from.GetAgent().IsPointerAgent()) {
        const std::int32_t mode =
            World::Current()->GetGameNumber("engine_creature_pickup_status").GetInteger();
        if (mode == leads) lifts = false;
        if (mode == liftsWithShift) lifts = IsKeyDown(Key::shift);
        if (mode == liftsSomeWithShift)
            lifts = IsKeyDown(Key::shift) && GetMusicFaculty().IsSelectable();
    }
    if (lifts) {
        CompoundAgent::HandlePickUp(message);
    } else {
        HandleStartHoldHands(message);
    }
}

// ---- For the faculties --------------------------------------------------------------------------

void Creature::SetItAgent(const AgentHandle& agent) {
    itAgent = agent;
    if (itAgent.IsValid()) itPoint = itAgent.GetAgentReference().GetBottomCentre();
}

AgentHandle Creature::GetItAgent() {
    return itAgent.IsValid() ? itAgent : AgentHandle();
}

Agent::Vitals Creature::GetVitals() {
    constexpr float nearDeath = 9.5f / 255;
    const LifeFaculty& life = GetLifeFaculty();
    const MusicFaculty& music = GetMusicFaculty();
    return {.born = life.born,
            .ageInTicks = life.ageInTicks,
            .lifeStage = life.GetStage(),
            .setsMusic = music.IsSelectable(),
            .mood = music.CalculateMood(),
            .fear = GetDriveLevel(Drives::fear),
            .nearDeath = GetBiochemistry().levels[Chemicals::life] < nearDeath};
}

float Creature::GetDriveLevel(std::int32_t drive) const {
    const auto place = static_cast<std::size_t>(drive);  // far too large for negative ones
    return place < drives.size() ? float{drives[place]} : -1.0f;
}

std::int32_t CreatureFacultyInterface::FindHighestDrive() const {
    std::int32_t highest = 0;
    for (std::int32_t drive = 1; drive < driveCount; ++drive) {
        if (GetDriveLevel(drive) > GetDriveLevel(highest)) highest = drive;
    }
    return highest;
}

std::string Creature::GetMoniker() const {
    return genomes.GetSlot(0);
}

std::string Creature::GetShortMoniker() const {
    return GetMoniker().substr(0, 32);
}

float* Creature::GetLocusAddress(const LocusName& name) {
    if (name.locus < 0) return GetSpareLocus();
    for (const auto& faculty : faculties) {
        if (float* address = faculty->GetLocusAddress(name)) return address;
    }
    if (name.organ != LocusName::creature) return GetSpareLocus();
    const auto place = static_cast<std::size_t>(name.locus);
    if (name.tissue == LocusName::drives && place < drives.size()) {
        return drives[place].GetAddress();
    }
    if (name.tissue == LocusName::circulatory && place < floatingLoci.size()) {
        return floatingLoci[place].GetAddress();
    }
    if (name.tissue == LocusName::sensorimotor && name.kind == LocusName::emitter) {
        if (name.locus == 0) return constantLocus.GetAddress();
        if (name.locus == 5) return crowdedness.GetAddress();
        if (name.locus == 9) return airQuality.GetAddress();
    }
    return GetSpareLocus();
}

bool Creature::ReadFromGenome() {
    constexpr std::size_t monikerSize = 32;
    try {
        const LifeFaculty& life = GetLifeFaculty();
        Genome genome = Genome::ConstructFromStoreSlot(
            genomes, 0, life.sex, static_cast<std::uint8_t>(life.GetStage()), life.variant);
        for (const auto& faculty : faculties)
            faculty->ReadFromGenome(genome);
        genome.Rewind();
        while (genome.SeekGene(Genes::genus)) {
            genome.ReadByte();
            for (std::string* parent : {&motherMoniker, &fatherMoniker}) {
                std::string moniker(monikerSize, '\0');
                for (char& character : moniker)
                    character = static_cast<char>(genome.ReadByte());
                *parent = moniker.c_str();
            }
        }
        return true;
    } catch (const Genome::GenomeException& error) {
        ErrorMessageHandler::ShowException(error, "Creature::ReadFromGenome");
        return false;
    }
}

Brain& Creature::GetBrain() {
    return static_cast<Brain&>(GetFaculty(FacultyNumber::brain));
}
Biochemistry& Creature::GetBiochemistry() {
    return static_cast<Biochemistry&>(GetFaculty(FacultyNumber::biochemistry));
}
LifeFaculty& Creature::GetLifeFaculty() {
    return static_cast<LifeFaculty&>(GetFaculty(FacultyNumber::life));
}
LinguisticFaculty& Creature::GetLinguisticFaculty() {
    return static_cast<LinguisticFaculty&>(GetFaculty(FacultyNumber::linguistic));
}
SensoryFaculty& Creature::GetSensoryFaculty() {
    return static_cast<SensoryFaculty&>(GetFaculty(FacultyNumber::sensory));
}
MotorFaculty& Creature::GetMotorFaculty() {
    return static_cast<MotorFaculty&>(GetFaculty(FacultyNumber::motor));
}
ReproductiveFaculty& Creature::GetReproductiveFaculty() {
    return static_cast<ReproductiveFaculty&>(GetFaculty(FacultyNumber::reproductive));
}
MusicFaculty& Creature::GetMusicFaculty() {
    return static_cast<MusicFaculty&>(GetFaculty(FacultyNumber::music));
}

// Scripts show the new stage, since there are no pictures to choose here.
bool Creature::PrepareGalleryForStage(std::int32_t stage) {
    CallScript(ScriptEvent::lifeStageChanged, VEXOVar(stage), VEXOVar::NoParameter);
    return !garbaged;
}

void Creature::AttachMonitor(std::unique_ptr<CreatureMonitor> opened) {
    for (const auto& faculty : faculties)
        faculty->monitor = opened.get();
    monitor = std::move(opened);
}

// ---- Standing and reaching ----------------------------------------------------------------------

void Creature::MoveDownFootTo(Vector2 point) {
    MoveTo({point.x - width / 2, point.y - height});
}

bool Creature::TestDownFootAt(Vector2 point, bool force) {
    return TestMoveTo({point.x - width / 2, point.y - height}, force);
}

bool Creature::IsWithinReachOfIt() {
    return !actionWithoutIt && itAgent.IsValid() && IsTouching(itAgent);
}

bool Creature::IsNearIt() {
    return actionWithoutIt || !itAgent.IsValid() || IsWithinReachOfIt();
}

Box Creature::GetPartBox(std::int32_t) const {
    const Vector2 centre = GetCentre();
    return {centre.x, centre.y, centre.x, centre.y};
}

// ---- Saving -------------------------------------------------------------------------------------

namespace {

template <class T, class Record>
void DescribeFacultyObject(Record& r, std::unique_ptr<Faculty>& faculty) {
    if constexpr (Record::Reading()) {
        std::unique_ptr<T> stored = r.Archive().template ReadOwnObject<T>();
        if (!stored) throw VivarionsArchive::Exception("A creature in the archive lacks a faculty");
        faculty = std::move(stored);
    } else {
        r.Archive().WriteObject(faculty.get());
    }
}

}  // namespace

// The order is that of the references to loci: the biochemistry, which has them, comes last.
template <class Record>
void Creature::DescribeFields(Record& r) {
    if (!HasType(skeletalCreatureBit)) {
        r.Text(motherMoniker);
        r.Text(fatherMoniker);
        r.Int(trackedByCamera);
        r.Value(itAgent);
        r.Int(actionWithoutIt);
        r.Float(itPoint.x);
        r.Float(itPoint.y);
    }
    r.Value(spareLocus);
    for (Locus& drive : drives)
        r.Value(drive);
    r.Value(constantLocus);
    r.Value(airQuality);
    r.Value(crowdedness);
    for (Locus& locus : floatingLoci)
        r.Value(locus);

    const auto at = [this](FacultyNumber number) -> std::unique_ptr<Faculty>& {
        return faculties[static_cast<std::size_t>(number)];
    };
    DescribeFacultyObject<SensoryFaculty>(r, at(FacultyNumber::sensory));
    DescribeFacultyObject<Brain>(r, at(FacultyNumber::brain));
    DescribeFacultyObject<MotorFaculty>(r, at(FacultyNumber::motor));
    DescribeFacultyObject<LinguisticFaculty>(r, at(FacultyNumber::linguistic));
    DescribeFacultyObject<ReproductiveFaculty>(r, at(FacultyNumber::reproductive));
    DescribeFacultyObject<ExpressiveFaculty>(r, at(FacultyNumber::expressive));
    DescribeFacultyObject<MusicFaculty>(r, at(FacultyNumber::music));
    DescribeFacultyObject<LifeFaculty>(r, at(FacultyNumber::life));
    DescribeFacultyObject<Biochemistry>(r, at(FacultyNumber::biochemistry));
}

void Creature::WriteFields(VivarionsArchive& archive) {
    SaveRecord record(archive);
    DescribeFields(record);
}

void Creature::ReadFields(VivarionsArchive& archive) {
    LoadRecord record(archive);
    DescribeFields(record);
    ConnectFaculties();
    GetSensoryFaculty().MeetAgain();
}
