#include "foundation/game_time.h"

#include <numeric>

float GameTime::GetPace() const {
    const std::int32_t sum = std::accumulate(tickDurations.begin(), tickDurations.end(), 0);
    const double period = tickLength * static_cast<double>(worldSpeed) / 50.0;
    return static_cast<float>(sum) / 10.0f / static_cast<float>(period);
}
