#include "foundation/object_numbers.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

// Few addresses close together come and go, so that many share a place.
TEST(ObjectNumbers, AreThoseThatWereGiven) {
    std::mt19937 random(1);
    std::vector<char> memory(3000);
    ObjectNumbers numbers;
    std::map<const void*, std::int32_t> expected;
    for (std::int32_t i = 0; i < 100'000; ++i) {
        const void* const object = &memory[random() % memory.size()];
        const auto known = expected.find(object);
        if (random() % 2 == 0) {
            ASSERT_EQ(numbers.Remove(object), known == expected.end() ? -1 : known->second);
            expected.erase(object);
        } else {
            const auto [number, isNew] = numbers.Add(object, i);
            ASSERT_EQ(isNew, known == expected.end());
            ASSERT_EQ(number, isNew ? i : known->second);
            expected.emplace(object, i);
        }
    }
}
