/*
 * Turns brain genes written as C++ values into the bytes of a genome. A rule is a list of lines,
 * each an opcode with an operand; lobes and tracts hold rules and convert themselves to gene
 * texts, which Join or += puts in a row. Multi-byte numbers are written high byte first, and the
 * fixed part of a gene is padded so that its rules begin where the reader looks for them. A
 * complete brain for a creature is built from these at the end.
 */
#pragma once

#include <cmath>
#include <cstdint>
#include <string>
#include <vector>

#include "creature/brain/sv_rule.h"
#include "creature/genome_files.h"

// Brain genes in words.
namespace BrainGenes {

using Op = SVRule::Opcode;

struct Operand {
    Operand(SVRule::Operand itsKind = SVRule::Operand::Zero, int itsByte = 0)
        : kind(itsKind), byte(itsByte) {}
    // The nearest number that a gene can hold
    Operand(double value) {
        // Up to 1 the steps are 1/248, above it 1/24.8: .95 becomes 236, read back as about .952,
        // and 4.0 becomes 99, about 3.99. Sizes above some 10.28 no longer fit into the byte.
        const double size = std::fabs(value);
        kind = value < 0   ? SVRule::Operand::NegativeValue
               : size <= 1 ? SVRule::Operand::Value
                           : SVRule::Operand::TenfoldValue;
        byte = static_cast<int>(std::lround(size <= 1 ? size * 248 : size * 24.8));
    }

    SVRule::Operand kind;
    int byte = 0;
};
inline Operand I(int state) {
    return {SVRule::Operand::Input, state};
}
inline Operand D(int state) {
    return {SVRule::Operand::Dendrite, state};
}
inline Operand N(int state) {
    return {SVRule::Operand::Neuron, state};
}

struct Line {
    Op opcode;
    Operand operand = {};
};
using Rule = std::vector<Line>;

inline std::string Bytes(const Rule& rule) {
    std::string bytes;
    for (const Line& line : rule) {
        for (const int byte : {static_cast<int>(line.opcode), static_cast<int>(line.operand.kind),
                               line.operand.byte}) {
            bytes += static_cast<char>(byte);
        }
    }
    // Short rules are filled up with zeros. A rule with more than SVRule::length lines would lose
    // its end here without notice.
    bytes.resize(3 * SVRule::length);
    return bytes;
}
inline std::string Short(int number) {
    // 300 becomes the bytes 1 and 44.
    return {static_cast<char>(number >> 8), static_cast<char>(number)};
}

struct LobeText {
    std::string token;
    int time = 0;
    int neurons = 1;  // up to 255
    int tissue = 0;
    Rule update = {};
    Rule init = {};
    std::uint8_t stage = 0;

    operator std::string() const {
        // The token must have exactly four characters, or everything behind it is shifted.
        std::string data = token + Short(time) + Short(0) + Short(0);
        data += {static_cast<char>(neurons), 1, 0, 0, 0, 0, static_cast<char>(tissue)};
        // The rules start at byte 25, the one for initialising first, though the update comes
        // first in the struct.
        data.resize(25);
        return GeneText{
            .kind = Genes::lobe, .data = data + Bytes(init) + Bytes(update), .stage = stage};
    }
};

// Between all neurons of two lobes, each with so many dendrites.
struct TractText {
    std::string source;
    std::string destination;
    int time = 0;
    int sourceCount = 1;
    int destinationCount = 1;
    Rule update = {};
    Rule init = {};
    bool migrates = false;

    operator std::string() const {
        // The range from 0 to 255 takes in a whole lobe, as none made here has more than 255
        // neurons.
        std::string data = Short(time) + source + Short(0) + Short(255) + Short(sourceCount) +
                           destination + Short(0) + Short(255) + Short(destinationCount);
        data += static_cast<char>(migrates);
        data.resize(32);
        return GeneText{.kind = Genes::tract, .data = data + Bytes(init) + Bytes(update)};
    }
};

template <class... Genes>
std::string Join(const Genes&... genes) {
    return (std::string() + ... + std::string(genes));
}

// A creature's whole brain: it does what relieved its highest drives, with the things that did, and
// avoids what hurt.
inline std::string WholeBrain() {
    // The times order the work within one update: tracts into attn and decn run from 9 to 15,
    // before attn competes at 16 and decn at 18, so their contributions are complete by then.
    constexpr int drives = 20;
    constexpr int kinds = 40;
    constexpr int actions = 14;
    const Rule keepInput = {{Op::Store, N(0)}};
    // What was heard fades by about a twentieth with each update, to half after some 14.
    const Rule fade = {{Op::Add, N(0)}, {Op::Multiply, .95}, {Op::Store, N(0)}};
    const Rule excite = {{Op::AddAndStore, N(1)}};
    // What is wanted, and what the winner has brought
    const Rule want = {{Op::Multiply, D(0)},   {Op::Multiply, 4.0},    {Op::AddAndStore, N(1)},
                       {Op::StopIfZero, N(2)}, {Op::StopIfZero, I(3)}, {Op::Load, I(3)},
                       {Op::Multiply, -1.0},   {Op::SetTendRate, .7},  {Op::TendAndStore, D(0)}};
    // Actions also gather the turned change of all drives in N(5), from which the tract between
    // attn and decn learns afterwards.
    Rule wantAction = want;
    wantAction.insert(wantAction.end(),
                      {{Op::Load, I(3)}, {Op::Multiply, -1.0}, {Op::AddAndStore, N(5)}});
    // Only the thing attended to has a say in the action, and its weight tends to the relief
    // gathered in N(5). Without any change in the drives it learns nothing.
    const Rule suit = {{Op::StopIfZero, I(2)},  {Op::Load, D(0)},       {Op::Multiply, 2.0},
                       {Op::AddAndStore, N(1)}, {Op::StopIfZero, N(2)}, {Op::StopIfZero, N(5)},
                       {Op::Load, N(5)},        {Op::SetTendRate, .7},  {Op::TendAndStore, D(0)}};
    const Operand one = SVRule::Operand::One;
    const Operand zero = SVRule::Operand::Zero;
    // N(4) tends to 1 while a neuron wins and to 0 otherwise, and it is subtracted from the score,
    // so that a steady winner gives way in time. Sums and the old winner's mark in N(2) are
    // cleared before Compete, which must stay last for its new mark to survive until the next
    // update.
    const auto compete = [&](Line bonus, int last) {
        Rule rule = {{Op::Load, zero},       {Op::IfPositive, N(2)},   {Op::Load, one},
                     {Op::SetTendRate, .99}, {Op::TendAndStore, N(4)}, {Op::Multiply, .1},
                     {Op::Add, N(1)},        {Op::Subtract, N(4)},     {Op::Add, .3}};
        if (bonus.opcode != Op::Nothing) rule.push_back(bonus);
        rule.insert(
            rule.end(),
            {{Op::Store, N(0)}, {Op::DisturbNeuron, .04}, {Op::Clear, N(1)}, {Op::Clear, N(2)}});
        if (last >= 0) rule.push_back({Op::Clear, N(last)});
        rule.push_back({Op::Compete});
        return rule;
    };
    std::string genes;
    genes += LobeText{"resp", 1, drives, 1, keepInput};
    genes += LobeText{"driv", 4, drives, 2, keepInput};
    genes += LobeText{"verb", 5, actions, 3, fade};
    genes += LobeText{"noun", 6, kinds, 4, fade};
    genes += LobeText{"visn", 7, kinds, 5, keepInput};
    genes += LobeText{"elvn", 8, kinds, 6, keepInput};
    // N(3) is 1 for kinds that are present and 0 for others, so the multiplication leaves absent
    // things no score.
    genes += LobeText{"attn", 16, kinds, 7, compete({Op::Multiply, N(3)}, -1)};
    // N(5) has served its purpose by time 18 and is cleared, or relief would pile up from one
    // update to the next.
    genes += LobeText{"decn", 18, actions, 8, compete({Op::Nothing}, 5)};
    // A falling drive counts in proportion to its level, while a rising one counts in full.
    genes += TractText{
        "resp", "driv", 2, 1, 1, {{Op::IfNegative, I(0)}, {Op::Multiply, N(0)}, {Op::Store, N(3)}}};
    genes += TractText{"driv", "attn", 9, 1, kinds, want};
    genes += TractText{"driv", "decn", 10, 1, actions, wantAction};
    genes += TractText{"attn", "decn", 11, 1, actions, suit};
    genes += TractText{"verb", "decn", 12, 1, 1, excite};
    genes += TractText{"noun", "attn", 13, 1, 1, {{Op::Multiply, .5}, {Op::AddAndStore, N(1)}}};
    // This tract writes both 0 and 1, and the one from elvn only 1. It must therefore run first,
    // or it would wipe out what elvn has marked.
    genes += TractText{
        "visn", "attn",
        14,     1,
        1,      {{Op::Load, zero}, {Op::IfNotZero, I(0)}, {Op::Load, one}, {Op::Store, N(3)}}};
    genes += TractText{
        "elvn", "attn", 15, 1, 1, {{Op::StopIfZero, I(0)}, {Op::Load, one}, {Op::Store, N(3)}}};
    // What attn has just chosen stays at .3 or more in noun, which gives it a small lead in the
    // next update.
    genes += TractText{
        "attn", "noun",
        17,     1,
        1,      {{Op::StopIfZero, I(2)}, {Op::Load, .3}, {Op::Maximum, N(0)}, {Op::Store, N(0)}}};
    return genes;
}

}  // namespace BrainGenes
