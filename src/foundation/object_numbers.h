#pragma once

#include <cstdint>
#include <utility>
#include <vector>

// Which number each object of an archive has. A world has some for every agent, so they stand in
// one flat table.
class ObjectNumbers {
public:
    // The object's number; a new one gets the one that is offered. True when it is new.
    std::pair<std::int32_t, bool> Add(const void* object, std::int32_t offered);
    // Forgets the object. Returns the number that it had, or -1.
    std::int32_t Remove(const void* object);

private:
    struct Place {
        const void* object = nullptr;
        std::int32_t number = 0;
    };

    // Where the object stands, or the free place for it.
    std::size_t Find(const void* object) const;
    std::size_t GetHome(const void* object) const;
    void Grow();

    std::vector<Place> places;  // a power of two of them, never full
    std::size_t count = 0;
    int shift = 64;  // leaves as many bits of a hash as number the places
};
