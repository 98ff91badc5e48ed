#include "creature/music_faculty.h"

template <class Record>
void MusicFaculty::Describe(Record& r) {
    DescribeFaculty(r);
}
PERSISTENT_RECORD(MusicFaculty)
