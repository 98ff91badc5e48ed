#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

// Owns things that have an id, and remembers the order in which they came. Freed ids are given
// again.
template <class Thing>
class IdTable {
public:
    // Null for an id that is free or none at all.
    Thing* Find(int id) const {
        const auto index = static_cast<std::size_t>(static_cast<unsigned>(id));
        return index < slots.size() ? slots[index].get() : nullptr;
    }
    Thing& operator[](int id) const { return *slots[static_cast<std::size_t>(id)]; }

    const std::vector<int>& Order() const { return order; }
    int Count() const { return static_cast<int>(order.size()); }
    // -1 when it's empty.
    int HighestID() const { return static_cast<int>(slots.size()) - 1; }
    int FirstFreeID(int base) const {
        const bool hasGaps = order.size() < slots.size();
        int id = hasGaps ? base : std::max(base, HighestID() + 1);
        while (Find(id))
            ++id;
        return id;
    }

    void Add(std::unique_ptr<Thing> thing) {
        const auto index = static_cast<std::size_t>(thing->id);
        if (index >= slots.size()) slots.resize(index + 1);
        order.push_back(thing->id);
        slots[index] = std::move(thing);
    }
    void Remove(int id) {
        slots[static_cast<std::size_t>(id)].reset();
        while (!slots.empty() && !slots.back())
            slots.pop_back();
        std::erase(order, id);
    }
    void Clear() {
        slots.clear();
        order.clear();
    }

private:
    std::vector<std::unique_ptr<Thing>> slots;  // by id; the last one is in use
    std::vector<int> order;
};
