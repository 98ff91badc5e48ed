#include <algorithm>

#include "foundation/directory_manager.h"
#include "foundation/strings.h"
#include "pray/pray_builder.h"
#include "pray/pray_manager.h"
#include "pray/string_int_group.h"
#include "script/handlers/handlers.h"
#include "script/handlers/journal.h"
#include "script/operands.h"

namespace {

PrayManager& Files() {
    return PrayManager::Instance();
}

PrayChunkData GetChunk(const std::string& name) {
    try {
        return Files().GetChunk(name);
    } catch (const PrayException& error) {
        VEXOMachine::ThrowRunErrorFromException(error);
    }
}

// A step from one name of a type to the next or the one before it. What follows the last name, or
// comes before the first, depends on the command. A name that isn't there leads to where a walk
// begins.
enum class Turn { around, ends };

void Walk(VEXOMachine& machine, bool forwards, Turn turn, std::string& result) {
    const std::string type = machine.FetchString();
    const std::string known = machine.FetchString();
    const std::vector<std::string>& names = Files().ListChunksOfType(type);
    result.clear();
    if (names.empty()) return;
    const std::string& beginning = forwards ? names.front() : names.back();
    const std::string& end = forwards ? names.back() : names.front();
    const auto found = std::lower_bound(names.begin(), names.end(), known);
    if (found == names.end() || *found != known) {
        result = beginning;
    } else if (known != end) {
        result = forwards ? *std::next(found) : *std::prev(found);
    } else if (turn == Turn::around) {
        result = beginning;
    }
}

}  // namespace

// ---- All files ----------------------------------------------------------------------------------

HELP(PrayHandlers, Command_PRAY_REFR) =
    "Looks again which files are in the folders of agents and exported creatures.  Use it when "
    "files may have come or gone while the game runs.  It costs next to nothing when none have.";
void PrayHandlers::Command_PRAY_REFR(VEXOMachine&) {
    Files().RescanFolders();
}

HELP(PrayHandlers, Command_PRAY_GARB) =
    "This command clears the manager's cached resource data. Execute this after a lot of "
    "resource accesses (E.g. installing an agent) to clean up the memory used during the "
    "process. If you don't do this, excess memory can be held for a while, If the parameter is "
    "zero (the most usual) then the manager will only forget resources which are not in use at "
    "the moment. If force is non-zero, then the manager will forget all the previously loaded "
    "resources. As the resources currently in use go out of scope, they are automatically "
    "garbage collected.";
void PrayHandlers::Command_PRAY_GARB(VEXOMachine& machine) {
    Files().PurgeCache(machine.FetchInteger() != 0);
}

// ---- Which resources there are ------------------------------------------------------------------

HELP(PrayHandlers, IntegerRV_PRAY_COUN) =
    "Returns how many resources there are of a type, which has four characters.  Exported "
    "creatures are of type \"EXPC\".";
std::int32_t PrayHandlers::IntegerRV_PRAY_COUN(VEXOMachine& machine) {
    return static_cast<std::int32_t>(Files().ListChunksOfType(machine.FetchString()).size());
}

HELP(PrayHandlers, StringRV_PRAY_NEXT) =
    "Returns the name of the resource that follows last_known among those of a type, and the first "
    "one after the last.  It also returns the first one when there is no last_known.  Empty when "
    "there are none of that type.  See also @#PRAY FORE@, which ends with the last.";
void PrayHandlers::StringRV_PRAY_NEXT(VEXOMachine& machine, std::string& result) {
    Walk(machine, true, Turn::around, result);
}

HELP(PrayHandlers, StringRV_PRAY_PREV) =
    "Like @#PRAY NEXT@, but goes backwards: returns the resource before last_known, and the last "
    "one before the first.  See also @#PRAY BACK@, which ends with the first.";
void PrayHandlers::StringRV_PRAY_PREV(VEXOMachine& machine, std::string& result) {
    Walk(machine, false, Turn::around, result);
}

HELP(PrayHandlers, StringRV_PRAY_FORE) =
    "Like @#PRAY NEXT@, but returns an empty string after the last resource.";
void PrayHandlers::StringRV_PRAY_FORE(VEXOMachine& machine, std::string& result) {
    Walk(machine, true, Turn::ends, result);
}

HELP(PrayHandlers, StringRV_PRAY_BACK) =
    "Like @#PRAY PREV@, but returns an empty string before the first resource.";
void PrayHandlers::StringRV_PRAY_BACK(VEXOMachine& machine, std::string& result) {
    Walk(machine, false, Turn::ends, result);
}

HELP(PrayHandlers, IntegerRV_PRAY_TEST) =
    "This checks for the existence of a chunk, returning zero if it is not found, and a value "
    "from 1-3 indicating the cost to load if it is.<br>Return values are currently defined "
    "as:<br>0 - Chunk not available at this time<br>1 - Chunk Available, Cached and ready for "
    "use<br>2 - Chunk available, on disk uncompressed and fine for loading<br>3 - Chunk "
    "available, on disk compressed and ready for loading. <p>Thus the return value could be "
    "thought of as the cost of loading, where 1 is no cost, and 3 is high cost.";
std::int32_t PrayHandlers::IntegerRV_PRAY_TEST(VEXOMachine& machine) {
    return Files().CheckChunk(machine.FetchString());
}

// ---- What a resource says -----------------------------------------------------------------------

HELP(PrayHandlers, IntegerRV_PRAY_SIZE) = "Returns the size of a resource in bytes, unpacked.";
std::int32_t PrayHandlers::IntegerRV_PRAY_SIZE(VEXOMachine& machine) {
    return static_cast<std::int32_t>(GetChunk(machine.FetchString())->size());
}

HELP(PrayHandlers, IntegerRV_PRAY_AGTI) =
    "Returns the number that a resource has under a tag, or default_value when it has none.  An "
    "agent tells so what it needs, and an exported creature its \"Gender\", for example.";
std::int32_t PrayHandlers::IntegerRV_PRAY_AGTI(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    const std::string tag = machine.FetchString();
    const std::int32_t otherwise = machine.FetchInteger();
    const StringIntGroup tags = StringIntGroup::Read(*GetChunk(name));
    const std::int32_t* value = tags.FindInteger(tag);
    return value ? *value : otherwise;
}

HELP(PrayHandlers, StringRV_PRAY_AGTS) =
    "Returns the text that a resource has under a tag, or default_value when it has none.  See "
    "also @#PRAY AGTI@.";
void PrayHandlers::StringRV_PRAY_AGTS(VEXOMachine& machine, std::string& result) {
    const std::string name = machine.FetchString();
    const std::string tag = machine.FetchString();
    const std::string otherwise = machine.FetchString();
    const StringIntGroup tags = StringIntGroup::Read(*GetChunk(name));
    const std::string* value = tags.FindString(tag);
    result = value ? *value : otherwise;
}

// ---- Making and deleting files ------------------------------------------------------------------

HELP(PrayHandlers, IntegerRV_PRAY_MAKE) =
    "Makes a file of resources, which can be given to other players, from a text that says what "
    "goes into it.  The text and the files that it names are in a journal: that of the world when "
    "which_journal_spot is 0, that of the game when it is 1.  The new file goes to the folder of "
    "agents when which_pray_spot is 0, and to that of exported creatures when it is 1; @#PRAY "
    "REFR@ finds it there.  A file of that name gets the resources added.  Returns 0 when all went "
    "well, else 1.  The variable report_destination is set to a report, which tells what is wrong "
    "and in which line.<p>The text begins with a language, as in \"en\".  A group has a type, a "
    "name and any number of tags:<br>group AGNT \"Red ball\"<br>\"Agent Type\" 0<br>\"Script "
    "Count\" 1<br>\"Script 1\" &#64; \"red ball.vxs\"<br>\"Dependency Count\" 1<br>\"Dependency "
    "1\" \"red ball.s16\"<br>\"Dependency Category 1\" 2<p>The sign &#64; stands before a file "
    "whose content becomes the text of the tag.  Other files go in as they are:<br>inline FILE "
    "\"red ball.s16\" \"red ball.s16\"<p>What stands behind # is a comment.  @#PRAY INJT@ brings "
    "such an agent into the world.";
std::int32_t PrayHandlers::IntegerRV_PRAY_MAKE(VEXOMachine& machine) {
    const bool ofWorld = machine.FetchInteger() == 0;
    std::string journalName = machine.FetchString();
    const bool toAgents = machine.FetchInteger() == 0;
    std::string prayName = machine.FetchString();
    const HeldVariable report(machine);
    MakeSafeFileName(journalName);
    MakeSafeFileName(prayName);
    const std::string journal = GetJournalFolder(ofWorld ? 0 : 1);
    if (journal.empty()) VEXOMachine::ThrowRunError(RunError::Other, "Journal Folder not found");
    const std::string& pray = DirectoryManager::GetHome(
        toAgents ? DirectoryKind::Resources : DirectoryKind::ExportedCreatures);
    if (pray.empty())
        VEXOMachine::ThrowRunError(RunError::Other, "Specified Pray Folder not found");
    const PrayBuild build = BuildPrayFile(journal, journal + journalName, pray + prayName);
    report.Get().SetString(build.report);
    return build.succeeded ? 0 : 1;
}

HELP(PrayHandlers, IntegerRV_PRAY_KILL) =
    "Deletes the file that a resource is in, with all other resources in it.  Returns 1 when that "
    "is done, and 0 when there is no such resource or its file can't be deleted.";
std::int32_t PrayHandlers::IntegerRV_PRAY_KILL(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    if (Files().CheckChunk(name) == PrayManager::absent) return 0;
    const std::string file = Files().GetChunkParentFile(name);
    DeleteOneFile(file);
    Files().ForgetIfGone(file);
    return FileExists(file) ? 0 : 1;
}
