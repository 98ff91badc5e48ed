#pragma once

#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// New versions of files. They wait in a folder of the journal until they are put in place: at once
// when the running game can show them, or else by the next start, before it opens anything.
//
// Files that belong together, such as a picture and the sizes of its frames, change all or not at
// all. A list beside them tells where each belongs.
class PendingAssetUpdates {
public:
    struct NewFile {
        std::string target;
        std::string_view content;
    };

    // Lets these files wait together, in place of older ones for the same targets. False when that
    // fails; nothing has changed then.
    static bool Defer(const std::vector<NewFile>& files);
    // Puts the file that waits for this target in place already now, with those that belong to it,
    // and the old ones back if the game can't show them. The next start completes what a crash
    // interrupts. False when they have to wait.
    static bool Apply(const std::string& target, const std::function<bool()>& show);
    // Nothing shall wait for this target any more: it has got, or kept, another version.
    static void Drop(const std::string& target);
    // The targets that wait since this was last emptied, for the report of an install.
    static inline std::set<std::string> deferredTargets;

    // Once in a run, before any of the game's pictures is opened. What can't be put in place waits
    // for another start.
    static void ApplyAtStartup();

    static std::string GetFolder();
    // The name of a file or folder in there that is gone at the next start, if not before.
    static std::string MakeScratchPath(const std::string& target, std::string_view ending);
};
