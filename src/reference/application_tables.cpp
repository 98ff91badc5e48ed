#include "reference/doc_table.h"

const DocTable& DebugKeysTable() {
    static const DocTable table = {
        "Debug Keys",
        {"Key", "Action"},
        {
            {"Shift+Pause",
             "Performs a DEBUG pause on the game (no more ticking messages are sent)"},
            {"Space",
             "Even when debug paused, this causes a tick to execute - allowing single stepping of "
             "the world"},
            {},
            {"Shift+Insert", "Turns the mapline display on or off"},
            {"Shift+Page Up", "Moves to the previous Metaroom"},
            {"Shift+Page Down", "Moves to the next Metaroom"},
            {"Shift+Home", "Cycles through the resolutions available to the display engine"},
            {"Shift+Delete",
             "Toggles the highlight box around agents which a creature is paying attention to"},
            {"Shift+End", "Toggles the skeleton update speed between normal and double speed"},
            {},
            {"Numpad 0", "Sets creature permission highlights to CanActivate1"},
            {"Numpad 1", "Sets creature permission highlights to CanActivate2"},
            {"Numpad 2", "Sets creature permission highlights to CanDeactivate"},
            {"Numpad 3", "Sets creature permission highlights to CanHit"},
            {"Numpad 4", "Sets creature permission highlights to CanEat"},
            {"Numpad 5", "Sets creature permission highlights to CanPickUp"},
            {"Numpad 6", "Turns creature permission highlights off"},
        }};
    return table;
}

const DocTable& ZidaVariablesTable() {
    static const DocTable table = {
        "Zida Variables",
        {"Variable (for @#ZIDA@)", "Expected Type", "Default", "Description"},
        {
            {"@engine_no_auxiliary_bootstrap_nnn@", "Integer", "0",
             "Set to non-zero to prevent @#LOAD@ using that auxiliary Bootstrap directory for new "
             "worlds.  nnn can be 0 for the main Bootstrap directory, or the number of an "
             "auxiliary one.  The setting is stored for each world in files in the world's "
             "directory."},
            {"@engine_clone_upon_import@", "Integer", "0",
             "Set to 1 to force @#PRAY IMPO@ to clone all vivarions."},
            {"@engine_screensaver@", "Integer", "0 or 1",
             "Returns 1 if the engine is in screen saver mode, 0 otherwise. This should treated as "
             "a read only game variable."},
            {"@engine_scrpreview@", "Integer", "0 or 1",
             "Returns 1 if the engine is in screen saver preview mode, 0 otherwise. This should "
             "treated as a read only game variable."},
            {"@engine_scrconfig@", "Integer", "0 or 1",
             "Returns 1 if the engine is in screen saver configuration mode, 0 otherwise. This "
             "should treated as a read only game variable."},
            {"@engine_decouple_mouse@", "Integer", "0",
             "Set to 1 to disconnect the physical mouse from the @#PNTR@ agent.  You can then "
             "@#MVTO@ the pointer agent without the user getting in the way."},
            {"@engine_nudge_border_t@", "Integer", "2",
             "Alters the top border for screen-edge nudge scrolling in full screen mode.  There "
             "are also engine_nudge_border_b, engine_nudge_border_l, engine_nudge_border_r for the "
             "bottom, left and right borders.  You can use negative values, and should do "
             "particularly if you have a pointer hotspot not at the top left corner of the pointer "
             "sprite.  See @#SCOL@ for related features."},
            {"@engine_ferrolan_edition@", "Integer", "7",
             "Indicates the current running build of the Ferrolan Edition. This should be treated "
             "as a read only game variable."},
            {"@engine_wasd_scrolling@", "Integer", "0 or 1",
             "Returns 1 if the engine is in WASD scrolling mode, 0 otherwise. This should be "
             "treated as a read only game variable."},
        }};
    return table;
}
