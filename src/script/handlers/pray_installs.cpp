#include <sstream>

#include "pray/install/dependency_scan.h"
#include "pray/install/pending_updates.h"
#include "pray/pray_manager.h"
#include "pray/string_int_group.h"
#include "script/handlers/handlers.h"
#include "script/operands.h"
#include "script/scriptorium.h"
#include "script/vxs_installer.h"

namespace {

// What fails in the files that an agent comes from is the script's to deal with.
template <class Act>
auto WithRunErrors(Act act) {
    try {
        return act();
    } catch (const PrayException& error) {
        VEXOMachine::ThrowRunErrorFromException(error);
    }
}

bool InstallScriptFile(const std::string& text, std::ostream& errors) {
    try {
        return VxsInstaller(*Scriptorium::Current()).ReadText(text, {}, &errors);
    } catch (const std::exception& error) {
        errors << error.what();
        return false;
    }
}

}  // namespace

HELP(PrayHandlers, IntegerRV_PRAY_DEPS) =
    "Checks whether all files are there that an agent needs, or a resource that can bring them.  "
    "With 1 for do_install, those that are missing are installed, and newer versions of others.  "
    "Returns 0 when all is well, or the number of the first file that can't be had.  Other numbers "
    "tell that the resource is no agent (-1) or that its list of files isn't complete.  "
    "@#PRAY INJT@ does this by itself.";
std::int32_t PrayHandlers::IntegerRV_PRAY_DEPS(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    const bool install = machine.FetchInteger() != 0;
    return WithRunErrors([&] { return ScanDependencies(name, install); });
}

HELP(PrayHandlers, IntegerRV_PRAY_FILE) =
    "Checks whether a single file is there, or a resource of its name that can be installed.  With "
    "1 for do_install it is installed if it is missing, or if the resource has a newer version.  "
    "Resource_type tells where it belongs:<br>1 - sounds<br>2 - images<br>3 - genetics<br>4 - body "
    "data<br>5 - overlay data<br>6 - backgrounds<br>7 - catalogue<br>10 - exported creatures<br>11 "
    "- agents<br>12 - shaders<p>Returns 0 for success and 1 for failure, and the log tells which "
    "file was refused and why.  A damaged picture isn't installed, nor is any damaged file in "
    "place of a good one.  The game's own pictures stay when the new ones are much larger or "
    "fewer.  Texts can't take any away from the game, and what the engine reads as tables, numbers "
    "or names of files stays as it is.";
std::int32_t PrayHandlers::IntegerRV_PRAY_FILE(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    const std::int32_t kind = DependencyCategoryToDirectory(machine.FetchInteger());
    const bool install = machine.FetchInteger() != 0;
    return WithRunErrors([&] { return InstallDependency(name, kind, install); }) ? 0 : 1;
}

HELP(PrayHandlers, IntegerRV_PRAY_INJT) =
    "Brings an agent from a file of resources into the world: installs the files that it needs, "
    "then its scripts, and runs their install parts.  With 0 for do_install it only checks whether "
    "all is there.  Returns 0 for success.  Otherwise the variable report_var may tell "
    "more:<br>-1 - a script is missing, which the report names<br>-2 - a script failed; the report "
    "names it and says why<br>-3 - a file that the agent needs can't be had: see @#PRAY DEPS@<p>"
    "A picture that is on show may have to wait for the next start of the game to be replaced.  "
    "The report says so then, also when the agent is in.  @#PRAY MAKE@ makes such files.";
std::int32_t PrayHandlers::IntegerRV_PRAY_INJT(VEXOMachine& machine) {
    const std::string name = machine.FetchString();
    const bool install = machine.FetchInteger() != 0;
    const HeldVariable report(machine);
    std::set<std::string>& deferred = PendingAssetUpdates::deferredTargets;
    deferred.clear();
    if (WithRunErrors([&] { return ScanDependencies(name, install); }) != 0) {
        report.Get().SetString("Failed Dependency Scan");
        return -3;
    }
    const StringIntGroup agent = StringIntGroup::Read(
        *WithRunErrors([&] { return PrayManager::Instance().GetChunk(name); }));
    const std::int32_t* const count = agent.FindInteger("Script Count");
    if (!count) return -2;
    std::vector<std::pair<std::string, const std::string*>> scripts;
    for (std::int32_t i = 1; i <= *count; ++i) {
        const std::string key = "Script " + std::to_string(i);
        scripts.emplace_back(key, agent.FindString(key));
        if (scripts.back().second) continue;
        report.Get().SetString(key);
        return -1;
    }
    if (!install) return 0;
    std::string waiting;
    if (!deferred.empty()) {
        waiting = std::to_string(deferred.size()) +
                  (deferred.size() == 1 ? " updated asset is" : " updated assets are") +
                  " in use and will be applied when the game is next restarted.";
    }
    for (const auto& [key, text] : scripts) {
        std::ostringstream errors;
        errors << key;
        if (InstallScriptFile(*text, errors)) continue;
        // It may need what isn't there yet.
        report.Get().SetString(errors.str() + (waiting.empty() ? "" : "\n" + waiting));
        return -2;
    }
    if (!waiting.empty()) report.Get().SetString(waiting);
    return 0;
}
