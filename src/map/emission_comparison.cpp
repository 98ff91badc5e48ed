/*
 * Weighs two ways of spreading a property against each other. Add takes one run of each, feeds
 * them to their Statistics and notes how far their sums lie apart; a large gap also yields a line
 * of text for the caller. Report turns the totals into text, and PrintReport sends it out if calls
 * were added since the last time. The totals gather in one shared object, and nothing here sets
 * them back.
 */
#include "map/emission_comparison.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdarg>
#include <cstdio>

#include "foundation/log.h"
#include "foundation/player_settings.h"

namespace {

// A result longer than 511 characters is cut, as the buffer also holds the closing null. Report
// joins many short pieces, each formatted on its own.
__attribute__((format(printf, 1, 2))) std::string Format(const char* format, ...) {
    std::array<char, 512> text;
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text.data(), text.size(), format, arguments);
    va_end(arguments);
    return text.data();
}

// The cast turns a negative number into a huge index, so one comparison catches it as well as
// numbers from 20 on.
const char* NameOf(int ca) {
    static constexpr std::array names{
        "sound",        "light",    "heat",        "water",      "nutrient", "water2", "protein",
        "carbohydrate", "fat",      "flowers",     "machinery",  "CA11",     "Mirl",   "Vorrick",
        "Taggot",       "MirlHome", "VorrickHome", "TaggotHome", "CA18",     "CA19"};
    const auto index = static_cast<std::size_t>(ca);
    return index < names.size() ? names[index] : "extended";
}

// Gives 0 instead of dividing by zero, so averages and percentages work before anything was
// counted.
double Ratio(double part, double whole) {
    return whole > 0 ? part / whole : 0;
}

}  // namespace

const EmissionSettings& EmissionSettings::Instance() {
    // Filled by position: the first value goes to classic, the second to compare, so the order
    // must match the fields.
    static const EmissionSettings settings{ReadIntegerSetting("ClassicCAEmission") != 0,
                                           ReadIntegerSetting("CAComparisonMode") != 0};
    return settings;
}

EmissionComparison& EmissionComparison::Instance() {
    static EmissionComparison instance;
    return instance;
}

void EmissionComparison::Statistics::Add(const Run& run) {
    ++calls;
    time += run.microseconds;
    shortest = std::min(shortest, run.microseconds);
    longest = std::max(longest, run.microseconds);
    rooms += run.rooms;
}

double EmissionComparison::Statistics::AverageTime() const {
    return Ratio(static_cast<double>(time), static_cast<double>(calls));
}

double EmissionComparison::Statistics::AverageRooms() const {
    return Ratio(static_cast<double>(rooms), static_cast<double>(calls));
}

// Either limit is enough for a line. Sums of 50 and 45 differ by 5, or 10%: counted, but no line.
// Sums of 10 and 7 differ by only 3, but that is 30%, which gives one.
std::string EmissionComparison::Add(int roomID, int ca, const Run& originalRun,
                                    const Run& recursiveRun) {
    constexpr double rounding = 0.0001;
    original.Add(originalRun);
    recursive.Add(recursiveRun);
    const double difference = std::abs(originalRun.sum - recursiveRun.sum);
    const double base = std::abs(originalRun.sum);
    // Relative to the original sum. When that is nearly 0 the percentage counts as 0, and only the
    // absolute difference can call for a line.
    const double percent = base > rounding ? difference / base * 100 : 0;
    if (difference > rounding) {
        ++divergentCalls;
        differences += difference;
        largestDifference = std::max(largestDifference, difference);
        percents += percent;
        largestPercent = std::max(largestPercent, percent);
    }
    if (!(difference > 10 || percent > 20)) return {};
    return Format(
        "CA DIVERGENCE: Room %d, CA %d (%s): Original=%.2f, Recursive=%.2f (diff=%.2f, %.1f%%), "
        "OrigRooms=%d, RecRooms=%d\n",
        roomID, ca, NameOf(ca), originalRun.sum, recursiveRun.sum, difference, percent,
        originalRun.rooms, recursiveRun.rooms);
}

std::string EmissionComparison::Report() const {
    using Long = long long;
    const auto describe = [](const char* name, const Statistics& s) {
        // Without calls, shortest still holds its huge starting value.
        const auto shortest = s.calls > 0 ? s.shortest : 0;
        return Format("%s Implementation:\n", name) +
               Format("  Total Calls:        %10lld\n", Long{s.calls}) +
               Format("  Total Time:         %10lld us (%8.2f ms)\n", Long{s.time},
                      static_cast<double>(s.time) / 1000) +
               Format("  Avg Time/Call:      %10.2f us\n", s.AverageTime()) +
               Format("  Min Time:           %10lld us\n", Long{shortest}) +
               Format("  Max Time:           %10lld us\n", Long{s.longest}) +
               Format("  Total Rooms:        %10lld\n", Long{s.rooms}) +
               Format("  Avg Rooms/Call:     %10.2f\n", s.AverageRooms()) + "\n";
    };
    // Positive when the second value is smaller: from 200 to 150 gives 50 / 200, or 25%.
    const auto improvement = [](double from, double to) { return Ratio(from - to, from) * 100; };
    const double timeO = original.AverageTime();
    const double timeR = recursive.AverageTime();
    const double roomsO = original.AverageRooms();
    const double roomsR = recursive.AverageRooms();
    const Long saved = original.time - recursive.time;
    // Averages of the differences are taken over the divergent calls alone, so matching calls
    // don't dilute them.
    const auto divergent = static_cast<double>(divergentCalls);
    // The worst single call decides, not the average. Exactly 5 counts as moderate, exactly 15 as
    // significant.
    const char* assessment =
        largestPercent < 5
            ? "ASSESSMENT: CA value divergence is minimal (<5%) - safe to use RECURSIVE_VISITED\n"
        : largestPercent < 15
            ? "ASSESSMENT: CA value divergence is moderate (5-15%) - may affect gameplay slightly\n"
            : "ASSESSMENT: CA value divergence is significant (>15%) - review before using\n";
    return "\nCA EMISSION PERFORMANCE COMPARISON REPORT\n\n" + describe("ORIGINAL", original) +
           describe("RECURSIVE_VISITED", recursive) + "PERFORMANCE COMPARISON:\n" +
           Format("  Time Improvement:   %+10.1f%% (%.2f -> %.2f us/call)\n",
                  improvement(timeO, timeR), timeO, timeR) +
           Format("  Rooms Reduction:    %+10.1f%% (%.1f -> %.1f rooms/call)\n",
                  improvement(roomsO, roomsR), roomsO, roomsR) +
           Format("  Total Time Saved:   %10lld us (%8.2f ms)\n", saved,
                  static_cast<double>(saved) / 1000) +
           "\nCA VALUE DIVERGENCE (Original vs Recursive):\n" +
           Format("  Calls with Divergence: %7lld / %7lld (%5.1f%%)\n", Long{divergentCalls},
                  Long{original.calls},
                  Ratio(divergent, static_cast<double>(original.calls)) * 100) +
           Format("  Avg Absolute Diff:     %10.6f\n", Ratio(differences, divergent)) +
           Format("  Max Absolute Diff:     %10.6f\n", largestDifference) +
           Format("  Avg Percent Diff:      %10.2f%%\n", Ratio(percents, divergent)) +
           Format("  Max Percent Diff:      %10.2f%%\n", largestPercent) + "\n" + assessment + "\n";
}

void EmissionComparison::PrintReport() {
    if (original.calls == reportedCalls) return;
    reportedCalls = original.calls;
    // A line at a time: the output cuts long texts.
    const std::string report = Report();
    // Needs a report that ends in a newline, as Report's does. Otherwise find would give npos,
    // adding 1 would make end 0, and the loop would start over forever.
    for (std::size_t start = 0; start < report.size();) {
        const std::size_t end = report.find('\n', start) + 1;
        // Passed as an argument because the report contains percent signs, which a format would
        // interpret.
        DebugPrint("%s", report.substr(start, end - start).c_str());
        start = end;
    }
}
