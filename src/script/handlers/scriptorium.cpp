#include "script/scriptorium.h"

#include <array>
#include <ostream>
#include <set>

#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"

namespace {

Classifier FetchClassifier(VEXOMachine& machine) {
    const std::int32_t family = machine.FetchInteger();
    const std::int32_t genus = machine.FetchInteger();
    const std::int32_t species = machine.FetchInteger();
    const std::int32_t event = machine.FetchInteger();
    return Classifier(family, genus, species, event);
}

// Run errors about scripts name the script.
[[noreturn]] void ThrowScriptError(RunError error, const Classifier& key) {
    VEXOMachine::ThrowRunError(error, key.family, key.genus, key.species, key.event);
}

// Writes the numbers that follow the given ones in the classifiers of all scripts.
template <std::size_t count>
void ListNext(std::ostream& output, const std::array<std::uint32_t, count>& given) {
    std::set<std::uint32_t> found;
    for (const Classifier& key : Scriptorium::Current()->GetKeys()) {
        const std::array<std::uint32_t, 4> numbers = {key.family, key.genus, key.species,
                                                      key.event};
        if (std::equal(given.begin(), given.end(), numbers.begin())) found.insert(numbers[count]);
    }
    for (const std::uint32_t number : found)
        output << number << ' ';
}

std::uint32_t FetchUnsigned(VEXOMachine& machine) {
    return static_cast<std::uint32_t>(machine.FetchInteger());
}

}  // namespace

HELP(GeneralHandlers, Command_SCRX) =
    "Removes the script of this family, genus, species and event from the world.  Nothing happens "
    "when there is no such script; it is a run error if it is running.";
void GeneralHandlers::Command_SCRX(VEXOMachine& machine) {
    const Classifier key = FetchClassifier(machine);
    if (Scriptorium::Current()->RemoveScript(key) == Scriptorium::Removal::Running) {
        ThrowScriptError(RunError::ScriptIsRunning, key);
    }
}

HELP(GeneralHandlers, StringRV_SORC) =
    "Returns the source of the script with exactly this family, genus, species and event.  It is a "
    "run error if there is none; ask @#SORQ@ first.";
void GeneralHandlers::StringRV_SORC(VEXOMachine& machine, std::string& result) {
    const Classifier key = FetchClassifier(machine);
    const ScriptHandle script = Scriptorium::Current()->Lookup(key);
    if (!script) ThrowScriptError(RunError::NoScript, key);
    if (script->debugInfo) result = script->debugInfo->source;
}

HELP(GeneralHandlers, IntegerRV_SORQ) =
    "Returns 1 if an agent of this family, genus and species has a script for the event, otherwise "
    "0.  A script for the whole genus, the whole family or all agents counts too.";
std::int32_t GeneralHandlers::IntegerRV_SORQ(VEXOMachine& machine) {
    const Classifier key = FetchClassifier(machine);
    return Scriptorium::Current()->FindScript(key) ? 1 : 0;
}

HELP(GeneralHandlers, Command_GIDS_ROOT) =
    "Writes the families for which there are scripts to the output stream, with a blank after each "
    "number.";
void GeneralHandlers::Command_GIDS_ROOT(VEXOMachine& machine) {
    ListNext<0>(machine.RequireOutput(), {});
}

HELP(GeneralHandlers, Command_GIDS_FMLY) =
    "Writes the genera of the family for which there are scripts to the output stream, with a "
    "blank after each number.";
void GeneralHandlers::Command_GIDS_FMLY(VEXOMachine& machine) {
    std::ostream& output = machine.RequireOutput();
    ListNext<1>(output, {FetchUnsigned(machine)});
}

HELP(GeneralHandlers, Command_GIDS_GNUS) =
    "Writes the species of the family and genus for which there are scripts to the output stream, "
    "with a blank after each number.";
void GeneralHandlers::Command_GIDS_GNUS(VEXOMachine& machine) {
    std::ostream& output = machine.RequireOutput();
    const std::uint32_t family = FetchUnsigned(machine);
    const std::uint32_t genus = FetchUnsigned(machine);
    ListNext<2>(output, {family, genus});
}

HELP(GeneralHandlers, Command_GIDS_SPCS) =
    "Writes the events for which the family, genus and species have scripts to the output stream, "
    "with a blank after each number.  @#Script Numbers@ tells what they mean.";
void GeneralHandlers::Command_GIDS_SPCS(VEXOMachine& machine) {
    const std::uint32_t family = FetchUnsigned(machine);
    const std::uint32_t genus = FetchUnsigned(machine);
    const std::uint32_t species = FetchUnsigned(machine);
    ListNext<3>(machine.RequireOutput(), {family, genus, species});
}

HELP(GeneralHandlers, Command_GIDS_DUMP) =
    "Writes a line \"GIDS1\" to the output stream, then a line for each script with its family, "
    "genus, species and event.";
void GeneralHandlers::Command_GIDS_DUMP(VEXOMachine& machine) {
    std::ostream& output = machine.RequireOutput();
    output << "GIDS1\n";
    for (const Classifier& key : Scriptorium::Current()->GetKeys()) {
        key.WriteText(output, true);
        output << '\n';
    }
}
