#include "creature/expressive_faculty.h"

template <class Record>
void ExpressiveFaculty::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(ExpressiveFaculty)
