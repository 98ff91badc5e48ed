#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <string>

#include "foundation/record.h"

// The class of an agent in three numbers, and with an event number the name of a script. In
// searches a 0 stands for any value.
class Classifier : public PersistentObject {
public:
    Classifier() = default;
    Classifier(std::uint32_t f, std::uint32_t g, std::uint32_t s, std::uint32_t e = 0)
        : family(f), genus(g), species(s), event(e) {}
    PERSISTENT_MEMBERS(Classifier)

    // Whether the pattern has the same numbers, or 0 for any. The event doesn't count.
    bool Matches(const Classifier& pattern) const {
        return (pattern.family == 0 || pattern.family == family) &&
               (pattern.genus == 0 || pattern.genus == genus) &&
               (pattern.species == 0 || pattern.species == species);
    }

    // The numbers with blanks between them.
    void WriteText(std::ostream& stream, bool withEvent = false) const;
    // The catalogue's name for the class as " (name)", or nothing.
    void WriteHelpText(std::ostream& stream) const;
    // The tag of the catalogue that begins so and goes on with the numbers, or else with zeros for
    // the species, or for genus and species. Empty when there is none.
    std::string FindCatalogueTag(const std::string& stub) const;

    friend bool operator==(const Classifier& a, const Classifier& b) { return a.Key() == b.Key(); }
    friend auto operator<=>(const Classifier& a, const Classifier& b) {
        return a.Key() <=> b.Key();
    }

    std::uint32_t family = 0;
    std::uint32_t genus = 0;
    std::uint32_t species = 0;
    std::uint32_t event = 0;

private:
    struct Numbers {
        std::uint32_t family, genus, species, event;
        auto operator<=>(const Numbers&) const = default;
    };
    Numbers Key() const { return {family, genus, species, event}; }
};

struct ClassifierHash {
    std::size_t operator()(const Classifier& c) const {
        std::uint64_t mix = c.family;
        for (const std::uint32_t part : {c.genus, c.species, c.event}) {
            mix = (mix ^ (mix >> 29)) * 0x9E3779B97F4A7C15u + part;
        }
        return static_cast<std::size_t>(mix ^ (mix >> 32));
    }
};
