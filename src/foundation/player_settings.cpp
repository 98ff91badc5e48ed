/*
 * Holds the table of the player's settings and answers what each one is now. A read begins with
 * the default text from the table, turns it into the wanted type and hands it to the user's
 * Configurator, which may put the player's choice over it. The number readers then drop what lies
 * beyond the caller's limits and go back to the default. Language settings take one step more,
 * through language.cfg, which has the last word. No answer is kept here, so a read goes to the
 * Configurator again each time. Each name that is asked for needs a row in the table.
 */
#include "foundation/player_settings.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <iterator>

#include "foundation/configurator.h"
#include "foundation/numbers.h"

namespace {

// The columns follow the members of PlayerSetting: name, type, default, help. The default is text
// whatever the type says, because the reader that the caller picks does the converting; the
// readers below don't look at the type, so a row marked Integer can still be read as a text. As
// the table is constexpr, it is complete before the constructor of any global runs. PlayerChoices
// counts on that, since its global object reads settings while the program is still starting.
constexpr PlayerSetting settings[] = {
    {"Renderer", "String", "auto",
     "What draws the game.  <b>auto</b> uses the graphics card (through Direct3D 12, "
     "Vulkan or Metal), and SDL's simpler drawing where that fails.  <b>gpu</b> insists on "
     "the card.  <b>sdl</b> always takes the simpler drawing, for old cards and virtual "
     "machines."},
    {"GPURendering", "Integer", "1",
     "For SDL's drawing only: 1 lets it use the graphics card, 0 makes it draw by "
     "software."},
    {"DisplayScale", "Float", "1.0",
     "How much larger everything in the window is drawn: the world is drawn at the "
     "window's size divided by this, and stretched.  8 is the most."},
    {"ScaleMethod", "String", "pixelart",
     "How the world's pictures are smoothed when they aren't drawn at their own size: "
     "<b>nearest</b>, <b>linear</b> or <b>pixelart</b>."},
    {"FullQualityZoom", "Integer", "1",
     "With 1 a zoomed world is drawn at the window's full resolution.  Sprites that "
     "@#SCLE@ has made smaller show all their detail when you zoom in, and large pictures "
     "shimmer less when you zoom out.  0 draws at the lower resolution of the zoom level "
     "and scales that, which is faster and takes less memory.  SDL's drawing always does "
     "the latter."},
    {"Dithering", "Integer", "1",
     "1 keeps the chequered pixels by which the artwork pretends to be see-through, 0 "
     "makes them really see-through where the engine recognises them, which it may not do "
     "everywhere.  NOTE: this may cost a little speed."},
    {"Defringe", "Integer", "0",
     "0 draws 16-bit sprites exactly as they are stored, 1 tries to remove the ragged "
     "black border that some of them have."},
    {"InterfaceScale", "Float", "1.0",
     "How large the interface is drawn, whatever the zoom of the world: 2.0 keeps it "
     "readable on a display of high resolution."},
    {"UserShaders", "Integer", "1",
     "With 1 the shaders that scripts give to agents (@#SHDR@) and to the backgrounds of "
     "metarooms (@#SHDM@) are drawn, with 0 all of them look plain.  SDL's drawing never "
     "uses shaders."},
    {"InterfaceMinimumWidth", "Integer", "0",
     "The interface's layout doesn't get narrower than so many pixels; 0 leaves that to "
     "the engine."},
    {"InterfaceMinimumHeight", "Integer", "0",
     "The interface's layout doesn't get lower than so many pixels; 0 leaves that to the "
     "engine."},
    {"FullScreen", "Integer", "1",
     "Whether the game begins in full screen (1) or in a window (0)."},
    {"FullscreenResolution", "String", "(desktop)",
     "The size in which full screen is drawn, such as \"1920x1080\", with black borders "
     "where the screen has another shape."},
    {"LockResolution", "Integer", "0",
     "With any value but 0 the game keeps the size that it was made for and gets black "
     "borders when the window changes.  This helps games whose scripts count on fixed "
     "places on the screen."},
    {"VSync", "Integer", "1",
     "With any value but 0 pictures wait for the display's refresh.  0 doesn't wait, and "
     "may show torn pictures."},
    {"MaxFPS", "Integer", "0",
     "The most pictures in a second, for drawing and for the camera.  0 is as many as the "
     "display shows; 20, the rate of ticks, looks like the classic engine."},
    {"TextureEvictionTimeout", "Integer", "120",
     "A sprite that hasn't been drawn for so many seconds gives up its room on the "
     "graphics card.  0 keeps it until its file is no longer in use."},
    {"AtlasMaxPages", "Integer", "16",
     "For the graphics card only: how many pages of sprites stay there, each 2048x2048 "
     "pixels or about 16 MiB.  More of them help scenes with many different sprites, fewer "
     "save memory."},
    {"MaxZoomSurfaceMiB", "Integer", "0",
     "The largest picture in MiB that is used while the world is zoomed out; more lets "
     "large windows zoom out further.  0 chooses by the graphics card's memory."},
    {"WarnSoftwareRendering", "Integer", "1",
     "With any value but 0 the game warns at the start when it found no graphics card and "
     "draws by software or with SDL's simpler drawing."},
    {"Icon", "String", "(none)", "The path of a picture for the window's icon."},
    {"RememberWindowGeometry", "Integer", "1",
     "With 1 the window opens where it was, in the size that it had.  0 forgets the "
     "options that begin with WindowGeometry and stops writing them."},
    {"WindowGeometryX", "Integer", "(auto)",
     "Where the inside of the window was: its left edge, in SDL's coordinates."},
    {"WindowGeometryY", "Integer", "(auto)",
     "Where the inside of the window was: its top edge, in SDL's coordinates."},
    {"WindowGeometryWidth", "Integer", "(auto)", "How wide the inside of the window was."},
    {"WindowGeometryHeight", "Integer", "(auto)", "How high the inside of the window was."},
    {"WindowGeometryDisplayName", "String", "(auto)", "The display that the window was on."},
    {"WindowGeometryDisplayX", "Integer", "(auto)",
     "The left edge of that display's usable area, which belongs to WindowGeometryX."},
    {"WindowGeometryDisplayY", "Integer", "(auto)",
     "The top edge of that display's usable area, which belongs to WindowGeometryY."},
    {"WindowGeometryDisplayWidth", "Integer", "(auto)",
     "The width of that display's usable area, which belongs to WindowGeometryWidth."},
    {"WindowGeometryDisplayHeight", "Integer", "(auto)",
     "The height of that display's usable area, which belongs to WindowGeometryHeight."},
    {"AllowBackgroundThrottle", "Integer", "0",
     "Meant to let the operating system slow the game down while its window is hidden, to "
     "save power.  This engine does not use it: the world always goes on at full speed."},
    {"CRT", "Integer", "0",
     "1 makes the picture look like that of an old monitor.  NOTE: this may cost a little "
     "speed."},
    {"CRTScanlines", "Float", "0.22", "For CRT: how dark the gaps between lines are, from 0 to 1."},
    {"CRTMask", "Float", "0.10",
     "For CRT: how much the stripes of colour dim each other, from 0 to 1."},
    {"CRTVignette", "Float", "0.16",
     "For CRT: how much darker the picture gets towards its edges, from 0 to 1."},
    {"CRTGain", "Float", "(auto)",
     "For CRT: how much brightness, from 0 to 1, makes up for the light that the stripes "
     "take away.  It follows from the other options unless you set it."},
    {"FullscreenShaders", "Integer", "1",
     "With 1 the shaders that @#SHDF@ puts over the whole picture are drawn; 0 leaves them "
     "out, while those of @#SHDR@ and @#SHDM@ go on working.  @#UserShaders@ turns off all "
     "of them."},
    {"FullscreenShaderLimit", "Integer", "10",
     "The most shaders of @#SHDF@ in one picture, taken in the order of their planes.  "
     "Raise it if the graphics card can take it."},
    {"WASDScrolling", "Integer", "0",
     "1 scrolls the view with the keys W, A, S and D in place of the arrow keys.  Scripts "
     "see it in the ZIDA variable @#engine_wasd_scrolling@."},
    {"ScrollKeyLeft", "Integer", "(arrows)",
     "The key that scrolls left, as the number that @#KEYD@ and the key scripts use for "
     "it: 65 is A, 37 the left arrow.  ScrollKeyRight, ScrollKeyUp and ScrollKeyDown do "
     "the same for the other directions."},
    {"ScrollKeyRight", "Integer", "(arrows)", "The number of the key that scrolls right."},
    {"ScrollKeyUp", "Integer", "(arrows)", "The number of the key that scrolls up."},
    {"ScrollKeyDown", "Integer", "(arrows)", "The number of the key that scrolls down."},
    {"ZoomKeyIn", "Integer", "(plus)",
     "The number of the key that zooms in while Control is held (Command on macOS).  0 "
     "turns it off and leaves all of its usual keys to scripts."},
    {"ZoomKeyOut", "Integer", "(minus)",
     "The number of the key that zooms out while Control is held; 0 turns it off."},
    {"ZoomKeyReset", "Integer", "(zero)",
     "The number of the key that ends the zoom while Control is held; 0 turns it off."},
    {"SpeedKeyFaster", "Integer", "(page up)",
     "The number of the key that makes the game faster (@#WSPD@) while Control is held "
     "(Control or Command on macOS).  Each press goes one step on through 0.25x, 0.5x, "
     "0.67x, 1x, 1.25x, 2x, 2.5x, 5x and 10x.  0 turns it off and leaves the key to "
     "scripts."},
    {"SpeedKeySlower", "Integer", "(page down)",
     "The number of the key that goes back through the same steps while Control is held; 0 "
     "turns it off."},
    {"SpeedKeyReset", "Integer", "(home)",
     "The number of the key that brings back the normal speed while Control is held; 0 "
     "turns it off."},
    {"WindowedEdgeScrolling", "Integer", "0",
     "1 scrolls the view in a window too when the pointer is at the edge.  Full screen "
     "always does."},
    {"ScreenTransitions", "Integer", "1",
     "With 1 a change of rooms shows the effect that the script asks for in @#META@, "
     "@#BKGD@ or @#TRCK@, with 0 it happens at once."},
    {"ScreenTransitionTime", "Integer", "150",
     "How many milliseconds one half of such an effect takes.  Flip and fade have two "
     "halves."},
    {"DisableSound", "Integer", "0", "1 turns off all sound."},
    {"InitialVolume", "Integer", "100",
     "How loud the game begins, in percent: 50 is half of the full volume."},
    {"MusicMoodTracking", "Integer", "7",
     "What the generated (MNG) music follows.  Add up: 1 the mood of creatures, 2 their "
     "fear, 4 the @#THRT@ of the agents on the screen.  Fear and threat both drive the "
     "music's level of threat, which follows the higher one.  7 is all of them, 3 is mood "
     "and fear as in the classic engine, 0 nothing.  A world can choose for itself with "
     "the GAME variable @#engine_music_mood@."},
    {"OffScreenSounds", "Float", "1.0",
     "How far outside the view agents can be heard, in screens.  Their sounds fade with "
     "the distance and end there.  0.5 is about what Marrowby did, 2 is two screens, and "
     "with 0 you hear only what you see."},
    {"ZoomSounds", "Integer", "2",
     "What zooming does to the sounds of agents.  With 2 zooming out fades them, as if the "
     "camera moved away; at half size they are gone, or at a third when "
     "<b>OffScreenSounds</b> is 2.  With 1 zooming changes nothing.  With 0 you hear what "
     "you see, and what is just outside the zoomed view is faded."},
    {"ResumeSounds", "Integer", "1",
     "With 1 a sound that repeats (@#SNDL@) and comes back into hearing goes on as if it "
     "had been there all the time."},
    {"ClassicCAEmission", "Integer", "0",
     "1 spreads smells and the like from room to room as the classic engine did, where "
     "rooms were visited several times and got more each time.  0 visits each room once."},
    {"CompatibleSaves", "Integer", "0",
     "1 saves worlds so that the classic engine can open them, without what only the "
     "Ferrolan Edition has.  Some worlds can't be saved so, such as those with metarooms "
     "that wrap around.  For creatures see <b>CompatibleExports</b>."},
    {"CompatibleExports", "Integer", "0",
     "With 0 creatures are exported as <b>.creature</b> files, or as <b>.qvcreature</b> "
     "files when they have something that only the Ferrolan Edition knows.  1 always "
     "writes <b>.creature</b> files for the classic engine and leaves those things out.  "
     "@#PRAY EXPV@ does so for one export, and creatures that go through the warp always "
     "travel in the classic form."},
    {"UseOffsetChemicalMutations", "Integer", "1",
     "With 1 a chemical in a gene mutates by an offset from what it was, with 0 as in the "
     "classic engine."},
    {"PreventCrossSpeciesAppearanceMutations", "Integer", "0",
     "With any value but 0 a mutation can't change the species (genus) in the genes for "
     "looks, so that children keep the head, arms, tail and other parts of their own "
     "species.  Genomes that were made to mix species still work."},
    {"PreventGorf", "Integer", "1",
     "With 1 a mutation can't change the name or tissue of a lobe of the brain, nor which "
     "lobes a tract joins.  0 lets it, as the classic engine did, and breaks brains."},
    {"PreventVariantMutations", "Integer", "1",
     "With 1 a gene keeps its variant when it is inherited.  With 0 a mutation can give a "
     "gene a variant, as in the classic engine, which silences it in every creature of "
     "another variant."},
    {"ItOverrideScripts", "Integer", "1",
     "With 1 a creature that acts on an agent runs the agent's script for that action, if "
     "it has one.  With 0 it always runs its own, as in the classic engine."},
    {"ReplaceUpdatedAssets", "Integer", "1",
     "With 1 installing an agent again replaces the files of its older copy.  Most changes "
     "show at once: sprites may get another number of pictures, layout or format, "
     "backgrounds another size, and fonts, the pictures and ATT files of breeds, clothes "
     "and user shaders are read again.  What is in use and can't be changed safely waits "
     "for the next start.  0 leaves files alone that are there already."},
    {"CAComparisonMode", "Integer", "0",
     "For debugging: any value but 0 logs how the classic and the present way of spreading "
     "smells differ.  NOTE: this may go in a later version.  WARNING: it makes the game "
     "slower."},
    {"Port", "Integer", "20001",
     "Meant to be the first TCP port for tools that send scripts to the game; the next "
     "free one would be written to \"~/.vivarionsengine/port\" and to a file \"port\" in "
     "the game's folder.  This engine does not use it and opens no such port: tools reach "
     "it through shared memory."},
    {"PortSecurity", "Integer", "1",
     "Meant to let only tools on the same computer use that port, or with 0 others too.  "
     "This engine does not use it, since it opens no such port."},
    {"Language", "String", "en",
     "The language of the game's texts.  A configuration file for the language, where "
     "there is one, can set it too."},
    {"LanguageCLibrary", "String", "(system)",
     "The locale that the C library uses, in place of the system's."},
    {"FlightRecorderMask", "Integer", "runtime+netparlix",
     "What the log takes down.  Add up: 1 the running of the game (runtime), 16 its end, 32 the "
     "online service (netparlix), 64 its start."},
    {"Default Background", "String", "(per game)",
     "The name of the picture that is shown while the game starts."},
    {"Default Munge", "String", "(per game)",
     "The MNG file of the music that is played while the game starts."},
    {"SplitDirectory", "Integer", "(auto)",
     "1 keeps worlds, creatures, settings and what was installed in a folder of the player's "
     "documents, 0 keeps them with the game.  When it isn't set, they are kept apart if there are "
     "worlds in that folder already.  They always are when the game's folder can't be written.  "
     "Only the user.cfg in the game's own folder counts for this."},
};

// Goes through the rows from the top and takes the first with exactly this name, letter case and
// spaces included: "maxfps" doesn't find MaxFPS. If a name stood in two rows, the readers would
// use the upper one. The result points to a string literal, so it stays valid as long as the
// program runs and nobody has to free it.
const char* DefaultOf(std::string_view name) {
    const auto* const found =
        std::find_if(std::begin(settings), std::end(settings),
                     [name](const PlayerSetting& setting) { return name == setting.name; });
    // A name without a row is a mistake in the calling code and no choice of the player, so there
    // is no fallback for it. Where NDEBUG is defined the assert is gone, and callers have to keep
    // to the table's names by themselves. Renaming a row therefore means changing each place that
    // reads it.
    assert(found != std::end(settings));
    return found->standard;
}

}  // namespace

// The span looks straight at the table: nothing is copied, it can't dangle, and the rows come in
// the order in which they are written above. A new row reaches whoever walks the span without a
// change here.
std::span<const PlayerSetting> GetPlayerSettings() {
    return settings;
}

// A number beyond the limits is dropped for the default and not moved to the nearer limit.
// ZoomSounds, read with 0 to 2, gives 2 for 3 but also for -1. Both limits are themselves allowed.
// The default isn't checked against them, so a caller that sets limits has to see that the table's
// default lies within. Without limits every 32-bit number passes, which is why PlayerChoices
// raises a negative MaxFPS to 0 on its own.
std::int32_t ReadIntegerSetting(std::string_view name, std::int32_t lowest, std::int32_t highest) {
    // Only the number that the text begins with counts: "150" gives 150, while "(auto)" begins
    // with none and gives 0. A caller can't tell that 0 from one that the player wrote.
    const std::int32_t standard = ToInt32(std::string_view(DefaultOf(name)));
    // The value starts as the default, which stands if GetInteger puts nothing in its place. The
    // default is also kept apart, because it is needed again when the value that came in is out of
    // range.
    std::int32_t value = standard;
    Configurator::User().GetInteger(name, value);
    return value >= lowest && value <= highest ? value : standard;
}

// Asks for the setting twice, first as a number and then as a truth value, so that the player can
// write either a number or a word. The name needs a row in the table, as for the other readers.
bool IsSettingOn(std::string_view name) {
    // No limits are given, so in this step any number but 0 means on, be it 2 or -1. If the player
    // has chosen nothing, the default decides: "1" for VSync gives true, "0" for Defringe gives
    // false.
    bool value = ReadIntegerSetting(name) != 0;
    // This comes second because it gets the result so far and may replace it, for a word such as
    // "true". In the opposite order the number reader, which falls back on the default, would
    // overwrite what the word had said.
    Configurator::GetUserBool(name, value);
    return value;
}

// Works like ReadIntegerSetting, but with a lower limit alone. OffScreenSounds, read with 0 as the
// lowest, gives its default of 1.0 for -0.5, while 50 passes. A caller that needs an upper limit,
// such as the 1 that the help names for CRTMask, has to apply it to the result.
float ReadFloatSetting(std::string_view name, float lowest) {
    // The defaults are written with a point, as in "0.22", and are read that way whatever the
    // locale. One in parentheses gives 0 here too, so CRTGain starts from 0 and not from a number
    // that follows from the other options.
    const float standard = ToFloat(DefaultOf(name));
    float value = standard;
    Configurator::GetUserFloat(name, value);
    // NaN already fails the first test, since no number is less than or equal to it. The second is
    // there for positive infinity, which lies above every lower limit and would otherwise reach
    // the callers' arithmetic.
    return value >= lowest && std::isfinite(value) ? value : standard;
}

// Hands the text on without checking what it says: whether a word for ScaleMethod is one that the
// engine knows is for the caller to find out. An empty result is normal for some settings and
// means that the caller has to choose for itself.
std::string ReadTextSetting(std::string_view name) {
    std::string value = DefaultOf(name);
    // This has to come before the player's text is fetched, so that only a default is emptied.
    // FullscreenResolution with "(desktop)" becomes empty and Renderer keeps "auto", while a text
    // from user.cfg that happens to begin with a parenthesis is returned as it is.
    if (value.starts_with('(')) value.clear();
    Configurator::User().Get(name, value);
    return value;
}

// Puts three sources on top of each other, the weakest first: the table, user.cfg and
// language.cfg. With "en" in the table, "de" in user.cfg and "fr" in language.cfg, Language gives
// "fr"; without the entry in language.cfg it gives "de".
std::string ReadLanguageSetting(std::string_view name) {
    // A separate object from the one that User() gives, so the two files can be asked one after
    // the other. It lasts for this call alone, and Read runs at each call, so code that needs the
    // answer often does better to keep it.
    Configurator language;
    language.Read("language.cfg");
    // The order matters: this assigns the whole value, so after the Get below it would wipe out
    // the choice of language.cfg. It also means that a setting needs a row in the table even if
    // only language.cfg ever sets it.
    std::string value = ReadTextSetting(name);
    language.Get(name, value);
    return value;
}

// Gives "en" where neither file names a language, since that default has no parentheses and isn't
// emptied. What a file names is passed on unchecked, so callers must be ready for a language that
// has no texts.
std::string ReadLanguage() {
    return ReadLanguageSetting("Language");
}
