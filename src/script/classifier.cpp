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
    // Gifts bring such texts, and reports of errors must not fail for want of one.
    const Catalogue& catalogue = Catalogue::Instance();
    if (catalogue.FindTag(tag).value_or(0) > 0) stream << " (" << catalogue.Get(tag, 0) << ')';
}

std::string Classifier::FindCatalogueTag(const std::string& stub) const {
    return Catalogue::Instance().FindClassifierTag(stub, static_cast<std::int32_t>(family),
                                                   static_cast<std::int32_t>(genus),
                                                   static_cast<std::int32_t>(species));
}
