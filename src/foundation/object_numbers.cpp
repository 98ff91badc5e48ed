/*
 * Keeps numbers by object address in a hash table with linear probing, where null marks a free
 * place. Add keeps the table at most half full, so a search ends at the object or at a free place,
 * and Remove closes the gap that it makes so that later searches don't stop short.
 */
#include "foundation/object_numbers.h"

#include <bit>

std::size_t ObjectNumbers::GetHome(const void* object) const {
    // Addresses differ in their middle bits; this carries them to the top.
    constexpr std::uint64_t spread = 0x9E3779B97F4A7C15;
    return std::bit_cast<std::uintptr_t>(object) * spread >> shift;
}

std::size_t ObjectNumbers::Find(const void* object) const {
    std::size_t at = GetHome(object);
    while (places[at].object && places[at].object != object)
        at = (at + 1) & (places.size() - 1);
    return at;
}

std::pair<std::int32_t, bool> ObjectNumbers::Add(const void* object, std::int32_t offered) {
    // Growing comes first, because it reallocates the places and the reference below would dangle.
    // It also gives a new table its first 64.
    if (2 * count >= places.size()) Grow();
    Place& place = places[Find(object)];
    if (place.object) return {place.number, false};
    place = {object, offered};
    ++count;
    return {offered, true};
}

std::int32_t ObjectNumbers::Remove(const void* object) {
    if (count == 0) return -1;
    std::size_t hole = Find(object);
    if (!places[hole].object) return -1;
    const std::int32_t number = places[hole].number;
    --count;
    // Those behind it move up, unless they would stand before their home.
    const std::size_t mask = places.size() - 1;
    for (std::size_t at = (hole + 1) & mask; places[at].object; at = (at + 1) & mask) {
        const std::size_t home = GetHome(places[at].object);
        // With the hole at 5, an object at 7 whose home is 6 stays, as 1 is less than 2; one whose
        // home is 5 moves. The mask keeps these distances right across the table's end.
        if (((at - home) & mask) < ((at - hole) & mask)) continue;
        places[hole] = places[at];
        hole = at;
    }
    places[hole] = {};
    return number;
}

void ObjectNumbers::Grow() {
    std::vector<Place> old = std::move(places);
    places.assign(old.empty() ? 64 : 4 * old.size(), {});
    // 64 places give 58, which leaves the top 6 bits. Find below needs the new shift.
    shift = 64 - std::countr_zero(places.size());
    for (const Place& place : old) {
        if (place.object) places[Find(place.object)] = place;
    }
}
