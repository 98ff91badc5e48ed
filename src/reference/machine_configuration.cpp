/*
 * Lists the options of machine.cfg for the reference page, with their type, default and
 * explanation. The rows for the separate folders take the option's name and its default from
 * DirectoryManager, so that these aren't written down a second time; the other rows are spelled
 * out here. The table is built at the first call and kept until the program ends.
 */
#include "foundation/directory_manager.h"
#include "reference/doc_table.h"

namespace {

// Makes one row, with its cells in the order of the headings: option, type, default, description.
// A row holds pointers to text and no copies, so what DirectoryManager returns has to stay valid
// as long as the table does.
DocTable::Row Folder(std::int32_t kind, const char* help) {
    // Both calls take the same kind, which keeps an option together with its own default.
    return {DirectoryManager::GetOption(kind), "String", DirectoryManager::GetDefaultFolder(kind),
            help};
}

}  // namespace

const DocTable& MachineConfigurationTable() {
    // A default in round brackets, such as "(required)" or "(auto)", is a remark and not a value
    // to put into the file. The cells are HTML, so the angle brackets around n in the text on
    // auxiliary folders are written as entities; as plain characters they would be taken for a
    // tag. A further folder is best added through Folder, since a default typed in by hand could
    // drift from the one that DirectoryManager gives. There is no empty row, so the headings
    // appear once.
    static const DocTable table = {
        "Machine Configuration (machine.cfg)",
        {"Option", "Type", "Default", "Description"},
        {
            {"Game Name", "String", "(required)",
             "The game's name, such as \"Quayholm\".  It stands in the window's title, names the "
             "game's settings in the registry where there is one, and chooses the dialect when "
             "Dialect isn't set."},
            {"Dialect", "Integer", "(auto)",
             "The dialect of the script language, which is the game that the engine is compatible "
             "with: 0 for Orvanel and Quayholm, 1 for Brindlewick, 2 for Glimmerkin.  When it "
             "isn't set, Game Name decides."},
            {"Main Auxiliary", "Integer", "0",
             "The number of the set of folders that counts as the main one; 0 is the game's own."},
            {"Main Directory", "String", ".",
             "The game's root folder.  The folders below are in it unless they are set; one that "
             "is set is looked for where the game starts.  When that is the root folder itself, "
             "new files still go to the folder that is usual.  To use the data of a second game as "
             "well, put the prefix \"Auxiliary &lt;n&gt; \" before any of these options, as in "
             "\"Auxiliary 1 Bootstrap Directory\"."},
            Folder(DirectoryKind::Sounds, "Where sounds are."),
            Folder(DirectoryKind::Images, "Where pictures are."),
            Folder(DirectoryKind::Genetics, "Where the genomes of creatures are."),
            Folder(DirectoryKind::BodyData,
                   "Where the data of creatures' bodies is, with the ATT files that join their "
                   "parts."),
            Folder(DirectoryKind::OverlayData,
                   "Where the clothes and other overlays of creatures are."),
            Folder(DirectoryKind::Backgrounds, "Where the backgrounds of metarooms are."),
            Folder(DirectoryKind::Catalogue,
                   "Where the catalogue files with the game's texts are.  Gifts have a folder in "
                   "there."),
            Folder(DirectoryKind::Bootstrap, "Where the scripts are that make a new world."),
            Folder(DirectoryKind::Worlds, "Where worlds are saved."),
            Folder(DirectoryKind::ExportedCreatures, "Where exported creatures are."),
            Folder(DirectoryKind::Resources, "Where agents to install are."),
            Folder(DirectoryKind::Journal, "Where the files are that scripts write and read."),
            Folder(DirectoryKind::CreatureDatabase,
                   "Where the ready-made pictures of creatures are kept."),
            Folder(DirectoryKind::Users,
                   "Where the files of the Parlix online service are, among them creatures on "
                   "their way through the warp.  Normally only Quayholm uses it."),
            Folder(DirectoryKind::Shaders,
                   "Where the user shaders (\".qvshad\" files) for @#SHDR@, @#SHDM@ and @#SHDF@ "
                   "are."),
            {"Win32 Auxiliary Game Name 1", "String", "(none)",
             "Windows only: the name in the registry of another installed game, such as "
             "\"Orvanel\", whose data this game uses too.  The other auxiliary options don't look "
             "into the registry."},
        }};
    // The default folders were asked for when the table was built; a later change to them wouldn't
    // show here.
    return table;
}
