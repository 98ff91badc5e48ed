#include "sound/default_music.h"

#include "foundation/configurator.h"

std::string GetDefaultMungeFile() {
    std::string name = "music.mng";
    Configurator::User().Get("Default Munge", name);
    return name;
}
