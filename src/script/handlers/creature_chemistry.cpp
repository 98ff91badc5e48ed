// Chemicals, organs and the metabolism of a creature.

#include "creature/biochemistry/biochemistry.h"
#include "foundation/random.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"
#include "script/operands.h"

namespace {

// Each use goes through RequireCreatureTarg again, so the reference belongs to the creature that
// TARG names at that moment. Fetch a command's operands before calling this, as the handlers below
// do.
Biochemistry& RequireChemistry(VEXOMachine& machine) {
    return RequireCreatureTarg(machine).GetBiochemistry();
}

// Hands back the number it was given, so that the check can wrap an operand in one expression. A
// number that Chemicals::Exists refuses ends in the run error NoChemical, before it can serve as
// an index.
std::int32_t RequireChemical(std::int32_t chemical) {
    if (!Chemicals::Exists(chemical)) VEXOMachine::ThrowRunError(RunError::NoChemical);
    return chemical;
}

// Null stands for an organ that the creature hasn't: with three organs, 0 to 2 are found, while -1
// and 3 give null. The callers make different things of null: INJR picks an organ at random, ORGI
// and ORGF return -1. The chemistry keeps ownership of the organ.
Organ* FindOrgan(Biochemistry& chemistry, std::int32_t number) {
    const auto place = static_cast<std::size_t>(number);
    return number >= 0 && place < chemistry.organs.size() ? chemistry.organs[place].get() : nullptr;
}

}  // namespace

HELP(CreatureHandlers, Command_CHEM) =
    "Adjusts chemical (0 to 255) by concentration -1.0 to +1.0 in the target creature's "
    "bloodstream.";
// Both operands are fetched before the first return, so that the script goes on behind them even
// when nothing is done. A target that isn't a creature is passed over without an error, and that
// test comes before the one on the number: a chemical that doesn't exist raises an error only when
// the target is a creature.
void CreatureHandlers::Command_CHEM(VEXOMachine& machine) {
    const std::int32_t chemical = machine.FetchInteger();
    const float amount = machine.FetchFloat();
    if (!machine.GetTarg().IsCreatureAgent()) return;
    RequireChemical(chemical);
    // Chemical 0 changes no level and leaves no event with the monitor.
    if (chemical == 0) return;
    Creature& creature = machine.GetTarg().GetCreatureAgentReference();
    // Must exist before Adjust is called, since it provides the source that the change is booked
    // under, and it lasts until the event has been recorded.
    const CreatureMonitor::ScriptScope script(machine);
    const float change = creature.GetBiochemistry().Adjust(
        chemical, amount, script.GetSource(ChemicalChangeSource::scriptChemical));
    // A creature may have no monitor. The event keeps both the amount that was asked for and the
    // change that Adjust returned.
    if (CreatureMonitor* monitor = creature.GetMonitor())
        monitor->Record(ChemicalEvent{chemical, amount, change});
}

HELP(CreatureHandlers, FloatRV_CHEM) =
    "Returns concentration (0.0 to 1.0) of chemical (1 to 255) in the target creature's "
    "bloodstream.";
// The number is checked before the target, and it has to be, because it then indexes the levels
// directly.
float CreatureHandlers::FloatRV_CHEM(VEXOMachine& machine) {
    const std::int32_t chemical = RequireChemical(machine.FetchInteger());
    return RequireChemistry(machine).levels[static_cast<std::size_t>(chemical)];
}

// ---- Organs -------------------------------------------------------------------------------------

HELP(CreatureHandlers,
     Command_INJR) = "Injures an organ, -1 to randomly choose the organ, 0 for the body organ.";
void CreatureHandlers::Command_INJR(VEXOMachine& machine) {
    const Target target(machine);
    const std::int32_t number = machine.FetchInteger();
    const float amount = machine.FetchFloat();
    Biochemistry& chemistry = RequireChemistry(machine);
    // Without organs there is nothing to draw from: the count below would be 0 and the index would
    // point outside the list.
    if (chemistry.organs.empty()) return;
    Organ* organ = FindOrgan(chemistry, number);
    // Every number that finds no organ leads here, not just -1: with three organs, 7 also injures
    // a random one of 0 to 2.
    if (!organ) {
        const auto count = static_cast<std::int32_t>(chemistry.organs.size());
        organ = chemistry.organs[static_cast<std::size_t>(RandomGenerator::Below(count))].get();
    }
    // The amount counts in tenths of the organ's initial life force, so that it weighs the same on
    // weak and strong organs. With an initial force of 1000, an amount of 1 does 100 damage and an
    // amount of 10 does 1000.
    organ->ApplyDamage(amount * organ->initialLifeForce / 10);
}

HELP(CreatureHandlers, IntegerRV_ORGN) =
    "Returns how many organs the creature @#TARG@ has.  Organ 0 is the body itself.";
std::int32_t CreatureHandlers::IntegerRV_ORGN(VEXOMachine& machine) {
    return static_cast<std::int32_t>(RequireChemistry(machine).organs.size());
}

HELP(CreatureHandlers, IntegerRV_ORGI) =
    "Returns a number about an organ of the creature @#TARG@:<br>0 - receptors<br>1 - "
    "emitters<br>2 - reactions<p>For an organ that it hasn't, -1.  See also @#ORGN@ and @#ORGF@.";
// Both operands are read before the organ is looked up. A result of -1 can't be mistaken for a
// count, as those start at 0.
std::int32_t CreatureHandlers::IntegerRV_ORGI(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const std::int32_t data = machine.FetchInteger();
    const Organ* organ = FindOrgan(RequireChemistry(machine), number);
    if (!organ || data < 0 || data > 2) return -1;
    // The position in this array is the number that scripts pass, so its order must stay as the
    // help text gives it, and the upper limit in the test above must grow with it.
    const std::size_t counts[] = {organ->receptors.size(), organ->emitters.size(),
                                  organ->reactions.size()};
    return static_cast<std::int32_t>(counts[data]);
}

HELP(CreatureHandlers, FloatRV_ORGF) =
    "Returns a value of an organ of the creature @#TARG@:<br>0 - clock rate: how much of a tick "
    "each update brings<br>1 - short-term life force, as a share of the initial one<br>2 - how "
    "much of the damage is repaired in a tick<br>3 - injury that the next tick will bring<br>4 - "
    "initial life force<br>5 - short-term life force, which damage lowers and repair raises<br>6 - "
    "long-term life force, which is never repaired; the organ fails when it is gone<br>7 - share "
    "of the damage that becomes permanent in a tick<br>8 - energy that a tick costs<br>9 - damage "
    "of a tick without energy<p>For an organ that it hasn't, -1.  See also @#ORGN@ and @#ORGI@.";
// Works as ORGI does, but -1 comes back as a float.
float CreatureHandlers::FloatRV_ORGF(VEXOMachine& machine) {
    const std::int32_t number = machine.FetchInteger();
    const std::int32_t data = machine.FetchInteger();
    const Organ* organ = FindOrgan(RequireChemistry(machine), number);
    if (!organ || data < 0 || data > 9) return -1;
    // Data number 0 is the first entry and 9 the last; 6, for example, gives longTermLifeForce.
    // Scripts rely on these positions, so a new value belongs at the end, along with a higher
    // limit in the test above.
    const float values[] = {organ->clockRate,         organ->lifeForceShare,
                            organ->repairRate,        organ->injury,
                            organ->initialLifeForce,  organ->shortTermLifeForce,
                            organ->longTermLifeForce, organ->longTermRateDamage,
                            organ->energyCost,        organ->zeroEnergyDamage};
    return values[data];
}

// ---- Metabolism ---------------------------------------------------------------------------------

HELP(CreatureHandlers, IntegerRV_METS) =
    "Returns how many reactions, emitters and neuroemitters of the creature @#TARG@ stand still, "
    "because they would make energy for nothing.  0 where @#engine_metabolic_fairness@ allows "
    "that.  @#DBG: METL@ lists them.";
std::int32_t CreatureHandlers::IntegerRV_METS(VEXOMachine& machine) {
    Biochemistry& chemistry = RequireChemistry(machine);
    // Brings the list of suppressed operations up to date before it is counted. DBG: METL does the
    // same, so both tell of the same state.
    chemistry.UpdateFairness();
    return static_cast<std::int32_t>(chemistry.suppressed.size());
}

namespace {

// A list of keys and values.
class Description {
public:
    // Each call appends two items to one flat list, so keys stand at the even positions and their
    // values right behind them.
    template <class Value>
    void Add(const char* key, Value value) {
        list.emplace_back(key);
        list.emplace_back(std::move(value));
    }
    // Chosen over the template for lists of amounts. Each amount becomes a pair of its own, so 0.5
    // of chemical 3 and 1.0 of chemical 4 give [[3, 0.5], [4, 1.0]]. The call at the end passes a
    // Sequence and so reaches the template, not this overload again.
    void Add(const char* key, const std::vector<MetabolicFairness::ChemicalAmount>& amounts) {
        VEXOVar::Sequence pairs;
        for (const MetabolicFairness::ChemicalAmount& each : amounts)
            pairs.emplace_back(VEXOVar::Sequence{VEXOVar(each.chemical), VEXOVar(each.amount)});
        Add(key, std::move(pairs));
    }
    // A reference that isn't const, so that Describe can move the list out as its last step.
    VEXOVar::Sequence& Get() { return list; }

private:
    VEXOVar::Sequence list;
};

// The keys depend on the kind. Reactions have organ, index, inputs and outputs; emitters have
// organ, index, source, chemical and gain; neuroemitter outputs have index, output, chemical and
// amount.
VEXOVar Describe(const MetabolicFairness::SuppressedOperation& operation) {
    using MetabolicFairness::SuppressedOperation;
    // Indexed by operation.kind, so the names must stand in the order of that enum's values.
    static constexpr const char* kinds[] = {"reaction", "emitter", "neuroemitter-output"};
    Description text;
    text.Add("kind", kinds[operation.kind]);
    if (operation.kind != SuppressedOperation::neuroemitterOutput)
        text.Add("organ", operation.organ);
    text.Add("index", operation.index);
    if (operation.kind == SuppressedOperation::neuroemitterOutput)
        text.Add("output", operation.output);
    text.Add("reason", operation.reason == SuppressedOperation::fuelFree ? "fuel-free-atp-reaction"
                                                                         : "renewable-atp-source");
    if (operation.kind == SuppressedOperation::reaction) {
        text.Add("inputs", operation.inputs);
        text.Add("outputs", operation.outputs);
        return VEXOVar(std::move(text.Get()));
    }
    if (operation.kind == SuppressedOperation::emitter) {
        text.Add("source",
                 VEXOVar::Sequence{VEXOVar(operation.sourceOrgan), VEXOVar(operation.sourceTissue),
                                   VEXOVar(operation.sourceLocus)});
    }
    text.Add("chemical", operation.chemical);
    // The same field goes out under two names, depending on the kind.
    text.Add(operation.kind == SuppressedOperation::emitter ? "gain" : "amount", operation.gain);
    return VEXOVar(std::move(text.Get()));
}

}  // namespace

HELP(DebugHandlers, Command_DBG_METL) =
    "Stores a list of what @#METS@ counts in a variable.  Each item is a list of keys and values: "
    "kind (reaction, emitter or neuroemitter-output), the numbers by which the genome's order "
    "finds it, reason, and what it would turn into what.";
void DebugHandlers::Command_DBG_METL(VEXOMachine& machine) {
    const HeldVariable result(machine);
    Biochemistry& chemistry = RequireChemistry(machine);
    chemistry.UpdateFairness();
    VEXOVar::Sequence list;
    for (const MetabolicFairness::SuppressedOperation& operation : chemistry.suppressed)
        list.push_back(Describe(operation));
    VEXOVar value(std::move(list));
    VEXOVar& target = result.Get();
    // The finished value is measured before the variable is touched, so a list that nests too
    // deeply raises an error and leaves the old content in place. A reaction nests deepest: the
    // list holds the item, the item its inputs, and those hold pairs.
    if (value.ListDeeperThan(result.GetRoom())) VEXOMachine::ThrowRunError(RunError::ListTooDeep);
    target = std::move(value);
}
