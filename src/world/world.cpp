#include "world/world.h"

#include <algorithm>
#include <utility>

#include "agents/agent_manager.h"
#include "agents/pointer_agent.h"
#include "agents/script_event.h"
#include "display/camera.h"
#include "display/display_engine.h"
#include "foundation/archive.h"
#include "foundation/catalogue.h"
#include "foundation/debug_aids.h"
#include "foundation/directory_manager.h"
#include "foundation/player_choices.h"
#include "heredity/moniker.h"
#include "map/map.h"
#include "script/scriptorium.h"
#include "sound/midi_music.h"
#include "sound/music/music_manager.h"
#include "sound/sound_manager.h"
#include "world/modules.h"

GameVariables engineVariables;

World::World() : map(std::make_unique<Map>()), scriptorium(std::make_unique<Scriptorium>()) {
    current = this;
    Map::SetCurrent(map.get());
    Scriptorium::SetCurrent(scriptorium.get());
    CameraWorld::Show(this);
}

World::~World() {
    for (ModuleInterface* module : ModuleRegistry::Instance().GetModules())
        module->WorldClosing();
    AgentManager::Instance().EndWorld();
    if (current != this) return;
    current = nullptr;
    Map::SetCurrent(nullptr);
    Scriptorium::SetCurrent(nullptr);
    DirectoryManager::SetCurrentWorld("");
    CameraWorld::Show(nullptr);
}

void World::Init() {
    DisplayEngine& engine = DisplayEngine::Instance();
    engine.screenTint = {};
    pixelFormat = engine.GetPixelFormat();

    const struct {
        const char* name;
        VEXOVar value;
    } defaults[] = {
        {"engine_debug_keys", VEXOVar(1)},
        {"engine_full_screen_toggle", VEXOVar(1)},
        {"engine_dumb_vivarions", VEXOVar(0)},
        {"engine_zlib_compression", VEXOVar(6)},
        {"engine_multiple_birth_first_chance", VEXOVar(0.0f)},
        {"engine_multiple_birth_subsequent_chance", VEXOVar(0.0f)},
        {"engine_multiple_birth_maximum", VEXOVar(1)},
        {"engine_multiple_birth_identical_chance", VEXOVar(0.5f)},
        {"engine_synchronous_learning", VEXOVar(0)},
        {"engine_metabolic_fairness", VEXOVar(0)},
        {"engine_chattiness_chance", VEXOVar(0.14f)},
        {"engine_distance_before_port_line_warns", VEXOVar(600.0f)},
        {"engine_distance_before_port_line_snaps", VEXOVar(800.0f)},
    };
    for (const auto& entry : defaults)
        gameVariables[entry.name] = entry.value;

    uniqueIdentifier =
        Catalogue::Instance().Get("World Friendly Name", 0) + "-" + GenerateMonikerCode("", "");
    MakeFirstPlace();
    PointerAgentHandle = AgentManager::Instance().CreatePointer();
}

// Somewhere to stand before scripts have built anything.
void World::MakeFirstPlace() {
    constexpr float size = 8000;
    if (map->GetWidth() < size && map->GetHeight() < size)
        map->SetSize(size, size, map->GetCellSize());
    const int place = map->AddMetaRoom(0, 0, 800, 600, Camera::GetDefaultBackground());
    map->AddRoom(place, 0, 200, 0, 0, 100, 300);
    const int upperRight = map->AddRoom(place, 200, 400, 0, 0, 300, 200);
    map->AddRoom(place, 0, 200, 100, 300, 500, 500);
    const int lowerRight = map->AddRoom(place, 200, 400, 300, 200, 500, 500);
    map->SetDoorPermeability(upperRight, lowerRight, 0);
    map->SetCurrentMetaRoom(place);
    map->SetSize(map->GetWidth(), map->GetHeight(), 200);
}

VEXOVar& World::GetGameVar(const std::string& name) {
    if (name.empty()) throw BasicException("Empty string GAME variables not allowed");
    const auto [variable, isNew] = gameVariables.try_emplace(name);
    // To look at it must not change the music.
    if (isNew && name == "engine_music_mood")
        variable->second = VEXOVar(MusicManager::GetMoodTracking());
    return variable->second;
}

const VEXOVar& World::GetGameNumber(const std::string& name) {
    const VEXOVar& value = GetGameVar(name);
    return value.IsNumber() ? value : VEXOVar::NoParameter;
}

std::int32_t World::GetMetabolicFairness() const {
    const auto found = gameVariables.find("engine_metabolic_fairness");
    return found == gameVariables.end() || !found->second.IsNumber() ? 0
                                                                     : found->second.GetInteger();
}

void World::ReadEngineGameVars() {
    const auto number = [this](const char* name) { return GetGameNumber(name).GetInteger(); };
    const std::int32_t day = number("engine_LengthOfDayInMinutes");
    if (day != 0) calendar.minutesPerDay = day;
    const std::int32_t season = number("engine_LengthOfSeasonInDays");
    if (season != 0) calendar.daysPerSeason = season;
    const std::int32_t seasons = number("engine_NumberOfSeasons");
    if (seasons != 0) {
        calendar.seasonsPerYear = seasons;
        if (day != 0 && season != 0)
            calendar.daysPerYear = std::int32_t(std::uint32_t(seasons) * std::uint32_t(season));
    }

    const bool carries = number("engine_pointerCanCarryObjectsBetweenMetaRooms") != 0;
    if (PointerAgentHandle.IsPointerAgent())
        PointerAgentHandle.GetPointerAgentReference().canCarryBetweenMetaRooms = carries;

    const VEXOVar& ownPassword = GetGameVar("engine_password");
    if (ownPassword.GetKind() == VEXOVar::Kind::String) password = ownPassword.GetString();
    if (passwordOfNextWorld) password = *std::exchange(passwordOfNextWorld, std::nullopt);

    // Copies for those who look at them often
    const VEXOVar& plane = GetGameVar("engine_plane_for_lines");
    constexpr std::int32_t usualPlane = 9998;
    if (plane.GetKind() == VEXOVar::Kind::Integer)
        debugAids.mapLinePlane = plane.GetInteger() == 0 ? usualPlane : plane.GetInteger();
    playerChoices.soundsAtMaximumLevel = number("engine_playAllSoundsAtMaximumLevel") != 0;
    playerChoices.midiMusic = number("engine_usemidimusicsystem") != 0;
    if (SoundManager::effects) MidiMusic::SetMuted(number("engine_mute") == 1);
    debugAids.skeletonDoubleSpeed = number("engine_SkeletonUpdateDoubleSpeed") != 0;
    const auto takeFloat = [this](const char* variable, float& target) {
        const VEXOVar& value = GetGameVar(variable);
        if (value.GetKind() == VEXOVar::Kind::Float) target = value.GetFloat();
    };
    takeFloat("engine_distance_before_port_line_warns", playerChoices.wireWarnDistance);
    takeFloat("engine_distance_before_port_line_snaps", playerChoices.wireSnapDistance);

    // A level that zlib doesn't know would make every later save fail.
    VivarionsArchive::SetCompressionLevel(std::clamp(number("engine_zlib_compression"), 0, 9));
}

void World::SetSelectedCreature(const AgentHandle& creature) {
    const AgentHandle previous = std::exchange(selectedCreature, creature);
    AgentManager::Instance().QueueGlobalEvent(ScriptEvent::selectedCreatureChanged, VEXOVar(),
                                              VEXOVar(selectedCreature), VEXOVar(previous));
}

TintManager& World::GetTint(std::int32_t number) {
    const auto index = static_cast<std::size_t>(std::clamp(number, 0, 255));
    if (tints.size() <= index) tints.resize(index + 1);
    return tints[index];
}
