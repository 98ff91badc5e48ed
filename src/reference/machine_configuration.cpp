#include "reference/doc_table.h"

const DocTable& MachineConfigurationTable() {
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
             "is set is looked for where the game starts.  To use the data of a second game as "
             "well, put the prefix \"Auxiliary &lt;n&gt; \" before any of these options, as in "
             "\"Auxiliary 1 Bootstrap Directory\"."},
            {"Sounds Directory", "String", "Sounds", "Where sounds are."},
            {"Images Directory", "String", "Images", "Where pictures are."},
            {"Genetics Directory", "String", "Genetics", "Where the genomes of creatures are."},
            {"Body Data Directory", "String", "Body Data",
             "Where the data of creatures' bodies is, with the ATT files that join their parts."},
            {"Overlay Data Directory", "String", "Overlay Data",
             "Where the clothes and other overlays of creatures are."},
            {"Backgrounds Directory", "String", "Backgrounds",
             "Where the backgrounds of metarooms are."},
            {"Catalogue Directory", "String", "Catalogue",
             "Where the catalogue files with the game's texts are."},
            {"Bootstrap Directory", "String", "Bootstrap",
             "Where the scripts are that make a new world."},
            {"Worlds Directory", "String", "My Worlds", "Where worlds are saved."},
            {"Exported Vivarions Directory", "String", "My Vivarions",
             "Where exported creatures are."},
            {"Resource Files Directory", "String", "My Agents", "Where agents to install are."},
            {"Journal Directory", "String", "Journal",
             "Where the files are that scripts write and read."},
            {"Creature Database Directory", "String", "Creature Galleries",
             "Where the ready-made pictures of creatures are kept."},
            {"Users Directory", "String", "Users",
             "Where the files of the Parlix online service are, among them creatures on their way "
             "through the warp.  Normally only Quayholm uses it."},
            {"Shaders Directory", "String", "Shaders",
             "Where the user shaders (\".qvshad\" files) for @#SHDR@, @#SHDM@ and @#SHDF@ are."},
            {"Win32 Auxiliary Game Name 1", "String", "(none)",
             "Windows only: the name in the registry of another installed game, such as "
             "\"Orvanel\", whose data this game uses too.  The other auxiliary options don't look "
             "into the registry."},
        }};
    return table;
}
