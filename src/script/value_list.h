#pragma once

#include <cstddef>
#include <initializer_list>
#include <utility>
#include <vector>

#include "script/value_memory.h"

// The elements of a list, in a row. What is taken away at the front leaves its place free, and what
// is added there gets room for more of its kind, so that neither moves all others each time.
template <class T>
class ValueList {
public:
    using Row = std::vector<T, ValueAllocator<T>>;

    ValueList() = default;
    ValueList(std::initializer_list<T> elements) : row(elements) {}
    ValueList(const ValueList& other) : row(other.begin(), other.end()) {}
    ValueList(ValueList&& other) noexcept
        : row(std::move(other.row)), free(std::exchange(other.free, 0)) {}
    ValueList& operator=(ValueList other) noexcept {
        std::swap(row, other.row);
        std::swap(free, other.free);
        return *this;
    }

    std::size_t size() const { return row.size() - free; }
    bool empty() const { return size() == 0; }
    auto begin() { return row.begin() + static_cast<std::ptrdiff_t>(free); }
    auto begin() const { return row.begin() + static_cast<std::ptrdiff_t>(free); }
    auto end() { return row.end(); }
    auto end() const { return row.end(); }
    T& operator[](std::size_t index) { return row[free + index]; }
    const T& operator[](std::size_t index) const { return row[free + index]; }

    void reserve(std::size_t count) { row.reserve(free + count); }
    void push_back(T&& element) { row.push_back(std::move(element)); }
    template <class... Arguments>
    T& emplace_back(Arguments&&... arguments) {
        return row.emplace_back(std::forward<Arguments>(arguments)...);
    }
    void pop_back() { row.pop_back(); }
    void insert(typename Row::iterator place, T&& element) {
        row.insert(place, std::move(element));
    }
    void erase(typename Row::iterator place) { row.erase(place); }

    void push_front(T&& element) {
        if (free == 0) {
            const std::size_t more = size() / 2 + 4;
            row.insert(row.begin(), more, T());
            free = more;
        }
        row[--free] = std::move(element);
    }
    void pop_front() {
        row[free++] = T();
        if (free <= row.size() / 2) return;
        row.erase(row.begin(), begin());
        free = 0;
    }

private:
    Row row;
    std::size_t free = 0;  // places at the front
};
