/*
 * Computes the levels of 256 chemicals update by update, as a reference for the engine. The
 * constructor goes through the genes twice, first for what concerns the whole body, then for
 * organs and their operations, which belong to the organ gene last seen. Update lets the
 * neuroemitters work, then the organs one after another, and then decays all levels. Every step
 * changes the shared concentrations and loci at once, so the order of steps, and even where a
 * double is rounded to a float, is part of the result.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <list>
#include <vector>

#include "creature/genes.h"
#include "creature/lone_creature.h"

// The chemistry of a creature at the beginning of its life, written down step by step as its rules
// read, without any thought for speed. The engine's own must give the same numbers to the bit.
class PlainChemistry {
public:
    // Flag 1 makes it lower its locus instead of raising it; flag 2 makes it give its whole gain
    // as soon as the threshold is passed.
    struct Receptor {
        int organ, tissue, locus, chemical;
        float threshold, nominal, gain;
        int flags;
    };
    // Flag 1 clears the source after emitting, flag 2 emits the whole gain whatever the strength,
    // and flag 4 reads the source upside down, as 1 minus its value.
    struct Emitter {
        int organ, tissue, locus, chemical;
        float threshold, rate, gain;
        int flags;
        float clock;
    };
    // The first two places are used up and the last two are made. A rate of 1 turns half of what
    // is possible in a tick, a rate of 0 nothing. Receptors can write the rate.
    struct Reaction {
        float amounts[4];
        int chemicals[4];
        float rate;
    };
    // The values given here are those of the body, which has no gene. The share is the short-term
    // life force divided by the initial one, once anything has recomputed it.
    struct Organ {
        float clockRate = 0.5f, clock = 0, share = 0.5f, repairRate = 0, injury = 0;
        float initial = 500000, shortTerm = 500000, longTerm = 500000;
        float longTermRateDamage = 10.0f / 255, energyCost = 0, zeroEnergyDamage = 3906.25f;
        // Receptors of the same locus form a group, since together they give it one value.
        std::vector<std::vector<Receptor>> groups;
        std::vector<Emitter> emitters;
        std::vector<Reaction> reactions;
    };

    // The inputs point into the loci of the same PlainChemistry, so a copy of that object would go
    // on reading the loci of the first.
    struct Neuroemitter {
        float* inputs[3];
        float rate;
        int chemicals[4];
        float amounts[4];
        float clock;
    };

    explicit PlainChemistry(const std::vector<NumberGene>& genes) {
        for (const NumberGene& gene : genes) {
            if (gene.kind.type == 1 && gene.kind.subtype == 3) {
                for (int c = 0; c < 256; ++c) {
                    const float x = gene.data[c] / 255.0f * 32;
                    // The byte 0 needs its own case: the formula would give 2^-1 = 0.5, but the
                    // chemical has to vanish at once.
                    decay[c] = x == 0 ? 0 : float(std::pow(2.0, -1 / std::pow(2.2, double(x))));
                }
            } else if (gene.kind.type == 1 && gene.kind.subtype == 4) {
                concentration[gene.data[0]] = gene.data[1] / 255.0f;
            } else if (gene.kind.type == 1 && gene.kind.subtype == 5) {
                AddNeuroemitter(gene.data);
            }
        }
        // The body comes first and takes all operations that stand before any organ gene.
        organs.emplace_back();
        // The place of the latest reaction in the current organ, or -1 if there is none yet.
        // Receptors that act on a reaction mean this one.
        int reaction = -1;
        for (const NumberGene& gene : genes) {
            const std::vector<std::uint8_t>& b = gene.data;
            if (gene.kind.type == 3) {
                reaction = -1;
                Organ& organ = organs.emplace_back();
                organ.clockRate = b[0] / 255.0f;
                organ.longTermRateDamage = b[1] / 255.0f;
                // At least 1 / 255, because the initial life force is a divisor later. The byte 0
                // thus gives about 3922 instead of 0.
                organ.share = std::max(b[2] / 255.0f, 1 / 255.0f);
                organ.initial = organ.shortTerm = organ.longTerm = organ.share * 1000000;
                organ.clock = b[3] / 255.0f;
                organ.zeroEnergyDamage = organ.initial * (b[4] / 255.0f) / 255;
            } else if (gene.kind.type == 1 && gene.kind.subtype == 0) {
                // Four kinds of target for receptors, by the low two bits. For the last kind the
                // tissue byte is replaced by the latest reaction.
                AddReceptor({b[0] & 3, (b[0] & 3) == 3 ? reaction : b[1], b[2], b[3], b[4] / 255.0f,
                             b[5] / 255.0f, b[6] / 255.0f, b[7]});
            } else if (gene.kind.type == 1 && gene.kind.subtype == 1) {
                // Emitters know just three kinds, by remainder, so they never read a reaction's
                // rate. The byte 4 lets the clock advance by 0.25 per tick; 0 counts as 1 and
                // avoids a division by zero.
                AddEmitter({b[0] % 3, b[1], b[2], b[3], b[4] / 255.0f,
                            1.0f / std::max<int>(b[5], 1), b[6] / 255.0f, b[7], 0});
            } else if (gene.kind.type == 1 && gene.kind.subtype == 2) {
                Reaction& added = organs.back().reactions.emplace_back();
                for (int i = 0; i < 4; ++i) {
                    const int amount = b[2 * i];
                    // Amounts from 1 to 16 stay as they are, others are wrapped into that range: 0
                    // becomes 1, 17 becomes 2 and 20 becomes 5. None can be 0, by which React
                    // would divide.
                    added.amounts[i] = amount >= 1 && amount <= 16 ? amount : (amount & 15) + 1;
                    added.chemicals[i] = b[2 * i + 1];
                }
                added.rate = 1 - b[8] / 255.0f;
                reaction = int(organs.back().reactions.size()) - 1;
            }
        }
        // This waits until all genes are read, as it counts every operation. Ten of them cost 10 /
        // 2550 + 0.0078, about 0.0117, summed as a double and rounded once.
        for (Organ& organ : organs) {
            std::size_t count = organ.emitters.size() + organ.reactions.size();
            for (const auto& group : organ.groups)
                count += group.size();
            organ.energyCost = float(count / 2550.0 + 0.0078);
        }
    }

    void Update() {
        for (Neuroemitter& neuroemitter : neuroemitters)
            Emit(neuroemitter);
        for (Organ& organ : organs)
            Update(organ);
        // Decay comes last and so also strikes what was made in this very update.
        for (int c = 0; c < 256; ++c)
            concentration[c] = concentration[c] * decay[c];
    }

    std::array<float, 256> concentration{};
    // Without a half-life gene the factors stay 0, and every chemical is gone after one update.
    std::array<float, 256> decay{};
    std::vector<Neuroemitter> neuroemitters;
    std::list<Organ> organs;
    PlainLoci loci;

private:
    // Equal receptors don't replace each other; they join the group and are averaged. Groups keep
    // the order in which their loci first appeared.
    void AddReceptor(const Receptor& added) {
        for (auto& group : organs.back().groups) {
            if (group[0].organ == added.organ && group[0].tissue == added.tissue &&
                group[0].locus == added.locus) {
                group.push_back(added);
                return;
            }
        }
        organs.back().groups.push_back({added});
    }

    void AddNeuroemitter(const std::vector<std::uint8_t>& b) {
        Neuroemitter added{};
        for (int i = 0; i < 3; ++i) {
            const int lobe = b[2 * i];
            // The lobe numbers 0 and 255 mean an unused input. It points to the spare locus, by
            // which Emit recognises it.
            added.inputs[i] = lobe == 0 || lobe == 255
                                  ? &loci.spare
                                  : loci.GetAddress(0, lobe - 1, b[2 * i + 1] * 4);
        }
        added.rate = b[6] / 255.0f;
        for (int i = 0; i < 4; ++i) {
            added.chemicals[i] = b[7 + 2 * i];
            added.amounts[i] = b[8 + 2 * i] / 255.0f;
        }
        for (Neuroemitter& known : neuroemitters) {
            // The same three inputs in the same order make it the same neuroemitter. The later
            // gene takes over its place in the list, and its clock starts at 0 again.
            if (std::equal(known.inputs, known.inputs + 3, added.inputs)) {
                known = added;
                return;
            }
        }
        neuroemitters.push_back(added);
    }

    // Source and chemical together identify an emitter. A later gene with the same ones replaces
    // it where it stands, so the order of emission doesn't change.
    void AddEmitter(const Emitter& added) {
        for (Emitter& known : organs.back().emitters) {
            if (known.organ == added.organ && known.tissue == added.tissue &&
                known.locus == added.locus && known.chemical == added.chemical) {
                known = added;
                return;
            }
        }
        organs.back().emitters.push_back(added);
    }

    // Returns the live value, so writing to it changes the organ, a reaction or the creature. A
    // reaction that doesn't exist, such as -1, and unknown loci of the organ fall through to the
    // last line.
    float& Locus(Organ& organ, bool emitter, int number, int tissue, int locus) {
        if (number == 3 && tissue >= 0 && tissue < int(organ.reactions.size()))
            return organ.reactions[tissue].rate;
        if (number == 2 && locus == 0) return organ.clockRate;
        if (number == 2 && locus == 1) return organ.repairRate;
        // One number with two meanings: emitters read how much life force is left, receptors write
        // an injury.
        if (number == 2 && locus == 2) return emitter ? organ.share : organ.injury;
        return *loci.GetAddress(number < 2 ? number : -1, tissue, locus);
    }

    // Keeps every level from 0 to 1; what goes beyond is lost, so 0.9 plus 0.3 gives 1. Chemical 0
    // is none and stays 0.
    void Change(int chemical, float by) {
        if (chemical == 0) return;
        concentration[chemical] += by;
        if (concentration[chemical] < 0) concentration[chemical] = 0;
        if (concentration[chemical] > 1) concentration[chemical] = 1;
    }

    void Damage(Organ& organ, float amount) {
        organ.shortTerm = std::max(0.0f, organ.shortTerm - amount);
        organ.share = organ.shortTerm / organ.initial;
        Change(127, amount / organ.initial);
    }

    // One update of an organ. In a tick it pays energy, emits, reacts, wears and repairs itself,
    // suffers its injury, and lets its receptors work last.
    void Update(Organ& organ) {
        if (organ.longTerm <= 0.5f) return;
        organ.clock = organ.clock + organ.clockRate;
        // Between ticks only the receptors of the organ's own clock rate work, so a chemical can
        // wake up an organ whose clock has nearly stopped.
        if (organ.clock < 1) {
            if (Receive(organ, true)) Age(organ);
            return;
        }
        organ.clock = organ.clock - 1;
        const bool hadEnergy = concentration[35] >= organ.energyCost;
        if (hadEnergy) {
            // The cost isn't lost but becomes chemical 36. Emitters come before reactions, which
            // can therefore use what was just emitted.
            Change(35, -organ.energyCost);
            Change(36, organ.energyCost);
            for (Emitter& emitter : organ.emitters)
                Emit(organ, emitter);
            for (Reaction& reaction : organ.reactions)
                React(reaction);
        } else {
            Damage(organ, organ.zeroEnergyDamage);
        }
        // Taken once, before wear and repair, and used for both. With a difference of 10000 and
        // the body's rate of 10 / 255 the long-term life force falls by about 392.
        const float d = organ.longTerm - organ.shortTerm;
        organ.longTerm = organ.longTerm - organ.longTermRateDamage * d;
        if (hadEnergy) {
            const float q = organ.repairRate * d;
            organ.shortTerm = organ.shortTerm + q;
            Change(127, -(q / organ.initial));
        }
        organ.share = organ.shortTerm / organ.initial;
        // This injury was set by the receptors in an earlier tick. It strikes once: 0.5 costs an
        // organ of 500000 a twentieth, 25000.
        if (organ.injury != 0) {
            Damage(organ, organ.injury * organ.initial / 10);
            organ.injury = 0;
        }
        // The receptors see the levels this tick has left behind.
        const bool worked = Receive(organ, false);
        if (hadEnergy || worked) Age(organ);
    }

    void Emit(Neuroemitter& neuroemitter) {
        neuroemitter.clock = neuroemitter.clock + neuroemitter.rate;
        // The clock has to pass 1, not just reach it. At a rate of 1 the first update emits
        // nothing, and every later one does.
        if (neuroemitter.clock <= 1) return;
        neuroemitter.clock = neuroemitter.clock - 1;
        // The used inputs are multiplied, so one silent neuron stops it all. With no used input
        // the value stays 1.
        float value = 1;
        for (const float* input : neuroemitter.inputs) {
            if (input != &loci.spare) value = value * *input;
        }
        for (int i = 0; i < 4; ++i)
            Change(neuroemitter.chemicals[i], neuroemitter.amounts[i] * value);
    }

    void Emit(Organ& organ, Emitter& emitter) {
        float& source = Locus(organ, true, emitter.organ, emitter.tissue, emitter.locus);
        float v = emitter.flags & 4 ? 1 - source : source;
        emitter.clock = emitter.clock + emitter.rate;
        if (emitter.clock <= 1) return;
        emitter.clock = emitter.clock - 1;
        if (v == 0) return;
        v = v - emitter.threshold;
        if (v <= 0) return;
        // With a source of 0.75, a threshold of 0.25 and a gain of 0.5 this adds 0.25, or 0.5 with
        // flag 2.
        Change(emitter.chemical, emitter.flags & 2 ? emitter.gain : v * emitter.gain);
        // Reached only after emitting, so a source below the threshold keeps its value.
        if (emitter.flags & 1) source = 0;
    }

    void React(const Reaction& reaction) {
        // The scarcest input sets the limit, and 1 is the most. Levels of 0.6 and 0.5 with amounts
        // of 2 and 1 give 0.3; at a rate of 1 half of that reacts, which takes 0.3 and 0.15.
        // Without inputs the limit stays 1.
        float m = 1;
        for (int i = 0; i < 2; ++i) {
            if (reaction.chemicals[i] != 0)
                m = std::min(m, concentration[reaction.chemicals[i]] / reaction.amounts[i]);
        }
        if (m == 0) return;
        const float exponent = (1 - reaction.rate) * 32;
        const float left = float(std::pow(2.0, -1 / std::pow(2.2, double(exponent))));
        const float x = m * (1 - left);
        for (int i = 0; i < 4; ++i) {
            const float amount = reaction.amounts[i] * x;
            Change(reaction.chemicals[i], i < 2 ? -amount : amount);
        }
    }

    // Sets each locus from its group and tells whether any receptor with a chemical was there,
    // even if none was stimulated. Update ages the organ by that answer.
    bool Receive(Organ& organ, bool ownClockOnly) {
        bool worked = false;
        for (const auto& group : organ.groups) {
            const Receptor& first = group[0];
            if (ownClockOnly && !(first.organ == 2 && first.locus == 0)) continue;
            float nominal = 0, plus = 0, minus = 0;
            int count = 0, plusCount = 0, minusCount = 0;
            for (const Receptor& receptor : group) {
                if (receptor.chemical == 0) continue;
                float v = std::max(0.0f, concentration[receptor.chemical] - receptor.threshold);
                if (v != 0) v = receptor.flags & 2 ? receptor.gain : v * receptor.gain;
                nominal += receptor.nominal;
                ++count;
                (receptor.flags & 1 ? minus : plus) += v;
                ++(receptor.flags & 1 ? minusCount : plusCount);
            }
            // Between ticks a group without chemicals leaves the clock rate alone; in a tick it
            // sets its locus to 0.
            if (ownClockOnly && count == 0) continue;
            float out = count == 0 ? 0 : nominal / count;
            // Raising is cut off at 1 before lowering begins. A nominal value of 0.8, raised by
            // 0.5 and lowered by 0.4, gives 0.6 and not 0.9.
            if (plusCount > 0) out = std::min(1.0f, out + plus / plusCount);
            if (minusCount > 0) out = std::max(0.0f, out - minus / minusCount);
            // This one locus is a switch, 0 or 1, and compares the sums of the group, not the
            // averages.
            if (first.organ == 1 && first.tissue == 3 && first.locus == 0)
                out = minus < nominal + plus ? 1 : 0;
            Locus(organ, false, first.organ, first.tissue, first.locus) = out;
            worked = worked || count > 0;
        }
        return worked;
    }

    // Takes a hundred-thousandth of both life forces, about 5 of 500000. The initial one stays, so
    // the share falls along.
    void Age(Organ& organ) {
        organ.shortTerm = organ.shortTerm + organ.shortTerm * -0.00001f;
        organ.longTerm = organ.longTerm + organ.longTerm * -0.00001f;
        organ.share = organ.shortTerm / organ.initial;
    }
};
