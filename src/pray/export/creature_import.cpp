#include "pray/export/creature_import.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>
#include <sstream>

#include "agents/agent.h"
#include "agents/agent_copy.h"
#include "agents/agent_manager.h"
#include "creature/creature.h"
#include "creature/skeletal_creature.h"
#include "foundation/archive.h"
#include "foundation/directory_manager.h"
#include "foundation/file.h"
#include "foundation/log.h"
#include "foundation/picture_formats.h"
#include "heredity/genome_store.h"
#include "heredity/history.h"
#include "images/picture_names.h"
#include "images/sprite_formats.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "pray/export/creature_export.h"
#include "pray/pray_manager.h"
#include "world/world.h"

namespace {

HistoryStore& Histories() {
    return World::Current()->GetHistories();
}

// The file is damaged, or somebody has tampered with it.
class BrokenExport : public BasicException {
public:
    using BasicException::BasicException;
};

// The lives of those who travel together, as an export has written them.
std::vector<CreatureHistory> ReadHistories(const std::string& data) {
    // A quarter of a million events, as scripts usually add them, take a fraction of a second. A
    // stranger's archive may unpack to any size.
    constexpr std::size_t mostPlain = 32 << 20;
    std::istringstream stream(data);
    VivarionsArchive archive(stream);
    archive.SetSizeLimit(mostPlain);
    std::vector<CreatureHistory> histories;
    for (std::int32_t left = archive.ReadCount(); left > 0; --left) {
        const std::string& moniker = histories.emplace_back().moniker = archive.ReadString();
        if (moniker.empty() || Genome::FileNameFromMoniker(moniker).empty())
            throw BrokenExport("No genome can be called '" + moniker + "'");
    }
    if (histories.empty()) throw BrokenExport("The creature has no genome");
    for (CreatureHistory& history : histories) {
        const std::string moniker = history.moniker;
        history.Read(archive);
        history.moniker = moniker;
    }
    return histories;
}

// The chunks of one file. What belongs to a creature is taken from its own file alone: another one
// might have a chunk of the same name for it.
class CreatureFile {
public:
    explicit CreatureFile(std::string itsPath) : path(std::move(itsPath)) {
        for (PrayChunk& chunk : ScanPrayFile(path).value_or(std::vector<PrayChunk>()))
            chunks.insert_or_assign(chunk.name, std::move(chunk));
    }

    const PrayChunk* Find(const std::string& name) const {
        const auto found = chunks.find(name);
        return found != chunks.end() ? &found->second : nullptr;
    }
    std::string Read(const std::string& name) {
        const PrayChunk* chunk = Find(name);
        if (!chunk) throw BrokenExport(name + " is missing");
        std::string data = ReadPrayChunk(path, chunk->offset, name);
        unpacked += std::max(data.size(), leastCost);
        if (unpacked > mostUnpacked) throw BrokenExport("This is too much for one creature");
        return data;
    }
    bool HoldsOtherCreatures(const std::string& name) const {
        return std::any_of(chunks.begin(), chunks.end(), [&](const auto& chunk) {
            return chunk.second.type == "CREA" && chunk.first != name;
        });
    }

    const std::string path;

private:
    static constexpr std::size_t mostUnpacked = 256 << 20;
    // Thousands of small photographs take the disk as long.
    static constexpr std::size_t leastCost = 256 << 10;
    std::map<std::string, PrayChunk> chunks;  // the last one of each name
    std::size_t unpacked = 0;
};

// A genome that comes with the creature: its own, or that of a child it carries.
struct Life {
    std::string moniker;
    CreatureHistory history;
    std::string genome;

    // Whether another genome has this moniker here. One that came with the game doesn't belong to a
    // life, even if a stranger's creature has the same.
    bool IsGenomeTaken() const {
        const std::string place = ResolvePath(Genome::FileNameFromMoniker(moniker));
        std::string there;
        if (!FileExists(place)) return false;
        std::string ofWorld;
        DirectoryManager::GetWorldDirectoryFor(DirectoryKind::Genetics, ofWorld, false);
        const bool isOfLife =
            place.ends_with('/' + moniker + ".gen") &&
            (Histories().FindHistory(moniker) || place.starts_with(ResolvePath(ofWorld)));
        return !isOfLife || !ReadWholeFile(place, there) || there != genome;
    }
};

// Files that an import lays into the game. They go again unless it succeeds.
class NewFiles {
public:
    NewFiles() = default;
    ~NewFiles() {
        for (const std::string& path : added)
            DeleteOneFile(path);
    }
    NewFiles(const NewFiles&) = delete;
    NewFiles& operator=(const NewFiles&) = delete;

    // What is there already stays, whatever it holds.
    void Add(const FilePath& file, const std::string& content) {
        std::string path;
        if (file.FindFile(path, true)) {
            there.push_back(file);
            return;
        }
        if (!ReplaceFile(path, content)) {
            throw File::FileException(path + ": " + LastSystemErrorText(), __LINE__);
        }
        added.push_back(path);
        files.emplace_back(file.GetName(), file.GetKind());  // which looks where it is now
    }
    void Keep() {
        added.clear();
        for (const FilePath& file : files)
            World::Current()->MarkFileCreated(file);
        for (const FilePath& file : there)
            World::Current()->KeepFile(file);
    }

private:
    std::vector<std::string> added;
    std::vector<FilePath> files;
    std::vector<FilePath> there;
};

class CreatureImport {
public:
    CreatureImport(const std::string& itsChunk, const std::string& path)
        : chunk(itsChunk), file(path) {}

    // False when the file has no such creature.
    bool Read() {
        const PrayChunk* tags = file.Find(chunk);
        if (!tags) return false;
        suffix = GetExportSuffix(tags->type);
        ReadLives();
        const VEXOVar& cloning = engineVariables["engine_clone_upon_import"];
        const bool mustClone =
            cloning.GetKind() == VEXOVar::Kind::Integer && cloning.GetInteger() == 1;
        isItself = (IsFromNetwork() || !mustClone) &&
                   std::all_of(lives.begin(), lives.end(), [](const Life& life) {
                       return !life.IsGenomeTaken() && Histories().ReconcileImportedHistory(
                                                           life.moniker, life.history, false);
                   });
        return true;
    }
    void RequireBody() { Discard(ReadCreature()); }
    // False until all of it was read: what fails then is the fault of the file.
    bool IsSound() const { return isSound; }
    ImportResult GetResult() const { return isItself ? ImportResult::itself : ImportResult::clone; }

    AgentHandle Perform(bool keepFile) {
        const AgentHandle creature = ReadCreature();
        isSound = true;
        try {
            if (isItself) {
                InstallAsItself();
            } else {
                InstallAsClone(creature.GetAgentReference().GetGenomeStore());
            }
        } catch (...) {
            if (isItself) {
                Discard(creature);
            } else {
                AgentManager::Instance().KillAgent(creature);
            }
            throw;
        }
        AgentManager::Instance().AddAgent(creature);
        creature.GetAgentReference().notYetPlaced = true;
        if (creature.GetIdentity()->HasType(skeletalCreatureBit)) {
            creature.GetSkeletalCreatureReference().RebuildBody();
        }
        if (isItself) {
            for (const Life& life : lives) {
                Histories()
                    .GetCreatureHistory(life.moniker)
                    .AddEvent(IsFromNetwork() ? LifeEvent::warpedIn : LifeEvent::imported, {}, {});
            }
        }
        if (!keepFile || IsFromNetwork()) MoveFileToPorch();
        return creature;
    }

private:
    // Only a file in the inbox is, whatever others are called.
    bool IsFromNetwork() const {
        return file.path.ends_with(".warp") && PrayManager::Instance().IsReceived(file.path);
    }

    void ReadLives() {
        for (CreatureHistory& history : ReadHistories(file.Read(chunk + ".glist.creature"))) {
            Life& life = lives.emplace_back();
            life.moniker = history.moniker;
            life.history = std::move(history);
            DropForeignPhotographs(life);
            if (!file.Find(life.moniker + suffix + ".genetics")) {
                throw BrokenExport(
                    "One or more genetics files required are missing from the PRAY maps.");
            }
            life.genome = file.Read(life.moniker + suffix + ".genetics");
            Genome::FromContent(life.genome, life.moniker);  // throws when it is none
        }
    }

    // A photograph goes when its life is forgotten. So a stranger must not call one by the name of
    // a picture that is here. Nor must one be missing: the creature could never leave again.
    void DropForeignPhotographs(Life& life) const {
        std::map<std::string, bool> isWelcome{{"", true}};
        if (const CreatureHistory* history = Histories().FindHistory(life.moniker)) {
            for (const LifeEvent& event : history->events)
                isWelcome[event.photo] = true;
        }
        const FoldersAtRest rest;
        for (LifeEvent& event : life.history.events) {
            const auto [photo, isNew] = isWelcome.try_emplace(event.photo, false);
            if (isNew) {
                photo->second = file.Find(event.photo + suffix + ".photo") &&
                                IsPlainName(event.photo) && !IsPictureThere(event.photo);
            }
            if (!photo->second) event.photo.clear();
        }
    }

    // Also for an export, which finds out here when there are too many to come back.
    void ReadPhotographs() {
        for (const Life& life : lives) {
            for (const LifeEvent& event : life.history.events) {
                const std::string name = event.photo + suffix + ".photo";
                if (!event.photo.empty() && !photographs.contains(event.photo) && file.Find(name))
                    photographs[event.photo] = file.Read(name);
            }
        }
    }

    AgentHandle ReadCreature() {
        ReadPhotographs();
        AgentHandle creature = ReadLoneAgent(file.Read(chunk + ".creature"));
        std::vector<std::string> monikers =
            creature.GetAgentReference().GetGenomeStore().GetMonikers();
        std::erase(monikers, "");
        const auto isMoniker = [](const Life& life, const std::string& moniker) {
            return life.moniker == moniker;
        };
        if (creature.IsCreatureAgent() &&
            std::equal(lives.begin(), lives.end(), monikers.begin(), monikers.end(), isMoniker)) {
            return creature;
        }
        Discard(creature);
        throw BrokenExport("The file holds another creature than it says");
    }

    // The genomes may be those of a living creature.
    static void Discard(const AgentHandle& creature) {
        creature.GetAgentReference().GetGenomeStore().Forget();
        AgentManager::Instance().KillAgent(creature);
    }

    void InstallAsItself() {
        NewFiles files;
        for (const Life& life : lives)
            files.Add(Genome::FilePathFromMoniker(life.moniker), life.genome);
        for (const auto& [name, picture] : photographs)
            AddPhotograph(name, picture, files);
        for (const Life& life : lives)
            Histories().ReconcileImportedHistory(life.moniker, life.history, true);
        files.Keep();
    }

    static void AddPhotograph(const std::string& name, const std::string& picture,
                              NewFiles& files) {
        const bool isWide = !picture.empty() && (picture[0] & ImagesArePNG) != 0;
        const PictureCodec codec = isWide ? PictureCodec::PNGs : PictureCodec::Pixels;
        files.Add({MakeSpriteFileName(name, codec), DirectoryKind::Images, true}, picture);
    }

    // Its genomes come into the game under their new monikers only.
    void InstallAsClone(GenomeStore& genomes) {
        const std::vector<std::string> slots = genomes.GetMonikers();
        genomes.Forget();
        auto life = lives.begin();
        for (std::size_t i = 0; i < slots.size(); ++i) {
            if (slots[i].empty()) continue;
            const auto slot = static_cast<std::int32_t>(i);
            genomes.CloneSlot(slot, Genome::FromContent(life->genome, life->moniker));
            CreatureHistory& history = Histories().GetCreatureHistory(genomes.GetSlot(slot));
            history.gender = life->history.gender;
            history.variant = life->history.variant;
            ++life;
        }
    }

    // The porch may still hold the file of an earlier import, which the saved world counts on.
    void MoveFileToPorch() {
        if (file.HoldsOtherCreatures(chunk + ".creature")) return;
        World& world = *World::Current();
        const std::vector<std::string>& imports = world.porchImports;
        const std::string porch = World::GetPorchDirectory();
        const std::string original = file.path.substr(file.path.find_last_of("/\\:") + 1);
        std::string name = original;
        for (int number = 2; std::find(imports.begin(), imports.end(), name) != imports.end() ||
                             PathExists(porch + name);
             ++number) {
            name = std::to_string(number) + "_" + original;
        }
        if (RenameDurably(file.path, porch + name)) {
            PrayManager::Instance().ForgetIfGone(file.path);
            world.AddPorchImport(name, isItself ? lives.front().moniker : "");
        } else {
            FlightRecorder::Log(FlightRecorder::Always, "Couldn't move %s into the porch: %s",
                                file.path.c_str(), LastSystemErrorText().c_str());
        }
    }

    const std::string& chunk;
    CreatureFile file;
    std::string suffix;
    std::vector<Life> lives;
    std::map<std::string, std::string> photographs;  // by their names
    bool isItself = false;
    bool isSound = false;
};

// Without a function it only looks, and leaves even a broken file where it is.
ImportResult Import(const std::string& chunk, const std::function<void(CreatureImport&)>& perform) {
    PrayManager& files = PrayManager::Instance();
    if (files.CheckChunk(chunk + ".creature") == PrayManager::absent) return ImportResult::unknown;
    const std::string path = files.GetChunkParentFile(chunk + ".creature");
    CreatureImport creature(chunk, path);
    try {
        if (!creature.Read()) return ImportResult::unknown;
        if (perform) perform(creature);
        return creature.GetResult();
    } catch (const PrayException& fault) {
        if (perform) CondemnPrayFile(fault);
    } catch (const BasicException& error) {
        if (!perform) return ImportResult::failed;
        if (creature.IsSound()) {
            // A full disk, say. The creature may come in another time.
            FlightRecorder::Log(FlightRecorder::Always, "Import of %s: %s", chunk.c_str(),
                                error.what());
        } else {
            QuarantinePrayFile(path, error.what());
        }
    }
    files.ForgetIfGone(path);
    return ImportResult::failed;
}

}  // namespace

void RequireImportable(const std::string& chunk, const std::string& path) {
    try {
        if (FindBlockedChunk(path, ScanPrayFile(path).value_or(std::vector<PrayChunk>())))
            throw BrokenExport("The game doesn't let in such files");
        CreatureImport creature(chunk, path);
        if (!creature.Read()) throw BrokenExport(chunk + " is missing");
        creature.RequireBody();
    } catch (const BasicException& error) {
        throw BasicException(std::string("This creature could not come back: ") + error.what());
    }
}

std::vector<CreatureHistory> ReadTravellers(const std::string& path) {
    // A stranger's package may hold thousands of long lives.
    constexpr int mostCreatures = 16;
    int creatures = 0;
    std::vector<CreatureHistory> lives;
    try {
        for (const PrayChunk& chunk : ScanPrayFile(path).value_or(std::vector<PrayChunk>())) {
            if (chunk.type == "GLST" && ++creatures <= mostCreatures)
                std::ranges::move(ReadHistories(ReadPrayChunk(path, chunk.offset, chunk.name)),
                                  std::back_inserter(lives));
        }
    } catch (const BasicException&) {
        // An import will find out what is wrong with it.
    }
    return lives;
}

ImportResult TestCreatureImport(const std::string& chunk) {
    return Import(chunk, nullptr);
}

ImportResult ImportCreature(const std::string& chunk, bool keepFile, AgentHandle& creature) {
    return Import(chunk, [&](CreatureImport& import) { creature = import.Perform(keepFile); });
}
