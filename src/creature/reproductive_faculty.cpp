#include "creature/reproductive_faculty.h"

template <class Record>
void ReproductiveFaculty::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(ReproductiveFaculty)
