/*
 * Maps class names to factories, so that an object can be made from its class's name, and tells
 * the archive of each object that is destroyed.
 */
#include "foundation/persistent_object.h"

#include <unordered_map>

#include "foundation/archive.h"

namespace {

std::unordered_map<std::string, PersistentObject::Factory>& Registry() {
    // Built at the first call, so static initialisers can register classes whichever source file
    // is initialised first.
    static std::unordered_map<std::string, PersistentObject::Factory> registry;
    return registry;
}

}  // namespace

PersistentObject::~PersistentObject() {
    VivarionsArchive::ForgetObject(this);
}

bool PersistentObject::RegisterClass(const char* name, Factory factory) {
    Registry()[name] = factory;
    return true;
}

PersistentObject::Factory PersistentObject::FindFactory(const std::string& name) {
    const auto found = Registry().find(name);
    return found == Registry().end() ? nullptr : found->second;
}
