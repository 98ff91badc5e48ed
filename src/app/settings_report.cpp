/*
 * Prints a table of settings to the debug output, each with its current value beside the classic
 * one. The helpers turn a flag, a number or a text into a string, and Row pads it into columns.
 * The report changes nothing: values are read afresh on each call, and the hint at the end names
 * the user's settings file.
 */
#include "app/app.h"
#include "app/key_settings.h"
#include "foundation/configurator.h"
#include "foundation/log.h"
#include "foundation/player_settings.h"
#include "foundation/this_game.h"

namespace {

void Row(const char* name, const std::string& current, const char* classic) {
    DebugPrint("  %-30s %-15s %-15s\n", name, current.c_str(), classic);
}

// The name is both the key looked up and the label printed, so a misspelt one would show under its
// wrong name.
void FlagRow(const char* name, const char* classic) {
    Row(name, IsSettingOn(name) ? "1" : "0", classic);
}

void IntegerRow(const char* name, const char* classic) {
    Row(name, std::to_string(ReadIntegerSetting(name)), classic);
}

std::string DialectName() {
    // There is no default case: a value outside these three falls through to the text below, so 7
    // gives "Unknown (Dialect 7)".
    switch (thisGame.dialect) {
        case Dialect::Standard:
            return "Standard (Orvanel / Quayholm)";
        case Dialect::Village:
            return "Village (Brindlewick, Fenmarrow, Tumblecove)";
        case Dialect::DirectDisplay:
            return "Direct Display (Glimmerkin)";
    }
    return "Unknown (Dialect " + std::to_string(static_cast<int>(thisGame.dialect)) + ")";
}

}  // namespace

// Tells authors in which points this game behaves otherwise than the first engine did.
void App::WriteSettingsReport() {
    const Configurator& user = Configurator::User();
    DebugPrint("\n          Ferrolan Edition %s Configuration\n", GetEditionVersion().c_str());
    DebugPrint("          =================================\n");
    DebugPrint("\n  Active dialect: %s\n\n", DialectName().c_str());
    Row("Setting", "Current", "Classic");
    Row("-------", "-------", "-------");
    FlagRow("WASDScrolling", "N/A");
    FlagRow("WindowedEdgeScrolling", "N/A");
    // Key settings come from their own list, so one added there gets its row without a change
    // here.
    for (const KeySetting* setting : keySettings.All())
        Row(setting->name, setting->GetText(), "N/A");
    FlagRow("ScreenTransitions", "1");
    IntegerRow("ClassicCAEmission", "1");
    IntegerRow("CompatibleSaves", "1");
    IntegerRow("CompatibleExports", "1");
    IntegerRow("UseOffsetChemicalMutations", "0");
    IntegerRow("PreventCrossSpeciesAppearanceMutations", "0");
    IntegerRow("PreventGorf", "0");
    IntegerRow("PreventVariantMutations", "0");
    IntegerRow("ItOverrideScripts", "0");
    IntegerRow("ReplaceUpdatedAssets", "0");
    IntegerRow("InitialVolume", "N/A");
    IntegerRow("MusicMoodTracking", "3");
    // Goes round Row because %g keeps the number short: 0.5 prints as "0.5", where std::to_string
    // would give "0.500000".
    DebugPrint("  %-30s %-15g %-15s\n", "OffScreenSounds",
               double(ReadFloatSetting("OffScreenSounds")), "0");
    IntegerRow("ZoomSounds", "N/A");
    IntegerRow("ResumeSounds", "0");
    const std::string resolution = user.GetString("FullscreenResolution");
    Row("FullscreenResolution", resolution.empty() ? "(native)" : resolution, "N/A");
    // Any number but 0 is shown as 1.
    Row("SplitDirectory", ReadIntegerSetting("SplitDirectory") != 0 ? "1" : "(auto)", "1");
    DebugPrint("\n  To change: Edit the file: %s\n", user.GetFileName().c_str());
    DebugPrint("  Example:   ClassicCAEmission 1\n\n");
    Row("Variable", "QV Default", "Classic");
    Row("--------", "----------", "-------");
    // Both values are fixed text. The game variable itself isn't read, so this row stays the same
    // after a setv.
    Row("engine_chattiness_chance", "0.14", "~0.71");
    DebugPrint("\n  To change: setv game \"variable_name\" value\n");
    DebugPrint("  Example:   setv game \"engine_chattiness_chance\" 0.71\n");
    DebugPrint("\n");
}
