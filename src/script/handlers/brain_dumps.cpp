// Brains as bytes, for tools that show them, and changes of single numbers in them.

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>
#include <ostream>
#include <string>
#include <string_view>

#include "creature/biochemistry/biochemistry.h"
#include "creature/brain/brain.h"
#include "foundation/error_message.h"
#include "foundation/strings.h"
#include "platform/paths.h"
#include "platform/system_files.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"
#include "script/handlers/journal.h"

using namespace std::string_view_literals;

namespace {

constexpr auto trailer = "\0END DUMP"sv;

template <class... Numbers>
void Write(std::ostream& out, const Numbers&... numbers) {
    (out.write(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
}

void WriteStates(std::ostream& out, const StateTable& states, std::int32_t item) {
    for (int state = 0; state < SVRule::states; ++state)
        Write(out, states.At(item, state));
}

void WriteNeuron(std::ostream& out, Lobe& lobe, std::int32_t neuron) {
    Write(out, lobe.GetInput(neuron), neuron);
    WriteStates(out, lobe.GetStates(), neuron);
}

void WriteDendrite(std::ostream& out, Tract& tract, std::int32_t dendrite) {
    const auto [source, destination] = tract.GetDendrites()[dendrite];
    Write(out, dendrite, std::int32_t{source}, std::int32_t{destination});
    WriteStates(out, tract.GetStates(), dendrite);
}

void WriteDendrites(std::ostream& out, Tract& tract) {
    const auto count = static_cast<std::int32_t>(tract.GetDendrites().size());
    Write(out, count);
    for (std::int32_t dendrite = 0; dendrite < count; ++dendrite)
        WriteDendrite(out, tract, dendrite);
}

void WriteLobe(std::ostream& out, Lobe& lobe) {
    Write(out, lobe.id, lobe.GetWinner(), lobe.token, lobe.updateTime, lobe.x, lobe.y, lobe.width,
          lobe.height, lobe.red, lobe.green, lobe.blue, lobe.tissue);
    lobe.initRule.Dump(out);
    lobe.updateRule.Dump(out);
    for (std::int32_t neuron = 0; neuron < lobe.GetNeuronCount(); ++neuron)
        WriteNeuron(out, lobe, neuron);
    Write(out, lobe.initAlways);
}

void WriteTract(std::ostream& out, Tract& tract) {
    Write(out, tract.id, tract.updateTime);
    for (const Tract::End* end : {&tract.source, &tract.destination}) {
        Write(out, end->lobe->id, end->first, end->last, static_cast<std::uint8_t>(end->count));
    }
    Write(out, tract.migrates, tract.randomCount);
    tract.initRule.Dump(out);
    tract.updateRule.Dump(out);
    WriteDendrites(out, tract);
    Write(out, tract.initAlways);
}

// ---- Finding things, by their places ------------------------------------------------------------

template <class List>
bool HasPlace(const List& list, std::int32_t place) {
    return place >= 0 && std::cmp_less(place, list.size());
}
Lobe& RequireLobe(Brain& brain, std::int32_t number, RunError error) {
    if (!HasPlace(brain.GetLobes(), number)) VEXOMachine::ThrowRunError(error);
    return *brain.GetLobes()[number];
}
Tract& RequireTract(Brain& brain, std::int32_t number, RunError error) {
    if (!HasPlace(brain.GetTracts(), number)) VEXOMachine::ThrowRunError(error);
    return *brain.GetTracts()[number];
}
Lobe& RequireLobeOfNeuron(Brain& brain, std::int32_t number, std::int32_t neuron, RunError error) {
    Lobe& lobe = RequireLobe(brain, number, error);
    if (!lobe.HasNeuron(neuron)) VEXOMachine::ThrowRunError(error);
    return lobe;
}
Tract& RequireTractOfDendrite(Brain& brain, std::int32_t number, std::int32_t dendrite,
                              RunError error) {
    Tract& tract = RequireTract(brain, number, error);
    if (!HasPlace(tract.GetDendrites(), dendrite)) VEXOMachine::ThrowRunError(error);
    return tract;
}

Brain& RequireBrain(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetBrain();
}

void SetState(StateTable& states, std::int32_t item, std::int32_t state, float value,
              RunError error) {
    if (state < 0 || state >= SVRule::states || !(std::fabs(value) <= 1)) {
        VEXOMachine::ThrowRunError(error);
    }
    states.At(item, state) = value;
}

// The lines of the first rule, and then those of the second.
void SetRuleValue(BrainComponent& component, std::int32_t line, float value, RunError error) {
    if (line < 0 || line >= 2 * SVRule::length || !(std::fabs(value) <= 1)) {
        VEXOMachine::ThrowRunError(error);
    }
    SVRule& rule = line < SVRule::length ? component.initRule : component.updateRule;
    rule.entries[line % SVRule::length].value = value;
}

}  // namespace

// ---- Changes ------------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_BRN_SETN) =
    "Sets one of the eight states of a neuron in the brain of the creature @#TARG@, from -1.0 to "
    "1.0.  Lobes, neurons and states are counted from 0.";
void CreatureHandlers::Command_BRN_SETN(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const std::int32_t neuron = machine.FetchInteger();
    const std::int32_t state = machine.FetchInteger();
    const float value = machine.FetchFloat();
    Lobe& lobe =
        RequireLobeOfNeuron(RequireBrain(machine), number, neuron, RunError::CantSetNeuron);
    SetState(lobe.GetStates(), neuron, state, value, RunError::CantSetNeuron);
}

HELP(CreatureHandlers, Command_BRN_SETD) =
    "Sets one of the eight weights of a dendrite in the brain of the creature @#TARG@, from -1.0 "
    "to 1.0.  Tracts, dendrites and weights are counted from 0.";
void CreatureHandlers::Command_BRN_SETD(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const std::int32_t dendrite = machine.FetchInteger();
    const std::int32_t weight = machine.FetchInteger();
    const float value = machine.FetchFloat();
    Tract& tract =
        RequireTractOfDendrite(RequireBrain(machine), number, dendrite, RunError::CantSetDendrite);
    SetState(tract.GetStates(), dendrite, weight, value, RunError::CantSetDendrite);
}

HELP(CreatureHandlers, Command_BRN_SETL) =
    "Sets the value in a line of a lobe's rules, from -1.0 to 1.0, in the brain of the creature "
    "@#TARG@.  Lines 0 to 15 are the rule that begins, 16 to 31 the one that updates.";
void CreatureHandlers::Command_BRN_SETL(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const std::int32_t line = machine.FetchInteger();
    const float value = machine.FetchFloat();
    SetRuleValue(RequireLobe(RequireBrain(machine), number, RunError::CantSetLobeRule), line, value,
                 RunError::CantSetLobeRule);
}

HELP(CreatureHandlers, Command_BRN_SETT) =
    "Sets the value in a line of a tract's rules, from -1.0 to 1.0, in the brain of the creature "
    "@#TARG@.  See @#BRN: SETL@.";
void CreatureHandlers::Command_BRN_SETT(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const std::int32_t line = machine.FetchInteger();
    const float value = machine.FetchFloat();
    SetRuleValue(RequireTract(RequireBrain(machine), number, RunError::CantSetTractRule), line,
                 value, RunError::CantSetTractRule);
}

// ---- Dumps --------------------------------------------------------------------------------------

HELP(CreatureHandlers, Command_BRN_DMPB) =
    "Writes how large the brain of the creature @#TARG@ is: the numbers of its lobes and tracts, "
    "then the bytes that @#BRN: DMPL@ writes for each lobe and @#BRN: DMPT@ for each tract, "
    "without their ends.  A zero byte follows each number; \"END DUMP V1.1\" comes last.";
void CreatureHandlers::Command_BRN_DMPB(VEXOMachine& machine) {
    constexpr std::size_t lobeSize = 561, neuronSize = 40, tractSize = 553, dendriteSize = 44;
    const Brain& brain = RequireBrain(machine);
    std::ostream& out = machine.RequireOutput();
    const auto write = [&](std::size_t number) { out << number << '\0'; };
    write(brain.GetLobes().size());
    write(brain.GetTracts().size());
    for (const Lobe* lobe : brain.GetLobes())
        write(lobeSize + neuronSize * lobe->GetNeuronCount());
    for (const Tract* tract : brain.GetTracts())
        write(tractSize + dendriteSize * tract->GetDendrites().size());
    out << "END DUMP V1.1";
}

HELP(CreatureHandlers, Command_BRN_DMPL) =
    "Writes a lobe of the brain of the creature @#TARG@ as bytes: its looks, its rules and all its "
    "neurons.  See @#BRN: DMPB@.";
void CreatureHandlers::Command_BRN_DMPL(VEXOMachine& machine) {
    RequireBrain(machine);
    machine.RequireOutput();
    const std::int32_t number = machine.FetchInteger();
    Lobe& lobe = RequireLobe(RequireBrain(machine), number, RunError::NoLobe);
    WriteLobe(machine.RequireOutput(), lobe);
    machine.RequireOutput() << trailer;
}

HELP(CreatureHandlers, Command_BRN_DMPT) =
    "Writes a tract of the brain of the creature @#TARG@ as bytes: its ends, its rules and all its "
    "dendrites.  See @#BRN: DMPB@.";
void CreatureHandlers::Command_BRN_DMPT(VEXOMachine& machine) {
    RequireBrain(machine);
    machine.RequireOutput();
    const std::int32_t number = machine.FetchInteger();
    Tract& tract = RequireTract(RequireBrain(machine), number, RunError::NoTract);
    WriteTract(machine.RequireOutput(), tract);
    machine.RequireOutput() << trailer;
}

HELP(CreatureHandlers, Command_BRN_DMPN) =
    "Writes a neuron of the brain of the creature @#TARG@ as bytes: its input, its number and its "
    "eight states.";
void CreatureHandlers::Command_BRN_DMPN(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const std::int32_t neuron = machine.FetchInteger();
    Brain& brain = RequireBrain(machine);
    std::ostream& out = machine.RequireOutput();
    WriteNeuron(out, RequireLobeOfNeuron(brain, number, neuron, RunError::NoNeuron), neuron);
    out << trailer;
}

HELP(CreatureHandlers, Command_BRN_DMPD) =
    "Writes a dendrite of the brain of the creature @#TARG@ as bytes: its number, those of the "
    "neurons that it joins, and its eight weights.";
void CreatureHandlers::Command_BRN_DMPD(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const std::int32_t dendrite = machine.FetchInteger();
    Brain& brain = RequireBrain(machine);
    std::ostream& out = machine.RequireOutput();
    Tract& tract = RequireTractOfDendrite(brain, number, dendrite, RunError::NoDendrite);
    WriteDendrite(out, tract, dendrite);
    out << trailer;
}

// ---- Files of one tract and the chemistry -------------------------------------------------------

namespace {

struct StoredDendrite {
    std::int32_t id;
    std::int32_t source;
    std::int32_t destination;
    std::array<float, SVRule::states> weights;
};

// Takes over the weights alone: who joins whom is up to this brain. What is no whole record of this
// very tract changes nothing, but is skipped.
void ReadWeights(std::istream& in, Tract& tract) {
    std::int32_t count = 0;
    in.read(reinterpret_cast<char*>(&count), sizeof count);
    if (!in || count < 0 || count > Tract::maxDendrites) return;
    std::vector<StoredDendrite> stored(count);
    in.read(reinterpret_cast<char*>(stored.data()),
            static_cast<std::streamsize>(stored.size() * sizeof(StoredDendrite)));
    in.ignore(trailer.size());
    if (!in || stored.size() != tract.GetDendrites().size()) return;
    for (std::size_t i = 0; i < stored.size(); ++i) {
        for (int state = 0; state < SVRule::states; ++state)
            tract.GetStates().At(i, state) = stored[i].weights[state];
    }
    tract.GetStates().DropNonsense(true);
}

// An error doesn't stop the script, but is shown.
template <class Function>
void ReportErrors(const char* tag, const char* context, Function function) {
    try {
        if (!function()) ErrorMessageHandler::Show(tag, 4, context);
    } catch (const BasicException& error) {
        ErrorMessageHandler::ShowException(error, context);
    }
}

std::string FetchDumpName(VEXOMachine& machine) {
    std::string name = machine.FetchString();
    MakeSafeFileName(name);
    return name;
}

std::string DumpPath(const std::string& name) {
    return ResolvePath(GetJournalFolder(1) + name);
}

}  // namespace

HELP(CreatureHandlers, Command_PLMD) =
    "Writes what a tract in the brain of the creature @#TARG@ has learnt, and all the creature's "
    "chemicals, to a file in the journal of the game.  Tracts are counted from 0; with any other "
    "number the file holds the chemicals only.  @#PLMU@ reads it.";
void CreatureHandlers::Command_PLMD(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const std::string path = DumpPath(FetchDumpName(machine));
    ReportErrors("PalmDump Error", "CreatureHandlers::Command_PLMD", [&] {
        Creature& creature = RequireCreatureTarg(machine);
        const std::vector<Tract*>& tracts = creature.GetBrain().GetTracts();
        std::ofstream out = OpenOutput(path);
        if (HasPlace(tracts, number)) {
            WriteDendrites(out, *tracts[number]);
            out << trailer;
        }
        creature.GetBiochemistry().WriteDump(out);
        out.close();
        return out.good();
    });
}

HELP(CreatureHandlers, Command_PLMU) =
    "Reads a file that @#PLMD@ wrote into the creature @#TARG@.  A tract with another number of "
    "dendrites keeps what it has learnt, but the creature always gets the chemicals.";
void CreatureHandlers::Command_PLMU(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const std::string name = FetchDumpName(machine);
    // Those of older versions lie in the working folder.
    const std::string path = FileExists(DumpPath(name)) ? DumpPath(name) : ResolvePath(name);
    ReportErrors("PalmUndump Error", "CreatureHandlers::Command_PLMU", [&] {
        Creature& creature = RequireCreatureTarg(machine);
        const std::vector<Tract*>& tracts = creature.GetBrain().GetTracts();
        const CreatureMonitor::ScriptScope script(machine);
        std::ifstream in = OpenInput(path);
        if (HasPlace(tracts, number)) ReadWeights(in, *tracts[number]);
        return creature.GetBiochemistry().ReadDump(in);
    });
}
