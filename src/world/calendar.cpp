#include "world/calendar.h"

namespace {

// Which of so many equal parts of a period the tick lies in.
std::int32_t FindPart(std::uint32_t tick, std::uint64_t period, std::uint32_t parts) {
    if (period == 0 || parts == 0) return 0;
    const std::uint64_t within = tick % period;
    return static_cast<std::int32_t>(((within + 1) * parts - 1) / period);
}

}  // namespace

std::uint64_t Calendar::TicksPerDay(std::int32_t tickLength) const {
    const std::uint32_t ticksPerSecond = tickLength > 0 ? 1000u / tickLength : 0;
    return std::uint64_t{ticksPerSecond} * minutesPerDay * 60;
}

std::int32_t Calendar::GetTimeOfDay(std::uint32_t tick, std::int32_t tickLength) const {
    return FindPart(tick, TicksPerDay(tickLength), 5);
}

std::int32_t Calendar::GetDay(std::uint32_t tick, std::int32_t tickLength) const {
    const std::uint64_t day = TicksPerDay(tickLength);
    return day * daysPerSeason == 0 ? 0
                                    : static_cast<std::int32_t>(tick % (day * daysPerSeason) / day);
}

std::int32_t Calendar::GetSeason(std::uint32_t tick, std::int32_t tickLength) const {
    return FindPart(tick, TicksPerDay(tickLength) * daysPerYear, seasonsPerYear);
}

std::int32_t Calendar::GetYear(std::uint32_t tick, std::int32_t tickLength) const {
    const std::uint64_t year = TicksPerDay(tickLength) * daysPerYear;
    return year == 0 ? 0 : static_cast<std::int32_t>(tick / year);
}
