/*
 * Remembers the next room and the remaining length for questions about routes. Store turns a route
 * into one answer for each room but the last, and Find looks one up under the same packed key. The
 * key holds the number of an avoid set, so answers and avoidSets must be cleared together.
 */
#include "map/route_cache.h"

#include <algorithm>

namespace {

constexpr std::size_t prunedAtOnce = 10000;

}  // namespace

// Room ids fit into 16 bits. Doors have a permeability of 0 to 100, so all limits from 101 on are
// alike, and all up to 0.
std::uint64_t RouteCache::Key(int from, int to, int permeability, std::uint64_t avoidNumber) {
    // From 3 to 5 with permeability 150 and set 2, the key is 0x0003000500650002, as 150 is
    // clamped to 101.
    const auto limit = static_cast<std::uint64_t>(std::clamp(permeability, 0, 101));
    return static_cast<std::uint64_t>(from) << 48 | static_cast<std::uint64_t>(to) << 32 |
           limit << 16 | avoidNumber;
}

const RouteCache::Answer* RouteCache::Find(const Question& question) const {
    const auto set = avoidSets.find(question.avoid);
    if (set == avoidSets.end()) return nullptr;
    const auto found =
        answers.find(Key(question.from, question.to, question.permeability, set->second));
    return found == answers.end() ? nullptr : &found->second;
}

void RouteCache::Store(const Question& question, const std::vector<int>& route) {
    if (avoidSets.size() == maxAvoidSets && !avoidSets.contains(question.avoid)) Clear();
    const std::uint64_t set = avoidSets.try_emplace(question.avoid, avoidSets.size()).first->second;
    const auto put = [&](int from, Answer answer) {
        answers.insert_or_assign(Key(from, question.to, question.permeability, set),
                                 Entry{answer, nextSerial++});
    };
    if (route.empty()) put(question.from, {});
    // The route 4, 7, 9 leaves 7 with length 3 for room 4, and 9 with length 2 for room 7.
    for (std::size_t i = 1; i < route.size(); ++i) {
        put(route[i - 1], {route[i], static_cast<int>(route.size() - i + 1)});
    }
    if (answers.size() > maxAnswers) Prune();
}

void RouteCache::Clear() {
    answers.clear();
    avoidSets.clear();
}

// Drops the oldest answers, many at once, so that it's rarely needed.
void RouteCache::Prune() {
    std::vector<std::uint64_t> serials;
    serials.reserve(answers.size());
    for (const auto& [key, entry] : answers)
        serials.push_back(entry.serial);
    // Serials are unique, so exactly 10000 answers go. There are enough of them, since Store
    // prunes only above maxAnswers.
    const auto oldestKept = serials.begin() + prunedAtOnce;
    std::nth_element(serials.begin(), oldestKept, serials.end());
    std::erase_if(answers, [&](const auto& answer) { return answer.second.serial < *oldestKept; });
}
