#include "creature/linguistic_faculty.h"

template <class Record>
void LinguisticFaculty::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(LinguisticFaculty)
