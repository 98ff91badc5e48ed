#include "script/op_spec.h"

std::string OpSpec::GetDisplayName() const {
    return nameSpace.empty() ? name : nameSpace + " " + name;
}

bool OpSpec::LessByDisplayName(const OpSpec& a, const OpSpec& b) {
    if (int order = a.GetDisplayName().compare(b.GetDisplayName()); order != 0) return order < 0;
    auto place = [](const OpSpec& entry) { return entry.table < FirstSubTable ? entry.table : 0; };
    return place(a) < place(b);
}

bool OpSpec::LessByCategory(const OpSpec& a, const OpSpec& b) {
    return a.category != b.category ? a.category < b.category : LessByDisplayName(a, b);
}
