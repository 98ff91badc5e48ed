#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "foundation/configurator.h"

// Settings that the games of one family share: each game has a key with named values, under the
// name of its maker. Here a key is a small text file in the user's settings folder. What has
// changed is written when another key is chosen or the object goes; failures are not reported.
class Registry {
public:
    Registry() { SetApplication("K7q"); }

    void SetApplication(const std::string& application) {
        SetKey("Orrindale Development", application);
    }
    void SetKey(const std::string& maker, const std::string& application);

    // Whether such a game was ever here.
    bool Exists() const { return exists; }

    // True when the value was there. Otherwise the given text becomes its default: `create` writes
    // it, but only into a key that exists.
    bool GetString(const std::string& name, std::string& text, bool create);
    // Writes the given number for a missing value of a key that exists.
    bool GetInteger(const std::string& name, std::int32_t& value);
    // Makes the key if need be.
    void StoreString(const std::string& name, const std::string& text);

    // Copies a value into a configuration, unless it is missing or empty.
    void LoadIntoConfig(const std::string& name, Configurator& configuration);
    // Copies a value into the machine configuration, as the prefix followed by its name.
    void LoadIntoMachineConfig(const std::string& name, const std::string& prefix);
    // Stores a folder of the machine configuration as a complete path.
    void StoreFullPath(const std::string& name);

private:
    std::unique_ptr<Configurator> values;  // none: there can be no such key
    bool exists = false;
};
