#include "creature/life_faculty.h"

template <class Record>
void LifeFaculty::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(LifeFaculty)
