/*
 * Finds the operations to suppress so that energy, chemical 35, can't be had from spent energy,
 * chemical 36, and emitters alone. The constructor turns reactions, emitters and neuroemitters
 * into operations with sets of inputs and outputs, and then calls Run, which decides once. From
 * then on GetSuppressed only lists the result. What matters is which chemicals can arise at all,
 * not how much of them.
 */
#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "creature/biochemistry/biochemistry.h"

// The analysis of a metabolism, step by step as its rules read. The engine's own must suppress the
// same operations.
class PlainFairness {
public:
    PlainFairness(const Biochemistry& chemistry, std::set<int> itsFood, std::set<int> itsDrives)
        : food(std::move(itsFood)), drives(std::move(itsDrives)) {
        for (std::size_t organ = 0; organ < chemistry.organs.size(); ++organ) {
            int index = 0;
            for (const Reaction& reaction : chemistry.organs[organ]->reactions) {
                Operation& operation = operations.emplace_back();
                operation.name = Name('r', organ, index++);
                for (const Reaction::Share& share : reaction.reactants) {
                    if (share.chemical == 0) continue;
                    operation.inputs.insert(share.chemical);
                    // Amounts add up over both sides, so a chemical that comes back whole ends at
                    // 0 while still being an input.
                    operation.net[share.chemical] -= share.amount;
                }
                for (const Reaction::Share& share : reaction.products) {
                    if (share.chemical == 0) continue;
                    operation.outputs.insert(share.chemical);
                    operation.net[share.chemical] += share.amount;
                }
            }
        }
        // Reactions stand before this place and sources from here on; Run tells them apart by it.
        reactionCount = operations.size();
        for (std::size_t organ = 0; organ < chemistry.organs.size(); ++organ) {
            int index = 0;
            for (const Emitter& emitter : chemistry.organs[organ]->emitters)
                AddSource(Name('e', organ, index++), emitter.chemical, emitter.gain);
        }
        int index = 0;
        for (const Neuroemitter& neuroemitter : chemistry.neuroemitters) {
            for (std::size_t i = 0; i < 4; ++i) {
                // Each of the four outputs is a source of its own and can be suppressed alone. Its
                // name has the output where others have the organ.
                AddSource(Name('n', i, index), neuroemitter.outputs[i].chemical,
                          neuroemitter.outputs[i].amount);
            }
            ++index;
        }
        Run();
    }

    static std::string Name(char kind, std::size_t organ, int index) {
        return kind + std::to_string(organ) + '.' + std::to_string(index) + ' ';
    }
    // Lists in the order of the operations, not in that of their suppression, so that equal sets
    // give equal text.
    std::string GetSuppressed() const {
        std::string text;
        for (std::size_t i = 0; i < operations.size(); ++i) {
            if (suppressed.contains(i)) text += operations[i].name;
        }
        return text;
    }

private:
    struct Operation {
        std::string name;
        std::set<int> inputs, outputs;
        std::map<int, float> net;
    };

    void AddSource(const std::string& name, int chemical, float amount) {
        // Written this way, the test also turns away an amount that isn't a number.
        if (chemical == 0 || !(amount > 0)) return;
        Operation& source = operations.emplace_back();
        source.name = name;
        source.outputs = {chemical};
        // Any number above 0 would do, as only the sign of a net amount is ever looked at.
        source.net[chemical] = 1;
    }

    float Net(std::size_t operation, int chemical) const {
        const auto found = operations[operation].net.find(chemical);
        return found == operations[operation].net.end() ? 0 : found->second;
    }
    // An output counts only if more of it comes out than goes in.
    bool Produces(std::size_t operation, const std::set<int>& chemicals) const {
        const std::set<int>& outputs = operations[operation].outputs;
        return std::any_of(outputs.begin(), outputs.end(),
                           [&](int c) { return Net(operation, c) > 0 && chemicals.contains(c); });
    }

    // Everything that can arise from chemical 36 with the given operations. Sources have no inputs
    // and always take part. It repeats until a pass adds nothing, because an operation may feed
    // one that was passed earlier.
    std::set<int> Reachable(const std::set<std::size_t>& active) const {
        std::set<int> reached{36};
        for (std::size_t before = 0; before != reached.size();) {
            before = reached.size();
            for (const std::size_t i : active) {
                if (std::includes(reached.begin(), reached.end(), operations[i].inputs.begin(),
                                  operations[i].inputs.end())) {
                    reached.insert(operations[i].outputs.begin(), operations[i].outputs.end());
                }
            }
        }
        return reached;
    }

    // First drops reactions that plainly make energy for nothing, then marks food and what comes
    // of it, collects the candidates that reach these without using any, and last tries out which
    // of them must go.
    void Run() {
        std::vector<std::size_t> a;  // the active reactions
        std::set<std::size_t> active;
        for (std::size_t i = 0; i < operations.size(); ++i) {
            const std::set<int>& inputs = operations[i].inputs;
            const bool isFree = std::all_of(inputs.begin(), inputs.end(), [&](int c) {
                // Inputs that aren't used up don't pay for the energy. In 36 + 20 to 35 + 20 the
                // net amount of 20 is 0, so the reaction is suppressed at once.
                return c == 35 || c == 36 || Net(i, c) >= 0;
            });
            if (i < reactionCount && Net(i, 35) > 0 && isFree) {
                suppressed.insert(i);
                continue;
            }
            if (i < reactionCount) a.push_back(i);
            active.insert(i);
        }
        const std::set<int> c0 = Reachable(active);
        // Energy is already out of reach without food, so nothing else has to go.
        if (!c0.contains(35)) return;

        // What reactions gain from at least one input other than energy, spent energy and drives.
        std::set<int> p;
        for (const std::size_t i : a) {
            for (const int input : operations[i].inputs) {
                if (input == 35 || input == 36 || drives.contains(input)) continue;
                for (const int c : operations[i].outputs) {
                    if (Net(i, c) > 0) p.insert(c);
                }
            }
        }
        // Starts with energy and food, and grows by what energy is made from and by what is made
        // of its members.
        std::set<int> f{35};
        for (const int c : food) {
            if (c != 36 && !drives.contains(c)) f.insert(c);
        }
        for (const std::size_t i : a) {
            for (const int c : operations[i].inputs) {
                // An input of an energy-making reaction joins only if another step yields it, that
                // is, if it is in p.
                if (Net(i, 35) > 0 && c != 35 && c != 36 && !drives.contains(c) && p.contains(c))
                    f.insert(c);
            }
        }
        for (std::size_t before = 0; before != f.size();) {
            before = f.size();
            for (const std::size_t i : a) {
                const std::set<int>& inputs = operations[i].inputs;
                if (std::none_of(inputs.begin(), inputs.end(), [&](int c) {
                        // Energy is a member but doesn't count as an input here; otherwise all
                        // that is made with energy would pass for food.
                        return f.contains(c) && c != 35 && c != 36 && !drives.contains(c);
                    })) {
                    continue;
                }
                for (const int c : operations[i].outputs) {
                    if (c != 36 && !drives.contains(c) && Net(i, c) > 0) f.insert(c);
                }
            }
        }
        std::vector<std::size_t> a2;
        for (const std::size_t i : a) {
            const std::set<int>& inputs = operations[i].inputs;
            // Keeps the reactions that can run without any member of f, on what is within reach
            // alone.
            if (std::all_of(inputs.begin(), inputs.end(),
                            [&](int c) { return c == 36 || (c0.contains(c) && !f.contains(c)); })) {
                a2.push_back(i);
            }
        }
        std::set<int> r;
        std::set<int> t = f;
        for (std::size_t before = 1; before != t.size() + r.size();) {
            before = t.size() + r.size();
            for (const std::size_t i : a2) {
                if (operations[i].inputs.empty() || !Produces(i, t)) continue;
                for (const int c : operations[i].inputs) {
                    // A chemical that comes back whole isn't used up on the way, so it is no
                    // precursor.
                    if (c == 36 || drives.contains(c) || r.contains(c) || Net(i, c) >= 0) continue;
                    r.insert(c);
                    t.insert(c);
                }
            }
        }
        // How many steps a chemical is away from spent energy and the sources, both at 0. If 36
        // gives 20 and 20 gives 35, their depths are 1 and 2.
        std::map<int, int> depths{{36, 0}};
        for (std::size_t i = reactionCount; i < operations.size(); ++i)
            depths[*operations[i].outputs.begin()] = 0;
        for (int level = 1;; ++level) {
            const std::size_t before = depths.size();
            for (const std::size_t i : a) {
                const std::set<int>& inputs = operations[i].inputs;
                // Demanding a smaller depth keeps a chemical found in this round from being used
                // before the next one. An entry once made stays, so the shortest way counts.
                if (std::all_of(inputs.begin(), inputs.end(),
                                [&](int c) { return depths.contains(c) && depths[c] < level; })) {
                    for (const int c : operations[i].outputs)
                        depths.emplace(c, level);
                }
            }
            if (depths.size() == before) break;
        }
        std::vector<std::pair<int, std::size_t>> candidates;
        for (std::size_t i = reactionCount; i < operations.size(); ++i) {
            // Sources have the depth 0 and reactions at least 1, so sources come last in the
            // sorted order.
            if (f.contains(*operations[i].outputs.begin())) candidates.emplace_back(0, i);
        }
        for (const std::size_t i : a2) {
            int others = 0, ofDrives = 0, depth = 0;
            for (const int c : operations[i].inputs) {
                if (depths.contains(c)) depth = std::max(depth, depths[c]);
                if (c == 36 || Net(i, c) >= 0) continue;
                ++others;
                ofDrives += drives.contains(c);
            }
            // A reaction that uses up nothing but drives is a candidate only if it makes a member
            // of f directly, not for a mere precursor.
            const bool onlyDrives = others > 0 && others == ofDrives;
            if (Produces(i, f) || (Produces(i, r) && !onlyDrives))
                candidates.emplace_back(depth + 1, i);
        }
        // The deepest first, and equal ones in the order of the operations. The order decides the
        // outcome of the last loop.
        std::stable_sort(candidates.begin(), candidates.end(),
                         [](const auto& x, const auto& y) { return x.first > y.first; });
        // All candidates leave before the first trial, so that each is judged without the help of
        // the others.
        for (const auto& [depth, i] : candidates)
            active.erase(i);
        for (const auto& [depth, i] : candidates) {
            active.insert(i);
            // Whatever brings energy within reach on its own has to go in any case.
            if (Reachable(active).contains(35)) suppressed.insert(i);
            active.erase(i);
        }
        for (const auto& [depth, i] : candidates) {
            if (suppressed.contains(i)) continue;
            active.insert(i);
            // The rest come back one by one and stay while energy is out of reach. Of two that
            // make it only together, the first stays and the second is suppressed.
            if (!Reachable(active).contains(35)) continue;
            active.erase(i);
            suppressed.insert(i);
        }
    }

    std::set<int> food, drives;
    std::vector<Operation> operations;
    std::size_t reactionCount = 0;
    // Holds places in the list of operations, which doesn't change once Run has begun.
    std::set<std::size_t> suppressed;
};
