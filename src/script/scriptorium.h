#pragma once

#include <cstdint>
#include <set>
#include <unordered_map>
#include <vector>

#include "script/classifier.h"
#include "script/macro_script.h"

// The event scripts of a world, each under its family, genus, species and event. Agents ask here
// for the script of an event that reaches them. While a machine runs a script, the scriptorium
// neither replaces nor removes it.
class Scriptorium : public PersistentObject {
public:
    // That of the world, or null.
    static Scriptorium* Current() { return current; }
    static void SetCurrent(Scriptorium* scriptorium) { current = scriptorium; }

    PERSISTENT_MEMBERS(Scriptorium)

    // Installs a script under its own classifier. False when another one is running there; a
    // running script with the same code stays, and counts as installed.
    bool InstallScript(const ScriptHandle& script);
    enum class Removal { Removed, NotPresent, Running };
    Removal RemoveScript(const Classifier& key);
    void Clear();

    // What an agent of this classifier runs for the classifier's event: its own script, or else
    // the one for its genus, its family or all agents. None when there is no such script.
    ScriptHandle FindScript(Classifier key) const;
    // The script under exactly this key.
    ScriptHandle Lookup(const Classifier& key) const;

    // The classifiers, with event 0, that have a script for the event.
    const std::set<Classifier>& ClassifiersForEvent(std::uint32_t event) const;
    // The keys of all scripts, in order.
    std::vector<Classifier> GetKeys() const;

private:
    static inline Scriptorium* current = nullptr;
    std::unordered_map<Classifier, ScriptHandle, ClassifierHash> scripts;
    std::unordered_map<std::uint32_t, std::set<Classifier>> events;
};
