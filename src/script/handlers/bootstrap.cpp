#include <algorithm>

#include "agents/agent_manager.h"
#include "creature/body/body_part_files.h"
#include "foundation/error_message.h"
#include "foundation/file_path.h"
#include "foundation/picture_formats.h"
#include "foundation/strings.h"
#include "images/picture_names.h"
#include "images/shared_gallery.h"
#include "map/map.h"
#include "script/handlers/handlers.h"
#include "script/scriptorium.h"
#include "script/vexo_machine.h"
#include "script/vxs_installer.h"

namespace {

void EmptyWorld() {
    AgentManager::Instance().KillAllAgents();
    Map::Current()->Reset();
    PointerAgentHandle = AgentManager::Instance().CreatePointer();
}

// Looks in the folders of every bootstrap directory, but not in the directories themselves.
std::string FindBootstrapFile(const std::string& name) {
    for (std::int32_t set = 0; set < DirectoryManager::GetSetCount(DirectoryKind::Bootstrap);
         ++set) {
        const std::string directory =
            DirectoryManager::GetDirectory(DirectoryKind::Bootstrap, set, false);
        std::vector<std::string> folders;
        FileList::GatherSorted(directory, folders);
        for (const std::string& folder : folders) {
            std::vector<std::string> files;
            FileList::Gather(directory + folder, files, "*");
            for (const std::string& file : files) {
                if (EqualsIgnoringCase(file, name)) return directory + folder + "/" + file;
            }
        }
    }
    return {};
}

}  // namespace

HELP(GeneralHandlers, Command_BOOT) =
    "Installs more of the game: the folders 1, 2, 4, 8 and so on inside the bootstrap directory's "
    "folder \"Subboot\" with the subboot_number, for example \"Subboot 1\".  Folder_number_sum is "
    "the sum of the wanted ones, which are installed from the lowest to the highest.  Set "
    "clear_world to 1 to kill all agents and remove the map first, or to 0 to leave them alone.";
void GeneralHandlers::Command_BOOT(VEXOMachine& machine) {
    const std::int32_t subboot = machine.FetchInteger();
    const std::int32_t folders = machine.FetchInteger();
    if (machine.FetchInteger() != 0) EmptyWorld();
    const std::string base = DirectoryManager::GetHome(DirectoryKind::Bootstrap) + "Subboot " +
                             std::to_string(subboot) + "/";
    VxsInstaller installer(*Scriptorium::Current());
    for (std::int64_t bit = 1; bit <= folders; bit *= 2) {
        if (folders & bit) installer.InstallFolder(base + std::to_string(bit) + "/", false);
    }
}

HELP(GeneralHandlers, Command_JECT) =
    "Injects a VXS file from the bootstrap directory.  The file is searched for (case "
    "insensitively) in all bootstrap subdirectories.  You must specify the file extension (it "
    "doesn't have to be .vxs).  Flags is a combination of what you want to inject:<p>1 - Remove "
    "sctipt<br>2 - Event scripts<br>4 - Install script<p>The scripts (if present) are injected "
    "in that order.  So, setting flags to 7 will fully uninstall and reinstall the vxs file.  "
    "Error messages and output are written to the current output stream.";
void GeneralHandlers::Command_JECT(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    const std::int32_t flags = machine.FetchInteger();
    const std::string path = FindBootstrapFile(name);
    if (path.empty()) {
        // To the script nothing has happened, but whoever asks from outside wants to know.
        GatheredErrors::Add("No folder of the Bootstrap directory has a file \"" + name + "\"");
        return;
    }
    VxsInstaller::Options options;
    options.runRemovalSection = (flags & 1) != 0;
    options.dropEventSections = (flags & 2) == 0;
    options.dropInstallSections = (flags & 4) == 0;
    VxsInstaller(*Scriptorium::Current()).OpenFile(path, options, machine.GetOutput());
}

HELP(GeneralHandlers, IntegerRV_FMCT) =
    "Returns the number of frames in the named sprite file, counting from frame 0. So a file "
    "with frames 0 to 10 returns 11.  The sprite file is given without an extension, just like "
    "@#GALL@, and is looked for in the images folder; the best available format is used (.s32, "
    ".c16, .s16 or .bmp).  Returns 0 if no matching sprite file can be found.";
std::int32_t GeneralHandlers::IntegerRV_FMCT(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    if (!IsPictureThere(name)) return 0;
    try {
        Gallery* gallery = SharedGallery::GetGallery(MakeSpriteFilePath(name).GetLocation());
        if (!gallery) return 0;
        const auto count = static_cast<std::int32_t>(gallery->GetCount());
        SharedGallery::Release(gallery);
        return count;
    } catch (const BasicException&) {
        return 0;  // a damaged file has no frames
    }
}

HELP(GeneralHandlers, StringRV_LIMB) =
    "Returns the name, without extension, of the picture file of a creature's body part.  When "
    "there is none for this genus, gender (1 male, 2 female), age (0 to 6) and variant, it is the "
    "nearest one; it is empty when the part has no file at all.<p>The parts are 0 head, 1 body, 2 "
    "to 4 left thigh, shin and foot, 5 to 7 the right ones, 8 and 9 left upper and lower arm, 10 "
    "and 11 the right one, 12 and 13 root and tip of the tail, 14 left ear, 15 right ear, 16 hair.";
void GeneralHandlers::StringRV_LIMB(VEXOMachine& machine, std::string& result) {
    PartLook look;
    look.part = machine.FetchInteger();
    look.genus = std::max(machine.FetchInteger(), 1) - 1;
    look.gender = machine.FetchInteger();
    look.age = machine.FetchInteger();
    look.variant = machine.FetchInteger();
    const BodyPartFileKey key = BodyPartFiles::FindBestMatch(
        look, GetSpriteEnding(PictureCodec::Runs), DirectoryKind::Images);
    result = key ? MakeBodyPartStem(key) : "";
}
