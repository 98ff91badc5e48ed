#pragma once

#include <cstdint>

// How a world counts its days, seasons and years. Times are given in ticks of so many milliseconds;
// whatever can't be counted, since a length is 0, is 0.
struct Calendar {
    std::uint32_t seasonsPerYear = 4;
    std::uint32_t daysPerSeason = 3;
    std::uint32_t minutesPerDay = 20;
    std::uint32_t daysPerYear = 12;

    // 0 to 4, each a fifth of the day.
    std::int32_t GetTimeOfDay(std::uint32_t tick, std::int32_t tickLength) const;
    std::int32_t GetDay(std::uint32_t tick, std::int32_t tickLength) const;  // in its season
    std::int32_t GetSeason(std::uint32_t tick, std::int32_t tickLength) const;
    std::int32_t GetYear(std::uint32_t tick, std::int32_t tickLength) const;

private:
    std::uint64_t TicksPerDay(std::int32_t tickLength) const;
};
