#include "agents/classifier.h"

#include <ostream>

#include "foundation/catalogue.h"

template <class Record>
void Classifier::Describe(Record& r) {
    r.Int(family);
    r.Int(genus);
    r.Int(species);
    r.Int(event);
}
PERSISTENT_RECORD(Classifier)

void Classifier::WriteText(std::ostream& stream, bool withEvent) const {
    stream << family << ' ' << genus << ' ' << species;
    if (withEvent) stream << ' ' << event;
}

void Classifier::WriteHelpText(std::ostream& stream) const {
    const std::string tag = FindCatalogueTag("Agent Help");
    if (!tag.empty()) stream << " (" << Catalogue::Instance().Get(tag, 0) << ')';
}

std::string Classifier::FindCatalogueTag(const std::string& stub) const {
    const auto text = [](std::uint32_t number) {
        return ' ' + std::to_string(static_cast<std::int32_t>(number));
    };
    const std::string familyPart = stub + text(family);
    for (const std::string& tag : {familyPart + text(genus) + text(species),
                                   familyPart + text(genus) + " 0", familyPart + " 0 0"}) {
        if (Catalogue::Instance().FindTag(tag)) return tag;
    }
    return {};
}
