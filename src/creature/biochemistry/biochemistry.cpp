#include "creature/biochemistry/biochemistry.h"

template <class Record>
void Biochemistry::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(Biochemistry)
