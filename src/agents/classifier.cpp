#include "agents/classifier.h"

#include <ostream>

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
