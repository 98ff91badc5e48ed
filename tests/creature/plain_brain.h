#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

// A brain as slow and plain as can be, by which the engine's own is measured: a second reading of
// what genes and rules mean, that shares no code with the first.
namespace plain {

using Bytes = std::span<const std::uint8_t>;

struct Chance {
    std::uint32_t state = 0;
    std::uint32_t Next() { return state = state * 1664525u + 1013904223u; }
    float Fraction() { return float((Next() >> 16) & 0xFFFE) / 65535.0f; }
    int Below(int n) { return int(Next() >> 17) * n >> 15; }
};

inline float Between(float x, float low, float high) {
    if (std::isnan(x)) return 0;
    if (x < low) return low;
    return x > high ? high : x;
}
inline float Clamp(float x) {
    return Between(x, -1, 1);
}

struct Cell {
    int id = 0;
    float state[8] = {};
};
struct Dendrite : Cell {
    Cell* source = nullptr;
    Cell* destination = nullptr;
};
struct Setting {
    bool on = false;
    float threshold = 0;
    float rate = 0;
    int chemical = 0;
};
struct Learning {
    float rate = 0;
    Setting settings[2];
};

// What all brains share
struct Common {
    Chance chance;
    float scratch[8] = {};
    float chemicals[256] = {};
};

struct Rule {
    int code[16][3] = {};

    explicit Rule(Bytes gene) {
        for (int i = 0; i < 16; ++i) {
            code[i][0] = gene[3 * i] % 69;
            code[i][1] = gene[3 * i + 1] % 16;
            code[i][2] = gene[3 * i + 2];
            if (code[i][1] >= 1 && code[i][1] <= 4) code[i][2] %= 8;
        }
    }

    // True when the neuron is to be the spare one. The last four parameters are the vectors I, D, N
    // and S.
    bool Run(Common& common, Learning* learning, int sourceId, int neuronId, float* I, float* D,
             float* N, float* S) const {
        float* const vectors[] = {nullptr, I, D, N, S};
        float a = I[0];
        float r = 0;
        bool spare = false;
        for (int i = 0; i < 16; ++i) {
            const auto [op, kind, index] = code[i];
            const bool isVector = kind >= 1 && kind <= 4;
            const bool isStore = op == 1 || op == 2 || op == 34 || op == 35 || op == 45;
            const bool hasOperand = op != 0 && op != 30 && op != 31 && op != 42;
            if (isStore) {
                if (!isVector) continue;
                float& T = vectors[kind][index];
                if (op == 1) T = 0;
                if (op == 2) T = Clamp(a);
                if (op == 34) T = Clamp(T + a);
                if (op == 35) T = Clamp(T * r + a * (1 - r));
                if (op == 45) T = Clamp(std::fabs(a));
                continue;
            }
            float v = 0;
            if (hasOperand) {
                const float value = std::min(float(index) / 248.0f, 1.0f);
                if (kind == 0) v = a;
                if (isVector) v = vectors[kind][index];
                if (kind == 5) v = common.chance.Fraction();
                if (kind == 6) v = common.chemicals[(index + sourceId) % 256];
                if (kind == 7) v = common.chemicals[index];
                if (kind == 8) v = common.chemicals[(index + neuronId) % 256];
                if (kind == 10) v = 1;
                if (kind == 11) v = value;
                if (kind == 12) v = -value;
                if (kind == 13) v = value * 10;
                if (kind == 14) v = value / 10;
                if (kind == 15) v = float(std::min(index, 248));
            }
            const bool conditions[] = {
                a == v, a != v, a > v, a<v, a >= v, a <= v, v == 0, v != 0, v> 0,
                v < 0,  v >= 0, v <= 0};
            if (op >= 4 && op <= 15 && !conditions[op - 4]) ++i;
            const bool stops[] = {a<v, a> v, a <= v, a >= v};
            if (op == 0 || (op == 46 && v == 0) || (op == 47 && v != 0) ||
                (op >= 53 && op <= 56 && stops[op - 53])) {
                return spare;
            }
            if (op == 52 || (op == 48 && a == 0) || (op == 49 && a != 0) || (op == 67 && a < 0) ||
                (op == 68 && a > 0)) {
                const float line = std::nearbyint(v);
                if (line >= 17) return spare;
                if (line > float(i + 1)) i = int(line) - 2;  // and one more when the loop goes on
            }
            const int n = std::isfinite(v) ? int(std::fmod(std::nearbyint(v), 8.0f)) : -1;
            // clang-format off
            switch (op) {
                case 3: a = v; break;
                case 16: a = a + v; break;
                case 17: a = a - v; break;
                case 18: case 29: a = v - a; break;
                case 19: a = a * v; break;
                case 20: if (v != 0) a = a / v; break;
                case 21: if (a != 0) a = v / a; break;
                case 22: a = std::min(a, v); break;
                case 23: a = std::max(a, v); break;
                case 24: r = std::fabs(v); break;
                case 25: a = v * r + a * (1 - r); break;
                case 26: a = -v; break;
                case 27: a = std::fabs(v); break;
                case 28: a = std::fabs(a - v); break;
                case 31: spare = true; break;
                case 32: a = Between(v, 0, 1); break;
                case 33: a = Clamp(v); break;
                case 36: if (v > N[1]) N[1] = 0; break;
                case 37: r = v; break;
                case 38: N[1] = v * r + N[1] * (1 - r); break;
                case 39: N[1] = N[1] * v; break;
                case 40: N[0] = v * N[0] + (1 - v) * N[1]; break;
                case 41: N[0] = N[0] + v * common.chance.Fraction(); break;
                case 42:
                    if (N[0] >= S[0]) {
                        S[2] = 0;
                        N[2] = N[0];
                        spare = true;
                    }
                    break;
                case 50: if (v != 0) { a = a / v; N[1] = Clamp(N[1] + a); } break;
                case 51: N[1] = Clamp(N[1] + v * a); a = v * a; break;
                case 63: if (n >= 0) N[4] = N[n]; break;
                case 64: if (n >= 0) N[n] = N[4]; break;
                case 65: if (n >= 0) S[4] = S[n]; break;
                case 66: if (n >= 0) S[n] = S[4]; break;
            }
            // clang-format on
            if (!learning) continue;
            if (op == 43) learning->rate = std::fabs(v);
            if (op == 44) {
                const float before = D[0];
                D[0] = D[0] + learning->rate * (D[1] - D[0]);
                D[1] = D[1] + v * (before - D[1]);
            }
            if (op < 57 || op > 62) continue;
            Setting& setting = learning->settings[(op - 57) / 3];
            if (op % 3 == 0) setting.threshold = Clamp(v);
            if (op % 3 == 1) setting.rate = Clamp(v);
            if (op % 3 == 2) {
                setting.chemical =
                    std::isfinite(v) ? int(std::fmod(std::trunc(v), 256.0f)) & 255 : 0;
                setting.on = true;
            }
        }
        return spare;
    }
};

struct Lobe {
    Lobe(Bytes gene, Common& all)
        : common(all),
          token(gene.begin(), gene.begin() + 4),
          time(gene[4] << 8 | gene[5]),
          initAlways(gene[17] & 1),
          init(gene.subspan(25)),
          update(gene.subspan(73)),
          neurons(gene[10] * gene[11]),
          inputs(neurons.size()) {
        for (std::size_t i = 0; i < neurons.size(); ++i)
            neurons[i].id = int(i);
        spare = neurons[0].state;
    }

    void Initialise() {
        float* const scratch = common.scratch;
        for (Cell& n : neurons) {
            if (initAlways) continue;  // all states are 0 already
            init.Run(common, nullptr, n.id, n.id, scratch, scratch, n.state, scratch);
        }
    }

    void Update() {
        if (time == 0) return;
        float zero[8] = {};
        spare = zero;
        winner = 0;
        float* const scratch = common.scratch;
        for (Cell& n : neurons) {
            scratch[0] = inputs[n.id];
            inputs[n.id] = 0;
            const auto run = [&](const Rule& rule) {
                return rule.Run(common, nullptr, n.id, n.id, scratch, scratch, n.state, spare);
            };
            const bool first = initAlways && run(init);
            const bool second = run(update);
            if (!first && !second) continue;
            spare = n.state;
            winner = n.id;
        }
        if (spare == zero) spare = neurons[0].state;
    }

    Common& common;
    std::vector<std::uint8_t> token;
    int time;
    bool initAlways;
    Rule init;
    Rule update;
    std::vector<Cell> neurons;
    std::vector<float> inputs;
    float* spare;
    int winner = 0;
};

struct Tract {
    static constexpr std::size_t weakListSize = 10;

    Tract(Bytes gene, std::vector<std::unique_ptr<Lobe>>& lobes, Common& all)
        : common(all),
          time(Short(gene, 0)),
          migrates(gene[22]),
          sourceState(gene[24] % 8),
          destinationState(gene[25] % 8),
          initAlways(gene[26] & 1),
          init(gene.subspan(32)),
          update(gene.subspan(80)) {
        for (const auto& lobe : lobes) {
            const auto isNamed = [&](int at) {
                return std::equal(lobe->token.begin(), lobe->token.end(), gene.begin() + at);
            };
            if (isNamed(2)) sourceLobe = lobe.get();
            if (isNamed(12)) destinationLobe = lobe.get();
        }
        const auto range = [](Lobe& lobe, int first, int last) {
            std::vector<Cell*> cells;
            for (Cell& cell : lobe.neurons) {
                if (cell.id >= first && cell.id <= last) cells.push_back(&cell);
            }
            return cells;
        };
        sources = range(*sourceLobe, Short(gene, 6), Short(gene, 8));
        destinations = range(*destinationLobe, Short(gene, 16), Short(gene, 18));
        const int sourceCount = Short(gene, 10);
        const int destinationCount = Short(gene, 20);
        if (!migrates) {
            WireInTurn(sourceCount, destinationCount);
        } else if (sourceCount) {
            WireAtRandom(sources, destinations, sourceCount, gene[23], false);
        } else {
            WireAtRandom(destinations, sources, destinationCount, gene[23], true);
        }
    }

    static int Short(Bytes gene, int at) { return gene[at] << 8 | gene[at + 1]; }

    void Add(Cell* source, Cell* destination) {
        auto dendrite = std::make_unique<Dendrite>();
        dendrite->id = int(dendrites.size());
        dendrite->source = source;
        dendrite->destination = destination;
        dendrites.push_back(std::move(dendrite));
    }
    bool Joins(Cell* source, Cell* destination) const {
        return std::any_of(dendrites.begin(), dendrites.end(), [&](const auto& d) {
            return d->source == source && d->destination == destination;
        });
    }

    void WireInTurn(int sourceCount, int destinationCount) {
        std::size_t s = 0;
        std::size_t d = 0;
        bool moved = false;
        while (!moved || s != 0 || d != 0) {
            Add(sources[s], destinations[d]);
            const int made = int(dendrites.size());
            if (made % sourceCount == 0) d = (d + 1) % destinations.size();
            if (made % destinationCount == 0) s = (s + 1) % sources.size();
            moved = made >= std::min(sourceCount, destinationCount);
        }
    }

    void WireAtRandom(const std::vector<Cell*>& from, const std::vector<Cell*>& to, int count,
                      bool randomCount, bool backwards) {
        count = std::min(count, int(to.size()));
        for (Cell* cell : from) {
            int left = randomCount ? common.chance.Below(count) + 1 : count;
            while (left > 0) {
                Cell* const partner = to[common.chance.Below(int(to.size()))];
                Cell* const source = backwards ? partner : cell;
                Cell* const destination = backwards ? cell : partner;
                if (Joins(source, destination)) continue;
                Add(source, destination);
                --left;
            }
        }
    }

    void InitialiseOne(Dendrite& d) {
        float* const scratch = common.scratch;
        if (initAlways) {
            std::fill_n(d.state, 8, 0.0f);
        } else {
            init.Run(common, &learning, d.source->id, d.destination->id, scratch, d.state, scratch,
                     scratch);
        }
    }
    void Initialise() {
        for (const auto& dendrite : dendrites)
            InitialiseOne(*dendrite);
    }

    void Migrate() {
        Cell* target = nullptr;
        float highest = -1;
        for (Cell* cell : destinations) {
            if (cell->state[destinationState] <= highest) continue;
            highest = cell->state[destinationState];
            target = cell;
        }
        if (highest > 0) {
            std::vector<Cell*> candidates = sources;
            std::stable_sort(candidates.begin(), candidates.end(), [&](Cell* a, Cell* b) {
                return a->state[sourceState] > b->state[sourceState];
            });
            candidates.resize(std::min(candidates.size(), weakList.size()));
            for (Cell* candidate : candidates) {
                const float activity = candidate->state[sourceState];
                if (activity <= 0 || Joins(candidate, target)) continue;
                for (std::size_t i = 0; i < weakList.size(); ++i) {
                    Dendrite* const weak = weakList[i];
                    if (weak->state[0] >= activity) continue;
                    weak->source = candidate;
                    weak->destination = target;
                    weakList.erase(weakList.begin() + i);
                    InitialiseOne(*weak);
                    break;
                }
            }
        }
        weakList.clear();
    }

    void Update() {
        if (time == 0) return;
        if (migrates && !weakList.empty()) Migrate();
        for (const auto& dendrite : dendrites) {
            Dendrite& d = *dendrite;
            const auto run = [&](const Rule& rule) {
                rule.Run(common, &learning, d.source->id, d.destination->id, d.source->state,
                         d.state, d.destination->state, sourceLobe->spare);
            };
            if (initAlways) run(init);
            run(update);
            for (const Setting& setting : learning.settings) {
                const float c = common.chemicals[setting.chemical];
                if (d.destination->state[2] != 0 && setting.on && c > setting.threshold) {
                    d.state[0] = Clamp(d.state[0] + (c - setting.threshold) * setting.rate);
                }
            }
        }
        if (!migrates) return;
        for (const auto& dendrite : dendrites)
            weakList.push_back(dendrite.get());
        std::stable_sort(weakList.begin(), weakList.end(),
                         [](Dendrite* a, Dendrite* b) { return a->state[0] < b->state[0]; });
        weakList.resize(std::min(weakList.size(), weakListSize));
    }

    Common& common;
    int time;
    bool migrates;
    int sourceState;
    int destinationState;
    bool initAlways;
    Rule init;
    Rule update;
    Lobe* sourceLobe = nullptr;
    Lobe* destinationLobe = nullptr;
    std::vector<Cell*> sources;
    std::vector<Cell*> destinations;
    std::vector<std::unique_ptr<Dendrite>> dendrites;
    std::vector<Dendrite*> weakList;
    Learning learning;
};

}  // namespace plain
