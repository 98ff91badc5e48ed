#pragma once

#include <cstdint>

#include "display/input_event_queue.h"

// Something that can take what the player types. At most one has the keyboard focus; the next tick
// hands it every character and key before the agents get theirs.
class TranslatedCharTarget {
public:
    // The one with the focus, or null.
    static TranslatedCharTarget* focus;
    // Also to none. Tells the one that had it, and the one that has it then.
    static void MoveFocus(TranslatedCharTarget* target);

    virtual ~TranslatedCharTarget() {
        if (focus == this) focus = nullptr;
    }

    // Each tells whether it has used the key.
    virtual bool HandleChar(std::int32_t /*character*/) { return false; }
    virtual bool HandleKeyDown(const InputEventQueue::Event& /*key*/) { return false; }
    // Letters that scroll the view still do so.
    virtual bool AllowsScrollKeys() const { return true; }
    virtual bool LoseFocus() { return false; }
    virtual void GainFocus() {}
};
