/*
 * Writes one file made from the input into a game's folder, then has the engine list, scan and
 * import it. A single Game is built at the start and shared by all runs; it holds the folder and
 * the unpacked chunks of an exported creature, which DamageCreature copies and alters. Each run
 * has its own World, lets it go on for some ticks, checks that protected files are intact, and
 * empties the folders it used so that the next run does not meet its files.
 */
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <vector>

#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "creature/creature.h"
#include "creature/creature_tables.h"
#include "creature/mirls.h"
#include "foundation/catalogue.h"
#include "foundation/strings.h"
#include "pray/install/dependency_scan.h"
#include "pray/pray_manager.h"
#include "pray/string_int_group.h"
#include "script/request.h"
#include "support/game_folder.h"
#include "support/opened_archive.h"
#include "world/world.h"

// Lets in what strangers send. The first byte says what the others are: a file; the tags of an
// agent; a file that an agent brings along, by its category, its name and what is in it; or damage
// to the file of a creature. Each five bytes of that are a chunk, a place in its unpacked data and
// what is written there.

namespace {

struct Chunk {
    std::string name;
    std::string type;
    std::string data;
};

// A game with a few files that must stay as they are, and the creature that has left it.
class Game {
public:
    // Gives birth to a creature in a temporary world, exports it and keeps its chunks in memory.
    // The exported file, the gene file and the agents are then removed, so that later runs find
    // none of them.
    Game() {
        AddMirls(folder);
        Catalogue::Instance().Load({SOURCE_DIR "/content/starter/Catalogue"}, "en");
        CreatureTables::Load();
        folder.Write("Genetics/precious.gen", precious);
        PrayManager& files = PrayManager::Instance();
        files.extensions = {"agent", "creature"};
        files.FindFolders();
        World world;
        StartWorld(world);
        RunRequest("execute\n" + MirlBirth(folder) + "born mvft 300 400");
        for (int tick = 0; tick < 100; ++tick)
            AgentManager::Instance().Update();
        // An answer other than "0" ends the program, since without the exported file there would
        // be nothing to damage later.
        if (RunRequest("execute\nrtar 4 0 0 outv pray expo \"\"").text != "0") std::abort();
        const std::string file = files.GetChunkParentFile(files.ListChunksOfType("EXPC").front());
        const std::vector<PrayChunk> chunks = *ScanPrayFile(file);
        for (const PrayChunk& chunk : chunks)
            creature.push_back(
                {chunk.name, chunk.type, ReadPrayChunk(file, chunk.offset, chunk.name)});
        std::filesystem::remove(file);
        std::filesystem::remove(folder.Path("Genetics/mirl1.gen"));
        AgentManager::Instance().KillAllAgents();
    }

    // Sets up the world both for the first export and for each run. The point 300 400, where
    // creatures are put, lies within the 1000 by 500 area made here.
    static void StartWorld(World& world) {
        world.SetName("Home");
        world.GetHistories().GetCreatureHistory("precious");
        PointerAgentHandle = AgentManager::Instance().CreatePointer();
        RunRequest(
            "execute\nmapd 4000 4000 setv va00 addm 0 0 1000 500 \"\" "
            "setv va01 addr va00 0 1000 0 0 500 500");
    }

    // What a stranger may not touch.
    void CheckFiles() const {
        // The names starting with "evil" are looked for outside the game's folder: an input shows
        // that it got out by bringing a file with one of them.
        if (folder.Read("Genetics/precious.gen") != precious) std::abort();
        const std::filesystem::path above = std::filesystem::path(folder.Path()).parent_path();
        for (const char* name : {"evil", "evil.gen", "evil.s16"}) {
            if (std::filesystem::exists(above.parent_path() / name)) std::abort();
        }
    }

    GameFolder folder;
    // Chunks of the exported creature with their data unpacked. Runs work on copies, so damage
    // does not add up from one run to the next.
    std::vector<Chunk> creature;

private:
    // Member initialisers run before the constructor's body, so this is set by the time the body
    // writes the file.
    const std::string precious = "dna3gend";
};

const Game* game = nullptr;

// The data of a chunk as they are inside its archives, which have checksums.
class OpenedChunk {
public:
    explicit OpenedChunk(const Chunk& original) : chunk(original) {
        // Chunks of these two types are opened, so that damage reaches their contents and Close
        // can build a valid archive round it. Others are changed directly in their data.
        if (chunk.type == "GLST" || chunk.type == "CREA") archive.emplace(chunk.data);
    }
    void Damage(std::size_t place, char byte) {
        if (archive) {
            archive->Damage(place, byte);
        } else {
            // A place past the end wraps round: place 260 in 100 bytes changes byte 60.
            chunk.data[place % chunk.data.size()] = byte;
        }
    }
    std::string Close() const {
        return PackPrayChunk(chunk.name, chunk.type, archive ? archive->Close() : chunk.data);
    }

private:
    Chunk chunk;
    std::optional<OpenedArchive> archive;
};

std::string DamageCreature(const std::uint8_t* data, std::size_t size) {
    std::vector<OpenedChunk> chunks(game->creature.begin(), game->creature.end());
    for (std::size_t i = 0; i + 4 < size; i += 5) {
        // The place is three bytes, highest first. The record 1, 0, 1, 4, 9 writes 9 at place 260
        // of chunk 1. An incomplete record at the end is ignored, so 12 bytes make two records.
        const std::size_t place = std::size_t(data[i + 1]) << 16 | data[i + 2] << 8 | data[i + 3];
        chunks[data[i] % chunks.size()].Damage(place, static_cast<char>(data[i + 4]));
    }
    std::string file = "PRAY";
    for (const OpenedChunk& chunk : chunks)
        file += chunk.Close();
    return file;
}

std::string BringFile(const std::string& text) {
    // The search starts at 1 because byte 0 is the category and may itself be zero. For 2,
    // "toy.s16", 0, "xy" the category is 2 and the name "toy.s16"; the data start with the zero
    // byte. Without a zero byte, the name takes all the rest and the data are empty. The text must
    // hold at least the category.
    const std::size_t end = std::min(text.find('\0', 1), text.size());
    const std::string name = text.substr(1, end - 1);
    StringIntGroup tags;
    tags.integers = {{"Agent Type", 0},
                     {"Dependency Count", 1},
                     {"Dependency Category 1", static_cast<std::uint8_t>(text[0]) % 16}};
    tags.strings = {{"Dependency 1", name}};
    std::string chunk = name;
    // The chunk is named by the changed name, while the dependency tag keeps the name just as it
    // came.
    MakeSafeFileName(chunk);
    return "PRAY" + PackPrayChunk("Toy", "AGNT", tags.Write()) +
           PackPrayChunk(chunk, "FILE", text.substr(end));
}

void LookAtAll(PrayManager& files) {
    for (const char* type : {"EXPC", "AGNT", "FILE"}) {
        for (const std::string& name : files.ListChunksOfType(type)) {
            // Catching inside the loop lets the remaining chunks be read after one that is not a
            // valid group, which is likely for FILE chunks with their free contents.
            try {
                StringIntGroup::Read(*files.GetChunk(name)).Write();
            } catch (const PrayException&) {
            }
        }
    }
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    static const Game started;  // ends before the settings that it clears
    game = &started;
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    PrayManager& files = PrayManager::Instance();
    World world;
    Game::StartWorld(world);
    const std::string rest(data + 1, data + size);
    std::string file = "PRAY" + rest;
    // Kind 0 keeps the file as built above, and so does kind 3 when nothing follows the first
    // byte, because BringFile needs a category.
    const int kind = data[0] % 4;
    if (kind == 1) file = "PRAY" + PackPrayChunk("Toy", "AGNT", rest);
    if (kind == 2) file = DamageCreature(data + 1, size - 1);
    if (kind == 3 && !rest.empty()) file = BringFile(rest);
    game->folder.Write(kind == 2 ? "My Vivarions/a.creature" : "My Agents/a.agent", file);
    // The manager has to look through the folders again before the chunks of the file just written
    // can be listed.
    files.RescanFolders();
    LookAtAll(files);
    // "Toy" is the name that kinds 1 and 3 give their agent; a raw file takes part only if it has
    // a chunk of that name.
    if (files.CheckChunk("Toy") != PrayManager::absent) {
        try {
            ScanDependencies("Toy", true);
        } catch (const PrayException&) {
        }
    }
    const std::vector<std::string> creatures = files.ListChunksOfType("EXPC");
    for (const std::string& name : creatures) {
        // The answer is not checked, since a damaged creature may well be refused.
        RunRequest("execute\nsetv va00 pray impo \"" + name +
                   "\" 1 0 doif targ ne null mvft 300 400 endi");
    }
    // Gives whatever was imported time to live and its messages time to arrive, so that damage
    // that shows only later has its effect within this run.
    for (int tick = 0; tick < 20; ++tick) {
        AgentManager::Instance().Update();
        world.DeliverMessages();
    }
    AgentManager::Instance().KillAllAgents();
    game->CheckFiles();
    for (const char* left : {"My Agents", "My Vivarions", "My Worlds"}) {
        for (const auto& entry : std::filesystem::directory_iterator(game->folder.Path(left)))
            std::filesystem::remove_all(entry);
    }
    return 0;
}
