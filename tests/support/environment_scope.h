#pragma once

#include <stdlib.h>

#include <optional>
#include <string>

// Gives a variable of the environment another value for a while.
class EnvironmentScope {
public:
    EnvironmentScope(const char* itsName, const std::string& value) : name(itsName) {
        if (const char* const old = getenv(name)) before = old;
        setenv(name, value.c_str(), 1);
    }
    ~EnvironmentScope() { before ? setenv(name, before->c_str(), 1) : unsetenv(name); }
    EnvironmentScope(const EnvironmentScope&) = delete;
    EnvironmentScope& operator=(const EnvironmentScope&) = delete;

private:
    const char* const name;
    std::optional<std::string> before;
};
