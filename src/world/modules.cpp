#include "world/modules.h"

ModuleRegistry& ModuleRegistry::Instance() {
    static ModuleRegistry registry;
    return registry;
}

bool ModuleRegistry::Register(ModuleInterface& module) {
    if (NetworkInterface* const newNetwork = module.AsNetwork()) {
        if (network) return false;
        network = newNetwork;
    }
    modules.push_back(&module);
    return true;
}

std::string ModuleRegistry::Describe() const {
    std::string text;
    for (const ModuleInterface* module : modules) {
        if (!text.empty()) text += ", ";
        text += module->GetName() + " " + std::to_string(module->GetVersion());
    }
    return text;
}
