#include <clocale>

#include "app/app.h"
#include "creature/creature_tables.h"
#include "foundation/catalogue.h"
#include "foundation/directory_manager.h"
#include "foundation/error_message.h"
#include "foundation/player_settings.h"
#include "pray/install/new_texts.h"
#include "pray/pray_manager.h"

namespace {

void FindPrayFiles() {
    const auto& tags = Catalogue::Instance().GetTags();
    const auto endings = tags.find("Pray System File Extensions");
    if (endings == tags.end()) return;
    PrayManager& files = PrayManager::Instance();
    files.extensions = endings->second.strings;
    files.extensions.insert(files.extensions.end(), {"qvagent", "qvcreature"});
    files.PurgeCache(true);
    files.RescanFolders();
}

}  // namespace

bool App::InitLocalisation(bool isForWorld) {
    const std::string locale = ReadLanguageSetting("LanguageCLibrary");
    if (!std::setlocale(LC_TIME, locale.c_str())) std::setlocale(LC_TIME, "");
    std::setlocale(LC_NUMERIC, "C");

    const std::string context = "App::InitLocalisation";
    const std::string language = ReadLanguage();
    std::vector<std::string> folders;
    for (int set = 0; set < DirectoryManager::GetSetCount(DirectoryKind::Catalogue); ++set)
        folders.push_back(DirectoryManager::GetDirectory(DirectoryKind::Catalogue, set, false));
    const auto load = [&](const std::string& ofPlayer, bool tells) {
        try {
            Catalogue::Instance().Load(folders, language, ofPlayer);
            return true;
        } catch (const Catalogue::Err& error) {
            if (tells) ErrorMessageHandler::ShowException(error, context);
            return false;
        }
    };
    // What the player has installed may not fit into a newer version of the game. He is told when
    // it starts, and not again with each world.
    const bool isApart = !DirectoryManager::GetUserDataRoot().empty();
    if (!load(DirectoryManager::GetHome(DirectoryKind::Catalogue), !isApart || !isForWorld) &&
        (!isApart || !load({}, true))) {
        return false;
    }
    if (!CreatureTables::Load()) return false;
    FindPrayFiles();

    std::string worldFolder;
    if (!DirectoryManager::GetWorldDirectoryFor(DirectoryKind::Catalogue, worldFolder, false))
        return true;
    try {
        AddTextsOfWorld(worldFolder, language);
    } catch (const BasicException& error) {
        ErrorMessageHandler::ShowException(error, context);
    }
    return true;
}
