#include "creature/brain/brain.h"

template <class Record>
void Brain::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(Brain)
