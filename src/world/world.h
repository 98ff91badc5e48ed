#pragma once

#include <cstdint>
#include <deque>
#include <future>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "display/camera_world.h"
#include "foundation/agent_handle.h"
#include "foundation/file_path.h"
#include "heredity/history.h"
#include "images/shader_params.h"
#include "images/tint_manager.h"
#include "script/vexo_var.h"
#include "world/calendar.h"
#include "world/world_message.h"

class ArchiveContent;
class Map;
class Scriptorium;
class VivarionsArchive;

// Named script values. References to them stay good until they are deleted.
using GameVariables = std::map<std::string, VEXOVar, std::less<>>;

// Those that scripts call ZIDA: they stay for the whole run and are never saved.
extern GameVariables engineVariables;

// A shader that an agent has laid over the whole picture.
struct FullscreenShaderEffect {
    AgentHandle owner;
    ShaderCall call;
};

// All that belongs to one saved world: its scripts, its map, its clock, its variables and the
// messages on their way. The agents belong to the agent manager, and go with the world.
class World : public CameraWorld {
public:
    World();
    ~World() override;
    World(const World&) = delete;
    World& operator=(const World&) = delete;

    // The world that was made last, or null.
    static World* Current() { return current; }

    HistoryStore& GetHistories() { return histories; }
    std::uint32_t GetTick() const { return tick; }
    void SetTick(std::uint32_t value) { tick = value; }
    Calendar calendar;

    // ---- Beginning and saving -------------------------------------------------------------------

    // A new world with an empty place and the pointer. Once, before anything else.
    void Init();
    // Loads the world of this name, or begins it when its folder holds none. Once, after Init.
    // False after the player was told why not; the world is of no use then.
    struct LoadOptions {
        bool useBackup = false;
        bool readVersion59As60 = false;
    };
    bool Load(const std::string& worldName, LoadOptions options);
    // Replaces the world's archive by what the world is now. It stands still while that is taken
    // down; a thread packs it and brings it to the disk. False after the player was told why not;
    // the files then are as they were, and a LOAD or QUIT that waited for the save is cancelled.
    bool Save() { return BeginSave() && FinishSave(); }
    bool BeginSave();
    // Waits for the disk. Whoever reads, renames or removes the world's files does so first.
    bool FinishSave();
    bool IsSaving() const;  // until then it isn't on the disk
    bool Write(VivarionsArchive& archive);
    bool Read(VivarionsArchive& archive, std::int32_t size);
    bool IsReading() const { return reading; }
    // Runs the script folders that this world hasn't run yet.
    void RunBootstrap();

    ArchiveVersion archiveVersion{};  // of the archive that it was read from

    // ---- Name and folder ------------------------------------------------------------------------

    // The world's folder is called so.
    const std::string& GetName() const { return name; }
    void SetName(const std::string& newName);
    std::string uniqueIdentifier;  // stays with the world for life
    std::string password;
    // What a script wants as the password of the next world that is loaded.
    static inline std::optional<std::string> passwordOfNextWorld;

    // The worlds that the player has, in the order of their names; the one that games start with
    // doesn't count.
    static std::vector<std::string> ScanWorlds();
    // Where a world of this name is kept, or would be. Auxiliary games keep their worlds.
    static std::string GetFolder(const std::string& worldName);
    static const char* GetWorldArchiveName();
    static std::string FormatFileError(const std::string& message, const std::string& path);
    static constexpr const char* startFolder = "000 Switcher";  // the scripts of "Startup"

    // ---- Time and place -------------------------------------------------------------------------

    // The end of a tick: the clock goes on, and with every second step the properties of the rooms.
    void AdvanceTime();
    // Shows another metaroom, with one of the transitions 1 to 6 or at once. Negative places stand
    // for where the camera last looked there. False when there is no such metaroom.
    bool SetMetaRoom(int id, int transition, int x, int y, bool centre) override;
    bool paused = false;  // WPAU: time and rooms stand still, agents go on

    // ---- Sound ----------------------------------------------------------------------------------

    // Chooses the music for what the player sees, once a second and when the place changes.
    void UpdateMusic(bool resetHoldOff);
    std::int32_t musicHoldOff = 0;  // how many more times the music stays as it is
    // Takes the choices of the game over to the sound managers and the MIDI player.
    void ApplySoundGameVars();
    // MUTE: 1 stands for the sound effects, 2 for the music.
    std::int32_t ToggleMute(std::int32_t kept, std::int32_t turned);

    // ---- Variables ------------------------------------------------------------------------------

    // Makes the variable when there is none. Throws for an empty name.
    VEXOVar& GetGameVar(const std::string& name);
    // For the engine, which wants a number there: scripts may have put anything into it, and that
    // counts as 0.
    const VEXOVar& GetGameNumber(const std::string& name);
    GameVariables& GetGameVariables() { return gameVariables; }
    // What creatures may not get away with: see engine_metabolic_fairness.
    std::int32_t GetMetabolicFairness() const;
    // Copies those that steer the engine to where they are looked at.
    void ReadEngineGameVars();

    // ---- Messages -------------------------------------------------------------------------------

    // Delivered after the agents of this tick, or that many ticks later.
    void WriteMessage(const AgentHandle& from, const AgentHandle& to, std::int32_t number,
                      const VEXOVar& p1, const VEXOVar& p2, std::int32_t delay);
    void DeliverMessages();

    // ---- The creature that the player has selected ----------------------------------------------

    const AgentHandle& GetSelectedCreature() const { return selectedCreature; }
    void SetSelectedCreature(const AgentHandle& creature);

    // ---- Files outside the archive --------------------------------------------------------------

    // Whether such a file belongs to the world depends on whether the world is saved afterwards.
    // So the next load moves what was made since the last save into the folder "Basement", and in
    // time what was given up before a save into the "Attic". The "Porch" keeps the files of
    // creatures that came in, until it is known whether they stay.
    void MarkFileForBasement(const FilePath& file);  // given up
    // What has replaced an older file isn't new: the saved world may need it.
    void MarkFileCreated(const FilePath& file, bool replacesOlder = false);
    bool KeepFile(const FilePath& file);  // not given up after all; false when it wasn't
    static std::string GetAtticDirectory();
    static std::string GetBasementDirectory();
    static std::string GetPorchDirectory();
    // Names of the files in the porch whose creatures this world has, each once more for every load
    // since. After the first the backup may still need the file, and at the second it goes. Its
    // name stays until neither the world nor its backup would take another file for it.
    std::vector<std::string> porchImports;
    // The moniker is empty when only a copy of the creature came in.
    void AddPorchImport(const std::string& file, const std::string& moniker);
    // The creature has left, perhaps again. Of the two files, only the new one may come back then.
    void MarkDeparted(const std::string& moniker);

    // ---- Looks ----------------------------------------------------------------------------------

    // Tint 0 to 255; other numbers stand for the nearest. It changes nothing until it is set.
    TintManager& GetTint(std::int32_t number);
    std::vector<TintManager> tints;
    std::vector<FullscreenShaderEffect> shaderEffects;
    bool shaderEffectsChanged = true;  // the cameras have not taken them over yet

private:
    // What the cameras ask.
    std::optional<std::vector<ShaderCall>> TakeChangedShaders() override;
    int GetNudgeBorder(char side) override;
    Vector2 GetCentre(const AgentHandle& agent) override;
    const EntityImage* GetMainImage(const AgentHandle& agent) override;
    void PlaceFloatingAgents() override;
    void KeepFloatingAgentsInPlace() override;
    std::optional<Vector2> GetPointerPosition() override;
    void DropCarried() override;
    void LetGoOfPictures(const Gallery& gallery) override;
    void FindPicturesAgain(Gallery& gallery) override;

    std::string GetRoomMusic(Vector2 point) const;
    std::string ChooseMusic() const;
    void MakeFirstPlace();
    void ReadArchive(const std::string& file, bool readVersion59As60);
    void BeginWithoutArchive();
    void FinishLoading();
    template <class Record>
    void Describe(Record& record);
    template <class Record>
    void DescribeLooks(Record& record);
    template <class Record>
    void DescribeTints(Record& record);
    template <class Record>
    void DescribeGameVariables(Record& record);
    template <class Record>
    void DescribeMessages(Record& record);
    template <class Record>
    void DescribeFiles(Record& record);
    void WriteModules(VivarionsArchive& archive) const;
    static void ReadModules(VivarionsArchive& archive);
    std::vector<std::string> FindNewBootstrapFolders() const;
    void InstallBootstrapFolders(const std::vector<std::string>& fresh);
    void StartSaving(const std::shared_ptr<ArchiveContent>& content);
    bool GiveUpSave();
    void RestoreFromBasement();
    void MoveToAttic();
    void ImportFromPorch();

    void Deliver(const WorldMessage& message);

    static inline World* current = nullptr;

    // The order in which the engine got the shaders over the whole screen.
    struct ShaderPlace {
        std::int32_t plane;
        std::int32_t agent;
        const ShaderCall* call;
        auto operator<=>(const ShaderPlace&) const = default;
    };
    std::vector<ShaderPlace> shaderPlaces;

    std::unique_ptr<Map> map;
    std::unique_ptr<Scriptorium> scriptorium;
    std::string name;
    bool loaded = false;
    bool reading = false;
    // What the next save does with the archive in whose place it comes: the one that was loaded
    // becomes the backup, and one that nobody could read gets a name of its own. Empty once that is
    // done.
    std::string keepReplacedAs;
    std::future<void> saving;
    std::int32_t pixelFormat = 0;
    std::uint32_t tick = 0;
    GameVariables gameVariables;
    HistoryStore histories;
    AgentHandle selectedCreature;
    std::deque<WorldMessage> messages;
    std::multimap<std::uint32_t, WorldMessage> delayedMessages;  // by the tick when they are due
    std::vector<std::string> bootstrapFoldersRun;
    std::vector<FilePath> filesGivenUp;
    std::vector<FilePath> filesForAttic;
    std::vector<FilePath> filesCreated;
    std::map<std::string, std::string> cameSinceLoad;  // files in the porch, by moniker
    std::set<std::string> leftSinceLoad;               // monikers, without those who came since
    std::vector<FilePath> filesToFlush;                // by the next save
    std::size_t filesInSave = 0;  // those of them that the running save flushes
};
