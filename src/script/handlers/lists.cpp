#include <algorithm>
#include <iterator>
#include <vector>

#include "script/handlers/handlers.h"
#include "script/operands.h"

namespace {

// A list that gets one more element keeps below the limits of length and nesting.
VEXOVar::Sequence& GetListWithRoom(const HeldVariable& held, const VEXOVar& value) {
    VEXOVar::Sequence& list = held.GetList();
    if (list.size() >= static_cast<std::size_t>(VEXOVar::maxListSize)) {
        VEXOMachine::ThrowRunError(RunError::ListTooLong);
    }
    if (value.ListDeeperThan(held.GetRoom() - 1)) VEXOMachine::ThrowRunError(RunError::ListTooDeep);
    return list;
}

void RequireIndex(std::int32_t index, std::size_t end) {
    if (index < 0 || static_cast<std::size_t>(index) >= end)
        VEXOMachine::ThrowRunError(RunError::NoListElement);
}

void Add(VEXOMachine& machine, bool first) {
    const HeldVariable held(machine);
    held.GetList();
    VEXOVar value;
    machine.FetchVariable(value);
    VEXOVar::Sequence& list = GetListWithRoom(held, value);
    if (first) {
        list.push_front(std::move(value));
    } else {
        list.push_back(std::move(value));
    }
}

void Pop(VEXOMachine& machine, bool first) {
    const HeldVariable result(machine);
    const HeldVariable held(machine);
    VEXOVar& target = result.Get();
    VEXOVar::Sequence& list = held.GetList();
    if (list.empty()) VEXOMachine::ThrowRunError(RunError::ListIsEmpty);
    if (result.Overlaps(held)) VEXOMachine::ThrowRunError(RunError::CantPopIntoList);
    VEXOVar& taken = list[first ? 0 : list.size() - 1];
    if (taken.ListDeeperThan(result.GetRoom())) VEXOMachine::ThrowRunError(RunError::ListTooDeep);
    VEXOVar value = std::move(taken);
    if (first) {
        list.pop_front();
    } else {
        list.pop_back();
    }
    target = std::move(value);
}

// Most long lists hold only integers, which are quicker to sort by themselves.
void SortIntegers(VEXOVar::Sequence& list, bool descending) {
    std::vector<std::int32_t> values;
    values.reserve(list.size());
    std::ranges::transform(list, std::back_inserter(values), &VEXOVar::GetInteger);
    std::ranges::sort(values);
    if (descending) std::ranges::reverse(values);
    auto value = values.begin();
    for (VEXOVar& each : list)
        each.SetInteger(*value++);
}

// The three variables of a list loop. They are fetched again at each step, since GAME variables and
// list elements may have moved.
struct LoopVariables {
    explicit LoopVariables(VEXOMachine& machine) : item(machine), position(machine), list(machine) {
        item.Get();
        position.Get();
        list.GetList();
        if (item.Overlaps(list) || position.Overlaps(list) || item.Overlaps(position)) {
            VEXOMachine::ThrowRunError(RunError::LoopsOverItself);
        }
    }
    void Show(std::size_t index) const {
        VEXOVar value = list.GetList()[index];
        if (value.ListDeeperThan(item.GetRoom())) VEXOMachine::ThrowRunError(RunError::ListTooDeep);
        item.Get() = std::move(value);
        position.Get().SetInteger(static_cast<std::int32_t>(index));
    }

    HeldVariable item;
    HeldVariable position;
    HeldVariable list;
};

void GoOnWith(VEXOMachine& machine, std::int32_t exit, std::int32_t operands, std::size_t index) {
    machine.PushInteger(exit);
    machine.PushInteger(operands);
    machine.PushInteger(static_cast<std::int32_t>(index));
}

}  // namespace

HELP(GeneralHandlers, Command_SETL) = "Makes a variable an empty list.";
void GeneralHandlers::Command_SETL(VEXOMachine& machine) {
    const HeldVariable list(machine);
    if (list.GetRoom() < 1) VEXOMachine::ThrowRunError(RunError::ListTooDeep);
    list.Get().SetList({});
}

HELP(GeneralHandlers, Command_SETM) =
    "Stores a value of any kind in a variable.  Lists are copied whole: later changes to one of "
    "them don't show in the other.  Lists nest up to 100 levels.";
void GeneralHandlers::Command_SETM(VEXOMachine& machine) {
    const HeldVariable variable(machine);
    VEXOVar value;
    machine.FetchVariable(value);
    VEXOVar& target = variable.Get();
    if (value.ListDeeperThan(variable.GetRoom())) VEXOMachine::ThrowRunError(RunError::ListTooDeep);
    target = std::move(value);
}

HELP(GeneralHandlers, Command_ADDL) =
    "Adds a value of any kind to the end of a list.  A list holds up to 1000000 items.";
void GeneralHandlers::Command_ADDL(VEXOMachine& machine) {
    Add(machine, false);
}

HELP(GeneralHandlers,
     Command_ADDF) = "Adds a value of any kind at the front of a list.  See also @#ADDL@.";
void GeneralHandlers::Command_ADDF(VEXOMachine& machine) {
    Add(machine, true);
}

HELP(GeneralHandlers,
     Command_INSL) = "Inserts value at the given index (0 to @#LENL@; @#LENL@ appends).";
void GeneralHandlers::Command_INSL(VEXOMachine& machine) {
    const HeldVariable held(machine);
    held.GetList();
    const std::int32_t index = machine.FetchInteger();
    VEXOVar value;
    machine.FetchVariable(value);
    RequireIndex(index, held.GetList().size() + 1);
    VEXOVar::Sequence& list = GetListWithRoom(held, value);
    list.insert(list.begin() + index, std::move(value));
}

HELP(GeneralHandlers, Command_DELL) =
    "Removes the item at the given 0-based index from a list.  The items behind it move down.";
void GeneralHandlers::Command_DELL(VEXOMachine& machine) {
    const HeldVariable held(machine);
    held.GetList();
    const std::int32_t index = machine.FetchInteger();
    VEXOVar::Sequence& list = held.GetList();
    RequireIndex(index, list.size());
    list.erase(list.begin() + index);
}

HELP(GeneralHandlers, Command_POPL) =
    "Takes the last item off a list and stores it in result.  An empty list is an error; see "
    "@#LENL@.";
void GeneralHandlers::Command_POPL(VEXOMachine& machine) {
    Pop(machine, false);
}

HELP(GeneralHandlers, Command_POPF) =
    "Takes the first item off a list and stores it in result.  The others move down.  An empty "
    "list is an error; see @#LENL@.";
void GeneralHandlers::Command_POPF(VEXOMachine& machine) {
    Pop(machine, true);
}

HELP(GeneralHandlers, Command_SRTL) =
    "Sorts the list in place.  descending 0 sorts ascending, non-zero descending.  Order: "
    "numbers (integers and floats compared together by value), then strings (ASCII), then agents "
    "(by @#UNID@), then lists (element-wise).";
void GeneralHandlers::Command_SRTL(VEXOMachine& machine) {
    const HeldVariable held(machine);
    held.GetList();
    const bool descending = machine.FetchInteger() != 0;
    VEXOVar::Sequence& list = held.GetList();
    if (std::ranges::all_of(list, &VEXOVar::IsPlainInteger)) return SortIntegers(list, descending);
    std::sort(list.begin(), list.end(), [descending](const VEXOVar& a, const VEXOVar& b) {
        return descending ? VEXOVar::Less(b, a) : VEXOVar::Less(a, b);
    });
}

HELP(GeneralHandlers, Command_REVL) = "Reverses the order of a list's items.";
void GeneralHandlers::Command_REVL(VEXOMachine& machine) {
    VEXOVar::Sequence& list = HeldVariable(machine).GetList();
    std::reverse(list.begin(), list.end());
}

HELP(GeneralHandlers, IntegerRV_LENL) = "Returns the number of items in a list.";
std::int32_t GeneralHandlers::IntegerRV_LENL(VEXOMachine& machine) {
    return static_cast<std::int32_t>(HeldVariable(machine).GetList().size());
}

HELP(GeneralHandlers, IntegerRV_FNDL) =
    "Returns the 0-based index of the first item in the list equal to value, or -1 if not "
    "present.  Numbers match by value (3 equals 3.0), strings by text, agents by identity, and "
    "lists match element-by-element.";
std::int32_t GeneralHandlers::IntegerRV_FNDL(VEXOMachine& machine) {
    const HeldVariable held(machine);
    held.GetList();
    VEXOVar value;
    machine.FetchVariable(value);
    const VEXOVar::Sequence& list = held.GetList();
    const auto found = std::find_if(list.begin(), list.end(), [&value](const VEXOVar& element) {
        return VEXOVar::Equals(element, value);
    });
    return found == list.end() ? -1 : static_cast<std::int32_t>(found - list.begin());
}

HELP(GeneralHandlers, Variable_ELEM) =
    "The item at the given 0-based index of a list, usable as both an lvalue and an rvalue (e.g. "
    "SETV X ELEM L I, or SETS ELEM L I \"text\").  Use @#TYPE@ and @#SETM@ to read an item whose "
    "type you don't know.  Index out of range is an error.";
VEXOVar& GeneralHandlers::Variable_ELEM(VEXOMachine& machine) {
    const HeldVariable held(machine);
    held.GetList();
    const std::int32_t index = machine.FetchInteger();
    RequireIndex(index, held.GetList().size());
    return held.GetElement(static_cast<std::size_t>(index));
}

HELP(GeneralHandlers, Command_ELST) =
    "Loops over each item of a list, in order.  Each pass sets item to a copy of the current "
    "element and position to its 0-based index.  Closes with @#NEXT@.  Because item is a copy, "
    "write back through @#ELEM@ if you need to change an element.  You can edit elements in a "
    "list during this loop, but you cannot change the length. If you need to add or remove "
    "elements from the list, you must make a copy and @#SETM@ it back instead.";
void GeneralHandlers::Command_ELST(VEXOMachine& machine) {
    const std::int32_t exit = machine.FetchJump();
    const std::int32_t operands = machine.GetInstructionPointer();
    const LoopVariables variables(machine);
    const VEXOVar::Sequence& list = variables.list.GetList();
    if (list.empty()) {
        machine.JumpTo(exit);
        return;
    }
    variables.Show(0);
    GoOnWith(machine, exit, operands, 0);
    machine.GetListLoops().push_back(
        {operands, list.size(), variables.list.Get().GetListIdentity()});
}

HELP(GeneralHandlers, Command_ELST_NEXT) = "X";
void GeneralHandlers::Command_ELST_NEXT(VEXOMachine& machine) {
    const auto index = static_cast<std::size_t>(machine.PopInteger()) + 1;
    const std::int32_t operands = machine.PopInteger();
    const std::int32_t exit = machine.PopInteger();
    machine.JumpTo(operands);
    const LoopVariables variables(machine);
    const VEXOVar::Sequence& list = variables.list.GetList();
    const std::int32_t body = machine.GetInstructionPointer();
    machine.JumpTo(exit);  // Where the script goes on when the loop is over or fails.

    // A loop of a saved world has lost its record.
    const std::uint64_t identity = variables.list.Get().GetListIdentity();
    VEXOMachine::ListLoop loop{operands, list.size(), identity};
    auto& loops = machine.GetListLoops();
    if (!loops.empty() && loops.back().operands == operands) {
        loop = loops.back();
        loops.pop_back();
    }
    if (loop.size != list.size() || loop.identity != identity)
        VEXOMachine::ThrowRunError(RunError::ListChangedInLoop);
    if (index >= list.size()) return;
    variables.Show(index);
    machine.JumpTo(body);
    GoOnWith(machine, exit, operands, index);
    loops.push_back(loop);
}
