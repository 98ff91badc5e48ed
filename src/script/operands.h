#pragma once

#include "script/vexo_machine.h"

// A variable that a command fetched and still holds while it fetches more. The evaluation of a
// later operand can run other scripts, and these can free list elements and named variables: Get
// raises a run error then.
//
//     HeldVariable variable(machine);
//     const std::int32_t index = machine.FetchInteger();
//     variable.Get().SetInteger(index);
class HeldVariable {
public:
    explicit HeldVariable(VEXOMachine& source)
        : machine(source),
          variable(source.FetchVariableReference()),
          reference(source.reference),
          runs(VEXOMachine::runs) {}

    VEXOVar& Get() const {
        if (runs != VEXOMachine::runs && (reference.named || reference.depth > 0)) {
            VEXOMachine::ThrowRunError(RunError::ValueWasFreed);
        }
        return variable;
    }
    // The same for a variable that has to be a list.
    VEXOVar::Sequence& GetList() const {
        VEXOVar& list = Get();
        if (list.GetKind() != VEXOVar::Kind::List) VEXOMachine::ThrowRunError(RunError::NotList);
        return list.GetList();
    }
    // An element of the list, for handlers of variables.
    VEXOVar& GetElement(std::size_t index) const {
        VEXOVar& element = GetList()[index];
        machine.reference = {reference.root ? reference.root : &variable, reference.depth + 1,
                             reference.named};
        return element;
    }

    // How many lists the variable lies in, and how many levels of lists may be stored in it.
    int GetDepth() const { return reference.depth; }
    int GetRoom() const { return VEXOVar::maxListDepth - reference.depth; }
    // True when they are one variable, or one lies in the other.
    bool Overlaps(const HeldVariable& other) const;

private:
    VEXOMachine& machine;
    VEXOVar& variable;
    VEXOMachine::Reference reference;
    std::uint32_t runs;
};
