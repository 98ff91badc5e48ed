#include "script/classifier.h"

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
    return Catalogue::Instance().FindClassifierTag(stub, static_cast<std::int32_t>(family),
                                                   static_cast<std::int32_t>(genus),
                                                   static_cast<std::int32_t>(species));
}
