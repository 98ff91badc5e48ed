#pragma once

#include <bitset>
#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <vector>

// Answers to "which way from here to there?". A found route leaves an answer for every room on it,
// so that a creature that walks along asks without a search; where there is no way, that is
// remembered too. The map clears it whenever its rooms or doors change.
class RouteCache {
public:
    using RoomTypes = std::bitset<256>;

    struct Question {
        int from;
        int to;
        int permeability;
        const RoomTypes& avoid;
    };
    struct Answer {
        int next = -1;    // room, or -1 for no way
        int length = -1;  // in rooms, both ends included
    };

    static constexpr std::size_t maxAnswers = 100000;
    static constexpr std::size_t maxAvoidSets = 256;

    const Answer* Find(const Question& question) const;
    // An empty route says that there is none.
    void Store(const Question& question, const std::vector<int>& route);
    void Clear();
    std::size_t Size() const { return answers.size(); }

private:
    struct Entry : Answer {
        std::uint64_t serial;
    };

    static std::uint64_t Key(int from, int to, int permeability, std::uint64_t avoidNumber);
    void Prune();

    std::unordered_map<std::uint64_t, Entry> answers;
    std::unordered_map<RoomTypes, std::uint64_t> avoidSets;  // each with its number
    std::uint64_t nextSerial = 0;
};
