#include <fstream>
#include <sstream>

#include "foundation/file_path.h"
#include "foundation/strings.h"
#include "platform/paths.h"
#include "platform/system_files.h"
#include "pray/install/dependency_scan.h"
#include "script/handlers/handlers.h"
#include "script/handlers/journal.h"
#include "script/vexo_machine.h"
#include "world/world.h"

std::string GetJournalFolder(std::int32_t selector) {
    std::string folder;
    if (selector != 0 && selector != 2) {
        return DirectoryManager::GetHome(DirectoryKind::Journal);
    }
    std::string world;  // the current one
    if (selector == 2) {
        const VEXOVar& other = World::Current()->GetGameVar("engine_other_world");
        if (other.GetKind() == VEXOVar::Kind::String) world = other.GetString();
        // Such a world would lie outside the folder of worlds.
        if (!world.empty() && !IsPlainName(world)) return {};
    }
    DirectoryManager::GetWorldDirectoryFor(DirectoryKind::Journal, folder, true, world);
    return folder;
}

namespace {

// A name that can't leave its folder.
std::string FetchSafeName(VEXOMachine& machine) {
    std::string name = machine.FetchString();
    MakeSafeFileName(name);
    return name;
}

// Empty when there is no such journal: the name alone would be a file of the working folder.
std::string JournalPath(std::int32_t selector, const std::string& name) {
    const std::string folder = GetJournalFolder(selector);
    return folder.empty() ? folder : folder + name;
}

}  // namespace

HELP(GeneralHandlers, Command_FILE_OOPE) =
    "Opens a file for writing and makes it the output stream: @#OUTS@, @#OUTV@ and the like write "
    "to it until @#FILE OCLO@ or the end of the script.  Set append to 1 to add to the end of an "
    "existing file, or to 0 to replace it.<p>Directory is 0 for the journal of the current world, "
    "1 for the journal of the game, and 2 for the journal of the world named by the @#GAME@ "
    "variable @#engine_other_world@.  Characters that file names can't have become underscores, so "
    "a name can't leave the journal.";
void GeneralHandlers::Command_FILE_OOPE(VEXOMachine& machine) {
    const std::int32_t selector = machine.FetchInteger();
    const std::string name = FetchSafeName(machine);
    const bool append = machine.FetchInteger() == 1;
    const std::string path = ResolvePath(JournalPath(selector, name));
    machine.SetOutput(nullptr);  // it may be the same file, which would get the rest of it later
    machine.SetOwnedOutput(std::make_unique<std::ofstream>(
        OpenOutput(path, append ? std::ios::app : std::ios::trunc)));
}

HELP(GeneralHandlers, Command_FILE_OCLO) =
    "Closes the file that @#FILE OOPE@ opened.  The script has no output stream after it.";
void GeneralHandlers::Command_FILE_OCLO(VEXOMachine& machine) {
    machine.SetOutput(nullptr);
}

HELP(GeneralHandlers, Command_FILE_OFLU) =
    "Writes to the disk at once what was put out so far, to a file or to whoever runs the script.";
void GeneralHandlers::Command_FILE_OFLU(VEXOMachine& machine) {
    machine.RequireOutput().flush();
}

HELP(GeneralHandlers, Command_FILE_IOPE) =
    "Opens a file for reading and makes it the input stream of @#INNL@, @#INNI@ and @#INNF@, until "
    "@#FILE ICLO@ or the end of the script.  @#INOK@ tells whether the file could be opened.  "
    "Directory and name are as for @#FILE OOPE@, with @#engine_other_world@ for directory 2.";
void GeneralHandlers::Command_FILE_IOPE(VEXOMachine& machine) {
    const std::int32_t selector = machine.FetchInteger();
    const std::string path = JournalPath(selector, FetchSafeName(machine));
    machine.SetOwnedInput(std::make_unique<std::ifstream>(OpenInput(ResolvePath(path))));
}

HELP(GeneralHandlers, Command_FILE_ICLO) =
    "Closes the file that @#FILE IOPE@ opened, or the list that @#FILE GLOB@ made.";
void GeneralHandlers::Command_FILE_ICLO(VEXOMachine& machine) {
    machine.SetOwnedInput(nullptr);
}

HELP(GeneralHandlers, Command_FILE_JDEL) =
    "Deletes a file at once.  Directory is 0 for the journal of the current world and 1 for the "
    "journal of the game.  Nothing happens when there is no such file.";
void GeneralHandlers::Command_FILE_JDEL(VEXOMachine& machine) {
    const std::int32_t selector = machine.FetchInteger();
    const std::string name = FetchSafeName(machine);
    DeleteOneFile(JournalPath(selector == 0 ? 0 : 1, name));
}

HELP(GeneralHandlers, Command_FILE_GLOB) =
    "Lists the files and folders whose names match filespec, in which * stands for any characters "
    "and ? for one, as in \"*.txt\".  It may name a folder inside the journal.  The list becomes "
    "the input stream: the first line is the number of names, then each follows on a line of its "
    "own with its whole path.  Read it with @#INNL@.  Directory is 0 for the journal of the "
    "current world and 1 for the journal of the game.";
void GeneralHandlers::Command_FILE_GLOB(VEXOMachine& machine) {
    const std::int32_t selector = machine.FetchInteger();
    const std::string specification = machine.FetchString();
    // Scripts look for the last "\" to take a name off its path.
    std::string pattern = JournalPath(selector == 0 ? 0 : 1, specification);
    std::replace(pattern.begin(), pattern.end(), '/', '\\');
    const std::size_t nameStart = pattern.find_last_of('\\') + 1;
    const std::string folder = pattern.substr(0, nameStart);

    std::vector<FolderEntry> entries;
    if (!pattern.empty() && IsInnerName(specification)) {
        for (const char* name : {".", ".."}) {
            if (MatchesPattern(name, pattern.substr(nameStart))) entries.push_back({name, true});
        }
        if (!ListFolder(folder, pattern.substr(nameStart), entries)) entries.clear();
    }
    std::string list = std::to_string(entries.size()) + "\n";
    for (const FolderEntry& entry : entries)
        list += folder + entry.name + "\n";
    machine.SetOwnedInput(std::make_unique<std::istringstream>(list));
}

HELP(GeneralHandlers, Command_FILE_EXEC) =
    "Does nothing.  It once started other programs, which scripts may not do.";
void GeneralHandlers::Command_FILE_EXEC(VEXOMachine& machine) {
    machine.FetchInteger();
    machine.FetchString();
}

HELP(GeneralHandlers, IntegerRV_FILE_EXST) =
    "Returns 1 if a file of the game exists, else 0.  Category tells where to look:<br>1 - "
    "sounds<br>2 - images<br>3 - genetics<br>4 - body data<br>5 - overlay data<br>6 - "
    "backgrounds<br>7 - catalogue<br>10 - exported creatures<br>11 - agents<br>12 - shaders<p>The "
    "folders of auxiliary games count as well.";
std::int32_t GeneralHandlers::IntegerRV_FILE_EXST(VEXOMachine& machine) {
    const std::int32_t category = machine.FetchInteger();
    const std::string name = FetchSafeName(machine);
    const std::int32_t kind = DependencyCategoryToDirectory(category);
    return kind >= 0 && FilePath(name, kind).Exists();
}
