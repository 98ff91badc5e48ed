#include "script/scriptorium.h"

#include <algorithm>

template <class Record>
void Scriptorium::Describe(Record& r) {
    std::int32_t reserved = 0;
    r.Int(reserved);
    if constexpr (Record::Reading()) {
        Clear();
        for (std::int32_t left = r.Archive().ReadCount(); left > 0; --left) {
            ScriptHandle script;
            r.Value(script);
            if (script) InstallScript(script);
        }
    } else {
        r.Archive().WriteInt(static_cast<std::int32_t>(scripts.size()));
        // In order, so that the same world makes the same file.
        for (const Classifier& key : GetKeys())
            Lookup(key).Write(r.Archive());
    }
}
PERSISTENT_RECORD(Scriptorium)

bool Scriptorium::InstallScript(const ScriptHandle& script) {
    const Classifier& key = script->classifier;
    ScriptHandle& place = scripts[key];
    if (place && place->useCount > 0) return place->code == script->code;
    place = script;
    events[key.event].insert(Classifier(key.family, key.genus, key.species));
    return true;
}

Scriptorium::Removal Scriptorium::RemoveScript(const Classifier& key) {
    const auto found = scripts.find(key);
    if (found == scripts.end()) return Removal::NotPresent;
    if (found->second->useCount > 0) return Removal::Running;
    scripts.erase(found);
    const auto event = events.find(key.event);
    event->second.erase(Classifier(key.family, key.genus, key.species));
    if (event->second.empty()) events.erase(event);
    return Removal::Removed;
}

void Scriptorium::Clear() {
    scripts.clear();
    events.clear();
}

ScriptHandle Scriptorium::FindScript(Classifier key) const {
    for (std::uint32_t* wildcard : {&key.species, &key.genus, &key.family}) {
        if (ScriptHandle script = Lookup(key)) return script;
        *wildcard = 0;
    }
    return Lookup(key);
}

ScriptHandle Scriptorium::Lookup(const Classifier& key) const {
    const auto found = scripts.find(key);
    return found == scripts.end() ? ScriptHandle() : found->second;
}

const std::set<Classifier>& Scriptorium::ClassifiersForEvent(std::uint32_t event) const {
    static const std::set<Classifier> none;
    const auto found = events.find(event);
    return found == events.end() ? none : found->second;
}

std::vector<Classifier> Scriptorium::GetKeys() const {
    std::vector<Classifier> keys;
    for (const auto& entry : scripts)
        keys.push_back(entry.first);
    std::sort(keys.begin(), keys.end());
    return keys;
}
