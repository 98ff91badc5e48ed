#include "creature/motor_faculty.h"

template <class Record>
void MotorFaculty::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(MotorFaculty)
