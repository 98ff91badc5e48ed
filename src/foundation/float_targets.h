#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <vector>

// The floats of an archive that others may point to, numbered in the order of the stream. A world
// holds millions, so it remembers where runs of them lie, not each.
class FloatTargets {
public:
    // Floats that stand in the stream item by item, and in memory column by column.
    struct Table {
        float* first;
        std::int32_t items = 1;
        std::int32_t columns = 1;
        std::ptrdiff_t stride = 0;  // from one column to the next

        const float* GetEnd() const { return first + (columns - 1) * stride + items; }
    };

    // For a reader, who asks for floats by their numbers
    void Add(const Table& table);
    float* Get(std::int32_t number) const;  // null for a number not given yet

    // For a writer, who asks for numbers. False, with nothing changed, when one of the floats is
    // there already.
    bool AddNew(const Table& table);
    std::int32_t FindNumber(const float* target) const;  // -1 for a stranger

private:
    struct Run : Table {
        std::int32_t number;  // of its first float
    };

    std::vector<Run> runs;
    std::map<const float*, std::size_t> runsByPlace;  // a writer's, by their first floats
    std::int32_t count = 0;
};
