#include <clocale>

#include "app/app.h"
#include "creature/creature_tables.h"
#include "foundation/catalogue.h"
#include "foundation/directory_manager.h"
#include "foundation/error_message.h"
#include "foundation/file_finder.h"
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

    const std::string language = ReadLanguage();
    std::vector<std::string> folders;
    for (int set = 0; set < DirectoryManager::GetSetCount(DirectoryKind::Catalogue); ++set)
        folders.push_back(DirectoryManager::GetDirectory(DirectoryKind::Catalogue, set, false));
    Catalogue texts;
    try {
        texts.Load(folders, language);
    } catch (const Catalogue::Err& error) {
        std::vector<std::string> files;
        for (const std::string& folder : folders)
            FileFinder::FindLocalised(folder, language, files, "*.catalogue");
        if (files.empty()) texts = Catalogue::Instance();  // their disk may be missing
        for (const std::string& file : files)
            texts.AddWhatFits(file);
        Catalogue::Instance() = texts;
        if (PrayManager::Instance().folders.empty()) PrayManager::Instance().FindFolders();
        FindPrayFiles();
        if (MoveFormerGifts()) return InitLocalisation(isForWorld);
        // The player is told when the game starts, and not again with each world.
        if (!isForWorld) {
            ShowErrorMessage(std::string(error.what()) + "\n\nThe game goes on with what fits.",
                             "App::InitLocalisation");
        }
    }
    texts.AddGuests(DirectoryManager::GetHome(DirectoryKind::Catalogue), language, folders.front());
    std::string ofWorld;
    if (DirectoryManager::GetWorldDirectoryFor(DirectoryKind::Catalogue, ofWorld, false))
        texts.AddGuests(ofWorld, language, folders.front());
    Catalogue::Instance() = std::move(texts);
    if (!CreatureTables::Load()) return false;
    FindPrayFiles();
    return true;
}
