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
          scriptsRan(source.scriptsRan) {}

    VEXOVar& Get() const {
        if (scriptsRan != machine.scriptsRan && (reference.named || reference.depth > 0)) {
            VEXOMachine::ThrowRunError(128);
        }
        return variable;
    }
    // How many lists the variable lies in.
    int GetDepth() const { return reference.depth; }
    bool IsNamed() const { return reference.named; }

private:
    VEXOMachine& machine;
    VEXOVar& variable;
    VEXOMachine::Reference reference;
    std::uint32_t scriptsRan;
};
