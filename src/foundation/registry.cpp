#include "foundation/registry.h"

#include "foundation/numbers.h"
#include "foundation/strings.h"
#include "platform/paths.h"
#include "platform/system_info.h"

void Registry::SetKey(const std::string& maker, const std::string& application) {
    values.reset();
    exists = false;
    const std::string settings = SettingsFolder();
    std::string file = application;
    MakeSafeFileName(file);
    if (settings.empty() || file.empty()) return;
    const std::string path = settings + "vivarions/" + maker + "/" + file + ".cfg";
    values = std::make_unique<Configurator>();
    exists = values->Read(path) && FileExists(path);
}

bool Registry::GetString(const std::string& name, std::string& text, bool create) {
    if (!exists) return false;
    if (values->Contains(name)) {
        values->Get(name, text);
        return true;
    }
    if (create) values->Set(name, text);
    return false;
}

bool Registry::GetInteger(const std::string& name, std::int32_t& value) {
    std::string text = std::to_string(value);
    if (!GetString(name, text, true)) return false;
    value = ToInt32(text);
    return true;
}

void Registry::StoreString(const std::string& name, const std::string& text) {
    if (!values) return;
    CreateFolder(values->GetFileName().substr(0, values->GetFileName().find_last_of('/')));
    values->Set(name, text);
    exists = true;
}

void Registry::LoadIntoConfig(const std::string& name, Configurator& configuration) {
    std::string text;
    if (GetString(name, text, false) && !text.empty()) configuration.Set(name, text);
}

void Registry::LoadIntoMachineConfig(const std::string& name, const std::string& prefix) {
    std::string text;
    if (GetString(name, text, false)) Configurator::Machine().Set(prefix + name, text);
}

void Registry::StoreFullPath(const std::string& name) {
    const std::string folder = Configurator::GetMachineString(name);
    if (!folder.empty()) StoreString(name, WithSeparator(AbsolutePath(folder)));
}
