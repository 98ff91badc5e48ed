#pragma once

#include <cstdint>
#include <string>
#include <vector>

class AgentHandle;
class HistoryStore;
class NetworkInterface;
class VivarionsArchive;

// What an extension of the engine can do. The engine calls every registered module at these points.
class ModuleInterface {
public:
    virtual ~ModuleInterface() = default;

    virtual std::string GetName() const = 0;
    virtual std::int32_t GetVersion() const = 0;
    // Once at the start; the script dictionary stands by then.
    virtual void Init() {}
    virtual void ShutDown() {}
    virtual void Update(std::uint32_t /*tick*/) {}

    // Worlds
    virtual void WorldClosing() {}
    virtual void WorldRead() {}    // before its scripts hear that it is loaded
    virtual void WorldLoaded() {}  // after that
    // Whether saved worlds hold something of the module; only then Write and Read are called.
    virtual bool HasModuleData() const { return false; }
    virtual bool Write(VivarionsArchive&) { return true; }
    virtual bool Read(VivarionsArchive&) { return true; }
    // An agent was copied, and the copy takes the place of the original for this module.
    virtual void ReplaceAgent(const AgentHandle& /*original*/, const AgentHandle& /*copy*/) {}

    // The network module as such; null for all others.
    virtual NetworkInterface* AsNetwork() { return nullptr; }
};

// The one module that knows the online service.
class NetworkInterface : public ModuleInterface {
public:
    NetworkInterface* AsNetwork() override { return this; }

    // Both are empty when nobody has logged in.
    virtual std::string GetUserId() const = 0;
    virtual std::string GetUserName() const = 0;
    virtual void UploadHistory(HistoryStore& histories) = 0;
    // Marks what has happened in a life so far as the user's who has logged in. False when nobody
    // has.
    virtual bool StampHistoryUser(HistoryStore& histories, const std::string& moniker) = 0;
};

// The modules of this run, in the order of their registration. It doesn't own them.
class ModuleRegistry {
public:
    static ModuleRegistry& Instance();

    // False for a second network module: there is place for one.
    bool Register(ModuleInterface& module);
    const std::vector<ModuleInterface*>& GetModules() const { return modules; }
    NetworkInterface* GetNetwork() const { return network; }
    // Names and versions, as "one 1, two 2"; empty when there are no modules.
    std::string Describe() const;

private:
    std::vector<ModuleInterface*> modules;
    NetworkInterface* network = nullptr;
};
