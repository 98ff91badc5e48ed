#pragma once

#include <gtest/gtest.h>

#include <string>

#include "script/orderiser.h"
#include "script/scriptorium.h"

// Compiles an event script and puts it into the running world.
inline void InstallScript(const Classifier& key, const std::string& source) {
    Orderiser compiler;
    const ScriptHandle script = compiler.OrderFromVXS(source);
    ASSERT_TRUE(script) << compiler.GetErrorText() << " in " << source;
    script->classifier = key;
    ASSERT_TRUE(Scriptorium::Current()->InstallScript(script));
}
