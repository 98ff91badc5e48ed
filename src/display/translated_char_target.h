#pragma once

#include <cstdint>

// Something that can take what the player types. At most one has the keyboard focus; the next tick
// hands it every character and key before the agents get theirs.
class TranslatedCharTarget {
public:
    // The one with the focus, or null. It tells nobody: who changes it calls the two below.
    static TranslatedCharTarget* focus;

    virtual ~TranslatedCharTarget() {
        if (focus == this) focus = nullptr;
    }

    // Each tells whether it has used the key.
    virtual bool HandleChar(std::int32_t /*character*/) { return false; }
    virtual bool HandleKeyDown(std::int32_t /*virtualKey*/) { return false; }
    // Letters that scroll the view still do so.
    virtual bool AllowsScrollKeys() const { return true; }
    virtual bool LoseFocus() { return false; }
    virtual void GainFocus() {}
};
