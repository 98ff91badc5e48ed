#pragma once

#include <cstdint>
#include <limits>
#include <string>

// How navigable properties spread, from the player's settings. The classic way enters rooms again
// and again, adding up; comparing runs both ways and keeps the result of the newer one.
struct EmissionSettings {
    bool classic = false;
    bool compare = false;

    // As they were when the program first asked.
    static const EmissionSettings& Instance();
};

// What comparing has found out, over the whole run of the program.
class EmissionComparison {
public:
    struct Run {
        std::int64_t microseconds = 0;
        double sum = 0;  // of all changes
        int rooms = 0;   // changed ones
    };

    static EmissionComparison& Instance();

    // Answers a line about the two when they differ much, else an empty text.
    std::string Add(int roomID, int ca, const Run& original, const Run& recursive);
    std::string Report() const;
    // To the debugger's output, unless nothing new has come since the last report.
    void PrintReport();

private:
    struct Statistics {
        std::int64_t calls = 0;
        std::int64_t time = 0;
        std::int64_t shortest = std::numeric_limits<std::int64_t>::max();
        std::int64_t longest = 0;
        std::int64_t rooms = 0;

        void Add(const Run& run);
        double AverageTime() const;
        double AverageRooms() const;
    };

    Statistics original;
    Statistics recursive;
    std::int64_t divergentCalls = 0;
    double differences = 0, largestDifference = 0;
    double percents = 0, largestPercent = 0;
    std::int64_t reportedCalls = 0;
};
