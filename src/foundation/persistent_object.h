#pragma once

#include <memory>
#include <string>

class VivarionsArchive;

// The base of every object that a saved world, an export or a copy of an agent carries. A class
// lists its members once, in a Describe operation (see record.h), and puts
// PERSISTENT_RECORD(Class) below it; that line also enters the class in the registry.
class PersistentObject {
public:
    using Factory = PersistentObject* (*)();

    virtual const char* GetClassName() const { return "PersistantObject"; }
    virtual ~PersistentObject();
    // Agents are exportable: an export keeps the first one and cuts it out of the world.
    virtual bool IsExportable() const { return false; }
    virtual bool Write(VivarionsArchive&) { return true; }
    // An object of another class to be written in place of this one, or none.
    virtual std::unique_ptr<PersistentObject> GetSaveSubstitute(VivarionsArchive&) {
        return nullptr;
    }
    virtual bool Read(VivarionsArchive&) { return true; }

    // The last registration of a name wins. The result lets a static initialiser call it.
    static bool RegisterClass(const char* name, Factory factory);
    static Factory FindFactory(const std::string& name);
};
