#pragma once

#include <array>
#include <cstdint>
#include <iosfwd>

#include "foundation/persistent_object.h"

class BrainGene;

// A state-variable rule: the small inherited program that a lobe runs for each of its neurons, and
// a tract for each of its dendrites. This is the form that genes, saved creatures and dumps hold;
// to be run, a rule becomes a RuleProgram.
class SVRule : public PersistentObject {
public:
    static constexpr int length = 16;
    static constexpr int states = 8;  // of each neuron and each dendrite

    // The order is that of the numbers in genes. What each one does stands in rule_program.cpp.
    // clang-format off
    enum class Opcode : std::uint8_t {
        Stop, Clear, Store, Load,
        IfEqual, IfNotEqual, IfGreater, IfLess, IfAtLeast, IfAtMost,
        IfZero, IfNotZero, IfPositive, IfNegative, IfNotNegative, IfNotPositive,
        Add, Subtract, SubtractFrom, Multiply, Divide, DivideInto, Minimum, Maximum,
        SetTendRate, Tend, LoadNegative, LoadMagnitude, Distance, SubtractFromAlso,
        Nothing, BecomeSpare, LoadPositive, LoadLimited, AddAndStore, TendAndStore,
        ForgetBelow, SetSignedTendRate, TendNeuron, ScaleNeuron, RelaxNeuron, DisturbNeuron,
        Compete, SetLearningRate, Learn, StoreMagnitude,
        StopIfZero, StopIfNotZero, GoIfZero, GoIfNotZero, DivideAndExcite, MultiplyAndExcite, Go,
        StopIfLess, StopIfGreater, StopIfAtMost, StopIfAtLeast,
        FirstThreshold, FirstRate, FirstChemical, SecondThreshold, SecondRate, SecondChemical,
        FetchNeuronState, PutNeuronState, FetchSpareState, PutSpareState,
        GoIfNegative, GoIfPositive,
        count
    };
    enum class Operand : std::uint8_t {
        Accumulator, Input, Dendrite, Neuron, Spare, Random,
        ChemicalOfSource, Chemical, ChemicalOfNeuron,
        Zero, One, Value, NegativeValue, TenfoldValue, TenthOfValue, GeneByte,
        count
    };
    // clang-format on
    struct Entry {
        Opcode opcode = Opcode::Stop;
        Operand operand = Operand::Accumulator;
        std::uint8_t index = 0;  // of a state, or the number of a chemical
        float value = 0;
    };

    static bool IsStore(Opcode opcode) {
        return opcode == Opcode::Clear || opcode == Opcode::Store ||
               opcode == Opcode::AddAndStore || opcode == Opcode::TendAndStore ||
               opcode == Opcode::StoreMagnitude;
    }
    static bool HasOperand(Opcode opcode) {
        return opcode != Opcode::Stop && opcode != Opcode::Nothing &&
               opcode != Opcode::BecomeSpare && opcode != Opcode::Compete;
    }
    // Whether the operand is one of the four vectors of states.
    static bool IsVector(Operand operand) {
        return operand >= Operand::Input && operand <= Operand::Spare;
    }

    const char* GetClassName() const override { return "SVRule"; }
    bool Write(VivarionsArchive& archive) override;
    bool Read(VivarionsArchive& archive) override;
    void ReadGene(BrainGene& gene);
    void Dump(std::ostream& out) const;

    std::array<Entry, length> entries{};
};
