#include "agents/object_variables.h"

#include <algorithm>
#include <span>

const VEXOVar& ObjectVariables::operator[](std::size_t number) const {
    static const VEXOVar zero;
    if (number < firstCount) return first[number];
    return others ? (*others)[number - firstCount] : zero;
}

VEXOVar& ObjectVariables::GetOther(std::size_t number) {
    if (!others) others = std::make_unique<Others>();
    return (*others)[number - firstCount];
}

// They keep their memory: a script may still hold one.
void ObjectVariables::Clear() {
    for (VEXOVar& variable : first)
        variable.SetInteger(0);
    if (!others) return;
    for (VEXOVar& variable : *others)
        variable.SetInteger(0);
}

void ObjectVariables::Write(VivarionsArchive& archive) {
    if (!others) return VEXOVar::WriteAll(first, count, archive);
    for (VEXOVar& variable : first)
        variable.Write(archive);
    VEXOVar::WriteAll(*others, others->size(), archive);
}

void ObjectVariables::Read(VivarionsArchive& archive, std::size_t stored) {
    const std::size_t near = std::min(stored, firstCount);
    VEXOVar::ReadAll(std::span(first).first(near), archive);
    if (stored == near) return;
    auto read = std::make_unique<Others>();
    if (VEXOVar::ReadAll(std::span(*read).first(stored - near), archive) > 0)
        others = std::move(read);
}
