// How a creature gets its body: from its genes to the files of its parts, and from these to parts
// that are joined. Whether it is born, grows older or is changed by a script, it is the same build;
// only who drives it differs.

#include <algorithm>

#include "agents/agent_manager.h"
#include "creature/life_faculty.h"
#include "creature/skeletal_creature.h"
#include "foundation/error_message.h"
#include "foundation/log.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "heredity/genome.h"
#include "images/pixel.h"
#include "images/shared_gallery.h"
#include "world/world.h"

namespace {

using namespace BodyPartNumber;

// The parts that each kind of appearance gene is about.
enum Region { headRegion, bodyRegion, legRegion, armRegion, tailRegion, hairRegion, regionCount };

Region RegionOf(std::int32_t part) {
    if (part == hair) return hairRegion;
    if (part == head || part >= leftEar) return headRegion;
    if (part == body) return bodyRegion;
    if (part <= rightFoot) return legRegion;
    return part <= rightRadius ? armRegion : tailRegion;
}

// Colours come from the genes of this stage of life, or else of the last one that had any.
template <class Read>
void ReadNearestGenes(Genome& genome, const GeneKind& kind, Read read) {
    const std::uint8_t stage = genome.lifeStage;
    bool found = false;
    for (std::int32_t tried = stage; !found && tried >= 0; --tried) {
        genome.lifeStage = static_cast<std::uint8_t>(tried);
        genome.Rewind();
        while (genome.SeekGene(kind)) {
            read();
            found = true;
        }
    }
    genome.lifeStage = stage;
}

std::int32_t ReadSetting(const char* variable) {
    const VEXOVar& value = World::Current()->GetGameVar(variable);
    return value.GetKind() == VEXOVar::Kind::Integer ? value.GetInteger() : 0;
}

}  // namespace

// ---- Genes --------------------------------------------------------------------------------------

void SkeletalCreature::Appearance::Express(Genome& genome) {
    stage = genome.lifeStage;
    gender = genome.sex;
    genome.Rewind();
    if (genome.SeekGene(Genes::genus)) {
        genus.fill(genome.ReadByte() & 3);
        std::array<bool, regionCount> expressed{};
        genome.Rewind();
        while (genome.SeekGene(Genes::appearance)) {
            const std::int32_t region = genome.ReadByte() % regionCount;
            const std::int32_t breed = genome.ReadByte();
            const std::int32_t regionGenus = genome.ReadByte() % 5;
            expressed[static_cast<std::size_t>(region)] = true;
            for (std::size_t part = 0; part < partCount; ++part) {
                if (RegionOf(static_cast<std::int32_t>(part)) != region) continue;
                variant[part] = breed == 255 ? 0 : breed;
                genus[part] = regionGenus;
            }
        }
        // Without genes of their own, these go by the head.
        for (const std::int32_t number : {tailRoot, tailTip, hair}) {
            const auto part = static_cast<std::size_t>(number);
            if (expressed[RegionOf(number)]) continue;
            variant[part] = variant[BodyPartNumber::head];
            genus[part] = genus[BodyPartNumber::head];
        }
    }

    constexpr std::int32_t neutral = 128;
    std::array<std::int32_t, 3> sums{}, counts{};
    ReadNearestGenes(genome, Genes::pigment, [&] {
        const std::size_t colour = genome.ReadByte() % sums.size();
        sums[colour] += genome.ReadByte();
        ++counts[colour];
    });
    std::array<std::int16_t, 3> colours{};
    for (std::size_t i = 0; i < colours.size(); ++i) {
        colours[i] = static_cast<std::int16_t>(counts[i] > 0 ? sums[i] / counts[i] : neutral);
    }
    std::int32_t rotation = neutral, swap = neutral;
    ReadNearestGenes(genome, Genes::pigmentBleed, [&] {
        rotation = (genome.ReadByte() + rotation) / 2;
        swap = (genome.ReadByte() + swap) / 2;
    });
    tint = MakeTintParams(colours[0], colours[1], colours[2], static_cast<std::uint8_t>(rotation),
                          static_cast<std::uint8_t>(swap));
}

void SkeletalCreature::ExpressPoses(Genome& genome) {
    genome.Rewind();
    while (genome.SeekGene(Genes::pose)) {
        PoseString& pose = poses[genome.ReadByte()];
        for (std::size_t i = 0; i < poseLength; ++i) {
            std::int32_t character = genome.ReadByte();
            // Mutations lead anywhere; half of them lead back.
            if (character < ' ' || character > 'Z') character = character % 59 + ' ';
            pose[i] = KeepPoseCharacter(i, static_cast<char>(character));
        }
    }
}

void SkeletalCreature::ExpressGaits(Genome& genome) {
    constexpr int mostPoses = 8;
    genome.Rewind();
    while (genome.SeekGene(Genes::gait)) {
        const std::size_t number = genome.ReadByte() % gaits.size();
        AnimationString gait{};
        std::size_t length = 0;
        for (int i = 0; i < mostPoses; ++i) {
            const std::int32_t pose = genome.ReadByte();
            if (pose == 0) break;
            AppendPoseNumber(gait, length, pose);
        }
        if (length == 0) continue;
        gait[length] = 'R';
        gaits[number] = gait;
    }
}

Genome SkeletalCreature::OpenGenome(std::int32_t stage) {
    const LifeFaculty& life = GetLifeFaculty();
    return Genome::ConstructFromStoreSlot(genomes, 0, life.sex, static_cast<std::uint8_t>(stage),
                                          life.variant);
}

bool SkeletalCreature::ExpressParticularGenes(Genome& genome, std::int32_t stage) {
    try {
        if (!CreateBody(genome, stage)) return false;
        ExpressPoses(genome);
        ExpressGaits(genome);
        return true;
    } catch (const Genome::GenomeException& error) {
        ErrorMessageHandler::ShowException(error, "SkeletalCreature::ExpressParticularGenes");
        return false;
    }
}

bool SkeletalCreature::ReadFromGenome() {
    return Creature::ReadFromGenome() && ReexpressAppearanceGenes();
}

bool SkeletalCreature::ReexpressAppearanceGenes() {
    try {
        const std::int32_t stage = GetLifeFaculty().GetStage();
        Genome genome = OpenGenome(stage);
        return ExpressParticularGenes(genome, stage);
    } catch (const Genome::GenomeException& error) {
        ErrorMessageHandler::ShowException(error, "SkeletalCreature::ReadFromGenome");
        return false;
    }
}

// ---- The build ----------------------------------------------------------------------------------

// One step of a body that isn't there yet. One that is there changes by itself.
bool SkeletalCreature::CreateBody(Genome& genome, std::int32_t stage) {
    if (IsBodyComplete()) return true;
    if (!build) BeginBuild(genome, stage);
    if (AdvanceBuild(false) != BuildResult::failed) return true;
    build.reset();
    return false;
}

void SkeletalCreature::BeginBuild(Genome& genome, std::int32_t stage) {
    auto begun = std::make_unique<Build>();
    begun->appearance = appearance;
    begun->appearance.Express(genome);
    begun->gallery = std::make_unique<CreatureGallery>(
        DirectoryManager::GetHome(DirectoryKind::CreatureDatabase),
        ReadSetting("engine_creature_template_size_in_mb"), GetMoniker() + std::to_string(stage));
    build = std::move(begun);
}

SkeletalCreature::BuildResult SkeletalCreature::AdvanceBuild(bool toTheEnd) {
    while (build->partsTaken < partCount) {
        if (!TakePartFile()) return BuildResult::failed;
        ++build->partsTaken;
        if (!toTheEnd) return BuildResult::underWay;
    }
    CreatureGallery& made = *build->gallery;
    if (!SharedGallery::CreateGallery(made, GetGalleryPath(build->appearance.stage).GetLocation(),
                                      uniqueId, toTheEnd)) {
        return made.HasFailed() || made.IsDone() ? BuildResult::failed : BuildResult::underWay;
    }
    Dress();
    return BuildResult::done;
}

bool SkeletalCreature::TakePartFile() {
    const std::size_t part = build->partsTaken;
    std::string extension;
    const BodyPartFileKey key = BodyPartFiles::FindBestMatchAmong(
        GetPictureLook(build->appearance, part), DirectoryKind::Images, extension);
    if (!key) {
        FlightRecorder::Log(FlightRecorder::Fatal,
                            "Creature %s has no body: there are no pictures of its part %c",
                            GetMoniker().c_str(), static_cast<char>('a' + part));
        return false;
    }
    build->gallery->TakePart(part, FindBodyPartFile(key, extension, DirectoryKind::Images),
                             tintOverrides[part] == -1
                                 ? build->appearance.tint
                                 : World::Current()->GetTint(tintOverrides[part]).GetParams());
    return true;
}

// The name under which the parts find their pictures. There is no such file.
FilePath SkeletalCreature::GetGalleryPath(std::int32_t stage) const {
    std::string name = GetMoniker() + std::to_string(stage);
    MakeSafeFileName(name);
    return FilePath(MakeSpriteFileName(LowerCased(name), PictureCodec::Runs),
                    DirectoryKind::Images);
}

// By which the part's joints and clothes are found.
PartLook SkeletalCreature::Appearance::GetPartLook(std::size_t part) const {
    // Ears and hair are joined to the head as those of its own breed.
    const std::size_t breed = part >= leftEar ? std::size_t{BodyPartNumber::head} : part;
    return {.part = static_cast<std::int32_t>(part),
            .genus = genus[breed],
            .gender = gender,
            .age = stage,
            .variant = variant[breed]};
}

// And its pictures.
PartLook SkeletalCreature::GetPictureLook(const Appearance& look, std::size_t part) const {
    PartLook result = look.GetPartLook(part);
    result.genus = look.genus[part];
    result.variant = variantOverrides[part] == -1 ? look.variant[part] : variantOverrides[part];
    return result;
}

// Gives the body the pictures that were made. The old ones go last: the parts show them until then.
void SkeletalCreature::Dress() {
    const std::unique_ptr<Build> made = std::move(build);
    const FilePath path = GetGalleryPath(made->appearance.stage);
    PoseString pose = currentPose;
    if (IsBodyComplete()) {
        pose[PosePlace::direction] = 'X';  // scripts may have turned it since
    } else {
        MakeParts();
    }
    const std::uint32_t total = made->gallery->GetComposite()->GetCount();
    for (std::size_t i = 0; i < partCount; ++i) {
        const std::uint32_t first = made->gallery->GetFirstImages()[i];
        const std::uint32_t end =
            i + 1 < partCount ? made->gallery->GetFirstImages()[i + 1] : total;
        bodyParts[i]->TakeLook({path, first, end - first}, made->appearance.GetPartLook(i));
        firstImages[i] = static_cast<std::int32_t>(first);
    }
    gallery = std::move(made->gallery);
    appearance = std::move(made->appearance);
    drawn = {};
    ApplyShaderToParts();
    ApplyPoseString(pose);
}

// Each with its place in the chain that it belongs to.
void SkeletalCreature::MakeParts() {
    body = std::make_unique<Body>();
    head = std::make_unique<CreatureHead>();
    for (auto* part : {&head->leftEar, &head->rightEar, &head->hair})
        *part = std::make_unique<Limb>();
    for (std::size_t i = 0; i < limbs.size(); ++i) {
        limbs[i] = std::make_unique<Limb>();
        Limb* last = limbs[i].get();
        for (std::size_t length = 1; length < chainLengths[i]; ++length) {
            last->next = std::make_unique<Limb>();
            last = last->next.get();
        }
    }
    const bool mirror = ReadSetting("engine_mirror_creature_body_parts") == 1;
    AdoptParts();
    for (BodyPart* part : bodyParts) {
        part->mayMirror = mirror;
        part->angle = 1;
    }
    bodyPlane = AgentManager::Instance().ChooseCreaturePlane(this);
    body->SetPlane(bodyPlane);
}

// Lists the parts by their numbers. False when some are missing, or when there are too many.
bool SkeletalCreature::AdoptParts() {
    bodyParts = {};
    if (!body || !head || head->next) return false;
    std::size_t number = leftThigh;
    for (std::size_t i = 0; i < limbs.size(); ++i) {
        const std::size_t end = number + chainLengths[i];
        Limb* limb = limbs[i].get();
        for (; limb && number < end; limb = limb->next.get())
            bodyParts[number++] = limb;
        if (limb || number < end) return false;
    }
    bodyParts[BodyPartNumber::head] = head.get();
    bodyParts[BodyPartNumber::body] = body.get();
    bodyParts[leftEar] = head->leftEar.get();
    bodyParts[rightEar] = head->rightEar.get();
    bodyParts[hair] = head->hair.get();
    for (const std::size_t part : {leftEar, rightEar, hair}) {
        if (!bodyParts[part] || static_cast<Limb*>(bodyParts[part])->next) return false;
    }
    return true;
}

// ---- A body that changes ------------------------------------------------------------------------

bool SkeletalCreature::RebuildBody() {
    build.reset();
    try {
        const std::int32_t stage = GetLifeFaculty().GetStage();
        Genome genome = OpenGenome(stage);
        BeginBuild(genome, stage);
        if (AdvanceBuild(true) == BuildResult::done) return true;
    } catch (const BasicException& error) {
        FlightRecorder::Log(FlightRecorder::Fatal, "%s", error.what());
    }
    build.reset();
    return false;
}

// What fails here costs the creature its new look, but not the years that it has lived.
bool SkeletalCreature::PrepareGalleryForStage(std::int32_t stage) {
    if (build) return false;
    try {
        Genome genome = OpenGenome(stage);
        BeginBuild(genome, stage);
    } catch (const BasicException& error) {
        FlightRecorder::Log(FlightRecorder::Fatal, "%s", error.what());
    }
    return true;
}

void SkeletalCreature::SetPartVariant(std::int32_t variant, std::int32_t part, bool rebuild) {
    if (IsPart(part)) variantOverrides[static_cast<std::size_t>(part)] = variant;
    if (rebuild) RebuildBody();
}

void SkeletalCreature::SetPartTint(std::int32_t worldTint, std::int32_t part, bool rebuild) {
    if (IsPart(part)) tintOverrides[static_cast<std::size_t>(part)] = worldTint;
    if (rebuild) RebuildBody();
}

// ---- Files that an install has replaced ---------------------------------------------------------

bool SkeletalCreature::UsesBodyPartFile(const std::string& path, std::int32_t directoryKind) const {
    const std::string name = NormaliseAssetPath(path);
    for (std::size_t part = 0; part < partCount && !name.empty(); ++part) {
        std::string extension;
        const BodyPartFileKey key =
            directoryKind == DirectoryKind::BodyData
                ? BodyPartFiles::FindBestMatch(appearance.GetPartLook(part), "att", directoryKind)
                : BodyPartFiles::FindBestMatchAmong(GetPictureLook(appearance, part),
                                                    DirectoryKind::Images, extension);
        if (key && NormaliseAssetPath(MakeBodyPartFileName(key, extension)) == name) return true;
    }
    return false;
}

bool SkeletalCreature::UsesOverlayFile(const std::string& path) const {
    const std::string name = NormaliseAssetPath(path);
    return std::any_of(bodyParts.begin(), bodyParts.end(), [&](const BodyPart* part) {
        return part && part->GetOverlay().UsesFile(name);
    });
}

void SkeletalCreature::ReloadOverlays() {
    for (BodyPart* part : bodyParts) {
        if (!part) continue;
        part->LoadOverlays();
        part->ShowClothes();
    }
}
