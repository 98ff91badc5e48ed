/*
 * Finds the reactions and sources that would let a creature have energy without eating, and sets
 * their suppressed flags. The chemistry is flattened into a list of operations, each with sets of
 * chemicals for what it needs, gains and uses up, and a pointer to the flag in the real reaction
 * or output. Analysis first removes reactions that need no fuel, then works out which chemicals
 * are fuels and which operations could supply them unfed. Those candidates are tried against the
 * rest of the network, and the ones that would close the circle are suppressed. The reports of all
 * suppressed operations end up in the biochemistry.
 */
#include "creature/biochemistry/fairness.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cstddef>
#include <utility>

#include "creature/biochemistry/biochemistry.h"
#include "creature/sensory_faculty.h"
#include "creature/stimulus.h"
#include "world/world.h"

namespace MetabolicFairness {

namespace {

using ChemicalSet = std::bitset<Chemicals::count>;

// None for 0, and for what a script or a damaged file may have in the place of a chemical.
ChemicalSet Only(std::int32_t chemical) {
    ChemicalSet set;
    if (chemical > 0 && static_cast<std::size_t>(chemical) < set.size()) set.set(chemical);
    return set;
}
// These three are initialised in the order they stand in, which the last one needs.
const ChemicalSet energy = Only(Chemicals::energy);
const ChemicalSet spentEnergy = Only(Chemicals::spentEnergy);
const ChemicalSet anyEnergy = energy | spentEnergy;

// A reaction, or a source: an emitter or neuroemitter, which makes a chemical out of none.
struct Operation {
    bool IsSource() const { return report.kind != SuppressedOperation::reaction; }

    SuppressedOperation report;
    // Points into an organ or neuroemitter of the biochemistry, so those lists must not change
    // while operations are in use.
    bool* suppressed = nullptr;
    // Includes what a reaction needs but gives back, which is in neither of the sets below. Empty
    // for a source.
    ChemicalSet inputs;
    ChemicalSet produced;  // more of it comes out than goes in
    ChemicalSet consumed;  // the other way round
};

bool NetProducesAny(const Operation& operation, const ChemicalSet& chemicals) {
    return (operation.produced & chemicals).any();
}

// ---- The network of a chemistry -----------------------------------------------------------------

Operation MakeReaction(Reaction& reaction, std::int32_t organ, std::int32_t index) {
    // Amounts are summed for each chemical over both sides. With 1 A + 1 B making 1 A + 2 C, A
    // comes to 0, B to -1 and C to 2: A and B are inputs, only B is consumed, and only C is
    // produced.
    Operation operation;
    operation.suppressed = &reaction.suppressed;
    operation.report.organ = organ;
    operation.report.index = index;
    std::array<float, Chemicals::count> net{};
    for (const Reaction::Share& reactant : reaction.reactants) {
        if (reactant.chemical == 0) continue;
        operation.report.inputs.push_back({reactant.chemical, reactant.amount});
        operation.inputs.set(reactant.chemical);
        net[reactant.chemical] -= reactant.amount;
    }
    for (const Reaction::Share& product : reaction.products) {
        if (product.chemical == 0) continue;
        operation.report.outputs.push_back({product.chemical, product.amount});
        net[product.chemical] += product.amount;
    }
    for (std::size_t chemical = 0; chemical < net.size(); ++chemical) {
        operation.produced[chemical] = net[chemical] > 0;
        operation.consumed[chemical] = net[chemical] < 0;
    }
    return operation;
}

Operation MakeSource(bool& suppressed, std::uint8_t chemical, float gain,
                     SuppressedOperation::Kind kind, std::int32_t index) {
    // Inputs stay empty, so nothing is missing for a source and it works as soon as it takes part.
    Operation operation;
    operation.suppressed = &suppressed;
    operation.produced = Only(chemical);
    operation.report.kind = kind;
    operation.report.index = index;
    operation.report.chemical = chemical;
    operation.report.gain = gain;
    return operation;
}

// All reactions, and behind them all sources.
std::vector<Operation> FindOperations(Biochemistry& biochemistry) {
    std::vector<Operation> operations;
    std::int32_t organNumber = 0;
    for (const std::unique_ptr<Organ>& organ : biochemistry.organs) {
        std::int32_t index = 0;
        for (Reaction& reaction : organ->reactions)
            operations.push_back(MakeReaction(reaction, organNumber, index++));
        ++organNumber;
    }
    organNumber = 0;
    for (const std::unique_ptr<Organ>& organ : biochemistry.organs) {
        std::int32_t index = -1;
        for (Emitter& emitter : organ->emitters) {
            // Counted before the test, so that a report names the emitter's place in its organ
            // even when others before it are skipped.
            ++index;
            if (emitter.chemical == 0 || !(emitter.gain > 0)) continue;
            Operation source = MakeSource(emitter.suppressed, emitter.chemical, emitter.gain,
                                          SuppressedOperation::emitter, index);
            source.report.organ = organNumber;
            source.report.sourceOrgan = emitter.organ;
            source.report.sourceTissue = emitter.tissue;
            source.report.sourceLocus = emitter.locus;
            operations.push_back(std::move(source));
        }
        ++organNumber;
    }
    std::int32_t index = 0;
    for (Neuroemitter& neuroemitter : biochemistry.neuroemitters) {
        std::int32_t number = -1;
        for (Neuroemitter::Output& output : neuroemitter.outputs) {
            ++number;
            // Written this way round, the test also skips an amount that is not a number.
            if (output.chemical == 0 || !(output.amount > 0)) continue;
            Operation source = MakeSource(output.suppressed, output.chemical, output.amount,
                                          SuppressedOperation::neuroemitterOutput, index);
            source.report.output = number;
            operations.push_back(std::move(source));
        }
        ++index;
    }
    return operations;
}

// ---- What can be made out of spent energy -------------------------------------------------------

// Which operations need a chemical, by chemical.
using Consumers = std::array<std::vector<std::size_t>, Chemicals::count>;

// Grows with every operation that takes part.
class ReachableChemicals {
public:
    ReachableChemicals(const std::vector<Operation>& all, const Consumers& theirConsumers)
        : operations(&all), consumers(&theirConsumers), takesPart(all.size()) {
        for (const Operation& operation : all)
            missing.push_back(static_cast<std::uint8_t>(operation.inputs.count()));
        // Spent energy counts as present from the start. No operation takes part yet, so this only
        // lowers the counts of what is missing.
        Reach(spentEnergy);
    }

    // If inputs are still missing, nothing follows now; Reach picks the operation up when the last
    // of them is made.
    void Add(std::size_t operation) {
        takesPart[operation] = true;
        if (missing[operation] == 0) Reach((*operations)[operation].produced);
    }
    // Whether there would be energy if one more took part.
    bool HasEnergyWith(std::size_t operation) const {
        const bool changesNothing =
            missing[operation] > 0 || ((*operations)[operation].produced & ~reached).none();
        if (changesNothing) return HasEnergy();
        // Tried on a copy, because an operation can't be taken out again. The copy shares the
        // operations and consumers but has its own counts and sets.
        ReachableChemicals more = *this;
        more.Add(operation);
        return more.HasEnergy();
    }
    const ChemicalSet& Get() const { return reached; }
    bool HasEnergy() const { return reached[Chemicals::energy]; }

private:
    // Spreads in waves: new chemicals complete the inputs of some operations, whose products are
    // the next wave. Removing what is already reached ends circles and makes sure that each
    // chemical lowers the count of a consumer only once.
    void Reach(ChemicalSet chemicals) {
        for (chemicals &= ~reached; chemicals.any(); chemicals &= ~reached) {
            reached |= chemicals;
            ChemicalSet next;
            for (std::size_t chemical = 0; chemical < chemicals.size(); ++chemical) {
                if (!chemicals[chemical]) continue;
                for (const std::size_t consumer : (*consumers)[chemical]) {
                    // The count has to fall even for operations that don't take part, or Add would
                    // later find inputs missing that are there. An operation with two inputs goes
                    // from 2 to 1 with the first and works at 0.
                    if (--missing[consumer] == 0 && takesPart[consumer])
                        next |= (*operations)[consumer].produced;
                }
            }
            chemicals = next;
        }
    }

    const std::vector<Operation>* operations;
    const Consumers* consumers;
    std::vector<bool> takesPart;
    std::vector<std::uint8_t> missing;  // inputs of each operation that nothing makes yet
    ChemicalSet reached;
};

// ---- The analysis -------------------------------------------------------------------------------

class Analysis {
public:
    Analysis(std::vector<Operation>& all, const ChemicalSet& itsFood, const ChemicalSet& itsDrives)
        : operations(all), food(itsFood), drives(itsDrives) {
        for (std::size_t i = 0; i < operations.size(); ++i) {
            for (std::size_t chemical = 0; chemical < Chemicals::count; ++chemical) {
                if (operations[i].inputs[chemical]) consumers[chemical].push_back(i);
            }
        }
    }

    // The order matters, as each step uses the flags or sets of those before it. The network is
    // first tried with all operations left but no food; if even that gives no energy, nothing more
    // needs suppressing. Otherwise what it reached, less the fuels, is what the creature has
    // anyway.
    void Run() {
        SuppressFuelFreeReactions();
        ReachableChemicals all(operations, consumers);
        for (std::size_t i = 0; i < operations.size(); ++i) {
            if (!*operations[i].suppressed) all.Add(i);
        }
        if (!all.HasEnergy()) return;
        FindFuels();
        FindInternalReactions(all.Get() & ~fuels);
        FindPrecursors();
        SuppressRenewableSources(FindCandidates());
    }

private:
    struct Candidate {
        std::size_t operation;
        int depth;
    };

    // The flag takes effect at once: later steps that ask for active reactions pass over this one.
    void Suppress(std::size_t operation, SuppressedOperation::Reason reason) {
        *operations[operation].suppressed = true;
        operations[operation].report.reason = reason;
    }

    template <class Action>
    void ForActiveReactions(Action action) {
        for (std::size_t i = 0; i < operations.size(); ++i) {
            if (!operations[i].IsSource() && !*operations[i].suppressed) action(operations[i]);
        }
    }

    // Energy for nothing but spent energy.
    void SuppressFuelFreeReactions() {
        for (std::size_t i = 0; i < operations.size(); ++i) {
            const Operation& operation = operations[i];
            // Judged by what is used up, not by what is needed. Spent energy turned into energy
            // with the help of an unchanged third chemical is still suppressed, while a reaction
            // that also uses up some of the third is not.
            if (!operation.IsSource() && NetProducesAny(operation, energy) &&
                (operation.consumed & ~anyEnergy).none()) {
                Suppress(i, SuppressedOperation::fuelFree);
            }
        }
    }

    // Energy, food, what energy is made of, and what is made of them.
    void FindFuels() {
        // Collected over all reactions before the fuels, since an input of an energy reaction
        // counts as fuel only if some reaction makes it with the help of more than energy, spent
        // energy and drives.
        ChemicalSet madeOfOthers;
        ForActiveReactions([&](const Operation& reaction) {
            if ((reaction.inputs & ~anyEnergy & ~drives).any()) madeOfOthers |= reaction.produced;
        });
        fuels = energy | (food & ~spentEnergy & ~drives);
        ForActiveReactions([&](const Operation& reaction) {
            if (NetProducesAny(reaction, energy))
                fuels |= reaction.inputs & ~anyEnergy & ~drives & madeOfOthers;
        });
        // Repeated because a reaction may stand before the one that makes its input. If B makes C
        // is listed before A makes B, and A is food, the first round adds B and the second C.
        // Fuels only grow, so this ends.
        ChemicalSet before;
        do {
            before = fuels;
            ForActiveReactions([&](const Operation& reaction) {
                if ((reaction.inputs & fuels & ~anyEnergy & ~drives).any())
                    fuels |= reaction.produced & ~spentEnergy & ~drives;
            });
        } while (fuels != before);
    }

    // Those that need nothing but what the creature has anyway.
    void FindInternalReactions(const ChemicalSet& available) {
        isInternal.resize(operations.size());
        for (std::size_t i = 0; i < operations.size(); ++i) {
            const Operation& operation = operations[i];
            // Energy itself is among the fuels and so not available; a reaction that needs energy
            // or another fuel is not internal.
            isInternal[i] = !operation.IsSource() && !*operation.suppressed &&
                            (operation.inputs & ~spentEnergy & ~available).none();
        }
    }

    // What internal reactions turn into fuel, in one step or several.
    void FindPrecursors() {
        // Works backwards from the fuels. If P becomes Q and Q becomes fuel, Q is found first and
        // P through it. Only what is used up counts, not what a reaction gives back.
        ChemicalSet before;
        do {
            before = precursors;
            for (std::size_t i = 0; i < operations.size(); ++i) {
                if (isInternal[i] && NetProducesAny(operations[i], fuels | precursors))
                    precursors |= operations[i].consumed & ~spentEnergy & ~drives;
            }
        } while (precursors != before);
    }

    // What sources make at once, and what can be made of that in one reaction, in two and so on.
    void FindLevels() {
        // Each level contains the one before it, and the last holds all that can be reached. New
        // products gather in next and are not used until the following round, which keeps one
        // reaction to a level.
        levels.assign(1, spentEnergy);
        for (const Operation& operation : operations) {
            if (operation.IsSource()) levels.front() |= operation.produced;
        }
        for (ChemicalSet next = levels.front();; levels.push_back(next)) {
            ForActiveReactions([&](const Operation& reaction) {
                if ((reaction.inputs & ~levels.back()).none()) next |= reaction.produced;
            });
            if (next == levels.back()) return;
        }
    }

    int GetDepth(const Operation& operation) const {
        if (operation.IsSource()) return 0;
        // Inputs that no level holds are left out, or the loop would run past the last level. With
        // levels {A}, {A, B} and {A, B, C}, a reaction of A and B has depth 2, as B is missing
        // from the first.
        const ChemicalSet inputs = operation.inputs & levels.back();
        int depth = 1;
        while ((inputs & ~levels[static_cast<std::size_t>(depth - 1)]).any())
            ++depth;
        return depth;
    }

    // What may have a part in making energy out of nothing; the deepest come first.
    std::vector<Candidate> FindCandidates() {
        FindLevels();
        std::vector<Candidate> candidates;
        for (const bool sources : {true, false}) {
            for (std::size_t i = 0; i < operations.size(); ++i) {
                const Operation& operation = operations[i];
                if (operation.IsSource() != sources) continue;
                if (sources ? NetProducesAny(operation, fuels)
                            : isInternal[i] && MakesFuel(operation))
                    candidates.push_back({i, GetDepth(operation)});
            }
        }
        // Sources have depth 0 and reactions at least 1, so sources end up last. Among equals the
        // order of the operations stays, which makes the choice the same each time.
        std::stable_sort(candidates.begin(), candidates.end(),
                         [](const Candidate& a, const Candidate& b) { return a.depth > b.depth; });
        return candidates;
    }

    bool MakesFuel(const Operation& reaction) const {
        if (NetProducesAny(reaction, fuels)) return true;
        const ChemicalSet consumed = reaction.consumed & ~spentEnergy;
        // A reaction that uses up nothing but drives, apart from spent energy, doesn't count for
        // making a precursor, though it does for making a fuel. One that uses up nothing at all
        // isn't exempt.
        const bool takesOnlyDrives = consumed.any() && (consumed & ~drives).none();
        return NetProducesAny(reaction, precursors) && !takesOnlyDrives;
    }

    // Suppresses each that makes energy by itself, and of the others as few as it takes.
    void SuppressRenewableSources(const std::vector<Candidate>& candidates) {
        std::vector<bool> isCandidate(operations.size());
        for (const Candidate& candidate : candidates)
            isCandidate[candidate.operation] = true;
        // The base for both rounds: the operations that are not suppressed and not in question.
        ReachableChemicals reachable(operations, consumers);
        for (std::size_t i = 0; i < operations.size(); ++i) {
            if (!isCandidate[i] && !*operations[i].suppressed) reachable.Add(i);
        }
        // Nothing is added in this round, so each candidate is judged alone against the same base
        // and their order has no influence.
        for (const Candidate& candidate : candidates) {
            if (reachable.HasEnergyWith(candidate.operation))
                Suppress(candidate.operation, SuppressedOperation::renewable);
        }
        // Now the harmless ones are added one by one, and one that would complete the way to
        // energy is suppressed instead. Say energy needs both F and G, each made by a source:
        // neither gives energy alone, so the first source is kept and the second suppressed. Being
        // tried early favours a candidate, so deep reactions are kept rather than sources.
        for (const Candidate& candidate : candidates) {
            if (*operations[candidate.operation].suppressed) continue;
            if (reachable.HasEnergyWith(candidate.operation)) {
                Suppress(candidate.operation, SuppressedOperation::renewable);
            } else {
                reachable.Add(candidate.operation);
            }
        }
    }

    // A reference, because the reasons written here are read by Analyse afterwards.
    std::vector<Operation>& operations;
    const ChemicalSet food;
    const ChemicalSet drives;
    Consumers consumers;
    ChemicalSet fuels;
    ChemicalSet precursors;
    std::vector<bool> isInternal;
    std::vector<ChemicalSet> levels;
};

// What eating adds to.
ChemicalSet FindFood(const SensoryFaculty& senses) {
    ChemicalSet food;
    for (std::size_t meal = Stimuli::firstMeal; meal <= Stimuli::lastMeal; ++meal) {
        const Stimulus& stimulus = senses.stimulusTable[meal];
        for (std::size_t i = 0; i < stimulus.chemical.size(); ++i) {
            // A meal that lowers a chemical, or leaves it as it is, doesn't make it food.
            if (stimulus.amount[i] > 0) food |= Only(stimulus.chemical[i]);
        }
    }
    return food;
}

ChemicalSet FindDriveChemicals(const SensoryFaculty& senses) {
    ChemicalSet drives;
    for (const std::int32_t chemical : senses.driveChemicals)
        drives |= Only(chemical);
    return drives;
}

}  // namespace

bool IsWanted() {
    const World* world = World::Current();
    // Only the lowest bit decides: 3 means yes, 2 means no. Without a world fairness isn't wanted.
    return world && (world->GetMetabolicFairness() & 1);
}

void Analyse(Biochemistry& biochemistry) {
    biochemistry.isFair = IsWanted();
    biochemistry.suppressed.clear();
    std::vector<Operation> operations = FindOperations(biochemistry);
    // Flags of an earlier analysis are cleared before the test below, so that operations work
    // again when fairness is no longer wanted, and so that the new analysis starts from the whole
    // network.
    for (const Operation& operation : operations)
        *operation.suppressed = false;
    if (!biochemistry.isFair) return;
    const SensoryFaculty& senses = biochemistry.GetCreature().GetSensoryFaculty();
    Analysis(operations, FindFood(senses), FindDriveChemicals(senses)).Run();
    // Reports come in the order of the operations: reactions, then emitters, then outputs of
    // neuroemitters. They can be moved out, as the list ends here.
    for (Operation& operation : operations) {
        if (*operation.suppressed) biochemistry.suppressed.push_back(std::move(operation.report));
    }
}

}  // namespace MetabolicFairness
