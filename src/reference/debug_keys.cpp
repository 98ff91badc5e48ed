#include "reference/debug_keys.h"

#include <algorithm>
#include <iterator>

#include "platform/virtual_keys.h"
#include "reference/doc_table.h"

namespace {

enum class Shift { Held, NotHeld, Either };

struct DebugKey {
    const char* name = nullptr;  // null between two groups
    const char* help = nullptr;
    std::int32_t key = 0;
    Shift shift = Shift::Held;
};

constexpr DebugKey debugKeys[] = {
    {"Shift+Pause", "Performs a DEBUG pause on the game (no more ticking messages are sent)",
     Key::pause, Shift::Held},
    {"Space",
     "Even when debug paused, this causes a tick to execute - allowing single stepping of the "
     "world",
     Key::space, Shift::Either},
    {},
    {"Shift+Insert", "Turns the mapline display on or off", Key::insert, Shift::Held},
    {"Shift+Page Up", "Moves to the previous Metaroom", Key::pageUp, Shift::Held},
    {"Shift+Page Down", "Moves to the next Metaroom", Key::pageDown, Shift::Held},
    {"Shift+Home", "Cycles through the resolutions available to the display engine", Key::home,
     Shift::Held},
    {"Shift+Delete",
     "Toggles the highlight box around agents which a creature is paying attention to", Key::del,
     Shift::Held},
    {"Shift+End", "Toggles the skeleton update speed between normal and double speed", Key::end,
     Shift::Held},
    {},
    {"Numpad 0", "Sets creature permission highlights to CanActivate1", Key::pad0, Shift::NotHeld},
    {"Numpad 1", "Sets creature permission highlights to CanActivate2", Key::pad0 + 1,
     Shift::NotHeld},
    {"Numpad 2", "Sets creature permission highlights to CanDeactivate", Key::pad0 + 2,
     Shift::NotHeld},
    {"Numpad 3", "Sets creature permission highlights to CanHit", Key::pad0 + 3, Shift::NotHeld},
    {"Numpad 4", "Sets creature permission highlights to CanEat", Key::pad0 + 4, Shift::NotHeld},
    {"Numpad 5", "Sets creature permission highlights to CanPickUp", Key::pad0 + 5, Shift::NotHeld},
    {"Numpad 6", "Turns creature permission highlights off", Key::pad0 + 6, Shift::NotHeld},
};

}  // namespace

bool IsDebugKey(std::int32_t virtualKey, bool withShift) {
    return std::any_of(std::begin(debugKeys), std::end(debugKeys), [&](const DebugKey& known) {
        return known.name && known.key == virtualKey &&
               known.shift != (withShift ? Shift::NotHeld : Shift::Held);
    });
}

const DocTable& DebugKeysTable() {
    static const DocTable table = [] {
        DocTable made{"Debug Keys", {"Key", "Action"}, {}};
        for (const DebugKey& known : debugKeys)
            made.rows.push_back(known.name ? DocTable::Row{known.name, known.help}
                                           : DocTable::Row{});
        return made;
    }();
    return table;
}
