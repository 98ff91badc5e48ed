#include <algorithm>

#include "foundation/catalogue.h"
#include "foundation/directory_manager.h"
#include "foundation/player_settings.h"
#include "foundation/strings.h"
#include "foundation/this_game.h"
#include "heredity/history.h"
#include "pray/export/creature_export.h"
#include "pray/export/creature_import.h"
#include "pray/pray_manager.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"
#include "world/world.h"

namespace {

// Older engines read the classic form, which leaves out what only this one knows.
bool NeedsExtendedForm(const Creature& creature) {
    return ReadIntegerSetting("CompatibleExports") == 0 &&
           (creature.NeedsExtendedExport() || thisGame.dialect != Dialect::Standard);
}

// After the creature's name and moniker. A dash would stand before a language.
std::string MakeExportName(const Creature& creature, bool extended) {
    const std::string moniker = creature.GetMoniker();
    std::string name = World::Current()->GetHistories().GetCreatureHistory(moniker).name;
    constexpr std::size_t longest = 60;  // no disk takes names of any length
    name.resize(std::min(name.size(), longest));
    if (!name.empty()) name += '_';
    name += moniker;
    const Catalogue& catalogue = Catalogue::Instance();
    if (catalogue.FindTag("export_extra_extension"))
        name += catalogue.Get("export_extra_extension", 0);
    name += extended ? ".qvcreature" : ".creature";
    std::replace(name.begin(), name.end(), '-', '_');
    MakeSafeFileName(name);
    return name;
}

std::int32_t Export(VEXOMachine& machine, bool classic) {
    CreatureExport order;
    order.type = machine.FetchString();
    Creature& creature = RequireCreatureTarg(machine);
    order.extended = !classic && NeedsExtendedForm(creature);
    order.path = DirectoryManager::GetHome(DirectoryKind::ExportedCreatures) +
                 MakeExportName(creature, order.extended);
    order.byItself = machine.GetOwner() == machine.GetTarg();
    ExportResult result;
    try {
        result = ExportCreature(creature, order);
    } catch (const BasicException& error) {
        VEXOMachine::ThrowRunErrorFromException(error);
    }
    PrayManager::Instance().RescanFolders();
    return static_cast<std::int32_t>(result);
}

}  // namespace

HELP(PrayHandlers, IntegerRV_PRAY_EXPO) =
    "Exports the target creature: it leaves the world for a file of its own, with its genome, "
    "history and photographs, and an unborn child.  @#PRAY IMPO@ brings it back, also in another "
    "game.  The resource is called by the creature's moniker and is of the type chunk_type, which "
    "is \"EXPC\" when it is empty and has four letters: shorter ones are repeated, as \"ABAB\" "
    "for \"AB\".  With any other type, a dot and the type stand behind the moniker.<p>Returns 0 "
    "when the creature has left, and 1 when it is on the disk already.  Then, and when the file "
    "can't be written, it stays.  A creature that exports itself goes when its "
    "script ends.<p>The file says what scripts may want to know before the creature comes in: see "
    "@#PRAY AGTI@.  It also holds the creature's named variables (see @#NAME@) that begin with "
    "\"Pray Extra \".";
std::int32_t PrayHandlers::IntegerRV_PRAY_EXPO(VEXOMachine& machine) {
    return Export(machine, false);
}

HELP(PrayHandlers, IntegerRV_PRAY_EXPV) =
    "Like @#PRAY EXPO@, but writes the file so that older engines can read it.  What they don't "
    "know is lost: lists in variables, for example.";
std::int32_t PrayHandlers::IntegerRV_PRAY_EXPV(VEXOMachine& machine) {
    return Export(machine, true);
}

HELP(PrayHandlers, IntegerRV_PRAY_IMPO) =
    "Imports an exported creature, which becomes @#TARG@.  It has no place yet: move it to one, "
    "with @#MVFT@ for example.  Its scripts have ended: wake it with @#ASLP@ 0 if it may have been "
    "asleep.  When actually_do_it isn't 1, this only tells what would happen.<br>0 - it comes "
    "in<br>1 - it comes in as a clone with a moniker of its own, since the one that left is here "
    "already, or has died here<br>2 - there is no such creature<br>4 - its file is damaged or "
    "can't be read<p>With 1 for keep_file the file stays where it is.  Otherwise it goes with the "
    "creature; it comes back if the world isn't saved after that.";
std::int32_t PrayHandlers::IntegerRV_PRAY_IMPO(VEXOMachine& machine) {
    const std::string chunk = machine.FetchString();
    const bool perform = machine.FetchInteger() == 1;
    const bool keepFile = machine.FetchInteger() == 1;
    AgentHandle creature;
    const ImportResult result =
        perform ? ImportCreature(chunk, keepFile, creature) : TestCreatureImport(chunk);
    machine.SetTarg(creature);
    if (creature.IsValid()) creature.GetAgentReference().StopAllScripts();
    return static_cast<std::int32_t>(result);
}
