#include "creature/sensory_faculty.h"

template <class Record>
void SensoryFaculty::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(SensoryFaculty)
