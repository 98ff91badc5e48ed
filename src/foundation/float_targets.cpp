#include "foundation/float_targets.h"

#include <algorithm>

void FloatTargets::Add(const Table& table) {
    const bool goesOn = !runs.empty() && runs.back().columns == 1 && table.columns == 1 &&
                        runs.back().GetEnd() == table.first;
    if (goesOn) {
        runs.back().items += table.items;
    } else {
        runs.push_back({table, count});
    }
    count += table.items * table.columns;
}

float* FloatTargets::Get(std::int32_t number) const {
    if (number < 0 || number >= count) return nullptr;
    const auto next = std::ranges::upper_bound(runs, number, {}, &Run::number);
    const Run& run = *std::prev(next);
    const std::int32_t place = number - run.number;
    return run.first + place % run.columns * run.stride + place / run.columns;
}

bool FloatTargets::AddNew(const Table& table) {
    const auto next = runsByPlace.upper_bound(table.first);
    if (next != runsByPlace.end() && next->first < table.GetEnd()) return false;
    if (next != runsByPlace.begin() && table.first < runs[std::prev(next)->second].GetEnd()) {
        return false;
    }
    const std::size_t known = runs.size();
    Add(table);
    if (runs.size() > known) runsByPlace.emplace_hint(next, table.first, known);
    return true;
}

std::int32_t FloatTargets::FindNumber(const float* target) const {
    const auto next = runsByPlace.upper_bound(target);
    if (next == runsByPlace.begin()) return -1;
    const Run& run = runs[std::prev(next)->second];
    if (target >= run.GetEnd()) return -1;
    const std::ptrdiff_t offset = target - run.first;
    const std::ptrdiff_t column = run.columns == 1 ? 0 : offset / run.stride;
    const std::ptrdiff_t item = offset - column * run.stride;
    if (item >= run.items) return -1;
    return run.number + static_cast<std::int32_t>(item * run.columns + column);
}
