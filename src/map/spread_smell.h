#pragma once

#include <cmath>
#include <cstdint>
#include <vector>

// What one emission gave to the rooms around it, to be taken back from just these, whatever has
// become of doors, links and rates meanwhile. It counts in units so fine that no creature smells
// one, since they add up without rounding.
struct SpreadSmell {
    struct Share {
        int room;
        std::uint64_t roomNumber;  // another room may have got the id by now
        std::int64_t units;
    };

    int ca = -1;
    std::vector<Share> shares;
};

constexpr double smellUnitsInOne = 1 << 30;

inline std::int64_t ToSmellUnits(float amount) {
    constexpr double most = 1LL << 62;
    const double units = static_cast<double>(amount) * smellUnitsInOne;
    if (std::isnan(units)) return 0;
    return static_cast<std::int64_t>(units > most ? most : units < -most ? -most : units);
}
