#include "creature/syntax.h"

#include "foundation/catalogue.h"

namespace {

constexpr const char* base = "Base Syntax";
constexpr const char* localised = "Localised Syntax";

// The patterns of both lists belong together by their places.
std::string Translate(const std::string& pattern, const char* from, const char* to) {
    const Catalogue& catalogue = Catalogue::Instance();
    const std::int32_t known = catalogue.FindTag(from).value_or(0);
    const std::int32_t translated = catalogue.FindTag(to).value_or(0);
    for (std::int32_t i = 0; i < known; ++i) {
        if (catalogue.Get(from, i) != pattern) continue;
        return i < translated ? catalogue.Get(to, i) : pattern;
    }
    return pattern;
}

}  // namespace

std::string LocaliseSyntax(const std::string& pattern) {
    return Translate(pattern, base, localised);
}

std::string DelocaliseSyntax(const std::string& pattern) {
    return Translate(pattern, localised, base);
}
